/*
 * Produces two invoice reports from the sales that salesWithInvoice finds: a list of valid or
 * voided invoices, and a monthly page per track and till for two-part invoices. The monthly report
 * first gathers sales into Day entries by track, till, book and day, then pagesOf merges the books
 * or keeps them apart, and twoPartDays turns each page into 31 rows. Tax is carried unrounded
 * through these steps and rounded only against a running total, so the order of pages and days
 * matters. The totals are added last, from the finished rows.
 */
#include "base/dates.h"
#include "framework/printing/report_window.h"
#include "trade/invoice/invoice_use.h"
#include "trade/sale/tax.h"
#include <array>

using namespace field;
using enum ReportColumn::Show;

namespace {

bool isTwoPart(const Row &sale) { return taxKindOf(sale) == TaxKind::Included; }
// The options are numbered from 1 in the order of the field, so 2 is the voided invoices.
bool listsVoided(const Row &chosen) { return chosen["state"].integer() == 2; }

Rows invoices(const Desk &desk, const Row &chosen, const Going &going) {
    const Shop &shop = desk.shop;
    const QString shift = keptOfShift(chosen["lcschno"].text().trimmed());
    const InvoiceState state = listsVoided(chosen) ? InvoiceState::Voided : InvoiceState::Valid;
    // Gives every row the same columns before the sale's values are taken over, and those set
    // afterwards replace what the sale brought.
    const Row blank = blankRow({"tradedate", "schno", "recpno", "taxamount", "outmark", "tradeno", "tax",
                                "tamount", "amount", "idno"});
    Rows rows;
    for (const Row &sale :
         salesWithInvoice(shop.store, chosen["xbeginno"].date(), chosen["xendno"].date(), state, going)) {
        // An empty shift is the start of any text, so leaving the field blank lists all shifts.
        if (!sale["schno"].text().startsWith(shift)) continue;
        Row &row = rows.emplace_back(blank);
        row.take(sale);
        row.set("outmark", 0);
        row.set("recpno", invoiceText(sale));
        // Other sales keep the tax and amount they were stored with. Only two-part ones, whose
        // price includes the tax, are split here, and only if the setting asks for it.
        if (!isTwoPart(sale) || !shop.settings.on(Setting::tax_included_show_tax)) continue;
        const Decimal tax = containedTax(taxableOf(sale), sale["taxrate"].number(), 0).rounded(0);
        // The net amount is what remains of the total after the rounded tax, so the two always add
        // up to it: 105 with a contained tax of 5 shows 100 and 5.
        row.set("amount", sale["tamount"].number() - tax);
        row.set("tax", tax);
    }
    return rows;
}

// Hands the chosen state to the layout as the text cstate, testing it the same way as the search
// does.
void nameState(const Desk &, const Row &chosen, ReportData &data) {
    data.values = joined(data.values, {{"cstate", listsVoided(chosen) ? "作廢發票" : "交易發票"}});
}

// Refuses if there is no company or its titleno is blank, so callers can use the row without
// checking it.
Row firstCompany(Store &store) {
    const Row company = store.readOne("SELECT * FROM company ORDER BY titleno LIMIT 1");
    if (!company || company["titleno"].isBlank()) throw Refusal("S 請輸入公司代號");
    return company;
}

/// The 31 days of one track at one till.
Rows emptyPage(const QString &track, const QString &till) {
    // Starts with every column empty, so that days without sales still have them all. The sums
    // below start as zero numbers instead, ready to be added up.
    Row day =
        blankRow({"dayno",     "brecpno",    "erecpno",  "cashpay",  "cpay",    "moneypay", "crdno",
                  "badrem",    "taxtype",    "rtradeno", "remark",   "tamount", "machno",   "badrec",
                  "taxamount", "taxamount0", "ramount1", "ramount2", "tax2",    "badlist",  "bookpage"});
    for (const char *sum : {"cashpay", "cpay", "moneypay", "tamount", "taxamount", "taxamount0", "ramount1",
                            "ramount2", "tax2"})
        day.set(sum, Decimal());
    day.set("taxtype", track);
    day.set("machno", till);
    // Shorter months have 31 rows too; the surplus ones simply stay empty. The index is one less
    // than the day number.
    Rows days(31, day);
    for (size_t at = 0; at < days.size(); ++at) days[at].set("dayno", QString::number(at + 1));
    return days;
}

/// What one track did at one till on one day.
struct Day {
    QString first, last; ///< voided numbers count
    bool sold = false;
    QStringList voided;
    Decimal total, taxable, tax;

    // Adds one sale, which must have at least one invoice number, as the first and last of its
    // list are read without a check. The numbers are compared as text, which orders them correctly
    // while track and length are the same.
    void add(const Row &sale, int decimals) {
        const QStringList numbers = invoiceNumbersOf(sale);
        first = first.isEmpty() ? numbers.first() : qMin(first, numbers.first());
        last = qMax(last, numbers.last());
        // A voided sale has widened the range by now, but adds nothing to the sums and does not
        // mark the day as sold.
        if (sale["outmark"].on()) return voided.append(numbers);
        sold = true;
        total += sale["tamount"].number();
        taxable += taxableOf(sale);
        // That of consumers is rounded once, in the sum: a small sale alone would come to none.
        const int places = sale["idno"].isBlank() ? 4 : decimals;
        // Three consumer sales with a contained tax of 0.4762 each add 1.4286 here. Rounded to
        // whole amounts one by one, they would add nothing.
        tax += containedTax(taxableOf(sale), sale["taxrate"].number(), places);
    }

    // Merges the same day of another book into this one. A day without numbers is skipped, because
    // its empty first number would sort before every real one and wipe out the start of the range.
    void add(const Day &other) {
        if (other.first.isEmpty()) return;
        first = first.isEmpty() ? other.first : qMin(first, other.first);
        last = qMax(last, other.last);
        sold |= other.sold;
        voided += other.voided;
        total += other.total;
        taxable += other.taxable;
        tax += other.tax;
    }

    // A day that had only voided numbers leaves its row without range and sums. The taxable part
    // goes into both taxamount and ramount1, and the rest of the total into ramount2. The tax is
    // left to twoPartDays, which needs the days before it.
    void writeInto(Row &row) const {
        if (!sold) return;
        row.set("brecpno", first);
        row.set("erecpno", last);
        row.set("tamount", total);
        row.set("taxamount", taxable);
        row.set("ramount1", taxable);
        row.set("ramount2", total - taxable);
    }
};

using Month = std::array<Day, 31>;
using Books = std::map<QString, Month>;
using Sold = std::map<std::pair<QString, QString>, Books>; ///< by track and till

/// Whether numbers that nobody used lie between what the books issued on one day.
bool leavesGaps(const Books &books) {
    // Compares the books day by day. A day on which at most one book issued numbers cannot show a
    // gap.
    for (size_t at = 0; at < Month().size(); ++at) {
        // The map sorts the ranges by their first number, so each one only has to be compared with
        // its neighbour.
        std::map<QString, QString> ranges; // the last number of each by its first
        for (const auto &[book, month] : books)
            if (!month[at].first.isEmpty()) ranges[month[at].first] = month[at].last;
        QString before;
        for (const auto &[first, last] : ranges) {
            // The track letters are cut off to compare the digits. If one range ends at
            // AB00000149, the next must begin at AB00000150; any other start counts as a gap.
            if (!before.isEmpty() && first.mid(2).toLongLong() != before.mid(2).toLongLong() + 1) return true;
            before = last;
        }
    }
    return false;
}

/// A page shows one range of numbers for each day, so books with such gaps have pages of their own.
std::vector<Month> pagesOf(const Books &books) {
    std::vector<Month> pages;
    // One day with a gap separates the books for the whole month. Otherwise the first book opens
    // the page and the others are added to it day by day.
    const bool apart = leavesGaps(books);
    for (const auto &[book, month] : books) {
        if (apart || pages.empty()) {
            pages.push_back(month);
            continue;
        }
        for (size_t at = 0; at < month.size(); ++at) pages.front()[at].add(month[at]);
    }
    return pages;
}

Sold soldIn(const Shop &shop, QDate month, const Going &going) {
    // A book covers two months and is found by either of them.
    const Rows books = shop.store.read("SELECT * FROM recpseq WHERE ? IN (brecpmoth, erecpmoth)",
                                       {InvoicePeriod::month(month)});
    // A sale that fits none of these books gets an empty key, so it is still counted, together
    // with others like it.
    const auto bookOf = [&](const Row &sale) {
        const auto book =
            std::ranges::find_if(books, [&](const Row &each) { return isFromBook(sale, each); });
        return book == books.end() ? QString() : (*book)["tradeno"].text();
    };
    const int decimals = shop.settings.number(Setting::sys_amount_decimals);
    Sold sold;
    // Entries arise only from sales that were found, so a track or till without any gets no page.
    // Voided sales are read too, since their numbers count for the range. The track is the first
    // two characters of the number, and the day of the month less one is the index.
    for (const Row &sale :
         salesWithInvoice(shop.store, month, month.addMonths(1).addDays(-1), InvoiceState::Any, going))
        if (isTwoPart(sale))
            sold[{sale["recpno"].text().left(2), sale["machno"].text()}][bookOf(sale)]
                [size_t(sale["tradedate"].date().day() - 1)]
                    .add(sale, decimals);
    return sold;
}

/// The numbers that were voided at a till on one day, of every track.
QStringList voidedAt(const QString &till, size_t day, const Sold &sold) {
    // The day is an index starting at 0. Books and tracks are both passed over, only the till has
    // to match.
    QStringList voided;
    for (const auto &[series, books] : sold)
        if (series.second == till)
            for (const auto &[book, month] : books) voided += month[day].voided;
    return voided;
}

// Checks the month and the company, gathers the sales, then writes 31 rows for each page, ordered
// by track and till.
Rows twoPartDays(const Desk &desk, const Row &chosen, const Going &going) {
    const int year = int(chosen["cyear"].integer());
    // The year is typed in the Republic's count: 101 stands for 2012. A month such as 13 gives an
    // invalid date and is refused below, as is a year of zero.
    const QDate first(year + yearsBeforeRepublic, int(chosen["cmonthno"].integer()), 1);
    if (year <= 0 || !first.isValid()) throw Refusal("S 輸入查詢月份不正確,請檢查");
    // Called only for its Refusal, so that a missing company is reported before the search through
    // the sales and not after it.
    firstCompany(desk.shop.store);
    const Sold sold = soldIn(desk.shop, first, going);
    // An empty result is reported as no data only while going(1) holds; otherwise the report ends
    // with no rows and no message.
    if (sold.empty() && going(1)) throw Refusal("S 查無資料");

    const int decimals = desk.shop.settings.number(Setting::sys_amount_decimals);
    Rows rows;
    Decimal tax, listed; // so far. Each day lists what is new, so that the days add up to the month's total
    // The running tax is not reset between pages, so what a page lists depends on those before it.
    // The page number does start again at 0 for each track and till.
    for (const auto &[series, books] : sold)
        for (int bookPage = 0; const Month &days : pagesOf(books)) {
            const auto &[track, till] = series;
            Rows lines = emptyPage(track, till);
            for (size_t at = 0; at < days.size(); ++at) {
                lines[at].set("bookpage", bookPage);
                days[at].writeInto(lines[at]);
                tax += days[at].tax;
                // With no decimals and 0.4 of tax a day, the running totals 0.4, 0.8 and 1.2 round
                // to 0, 1 and 1. The days list 0, 1 and 0, which add up to the rounded total of 1.
                if (days[at].sold) lines[at].set("tax2", tax.rounded(decimals) - listed);
                listed = tax.rounded(decimals);
                if (days[at].voided.isEmpty()) continue;
                // A row gets the list only if its own page has a voided number that day, but the
                // list then covers all tracks of the till.
                const QStringList voided = voidedAt(till, at, sold);
                lines[at].set("badrec", voided.join(u','));
                // With blanks, so that the text can wrap between the numbers.
                lines[at].set("badlist", voided.join(", "));
            }
            rows.insert(rows.end(), lines.begin(), lines.end());
            ++bookPage;
        }
    return rows;
}

// Adds the company and the month's totals once the rows exist. The tax total is the sum of tax2
// and therefore equals the rounded tax of the month.
void addMonthTotals(const Desk &desk, const Row &, ReportData &data) {
    const Row company = firstCompany(desk.shop.store);
    const Settings &settings = desk.shop.settings;
    // The custom number of decimals applies unless its switch is '0'. It is passed on for the
    // layout; the tax in the rows was rounded with sys_amount_decimals.
    const int shownDecimals = settings.number(settings.is(Setting::sys_amount_decimals_custom_on, '0')
                                                  ? Setting::sys_amount_decimals
                                                  : Setting::sys_amount_decimals_custom);
    data.values = joined(data.values, {{"camopic", shownDecimals},
                                       {"ctitleno", company["titleno"]},
                                       {"ctitlename", company["titlename"]},
                                       {"ctitleidno", company["idno"]},
                                       {"ntottaxamount", sumOf(data.rows, "taxamount")},
                                       {"ntottaxamount2", sumOf(data.rows, "ramount1")},
                                       {"ntottaxamount3", sumOf(data.rows, "ramount2")},
                                       {"ntottax", sumOf(data.rows, "tax2")}});
}
}

/// 發票明細查詢系統: the valid or the voided invoices of some days.
void addInvoiceList(WindowTable &windows) {
    const Criteria choice{
        criterion::period("交易日期 從", nullptr),
        text("班別選擇", "lcschno").width(20).opens("seekpossch").picked().keeping().note("(空白表全部)"),
        options("發票狀態", "state", {"交易發票", "作廢發票"}, 1).startingWith(1).span(6)};
    addReportWindow(windows, {
                                 .name = "chkrecp",
                                 .title = "發票明細查詢系統",
                                 .fields = choice,
                                 .layout = "rpchkrecp",
                                 .columns = {{"發票日期", "tradedate", 21},
                                             {"班別", "schno", 16},
                                             {"帳單編號", "tradeno", 24},
                                             {"發票號碼", "recpno", 32, Wrapped},
                                             {"發票金額", "tamount", 25, Amount, true},
                                             {"外加稅金", "tax", 22, Amount, true},
                                             {"未稅金額", "amount", 25, Amount, true},
                                             {"客戶統編", "idno", 20}},
                                 .list = {{"發票日期", "tradedate", 10},
                                          {"班別", "schno", 8},
                                          {"帳單編號", "tradeno", 11},
                                          {"發票號碼", "recpno", 14},
                                          {"發票金額", "tamount", 11, ListColumn::Amount},
                                          {"外加稅金", "tax", 10, ListColumn::Amount},
                                          {"未稅金額", "amount", 11, ListColumn::Amount},
                                          {"客戶統編", "idno", 9}},
                                 .rows = invoices,
                                 .complete = nameState,
                                 .quiet = true,
                             });
}

/// 二聯式收銀機發票明細: a month day by day, a page for each track and till.
void addTwoPartList(WindowTable &windows) {
    // The defaults are functions of the shop, so they can follow its clock instead of being fixed
    // at registration. The year is in the Republic's count, as twoPartDays expects.
    const auto year = [](const Shop &shop) { return republicYear(shop.clock.today()); };
    const auto month = [](const Shop &shop) { return shop.clock.today().month(); };
    // The month field accepts 0 to 99, so the real check of the date is left to twoPartDays.
    addReportWindow(
        windows,
        {
            .name = "precplista",
            .title = "二聯式收銀機發票明細查詢",
            .fields = {number("發票年月份", "cyear").between(0, 9999).starting(year).note("年").span(7),
                       number("", "cmonthno").between(0, 99).starting(month).note("月").span(5)},
            .layout = "rprecplista",
            .rows = twoPartDays,
            .complete = addMonthTotals,
        });
}
