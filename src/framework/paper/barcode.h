#pragma once
#include <QBitArray>
#include <QByteArray>
#include <QRectF>
#include <QString>
#include <vector>

class QPainter;

/// A barcode or QR code as its modules: the smallest bars and squares, dark where a bit is set.
struct Code {
    enum Kind {
        Auto, ///< EAN when the digits are one, else Code 128
        Ean,
        Code39,
        Code128,
        Qr
    };

    std::vector<QBitArray> rows; ///< one for a barcode
    QString problem;             ///< why there are no rows

    int columns() const { return rows.empty() ? 0 : int(rows.front().size()); }
    /// The bytes as they are. `version` 1 to 40 is the size of a QR code, which grows when the bytes
    /// need more; 0 takes the smallest.
    static Code of(Kind kind, const QByteArray &bytes, int version = 0);
    /// Draws into the box, given in the painter's coordinates. Every module is a whole number of the
    /// device's dots; only where there is less than one dot for each, as on a screen, is it a mere picture.
    void draw(QPainter &painter, const QRectF &box) const;
};
