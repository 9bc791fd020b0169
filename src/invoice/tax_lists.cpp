#include "core/attempt.h"
#include "framework/kinds/import_window.h"
#include "invoice/book_months.h"
#include "trade/invoice/invoice_use.h"
#include <QRegularExpression>

namespace {
const FileFormat listFormat{.kind = FileFormat::Csv, .titles = true};

/// The tax authority writes ="0123", so that a spreadsheet keeps the leading zeros.
QString cell(const FileLine &line, int column) {
    const QString text = line.text(column).trimmed();
    const bool wrapped = text.size() > 2 && text.startsWith("=\"") && text.endsWith(u'"');
    return wrapped ? text.mid(2).chopped(1).trimmed() : text;
}

InvoicePeriod chosenPeriod(const Row &chosen) {
    const QString first = chosen["brecpmoth"].text(), last = chosen["erecpmoth"].text();
    if (first.toInt() == 0 || last.toInt() == 0) throw Refusal("S 起迄月份未輸入,請檢查");
    const InvoicePeriod period = InvoicePeriod::of(first, last);
    if (last.toInt() != first.toInt() + 1 || !period.first.isValid() || !period.last.isValid())
        throw Refusal("S 起迄月份輸入有誤,請檢查");
    return period;
}

/// Records the book of one line of the track list. Gives a message instead when the shop has it already.
std::optional<QString> addBook(Shop &shop, const InvoicePeriod &period, const FileLine &line) {
    const InvoiceNumbers numbers{cell(line, 4).left(2).toUpper(), cell(line, 5), cell(line, 6)};
    const QString begin = InvoicePeriod::month(period.first), end = InvoicePeriod::month(period.last);
    const NumberRange range{numbers.track, numbers.first.toLongLong(), numbers.last.toLongLong()};
    for (const Row &book :
         shop.store.read("SELECT * FROM recpseq WHERE brecpmoth=? AND erecpmoth=? AND rphead3=?",
                         {begin, end, numbers.track}))
        if (NumberRange::ofBook(book, "3") == range) {
            InvoiceBooks::recordPeriod(shop.store, book);
            return QString("S 發票期別%1~%2字軌%3發票起號%4發票迄號%5重複不匯入")
                .arg(begin, end, numbers.track, numbers.first, numbers.last);
        }
    try {
        InvoiceBooks(shop).add(period, numbers);
    } catch (const Refusal &refusal) {
        line.refuse(4, inWords(refusal));
    }
    return {};
}

/// Reads the tracks of the chosen period.
void readTracks(const ImportRun &run, const std::function<void(const FileLine &)> &take) {
    const InvoicePeriod wanted = chosenPeriod(run.chosen);
    run.read(listFormat, [&](const FileLine &line) {
        const QString months = cell(line, 3); // 115/03 ~ 115/04
        const InvoicePeriod period =
            InvoicePeriod::of(months.left(3) + months.mid(4, 2), months.mid(9, 3) + months.mid(13, 2));
        if (period.first == wanted.first || period.last == wanted.last) take(line);
    });
}

/// The tax authority refuses invoices with the numbers of another business. A branch may have got its own
/// from the head office.
QString askAboutOwner(const ImportRun &run) {
    const QString own =
        run.desk.shop.store.readValue("SELECT idno FROM company ORDER BY id LIMIT 1").text().trimmed();
    QString other;
    readTracks(run, [&](const FileLine &line) {
        const QString owner = cell(line, 0);
        if (owner.toInt() != own.toInt()) other = owner; // a spreadsheet drops leading zeros
    });
    if (own.isEmpty() || other.isEmpty()) return {};
    return QString("N檔案內的發票字軌是統一編號 %1 的,本店是 %2,是否仍要匯入").arg(other, own);
}

void importTracks(const ImportRun &run) {
    Shop &shop = run.desk.shop;
    const InvoicePeriod wanted = chosenPeriod(run.chosen);
    QStringList repeated;
    shop.store.write([&] {
        bool found = false;
        readTracks(run, [&](const FileLine &line) {
            found = true;
            if (const auto message = addBook(shop, wanted, line)) repeated << *message;
        });
        if (!found) throw Refusal("S 檔案內沒有此期別的發票字軌,資料未匯入");
    });
    for (const QString &message : repeated) shop.messages.msgbox(message);
}

void importDonationCodes(const ImportRun &run) {
    static const QRegularExpression code("^[0-9]+$"), businessNumber("^[0-9]{8}$");
    Store &store = run.desk.shop.store;
    Rows charities;
    run.read(listFormat, [&](const FileLine &line) {
        charities.push_back({{"lovenamec", cell(line, 1)},
                             {"loveid", cell(line, 2)},
                             {"shortname", cell(line, 3)},
                             {"vat", cell(line, 4)},
                             {"cityname", cell(line, 5)}});
    });
    // Other lists have numbers in these columns too, but not in most of their lines.
    const auto isCharity = [](const Row &row) {
        return code.match(row["loveid"].text()).hasMatch() &&
               businessNumber.match(row["vat"].text()).hasMatch();
    };
    if (std::ranges::count_if(charities, isCharity) * 2 <= std::ssize(charities))
        throw Refusal("S 檔案內沒有愛心碼,資料未匯入");
    store.write([&] {
        store.execute("DELETE FROM lovecode");
        for (const Row &charity : charities) store.insert("lovecode", charity);
    });
}
}

/// The imports of the two lists that a shop downloads from the tax authority: its tracks, and all donation
/// codes.
void addTaxListImports(WindowTable &windows) {
    const auto completeMonths = [](Form &form) {
        QObject::connect(&form, &Form::left, &form, [&form](const QString &column) {
            if (column == "brecpmoth") proposeLastMonth(form);
        });
    };
    addImportWindow(windows, {
                                 .name = "getrecpseq2",
                                 .title = "發票字軌資料匯入視窗",
                                 .fields = monthFields(),
                                 .notes = {monthHint, "註:可至財政部平台登入營業人管理專區後台->電子",
                                           "發票專用字軌取號->查詢->下載.CSV檔再做匯入"},
                                 .missing = "S 匯入檔案不存在,請檢查",
                                 .run = importTracks,
                                 .done = "S 匯入完成",
                                 .opened = completeMonths,
                                 .question = askAboutOwner,
                             });
    addImportWindow(windows,
                    {
                        .name = "loveimport",
                        .title = "愛心碼資料匯入",
                        .fields = {field::section("匯入檔案路徑及名稱")},
                        .fileCaption = "檔案",
                        .notes = {"匯入說明:", "1.資料檔案採用CSV格式匯入",
                                  "2.下載請至國稅局的網站->查詢愛心碼頁面", "->下載社福團體愛心碼清冊(.CSV)"},
                        .button = "匯入資料",
                        .missing = "S 愛心碼匯入檔案不存在,請檢查",
                        .run = importDonationCodes,
                        .done = "S 匯入完成",
                    });
}
