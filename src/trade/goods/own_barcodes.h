#pragma once
#include <QString>

class Store;

/// The digit that completes an EAN code of any length.
QChar eanCheckDigit(QStringView digits);

/// An EAN-13 code of the shop's own series, which all stations share. Twelve `typed` digits begin the series
/// anew; an empty text takes its next number, which is never handed out again. Throws Refusal.
QString takeOwnBarcode(Store &store, const QString &typed);
