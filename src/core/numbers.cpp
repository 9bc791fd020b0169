#include "core/numbers.h"
#include "base/dates.h"
#include "base/digits.h"
#include "core/format.h"
#include "core/settings.h"
#include "store/store.h"

namespace {
struct Series {
    Document document;
    Setting mode, prefix;
    const char *counters, *counter; ///< table of one row, and its field with the last number
    const char *periods;            ///< table with the last number of each day or month
    const char *table, *key;        ///< the numbered documents
};

constexpr Series allSeries[] = {
    {Document::Sale, Setting::num_sales_mode, Setting::num_sales_prefix, "seqno", "outseqno", "oseqno",
     "outp", "tradeno"},
    {Document::Purchase, Setting::num_pur_mode, Setting::num_pur_prefix, "seqno", "inpseqno", "iseqno", "inp",
     "tradeno"},
    {Document::Stocktake, Setting::num_count_mode, Setting::num_count_prefix, "seqno", "chkstockno", "",
     "sgoods", "tradeno"},
    {Document::PointAdjustment, Setting::num_points_mode, Setting::num_points_prefix, "seqno", "adpseqno", "",
     "adpoint", "tradeno"},
    {Document::Prepayment, Setting::num_prepay_mode, Setting::num_prepay_prefix, "seqno", "preoseqno", "",
     "preout", "cashino"},
    {Document::InvoiceBook, Setting::num_inv_roll_mode, Setting::num_inv_roll_prefix, "seqno", "recpseqno",
     "", "recpseq", "tradeno"},
    {Document::Call, Setting::num_call_mode, Setting::num_call_prefix, "crseqno", "sveventno", "sveseqno",
     "svevent", "tradeno"},
};

const Series &seriesOf(Document document) { return allSeries[size_t(document)]; }

bool hasLetters(const QString &serial) { return serial.front() >= 'A' && serial.front() <= 'Z'; }

/// The next serial number: 98, 99, A0, A1 ... A9, AA ... ZZ. The texts also sort in this order.
QString following(const QString &serial) {
    const int width = int(serial.size());
    const int base = hasLetters(serial) ? 36 : 10;
    const QString next = QString::number(serial.toLongLong(nullptr, base) + 1, base).toUpper();
    if (next.size() <= width) return next.rightJustified(width, '0');
    if (base == 36) throw SeriesFull();
    return 'A' + QString(width - 1, '0');
}

/// The serial number in a counter. People edit counters: of a text that is no serial number, the leading
/// digits count.
QString serialIn(const QString &counter, int from, int width) {
    const QString text = counter.mid(from, width);
    if (text.size() == width && hasLetters(text)) return text;
    qsizetype digits = 0;
    while (digits < text.size() && isDigit(text[digits])) ++digits;
    return text.left(digits).rightJustified(width, '0');
}

/// The highest number of the same form, digits or letters, among the stored documents; or an empty text.
QString highestStored(Store &store, const Series &series, const QString &head, const QString &serial) {
    const int width = int(serial.size());
    const bool letters = hasLetters(serial);
    const QString lowest = letters ? 'A' + QString(width - 1, '0') : QString(width, '0');
    const QString form =
        letters ? "[A-Z]" + QString("[0-9A-Z]").repeated(width - 1) : QString("[0-9]").repeated(width);
    return store
        .readValue(QString("SELECT %1 FROM %2 WHERE %1>=? AND %1<=? AND length(%1)=? AND substr(%1,?) GLOB ? "
                           "ORDER BY %1 DESC LIMIT 1")
                       .arg(series.key, series.table),
                   {head + lowest, head + QString(width, letters ? 'Z' : '9'), int(head.size()) + width,
                    int(head.size()) + 1, form})
        .text()
        .mid(head.size());
}

/// The first serial number after the counter's that no document has passed.
QString free(Store &store, const Series &series, const QString &head, const QString &last) {
    QString serial = following(last);
    for (;;) {
        const QString highest = highestStored(store, series, head, serial);
        if (highest < serial) return serial;
        serial = following(highest);
    }
}

/// The tables of counters have one row, which the first number makes.
void setCounter(Store &store, const char *table, const char *field, const Value &last) {
    if (store.execute(QString("UPDATE %1 SET %2=?").arg(table, field), {last}) == 0)
        store.insert(table, Row{{field, last}});
}

/// The prefix as wide as the series has it. It never begins with a blank, which would get lost wherever the
/// number is kept or typed.
QString prefixOf(const QString &typed, int size) {
    QString prefix = typed.leftJustified(size, ' ', true);
    for (QChar &character : prefix) {
        if (character != ' ') break;
        character = '0';
    }
    return prefix;
}

QString oneRowSeries(Store &store, const Series &series, const QString &prefix, int width, Draw draw) {
    const auto next = [&] {
        const QString last =
            store.readValue(QString("SELECT %1 FROM %2 ORDER BY id").arg(series.counter, series.counters))
                .text();
        return prefix + free(store, series, prefix, serialIn(last, int(prefix.size()), width));
    };
    if (draw == Draw::Peek) return next();
    QString number;
    store.write([&] {
        number = next();
        setCounter(store, series.counters, series.counter, number);
    });
    return number;
}
}

QString getbotno(Store &store, Document document, const QString &prefix, Draw draw) {
    return oneRowSeries(store, seriesOf(document), prefixOf(prefix, 1), 5, draw);
}

QString getbotno2(Store &store, Document document, const QString &prefix, Draw draw) {
    return oneRowSeries(store, seriesOf(document), prefixOf(prefix, 1), 6, draw);
}

QString getbotno3(Store &store, Document document, const QString &prefix, Draw draw) {
    return oneRowSeries(store, seriesOf(document), prefixOf(prefix, 1), 9, draw);
}

std::optional<Document> documentCountedIn(const QString &counter) {
    for (const Series &series : allSeries)
        if (counter.toLower() == QLatin1String(series.counter)) return series.document;
    return std::nullopt;
}

QString getbotnom(Store &store, Document document, const QString &prefix, Draw draw) {
    return oneRowSeries(store, seriesOf(document), prefixOf(prefix, 2), 7, draw);
}

QString getbotn(Store &store, Document document, const QString &prefix, const QString &period, int digits,
                Draw draw) {
    const Series &series = seriesOf(document);
    Row last;
    const auto next = [&] {
        last = store.readOne(QString("SELECT id, seqno FROM %1 WHERE substr(seqno,1,?)=? AND length(seqno)=? "
                                     "ORDER BY seqno DESC LIMIT 1")
                                 .arg(series.periods),
                             {int(period.size()), period, int(period.size()) + digits});
        const QString serial = last ? last["seqno"].text().mid(period.size()) : QString();
        return free(store, series, prefix + period, serialIn(serial, 0, digits));
    };
    if (draw == Draw::Peek) return prefix + period + next();
    QString serial;
    store.write([&] {
        serial = next();
        if (last) {
            store.execute(QString("UPDATE %1 SET seqno=? WHERE id=?").arg(series.periods),
                          {period + serial, last["id"]});
        } else {
            store.insert(series.periods, Row{{"seqno", period + serial}});
        }
    });
    return prefix + period + serial;
}

qint64 getusesno(Store &store) {
    qint64 number = 0;
    store.write([&] {
        number = store.readValue("SELECT usesno FROM seqno ORDER BY id").integer() + 1;
        setusesno(store, number);
    });
    return number;
}

void setusesno(Store &store, Decimal number) {
    store.write([&] { setCounter(store, "seqno", "usesno", number); });
}

namespace {
enum class Form { Typed, Serial, Code, Day, Month };

Form formOf(const Settings &settings, const Series &series) {
    const QChar mode = settings.raw(series.mode).leftJustified(1, ' ').front();
    if (mode == '0') return Form::Serial;
    if (mode < '2') return Form::Typed;
    if (series.document == Document::Prepayment) return mode == '2' ? Form::Code : Form::Typed;
    if (!*series.periods) return Form::Typed;
    return mode == '2' ? Form::Day : Form::Month;
}

QString number(Store &store, const Settings &settings, Document document, QDate date, Draw draw) {
    const Series &series = seriesOf(document);
    const Form form = formOf(settings, series);
    const QString year = fourDigitYear(date, usesRepublicYears(settings));
    const QString prefix = settings.raw(series.prefix);
    switch (form) {
    case Form::Typed: break;
    case Form::Serial: return getbotno(store, document, prefix, draw);
    case Form::Code: return getbotnom(store, document, settings.raw(Setting::num_prepay_code), draw);
    case Form::Day: return getbotn(store, document, "", year + date.toString("MMdd"), 2, draw);
    case Form::Month:
        return getbotn(store, document, document == Document::Purchase ? "B" : prefixOf(prefix, 1),
                       year.right(2) + date.toString("MM"), 4, draw);
    }
    return {};
}
}

bool numberIsTyped(const Settings &settings, Document document) {
    return formOf(settings, seriesOf(document)) == Form::Typed;
}

QString peekNumber(Store &store, const Settings &settings, Document document, QDate date) {
    return number(store, settings, document, date, Draw::Peek);
}

QString takeNumber(Store &store, const Settings &settings, Document document, QDate date) {
    return number(store, settings, document, date, Draw::Take);
}

QString takeSerialNumber(Store &store, const Settings &settings, Document document, QDate date) {
    if (!numberIsTyped(settings, document)) return takeNumber(store, settings, document, date);
    return getbotno(store, document, settings.raw(seriesOf(document).prefix), Draw::Take);
}
