#pragma once
#include "framework/widgets/key.h"

/// A key that stands for one goods. An empty one can't be pressed.
class Tile : public Key {
public:
    struct Goods {
        QString code = {}, name = {};
        QString price = {};   ///< as it is shown; empty where the shop shows none
        QString picture = {}; ///< path of a file
        QString note = {};    ///< left of the price
    };
    /// What differs from the program's own look.
    struct Style {
        QColor ground = {}, ink = {};
        QString font = {};
        int points = 0;
    };

    explicit Tile(QWidget *parent = nullptr);
    void setGoods(const Goods &goods);
    const Goods &goods() const { return m_goods; }
    QString code() const { return m_goods.code; }
    void setLook(const Style &style);
    const Style &look() const { return m_style; }
    /// For a tile that stands for a choice.
    void setTicked(bool on);
    bool isTicked() const { return m_ticked; }
    /// The picture fills the tile, and name and price stand on a band below it.
    void setShowsPicture(bool on);

protected:
    void paintEvent(QPaintEvent *) override;

private:
    void loadPicture();

    Goods m_goods;
    Style m_style;
    bool m_showsPicture = false, m_ticked = false;
    QPixmap m_picture; ///< null without the mode, or without its file
};
