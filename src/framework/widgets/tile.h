#pragma once
#include "framework/widgets/key.h"

/// A key that stands for one goods. An empty one can't be pressed.
class Tile : public Key {
public:
    struct Goods {
        QString code = {}, name = {};
        QString price = {};   ///< as it is shown; empty where the shop shows none
        QString picture = {}; ///< path of a file
    };

    explicit Tile(QWidget *parent = nullptr);
    void setGoods(const Goods &goods);
    QString code() const { return m_goods.code; }
    /// The picture fills the tile, and name and price stand on a band below it.
    void setShowsPicture(bool on);

protected:
    void paintEvent(QPaintEvent *) override;

private:
    void loadPicture();

    Goods m_goods;
    bool m_showsPicture = false;
    QPixmap m_picture; ///< null without the mode, or without its file
};
