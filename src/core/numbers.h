#pragma once
#include "base/decimal.h"
#include "core/messages.h"
#include <QDate>
#include <QString>

class Settings;
class Store;

// Document numbers: each kind of document has a series, whose form the settings choose.

/// The documents that the system can number by itself.
enum class Document { Sale, Purchase, Stocktake, PointAdjustment, Prepayment, InvoiceBook, Call };

/// No number is left in this series.
class SeriesFull : public Refusal {
public:
    SeriesFull() : Refusal("S單號已用完，請變更單號的設定") {}
};

/// True when the settings leave the number to the user. The functions below then give an empty text.
bool numberIsTyped(const Settings &settings, Document document);
/// The number to show while the document is written. Another station may take it first.
QString peekNumber(Store &store, const Settings &settings, Document document, QDate date);
/// Takes a number for the document that is higher than the counter and than every stored number of the same
/// form. Call it inside the document's write(), so that a failed save gives the number back.
QString takeNumber(Store &store, const Settings &settings, Document document, QDate date);
/// The same for a document whose number nobody can type: where numbers are typed, it takes a serial one.
QString takeSerialNumber(Store &store, const Settings &settings, Document document, QDate date);

/// Whether one of the series below only shows its next number or uses it up. When its digits run out, a
/// series goes on with letters: 98, 99, A0, A1 ... ZZ.
enum class Draw { Peek, Take };
/// The next number of a series with a prefix of one character and five digits: A00042.
QString getbotno(Store &store, Document document, const QString &prefix, Draw draw);
/// The same with six and with nine digits.
QString getbotno2(Store &store, Document document, const QString &prefix, Draw draw);
QString getbotno3(Store &store, Document document, const QString &prefix, Draw draw);
/// The document whose last number stands in this field, such as "outseqno".
std::optional<Document> documentCountedIn(const QString &counter);
/// The next number of a series with a prefix of two characters and seven digits.
QString getbotnom(Store &store, Document document, const QString &prefix, Draw draw);
/// A series for each period, a day or a month: prefix, period and `digits` digits.
QString getbotn(Store &store, Document document, const QString &prefix, const QString &period, int digits,
                Draw draw);

/// Takes the next queue call number.
qint64 getusesno(Store &store);
/// Sets the queue call number that counts as the last one taken.
void setusesno(Store &store, Decimal number);
