#pragma once
#include "core/settings.h"
#include "store/row.h"

/// The ways to barcode labels, with the numbers of the setting `label_print_service`.
enum class LabelMethod { Layout, LabelView, Sato, Argox, Godex, Csv, Tsc, Brother, Wincode, None };

/// What the settings say about barcode labels. Lengths are bytes of Big5.
struct LabelSettings {
    explicit LabelSettings(const Settings &settings);

    LabelMethod method;
    bool goodsCodeIsBarcode;
    int format;
    int barcodeLength, nameLength, priceLength, specLength, sizeLength;
    int priceDecimals;
    QString printer;

    /// The price with the shop's decimals, less the zeros for which there is no room. Empty when it doesn't
    /// fit.
    QString price(Decimal price) const;
};

/// A listed row with every field that layouts and printers know: its texts cut to their lengths and free of
/// control characters, `nw` labels, the same in four digits as `pnw`. Refuses a barcode, price or count that
/// can't be printed as it is.
Row labelRow(const LabelSettings &settings, const Row &listed);
