/*
 * Turns bytes into rows of dark and light modules with zint, and paints such rows with Qt.
 * Encoding picks a symbology, lets zint build the symbol and copies its bits; a failure leaves no
 * rows but a text in problem. Painting leaves the painter's own scale and works in the device's
 * dots, because bars of uneven width are hard to scan.
 */
#include "framework/paper/barcode.h"
#include "base/digits.h"
#include "trade/goods/own_barcodes.h"
#include <QPainter>
#include <memory>
#include <zint.h>

namespace {
bool isEan(const QByteArray &digits) {
    if (digits.size() != 13 && digits.size() != 8) return false;
    const QString code = QString::fromLatin1(digits);
    return areDigits(code) && eanCheckDigit(code.chopped(1)) == code.back();
}

int symbology(Code::Kind kind, const QByteArray &bytes) {
    // Without CHK, eight digits would become a part of an EAN-13.
    if ((kind == Code::Auto || kind == Code::Ean) && isEan(bytes)) return BARCODE_EANX_CHK;
    switch (kind) {
    case Code::Ean: return BARCODE_EANX;
    case Code::Code39: return BARCODE_CODE39;
    case Code::Code128: return BARCODE_CODE128;
    case Code::Qr: return BARCODE_QRCODE;
    case Code::Auto: break;
    }
    // Auto comes here when the digits are no EAN.
    return BARCODE_CODE128;
}
}

Code Code::of(Kind kind, const QByteArray &bytes, int version) {
    const std::unique_ptr<zint_symbol, decltype(&ZBarcode_Delete)> symbol(ZBarcode_Create(),
                                                                          &ZBarcode_Delete);
    symbol->symbology = symbology(kind, bytes);
    symbol->input_mode = DATA_MODE;
    if (kind == Qr) {
        symbol->option_1 = 1; // error correction level L
        symbol->option_2 = version;
    }
    Code code;
    const auto *data = reinterpret_cast<const unsigned char *>(bytes.constData());
    const int result = ZBarcode_Encode(symbol.get(), data, int(bytes.size()));
    // The bytes did not fit the size asked for. The second try takes version 0, so it cannot come
    // here again.
    if (result == ZINT_ERROR_TOO_LONG && version > 0) return of(kind, bytes, 0);
    // Results below ZINT_ERROR are warnings, and the symbol is usable then.
    if (result >= ZINT_ERROR) {
        code.problem = QString::fromUtf8(symbol->errtxt);
        return code;
    }
    // A barcode is one row; its other rows, if any, only say the same again.
    const int rows = kind == Qr ? symbol->rows : 1;
    for (int y = 0; y < rows; ++y) {
        QBitArray row(symbol->width);
        // zint packs eight modules into a byte, lowest bit first: column 10 is bit 2 of byte 1.
        for (int x = 0; x < symbol->width; ++x) row.setBit(x, symbol->encoded_data[y][x >> 3] >> (x & 7) & 1);
        code.rows.push_back(row);
    }
    return code;
}

void Code::draw(QPainter &painter, const QRectF &box) const {
    if (rows.empty()) return;
    const QRectF area = painter.combinedTransform().mapRect(box);
    const bool square = rows.size() > 1;
    double module = area.width() / columns();
    if (square) module = qMin(module, area.height() / double(rows.size()));
    const bool whole = module >= 1;
    // Cut down, never up, so that the symbol stays inside the box: 95 modules in 300 dots get 3
    // dots each, and the 15 left over are shared by both sides.
    if (whole) module = int(module);
    const double high = square ? module : qRound(area.height());
    double left = area.x() + (area.width() - module * columns()) / 2;
    double top = area.y() + (area.height() - high * double(rows.size())) / 2;
    if (whole) {
        left = qRound(left);
        top = qRound(top);
    }

    painter.save();
    painter.resetTransform();
    painter.setRenderHint(QPainter::Antialiasing, !whole);
    for (size_t y = 0; y < rows.size(); ++y) {
        for (int x = 0, end = 0; x < columns(); x = end + 1) {
            // Neighbouring dark modules become one rectangle, without seams. The loop stops at a
            // light module or the edge, so the next run can begin at end + 1.
            for (end = x; end < columns() && rows[y][end]; ++end) {
            }
            if (end > x)
                painter.fillRect(QRectF(left + x * module, top + double(y) * high, (end - x) * module, high),
                                 Qt::black);
        }
    }
    painter.restore();
}
