#pragma once
#include "framework/widgets/key.h"
#include <QWidget>
#include <functional>

class QGridLayout;
class QLineEdit;

/// The digit keys of a touch screen in three columns, 7 8 9 on top, and the keys that a window adds to them.
/// A key is named "key" and its caption.
class NumberPad : public QWidget {
public:
    using Type = std::function<void(const QString &signs)>;

    /// The usual pad for the field that has the focus: with 00, the point, "退位" and "清除".
    explicit NumberPad(QWidget *parent = nullptr);
    /// A pad with only 1 to 9 and the keys of `lastRow` below them; an empty text there widens the key before
    /// it. Without `type` the keys type into the field that has the focus.
    NumberPad(const QStringList &lastRow, Type type, QSize keySize = {});

    /// The digits stand in the rows 0 to 3 and the columns 0 to 2. `span` counts columns and rows.
    Key *add(const QString &caption, int row, int column, const std::function<void()> &press,
             Key::Look look = Key::Plain, QSize span = {1, 1});
    void place(QWidget *key, int row, int column, QSize span = {1, 1});
    /// "退位" and "清除" for the field that has the focus, one above the other.
    void addErasers(int column);
    /// Types the characters as a digit key does.
    void type(const QString &signs);

private:
    void withFocusedField(const std::function<void(QLineEdit *)> &change);

    Type m_type;
    QGridLayout *m_grid;
    QSize m_keySize; ///< the smallest size of a key
};
