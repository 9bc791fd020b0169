/*
 * Passes the current sale to a separate display program through two table files in the shop's
 * folder: one with a single head row, one with a row for each line of the sale. The head's
 * autoexit column also tells whether that program runs or should quit. Changes to the files go
 * through write(), which does nothing while the screen is off and switches it off at the first
 * runtime error. Lines are kept in memory as well, so that each new state can be matched with the
 * places used before.
 */
#include "devices/second_screen.h"
#include "core/shop.h"
#include "store/formats/table_file.h"
#include "store/rows.h"
#include <QProcess>

namespace {
using namespace schema;
const std::vector<Field> headFields{D("datadate"),       C("scr_line1", 100), C("scr_line2", 100),
                                    C("scr_line3", 100), I("itemcount"),      N("tamount", 14, 4),
                                    N("cashpay", 14, 4), N("retcash", 14, 4), I("autoexit")};
const std::vector<Field> lineFields{C("goodname2", 100),  C("gnote2", 40), C("rem", 40),
                                    N("tradeqty", 13, 3), I("prtmark"),    N("saleprice", 14, 4),
                                    C("okind", 16),       I("pkno"),       I("bpkno"),
                                    I("delmark"),         I("autoexit")};

// start() takes any value from 0 up as a program that is still running.
constexpr int running = 1, quits = -1; ///< autoexit

Row rowOf(const std::vector<Field> &fields) {
    Names names;
    for (const Field &field : fields) names.emplace_back(field.name);
    return blankRow(std::move(names));
}

// Has no autoexit, so clearing the head leaves the signal to the other program unchanged.
Row emptyHead() {
    return {{"scr_line1", ""}, {"scr_line2", ""}, {"scr_line3", ""}, {"itemcount", 0},
            {"tamount", 0},    {"cashpay", 0},    {"retcash", 0}};
}

SecondScreen::Fields both(SecondScreen::Fields fields, const SecondScreen::Fields &more) {
    fields.insert(fields.end(), more.begin(), more.end());
    return fields;
}

/// Makes the file, or widens the one that lacks a field of `more`.
void provide(const QString &path, const SecondScreen::Fields &fields, const SecondScreen::Fields &more,
             Rows rows) {
    // An existing file that has the wanted fields is left alone. One that lacks a field is read
    // and written again with its own rows, so the `rows` passed in serve only a new file.
    if (QFile::exists(path)) {
        if (more.empty()) return;
        TableFile file(path);
        if (std::ranges::all_of(more, [&](const Field &field) { return file.field(field.name) != nullptr; }))
            return;
        rows = file.read();
    }
    writeTableFile(path, both(fields, more), rows);
}
}

SecondScreen::SecondScreen(Shop &shop)
    : SecondScreen(shop,
                   shop.settings.on(Setting::scr2_enabled) && shop.settings.is(Setting::scr2_in_use, '0')) {}

SecondScreen::SecondScreen(Shop &shop, bool on, const Fields &moreInHead, const Fields &moreInLines)
    : m_shop(shop)
    , m_blankLine(rowOf(both(lineFields, moreInLines)))
    , m_head(shop.folder.filePath("Scr2_data.DBF"))
    , m_items(shop.folder.filePath("Scr2_datai.DBF"))
    , m_on(on) {
    write([&] {
        // A new head starts with the quit value, so that the first start() finds no running
        // program and launches one.
        provide(m_head, headFields, moreInHead, {{{"autoexit", quits}}});
        provide(m_items, lineFields, moreInLines, {});
    });
}

void SecondScreen::start() {
    write([&] {
        const Rows head = TableFile(m_head).read();
        if (!head.empty() && head.front()["autoexit"].integer() >= 0) return;
        clear();
        const QString program = m_shop.folder.filePath("scr2");
        // The head says "running" only after a successful launch. A failed one leaves the old
        // value, and a later start() tries again.
        if (!QProcess::startDetached(program, {}))
            m_shop.messages.msgbox("S第二螢幕程式無法啟動: " + program);
        else
            changeHead({{"autoexit", running}});
    });
}

void SecondScreen::stop() {
    clear();
    write([&] { changeHead({{"autoexit", quits}}); });
}

void SecondScreen::clear() {
    write([&] {
        // Lines are removed only here; during a sale those no longer wanted are just marked as
        // deleted.
        m_lines.clear();
        refillTableFile(m_items, {});
        changeHead(emptyHead());
    });
}

// Fills in the totals, and with `at` from 0 up also the name and sum of that line, such as "2 X
// 35=70" without decimals. A negative `at` leaves the text lines empty.
Row SecondScreen::headOf(const Sale &sale, int at) {
    const SaleRules &rules = sale.rules();
    Row head = emptyHead();
    head.set("itemcount", sale.quantity().rounded(0).whole());
    head.set("tamount", sale.total().rounded(rules.amountDecimals));
    if (at < 0) return head;
    const SaleLine &line = sale.line(at);
    head.set("scr_line1", line.goods.name.trimmed());
    head.set("scr_line2", line.quantity().text(rules.quantityDecimals) + " X " +
                              line.price().text(rules.priceDecimals) + '=' +
                              line.amount(rules).text(rules.amountDecimals));
    return head;
}

void SecondScreen::show(const Sale &sale, const SaleNews &news, const SaleDue &due) {
    // write() would drop the result anyway, so this spares building the rows.
    if (!m_on) return;
    const bool withRemark = news.headline == SaleNews::LineAndRemark;
    Row head = headOf(sale, news.headline == SaleNews::Blank ? -1 : news.line);
    if (withRemark && news.line >= 0)
        head.set("scr_line1", head["scr_line1"].text() + "  " + sale.line(news.line).remark());
    const int decimals = sale.rules().amountDecimals;
    // Replaces the sale's own total, which headOf() has set, with the amount due.
    head.set("tamount", due.total.rounded(decimals));
    if (!due.charge.isZero()) head.set("scr_line3", "服務費 " + due.charge.text(decimals));
    Rows lines;
    for (const SaleLine &line : sale.lines()) {
        // Starts from a blank row, so columns that the sale's line doesn't supply have a value
        // too.
        Row &row = lines.emplace_back(m_blankLine);
        row.take(line.row());
        row.set("goodname2", line.goods.name.trimmed() + (withRemark ? line.remark() : QString()));
        row.set("gnote2", "");
        row.set("bpkno", 0);
    }
    show(head, lines);
}

void SecondScreen::show(const Row &head, const std::optional<Rows> &lines) {
    write([&] {
        // Without lines the file of lines stays as it is. With them it is written before the head,
        // so a reader that sees the new head finds the lines in place.
        if (lines) {
            markLines(*lines);
            refillTableFile(m_items, m_lines);
        }
        changeHead(head);
    });
}

void SecondScreen::paid(Decimal due, Decimal paid) {
    // Nothing paid yet means no change, not a negative one: with 100 due, paying 0 gives 0 and
    // paying 500 gives 400.
    const Decimal change = paid.isZero() ? Decimal() : paid - due;
    const int decimals = m_shop.settings.number(Setting::sys_amount_decimals);
    write([&] {
        changeHead({{"scr_line1", ""},
                    {"scr_line2", ""},
                    {"scr_line3", ""},
                    {"tamount", due.rounded(decimals)},
                    {"cashpay", paid},
                    {"retcash", change}});
    });
}

/// Lines keep their places in the file, so that the other program sees each where it was.
void SecondScreen::markLines(const Rows &lines) {
    // Each line is first marked as deleted, then those still present are filled in again and
    // unmarked. If pkno 1, 2, 3 are followed by 1, 3, 4, then 2 keeps its place with the mark and
    // 4 is added at the end. When a number occurs twice in `lines`, both go to the same place and
    // the later one wins.
    std::map<qint64, size_t> places;
    for (size_t at = 0; at < m_lines.size(); ++at) {
        places[m_lines[at]["pkno"].integer()] = at;
        m_lines[at].set("delmark", 1);
    }
    for (const Row &line : lines) {
        const auto [place, isNew] = places.emplace(line["pkno"].integer(), m_lines.size());
        if (isNew) m_lines.push_back(m_blankLine);
        Row &row = m_lines[place->second];
        row.take(line);
        row.set("delmark", 0);
    }
}

// Reads the row back from the file and changes only the named columns, so the others, such as
// autoexit, keep what the file holds. An empty file gets a blank row to start from.
void SecondScreen::changeHead(const Row &changes) {
    const Rows rows = TableFile(m_head).read();
    Row head = rows.empty() ? rowOf(headFields) : rows.front();
    head.take(changes);
    refillTableFile(m_head, {head});
}

void SecondScreen::write(const std::function<void()> &files) {
    if (!m_on) return;
    try {
        files();
    } catch (const std::runtime_error &) {
        // The exception ends here, so trouble with these files doesn't interrupt the sale.
        m_on = false;
    }
}
