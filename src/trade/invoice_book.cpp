#include "trade/invoice_book.h"
#include "core/numbers.h"
#include <QRegularExpression>

namespace {
QString digits(qint64 number) { return QString::number(number).rightJustified(8, u'0').right(8); }

QString noBook(const Settings &settings) {
    const QString key = settings.text(Setting::inv_current_roll);
    if (key.isEmpty()) return "S 尚未選用發票號碼,請按「發票」購買或更換";
    return QString("S 發票購買序號設定有誤,請檢查<%1>").arg(key);
}
}

InvoicePeriod InvoicePeriod::of(QDate day) {
    const QDate first(day.year(), (day.month() - 1) / 2 * 2 + 1, 1);
    return {first, first.addMonths(2).addDays(-1)};
}

InvoicePeriod InvoicePeriod::ofBook(const Row &book) {
    const auto firstDay = [&](const char *field) {
        const QString month = book[field].text();
        return QDate(month.chopped(qMin(2, int(month.size()))).toInt() + 1911, month.right(2).toInt(), 1);
    };
    return {firstDay("brecpmoth"), firstDay("erecpmoth").addMonths(1).addDays(-1)};
}

QString InvoicePeriod::month(QDate day) {
    return QString::number(day.year() - 1911) + QString::number(day.month()).rightJustified(2, u'0');
}

/// One of the two ranges of a book.
struct InvoiceBooks::Range {
    QString track, first, last;
    qint64 issued = 0; ///< the last number issued
    const char *counter = nullptr;

    bool complete() const { return !track.isEmpty() && !first.isEmpty() && !last.isEmpty(); }
    qint64 end() const { return last.toLongLong(); }
};

InvoiceBooks::Range InvoiceBooks::rangeOf(const Row &book, InvoiceKind kind) const {
    const bool shared = !m_shop.settings.is(Setting::inv_shared_track, '0');
    const bool three = !shared && (book["rfixmark"].on() || kind == InvoiceKind::ThreePartForm);
    Range range = three ? Range{book["rphead3"].text(), book["init3"].text(), book["final3"].text(),
                                book["nowcount3"].text().toLongLong(), "nowcount3"}
                        : Range{book["rphead2"].text(), book["init2"].text(), book["final2"].text(),
                                book["nowcount2"].text().toLongLong(), "nowcount2"};
    // The other range, another book, or sales taken over from elsewhere may have used numbers of this one.
    const QString highest = used("max", range.track + digits(range.issued + 1), range.track + range.last);
    if (!highest.isEmpty()) range.issued = highest.mid(range.track.size()).toLongLong();
    return range;
}

QString InvoiceBooks::used(const char *extreme, const QString &from, const QString &to) const {
    const QString one = "SELECT %1(recpno) AS recpno FROM %2 WHERE recpno>=?1 AND recpno<=?2";
    return m_shop.store
        .readValue(QString("SELECT %1(recpno) FROM (%2 UNION ALL %3)")
                       .arg(extreme, one.arg(extreme, "outp"), one.arg(extreme, "preout")),
                   {from, to})
        .text();
}

Row InvoiceBooks::current() const {
    const QString key = m_shop.settings.text(Setting::inv_current_roll);
    return key.isEmpty() ? Row() : m_shop.store.find("recpseq", "tradeno", key);
}

QString InvoiceBooks::next(InvoiceKind kind) const {
    const Row book = current();
    if (!book) return {};
    const Range range = rangeOf(book, kind);
    return range.track + digits(range.issued + 1);
}

/// The book and range that numbers would come from, or why they can't.
struct InvoiceBooks::Source {
    Row book;
    Range range;
    std::optional<QString> problem;
};

InvoiceBooks::Source InvoiceBooks::prepare(InvoiceKind kind, QDate day, int count) const {
    const bool form = kind != InvoiceKind::Roll;
    const Row book = current();
    if (!book && !form) return {{}, {}, noBook(m_shop.settings)};
    const Range range = book ? rangeOf(book, kind) : Range();
    const auto refused = [&](const QString &problem) { return Source{book, range, problem}; };

    if (!range.complete())
        return refused("S 發票資料設定有誤,請重新確認" + QString(!form                           ? ""
                                                                 : book && book["rfixmark"].on() ? "02"
                                                                                                 : "03"));
    const QString month = InvoicePeriod::month(day);
    if (month != book["brecpmoth"].text() && month != book["erecpmoth"].text())
        return refused("S 發票購買序號不屬於此銷貨月份,請檢查");
    if (range.issued + count > range.end()) return refused("S發票號碼已用完,請輸入另一組新的號碼");
    return {book, range, {}};
}

std::optional<QString> InvoiceBooks::refusal(InvoiceKind kind, QDate day, int count) const {
    return prepare(kind, day, count).problem;
}

QStringList InvoiceBooks::take(InvoiceKind kind, QDate day, int count) {
    QStringList numbers;
    m_shop.store.write([&] {
        auto [book, range, problem] = prepare(kind, day, count);
        if (problem) throw Refusal(*problem);
        while (numbers.size() < count) numbers << range.track + digits(++range.issued);
        Row after = book;
        after.set(range.counter, digits(range.issued));
        if (range.issued == range.end()) after.set("clsmark", 1);
        m_shop.store.update("recpseq", book, after);
    });
    return numbers;
}

QString InvoiceBooks::buy(InvoiceNumbers numbers) {
    static const QRegularExpression track("^[A-Z]{2}$"), number("^[0-9]{1,8}$");
    numbers.track = numbers.track.trimmed().toUpper();
    if (!track.match(numbers.track).hasMatch() || !number.match(numbers.first).hasMatch() ||
        !number.match(numbers.last).hasMatch())
        throw Refusal("S 輸入資料不完整,請檢查");
    const qint64 first = numbers.first.toLongLong(), last = numbers.last.toLongLong();
    if (last < first) throw Refusal("W發票終止號碼不可小於啟始號碼");
    const QString company = m_shop.store.readValue("SELECT titleno FROM company ORDER BY id LIMIT 1").text();
    if (company.isEmpty()) throw Refusal("S 未設定餐廳編號,請檢查");

    const QDate today = m_shop.clock.today();
    const InvoicePeriod period = InvoicePeriod::of(today);
    Row book = m_shop.store.blank("recpseq");
    book.set("datadate", today);
    book.set("titleno", company);
    book.set("brecpmoth", InvoicePeriod::month(period.first));
    book.set("erecpmoth", InvoicePeriod::month(period.last));
    for (const char *part : {"3", "2"}) {
        const auto set = [&](const char *field, const QString &value) {
            book.set(std::string(field) + part, value);
        };
        set("rphead", numbers.track);
        set("init", digits(first));
        set("final", digits(last));
        set("nowcount", digits(qMax(first - 1, qint64(0))));
    }
    m_shop.store.write([&] {
        const QString prefix = m_shop.settings.raw(Setting::num_inv_roll_prefix);
        book.set("tradeno", getbotno(m_shop.store, Document::InvoiceBook, prefix, Draw::Take));
        m_shop.store.insert("recpseq", book);
        recordPeriod(m_shop.store, book);
        use(book["tradeno"].text());
    });
    return book["tradeno"].text();
}

void InvoiceBooks::use(const QString &key) {
    const QString before = m_shop.settings.raw(Setting::inv_current_roll);
    m_shop.settings.set(Setting::inv_current_roll, key);
    try {
        m_shop.settings.save();
    } catch (...) {
        m_shop.settings.set(Setting::inv_current_roll, before);
        throw;
    }
}

void InvoiceBooks::adjust(const QString &lastIssued) {
    static const QRegularExpression eightDigits("^[0-9]{8}$");
    if (!eightDigits.match(lastIssued).hasMatch())
        throw Refusal("S 新的購買序號未輸入或輸入長度不為8碼,請檢查");
    m_shop.store.write([&] {
        const Row book = current();
        if (!book) throw Refusal(noBook(m_shop.settings));
        // A number is issued once only: none from here to the end of the book may have been used.
        const QString track = book["rphead2"].text(), next = track + digits(lastIssued.toLongLong() + 1);
        const QString issued = used("min", next, qMax(next, track + book["final2"].text()));
        if (!issued.isEmpty()) throw Refusal(QString("S 發票號碼:%1已開過,請檢查").arg(issued));
        Row after = book;
        after.set("nowcount2", lastIssued);
        m_shop.store.update("recpseq", book, after);
    });
}

void InvoiceBooks::recordPeriod(Store &store, const Row &book) {
    const InvoicePeriod period = InvoicePeriod::ofBook(book);
    const Value month = book["erecpmoth"];
    store.write([&] {
        if (!store.find("rphead", "monthno", month))
            store.insert("rphead", {{"monthno", month}, {"rpbdate", period.first}, {"rpedate", period.last}});
        for (const char *kind : {"2", "3"}) {
            const Value track = book[std::string("rphead") + kind];
            if (store.readOne("SELECT id FROM rphitem WHERE monthno=? AND taxtype=? AND recphead=?",
                              {month, kind, track}))
                continue;
            const Decimal line =
                store.readValue("SELECT max(line_no) FROM rphitem WHERE monthno=?", {month}).number();
            store.insert("rphitem", {{"monthno", month},
                                     {"rpbdate", period.first},
                                     {"rpedate", period.last},
                                     {"line_no", line + 1},
                                     {"taxtype", kind},
                                     {"recphead", track}});
        }
    });
}

QString InvoiceBooks::serviceAddress(const QString &base, const InvoicePeriod &period) {
    const QString begin = InvoicePeriod::month(period.first), end = InvoicePeriod::month(period.last);
    return base.trimmed() + "getrecpseq.aspx?y=" + begin.left(3) + "&bm=" + begin.mid(3, 2) +
           "&em=" + end.mid(3, 2);
}

std::optional<InvoiceNumbers> InvoiceBooks::serviceAnswer(const QString &text) {
    // NO:AB,10000000,10000049 and the kind of invoice; separators aren't fixed.
    static const QRegularExpression answer("NO:([A-Z]{2}).(\\d{8}).(\\d{8})");
    const auto found = answer.match(text);
    if (!found.hasMatch()) return {};
    return InvoiceNumbers{found.captured(1), found.captured(2), found.captured(3)};
}
