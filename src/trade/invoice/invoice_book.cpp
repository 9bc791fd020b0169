/*
 * Keeps the books of invoice numbers: checks and stores them, hands out their numbers and changes
 * which one is in use. A new book goes through admit() and an edited one through correct(); both
 * bring it into a uniform shape with tidy() and record its period. Numbers come from the book that
 * the setting inv_current_roll names: rangeOf() picks one of its two ranges and works out the last
 * number issued, prepare() says whether more may follow, and take() advances the stored counter.
 * The counter isn't trusted alone, as it is compared with the numbers that were really used in the
 * period.
 */
#include "trade/invoice/invoice_book.h"
#include "base/dates.h"
#include "core/format.h"
#include "core/numbers.h"
#include "trade/invoice/invoice_use.h"
#include "trade/sale/new_sale.h"
#include <QRegularExpression>
#include <set>

namespace {
QString digits(qint64 number) { return NumberRange::digits(number); }

/// The counter of a range from which nothing is issued yet.
qint64 unusedCounter(const NumberRange &range) { return qMax(range.first - 1, qint64(0)); }

void checkCounter(const NumberRange &range, qint64 counter) {
    if (counter < unusedCounter(range))
        throw Refusal("S 目前號碼不可小於" + digits(unusedCounter(range)) + "(啟始號碼減一),請檢查");
}

/// The last number issued, as somebody types it.
void checkTypedCounter(const NumberRange &range, qint64 counter) {
    // The upper end itself is allowed and means that the book is used up.
    checkCounter(range, counter);
    if (counter > range.last)
        throw Refusal("S 目前號碼不可大於終止號碼" + digits(range.last) +
                      ",請檢查\n(若已換用新的發票,請先按「購買設定」輸入那一本)");
}

/// Refuses a range that was typed once more in another period: its numbers would be issued twice. Tracks come
/// back after years, so of the books before this one only those of the last twelve months count.
void checkOtherPeriods(Store &store, const Row &book) {
    const InvoicePeriod period = InvoicePeriod::ofBook(book);
    // Only the three-part range is compared, so this must run while that is the range being
    // entered. The other books are checked with both of theirs.
    const NumberRange range = NumberRange::ofBook(book, "3");
    for (const Row &other : store.read("SELECT * FROM recpseq WHERE (rphead2=? OR rphead3=?) AND tradeno<>?",
                                       {range.track, range.track, book["tradeno"]})) {
        const InvoicePeriod taken = InvoicePeriod::ofBook(other);
        const bool samePeriod = taken.first <= period.last && period.first <= taken.last;
        // Books whose periods overlap this one are passed over; rangeOf() copes with those by
        // skipping the numbers already used. For a period from 1 March 2024, a book that ended on
        // 28 February 2023 is too old to count, while one that ended on 30 April 2023 does. Later
        // periods count without limit.
        if (!taken.last.isValid() || samePeriod || taken.last < period.first.addYears(-1)) continue;
        const NumberRange two = NumberRange::ofBook(other, "2"), three = NumberRange::ofBook(other, "3");
        if (!range.meets(two) && !range.meets(three)) continue;
        const UsedNumbers used(store, taken);
        // Decides the advice only: a book with used numbers can be cut short after the last one,
        // whereas one without any probably just has wrong months. A clash with a later period gets
        // no advice.
        const bool begun = used.lowest(two) || used.lowest(three);
        QString wayOut;
        if (taken.last < period.first)
            wayOut = QString("\n若是上期的號碼,不可再用,請輸入本期的號碼。") +
                     (begun ? "若確定是本期配到、上期提早輸入的,"
                              "請到「發票配號資料」把那一本的終止號碼改成最後開出的號碼,再輸入其餘的"
                            : "那一本還沒有開過發票,若是月份有誤,請到後檯的「發票配號資料」更正");
        throw Refusal(
            QString("S 這些號碼已經在%1~%2的發票內(購買序號%3),不可重複使用,請檢查")
                .arg(other["brecpmoth"].text(), other["erecpmoth"].text(), other["tradeno"].text()) +
            wayOut);
    }
}

/// Checks the months and the three-part range of a book, and writes the range as books keep it.
void tidy(Row &book) {
    static const QRegularExpression track("^[A-Z]{2}$"), number("^[0-9]{1,8}$");
    const auto fits = [&](const char *field, const QRegularExpression &pattern) {
        // Writes the cleaned text back into the book even though it looks like a mere test; the
        // code below reads it from there.
        book.set(field, book[field].text().trimmed().toUpper());
        return pattern.match(book[field].text()).hasMatch();
    };
    // At most eight digits pass, so the conversions to numbers further down can't overflow. Only
    // the counter may be left blank.
    if (!fits("rphead3", track) || !fits("init3", number) || !fits("final3", number) ||
        !(fits("nowcount3", number) || book["nowcount3"].isBlank()))
        throw Refusal("S 輸入資料不完整,請檢查");
    const NumberRange range = NumberRange::ofBook(book, "3");
    if (range.last < range.first) throw Refusal("W發票終止號碼不可小於啟始號碼");
    const QString begin = book["brecpmoth"].text(), end = book["erecpmoth"].text();
    const InvoicePeriod period = InvoicePeriod::of(begin, end);
    // Each month is written out again and compared with what was typed. That refuses a text which
    // can be read as a month but isn't in the books' own form, which prepare() relies on when it
    // compares months as text.
    if (!period.first.isValid() || !period.last.isValid() || begin != InvoicePeriod::month(period.first) ||
        end != InvoicePeriod::month(period.last) || period.last < period.first)
        throw Refusal("S 始迄月份輸入有問題,請檢查");

    const QString counter = book["nowcount3"].text();
    // Only the lower end is checked here. Callers check the upper one with checkTypedCounter()
    // when the counter was typed.
    if (!counter.isEmpty()) checkCounter(range, counter.toLongLong());
    book.set("init3", digits(range.first));
    book.set("final3", digits(range.last));
    book.set("nowcount3", digits(counter.isEmpty() ? unusedCounter(range) : counter.toLongLong()));
}

/// Nothing for what happens every day, such as a form that was spoilt.
std::optional<QString> questionOfSkipping(qint64 skipped) {
    // Exactly ten are still passed over in silence, and so is a negative number, which arises when
    // the typed number lies before the last one issued.
    if (skipped <= 10) return {};
    return QString("N這樣會跳過 %1 個還沒開出的號碼,以後的發票接在後面開,跳過的不會再用。\n"
                   "請核對有沒有打錯。號碼其實已經開出(還原過備份)時,請選「是」。\n是否確定?")
        .arg(skipped);
}

/// A book has each of these fields twice, with a 3 and with a 2 after the name.
const std::string rangeFields[] = {"rphead", "init", "final", "nowcount"};

QString noBook(const Settings &settings) {
    // Two cases: no book was ever chosen, or the key that is set finds no row.
    const QString key = settings.text(Setting::inv_current_roll);
    if (key.isEmpty()) return "S 尚未選用發票號碼,請按「發票」購買或更換";
    return QString("S 發票購買序號設定有誤,請檢查<%1>").arg(key);
}
}

InvoicePeriod InvoicePeriod::of(QDate day) {
    // The integer division brings both months of a pair to the odd one: for August, 7 / 2 * 2 + 1
    // gives 7, so the period runs from 1 July to 31 August. November and December stay in their
    // own year.
    const QDate first(day.year(), (day.month() - 1) / 2 * 2 + 1, 1);
    return {first, first.addMonths(2).addDays(-1)};
}

InvoicePeriod InvoicePeriod::of(const QString &firstMonth, const QString &lastMonth) {
    return {monthOf(firstMonth), monthOf(lastMonth).addMonths(1).addDays(-1)};
}

InvoicePeriod InvoicePeriod::ofBook(const Row &book) {
    const InvoicePeriod named = of(book["brecpmoth"].text(), book["erecpmoth"].text());
    // Both months readable, or neither, is returned as it stands. With just one, the two-month
    // period around it is taken: 11302 alone gives 1 January to 29 February 2024.
    if (named.first.isValid() == named.last.isValid()) return named;
    return of(named.first.isValid() ? named.first : named.last);
}

QString InvoicePeriod::month(QDate day) {
    return QString::number(republicYear(day)) + QString::number(day.month()).rightJustified(2, u'0');
}

/// One of the two ranges of a book.
struct InvoiceBooks::Range : NumberRange {
    qint64 issued = 0;   ///< the last number issued
    std::string counter; ///< its field
    bool complete = false;
};

InvoiceBooks::Range InvoiceBooks::rangeOf(const Row &book, InvoiceKind kind) const {
    const bool shared = !m_shop.settings.is(Setting::inv_shared_track, '0');
    // With a shared track every kind draws on the two-part range. Otherwise the three-part range
    // serves three-part forms, and all kinds when the book has rfixmark set.
    const bool three = !shared && (book["rfixmark"].on() || kind == InvoiceKind::ThreePartForm);
    const std::string group = three ? "3" : "2";
    Range range{NumberRange::ofBook(book, group), 0, "nowcount" + group};
    range.complete =
        !range.track.isEmpty() && !book["init" + group].isBlank() && !book["final" + group].isBlank();
    // A blank counter, or one below the range, is raised to the state in which nothing is issued.
    range.issued = qMax(book[range.counter].text().toLongLong(), unusedCounter(range));
    // The other range, another book, or sales taken over from elsewhere may have used numbers of this one.
    const UsedNumbers used(m_shop.store, InvoicePeriod::ofBook(book));
    // With a counter at 10000004 and a sale that already bears 10000007, the last number issued is
    // 10000007 and the next one 10000008. The unused ones between are given up.
    range.issued = used.highest({range.track, range.issued + 1, range.last}).value_or(range.issued);
    return range;
}

Row InvoiceBooks::current() const {
    const QString key = m_shop.settings.text(Setting::inv_current_roll);
    return key.isEmpty() ? Row() : m_shop.store.find("recpseq", "tradeno", key);
}

QString InvoiceBooks::next(InvoiceKind kind) const {
    const Row book = current();
    if (!book) return {};
    const Range range = rangeOf(book, kind);
    // For display only. It checks neither the month nor whether the range is complete, so
    // prepare() may still refuse the number shown here.
    return range.issued < range.last ? range.invoice(range.issued + 1) : "已用完";
}

qint64 InvoiceBooks::left(InvoiceKind kind) const {
    const Row book = current();
    if (!book) return 0;
    const Range range = rangeOf(book, kind);
    // A stored counter can lie beyond the end of the range, and that must not show as a negative
    // count.
    return qMax(range.last - range.issued, qint64(0));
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
    // A missing book gets its own message only for the roll. For the forms it goes on with an
    // empty range, which is refused as incomplete below.
    if (!book && !form) return {{}, {}, noBook(m_shop.settings)};
    const Range range = book ? rangeOf(book, kind) : Range();
    const auto refused = [&](const QString &problem) { return Source{book, range, problem}; };

    if (!range.complete)
        return refused("S 發票資料設定有誤,請重新確認" + QString(!form                           ? ""
                                                                 : book && book["rfixmark"].on() ? "02"
                                                                                                 : "03"));
    const QString month = InvoicePeriod::month(day);
    // Compares with the first and the last month only, which is enough for a period of two months.
    if (month != book["brecpmoth"].text() && month != book["erecpmoth"].text())
        return refused("S 發票購買序號不屬於此銷貨月份,請檢查\n銷貨日期:" + dateText(m_shop.settings, day));
    // With 10000049 as the last number and 10000047 issued, two more are allowed and three are
    // not.
    if (range.issued + count > range.last) return refused("S發票號碼已用完,請輸入另一組新的號碼");
    return {book, range, {}};
}

std::optional<QString> InvoiceBooks::refusal(InvoiceKind kind, QDate day, int count) const {
    // Reserves nothing, so the answer may be out of date by the time the numbers are taken; take()
    // asks again for itself.
    return prepare(kind, day, count).problem;
}

QStringList InvoiceBooks::take(InvoiceKind kind, QDate day, int count) {
    QStringList numbers;
    m_shop.store.write([&] {
        // Has to be inside write(), so that the counter is read and advanced in one go. Outside,
        // two callers could read the same value and get the same numbers.
        auto [book, range, problem] = prepare(kind, day, count);
        if (problem) throw Refusal(*problem);
        while (numbers.size() < count) numbers << range.invoice(++range.issued);
        Row after = book;
        after.set(range.counter, digits(range.issued));
        // Closes the book together with its last number.
        if (range.issued == range.last) after.set("clsmark", 1);
        m_shop.store.update("recpseq", book, after);
    });
    return numbers;
}

void InvoiceBooks::checkTypedEnds(const QString &first, const QString &last) {
    const QString from = first.trimmed(), to = last.trimmed();
    const bool complete =
        !from.isEmpty() && from.toLongLong() <= to.toLongLong(); // else it is refused for that
    // Catches 1000000 to 10000049, where the first end lacks a digit. If the last end lacks one,
    // it is the smaller number, and tidy() refuses the range for that.
    if (complete && from.size() != to.size()) throw Refusal("S 啟始號碼與終止號碼的位數不同,請檢查");
}

void InvoiceBooks::admit(Row &book) {
    Store &store = m_shop.store;
    // Comes first, because everything below expects cleaned texts, a valid period and a counter
    // that is filled in.
    tidy(book);
    checkTypedCounter(NumberRange::ofBook(book, "3"), book["nowcount3"].text().toLongLong());
    checkOtherPeriods(store, book);
    if (book["titleno"].isBlank())
        book.set("titleno", store.readValue("SELECT titleno FROM company ORDER BY id LIMIT 1").text());
    if (book["titleno"].isBlank()) throw Refusal("S 未設定餐廳編號,請檢查");
    if (book["datadate"].isBlank()) book.set("datadate", m_shop.clock.today());
    // Both ranges start out the same, counter included. This must follow tidy(), and precede
    // recordPeriod(), which reads the tracks of both.
    for (const std::string &field : rangeFields) book.set(field + "2", book[field + "3"]);
    recordPeriod(store, book);
}

Row InvoiceBooks::add(const InvoicePeriod &period, const InvoiceNumbers &numbers) {
    Store &store = m_shop.store;
    Row book = store.blank("recpseq");
    book.set("brecpmoth", InvoicePeriod::month(period.first));
    book.set("erecpmoth", InvoicePeriod::month(period.last));
    book.set("rphead3", numbers.track);
    book.set("init3", numbers.first);
    book.set("final3", numbers.last);
    store.write([&] {
        // Goes before the key is drawn, so a refused book doesn't use one up.
        admit(book);
        const QString prefix = m_shop.settings.raw(Setting::num_inv_roll_prefix);
        book.set("tradeno", getbotno(store, Document::InvoiceBook, prefix, Draw::Take));
        store.insert("recpseq", book);
    });
    return book;
}

void InvoiceBooks::correct(const Row &before, Row &after) {
    const NumberRange old = NumberRange::ofBook(before, "3");
    // Looked at before anything changes: only a two-part range that equalled the old three-part
    // one follows the edit; one of its own is left alone.
    const bool twins = old == NumberRange::ofBook(before, "2");
    const auto unused = [&](const char *counter) {
        return before[counter].text().toLongLong() <= unusedCounter(old);
    };
    const bool counterTyped = after["nowcount3"] != before["nowcount3"];
    // A counter that has issued nothing starts again at the first number, which may have changed.
    if (!counterTyped && unused("nowcount3")) after.set("nowcount3", "");
    tidy(after);
    const NumberRange range = NumberRange::ofBook(after, "3");
    if (counterTyped) checkTypedCounter(range, after["nowcount3"].text().toLongLong());
    if (range != old) checkOtherPeriods(m_shop.store, after); // wrong months can always be corrected
    if (twins) {
        // The two-part counter is overwritten only if it was typed anew or had issued nothing.
        // Otherwise it keeps its own place, as its numbers are already on invoices.
        for (const std::string &field : rangeFields)
            if (field != "nowcount" || counterTyped || unused("nowcount2"))
                after.set(field + "2", after[field + "3"]);
        // A kept counter may now lie before a range that was moved up, so it is lifted to just
        // before the first number.
        const qint64 lowest = unusedCounter(NumberRange::ofBook(after, "2"));
        if (after["nowcount2"].text().toLongLong() < lowest) after.set("nowcount2", digits(lowest));
    }
    recordPeriod(m_shop.store, after);
}

InvoicePeriod InvoiceBooks::now() const { return InvoicePeriod::of(presentBusinessDay(m_shop)); }

std::optional<QString> InvoiceBooks::earlyQuestion(int pages) const {
    constexpr int lastDays = 10;
    const Row book = current();
    // The question is asked only if the book in use ends with the present period and fewer than
    // ten days remain: for a period to 31 August, from 22 August on.
    const QDate end = now().last;
    if (!book || InvoicePeriod::ofBook(book).last != end ||
        presentBusinessDay(m_shop).daysTo(end) >= lastDays)
        return {};
    // The smaller of the two, since a range that is nearly used up is reason enough to buy now.
    const qint64 unused = std::min(left(InvoiceKind::ThreePartForm), left(InvoiceKind::Roll));
    if (unused < std::max(pages, 1)) return {};
    return QString("N使用中的發票還有 %1 張,可以開到 %2。\n"
                   "現在輸入的號碼會從下一張發票就開始使用,只能是本期的。\n"
                   "下一期的號碼請到後檯「電子發票傳輸」的「發票配號資料」事先輸入,到時候再更換。\n"
                   "輸入的是本期的號碼,要馬上換用嗎?")
        .arg(unused)
        .arg(dateText(m_shop.settings, end));
}

QString InvoiceBooks::buy(const InvoiceNumbers &numbers) {
    QString key;
    m_shop.store.write([&] {
        key = add(now(), numbers)["tradeno"].text();
        // Inside write() on purpose: if the setting can't be saved, the exception leaves write()
        // too, and buy() doesn't report a book that isn't in use.
        use(key);
    });
    return key;
}

void InvoiceBooks::use(const QString &key) {
    const QString before = m_shop.settings.raw(Setting::inv_current_roll);
    m_shop.settings.set(Setting::inv_current_roll, key);
    try {
        m_shop.settings.save();
    } catch (...) {
        // Puts the old key back, so that the running program doesn't go on with a book that the
        // saved settings don't name.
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
        NumberRange ahead = NumberRange::ofBook(book, "2");
        // Must see the whole range, so it comes before the start is moved.
        checkTypedCounter(ahead, lastIssued.toLongLong());
        // A number is issued once only: none from here to the end of the book may have been used.
        ahead.first = lastIssued.toLongLong() + 1;
        // Going back is possible as long as nothing after the typed number was used. With 10000019
        // typed and 10000030 on an invoice, it is refused.
        if (const auto issued = UsedNumbers(m_shop.store, InvoicePeriod::ofBook(book)).lowest(ahead))
            throw Refusal(QString("S 發票號碼:%1已開過,請檢查").arg(ahead.invoice(*issued)));
        Row after = book;
        after.set("nowcount2", lastIssued);
        m_shop.store.update("recpseq", book, after);
    });
}

std::optional<QString> InvoiceBooks::skipQuestion(const Row &book, const QString &lastIssued) const {
    const Range range = book ? rangeOf(book, InvoiceKind::Roll) : Range();
    const qint64 typed = lastIssued.toLongLong();
    // A number beyond the end gets no question, because adjust() refuses it anyway. With 10000009
    // issued, typing 10000019 skips ten and passes, 10000020 asks.
    return typed <= range.last ? questionOfSkipping(typed - range.issued) : std::nullopt;
}

std::optional<QString> InvoiceBooks::skipQuestion(const Row &sale) const {
    const Row book = bookOf(m_shop.store, sale);
    if (!book) return {};
    qint64 skipped = 0;
    for (const InvoiceKind kind : {InvoiceKind::ThreePartForm, InvoiceKind::Roll}) {
        const Range range = rangeOf(book, kind);
        const std::vector<qint64> ahead = numbersIn(sale["recpno"].text() + '/' + sale["rem"].text(),
                                                    {range.track, range.issued + 1, range.last});
        // The set drops a number that stands in both fields, which would otherwise be subtracted
        // twice.
        const std::set<qint64> typed(ahead.begin(), ahead.end());
        if (!typed.empty())
            skipped = std::max(skipped, *typed.rbegin() - range.issued - qint64(typed.size()));
    }
    return questionOfSkipping(skipped);
}

void InvoiceBooks::recordPeriod(Store &store, const Row &book) {
    const InvoicePeriod period = InvoicePeriod::ofBook(book);
    const Value month = book["erecpmoth"];
    store.write([&] {
        // Adds only what is missing, so it can run again for the same book. A period that is there
        // already keeps its dates.
        if (!store.find("rphead", "monthno", month))
            store.insert("rphead", {{"monthno", month}, {"rpbdate", period.first}, {"rpedate", period.last}});
        for (const char *kind : {"2", "3"}) {
            const Value track = book[std::string("rphead") + kind];
            if (store.readOne("SELECT id FROM rphitem WHERE monthno=? AND taxtype=? AND recphead=?",
                              {month, kind, track}))
                continue;
            // Read anew for each track, so the second one gets the line after the first.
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
    // The cuts rely on a year of three digits: 11301 and 11302 give y=113, bm=01 and em=02. The
    // base is used as it is, so it has to bring its own final slash.
    return base.trimmed() + "getrecpseq.aspx?y=" + begin.left(3) + "&bm=" + begin.mid(3, 2) +
           "&em=" + end.mid(3, 2);
}

std::optional<InvoiceNumbers> InvoiceBooks::serviceAnswer(const QString &text) {
    // NO:AB,10000000,10000049 and the kind of invoice; separators aren't fixed.
    static const QRegularExpression answer("NO:([A-Z]{2}).(\\d{8}).(\\d{8})");
    // Finds the pattern anywhere in the answer. Whether the numbers make a sound range is left to
    // tidy(), when the book is added.
    const auto found = answer.match(text);
    if (!found.hasMatch()) return {};
    return InvoiceNumbers{found.captured(1), found.captured(2), found.captured(3)};
}
