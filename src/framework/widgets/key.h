#pragma once
#include <QAbstractButton>

/// A key of a touch screen: a caption, and small below it the key of the keyboard that does the same.
/// It never takes the focus, so that a scan after a touch reaches the input line.
class Key : public QAbstractButton {
public:
    enum Look { Plain, Danger, Digit, Tab, Second, Main };

    explicit Key(const QString &caption, const QString &hint = {}, Look look = Plain,
                 QWidget *parent = nullptr);
    QString hint() const { return m_hint; }
    void setHint(const QString &hint);
    QSize sizeHint() const override;

protected:
    void paintEvent(QPaintEvent *) override;
    /// Rounded ground and outline; gives the room for the caption.
    QRect paintGround(QPainter &painter, bool raised) const;

private:
    Look m_look;
    QString m_hint;
};
