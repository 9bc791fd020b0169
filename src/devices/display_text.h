#pragma once
#include "base/decimal.h"
#include <QString>

class Settings;

/// What customers read on the pole display at each moment of a sale, for each model of display.

enum class DisplayModel {
    None,
    Wide, ///< three rows of 30 bytes, all characters double width
    Text, ///< two rows of 20 letters
    Led,  ///< one number and a lamp that says what it is
};

struct DisplayFormat {
    DisplayModel model = DisplayModel::None;
    int quantityDecimals = 0, priceDecimals = 0, amountDecimals = 0;
    QString welcome;
    bool ledShowsPrice = false; ///< at a new line; otherwise the total

    static DisplayFormat from(const Settings &settings);
};

/// The line of the sale to show; a blank one after a line was removed.
struct DisplayLine {
    QString name;
    Decimal quantity, price, amount;
};

struct DisplayText {
    QString text;    ///< all rows, each filled up with blanks; the number of the LED
    char lamp = '0'; ///< LED: '0' none, '1' price, '2' total, '3' paid, '4' change

    bool isEmpty() const { return text.isEmpty(); } ///< this model shows nothing new
};

namespace displayText {
DisplayText idle(const DisplayFormat &format);
/// `charged`: the total holds a service charge, which a display with Chinese characters names.
DisplayText line(const DisplayFormat &format, const DisplayLine &line, Decimal total, bool charged);
DisplayText due(const DisplayFormat &format, Decimal total);
DisplayText paid(const DisplayFormat &format, Decimal due, Decimal paid);
DisplayText change(const DisplayFormat &format, Decimal change);

/// Each character in its double-width form, so that n characters take 2n bytes of Big5.
QString wide(QStringView text);
}

/// The bytes that write over a row of a display of 2 x 20 characters and leave the other row as it is.
/// `rows`: 1 the upper one, 2 the lower one, 3 both.
QByteArray sendlike(const QString &upper, const QString &lower, int rows);

/// The bytes that make a display show the text.
QByteArray displayBytes(DisplayModel model, const DisplayText &text);
