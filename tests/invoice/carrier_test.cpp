/*
 * Tests the entry of a carrier and a donation code for a sale, the search among the stored codes,
 * and the import that replaces them. The entry dialog works on the sale of the fixture, whose
 * three fields are read back as one text to see what has reached it. The two codes stored at the
 * start are what entries and searches are matched against, and what a failed import must leave
 * alone.
 */
#include "base/big5.h"
#include "invoice_desk.h"
#include "trade/sale/sale.h"

namespace {
struct CarrierTest : InvoiceDesk {
    // Kept for the whole test, so that a dialog opened later finds what an earlier one has left in
    // the sale.
    Sale sale{shop.store.blank("outp"), shop.store.blank("opitem"), {}};

    CarrierTest() {
        // This code has only a short name and the next only a full one, so the search by name has
        // to look at both.
        shop.add("lovecode", {{"loveid", "91905"}, {"shortname", "創世基金會"}});
        shop.add("lovecode", {{"loveid", "12345678"}, {"lovenamec", "財團法人兒童基金會"}});
    }
    void enter(const std::function<void(QWidget &)> &work) {
        inDialog(work);
        desk.with(sale).open("loveadd");
    }
    QString entered() const {
        return sale["carryid"].text() + '|' + sale["loveid"].text() + '|' + sale["donamark"].text();
    }
};
}

TEST_F(CarrierTest, OnlyASoundEntryThatIsConfirmedReachesTheSale) {
    // A carrier is a slash and seven more characters: the first has six, the second eight, the
    // third no slash. The code 12345678 is refused for its form although it is stored, and 9190 is
    // well formed but unknown.
    const struct {
        const char *carrier, *code;
        bool donated;
        const char *message;
    } cases[] = {
        {"/ABC123", "", false, "S 載具格式錯誤、請確認!"},
        {"/ABC12345", "", false, "S 載具格式錯誤、請確認!"},
        {"ABC12345", "", false, "S 載具格式錯誤、請確認!"},
        {"", "91905", false, "S 輸入愛心碼請勾選捐贈!"},
        {"", "919A5", true, "S 愛心碼格式錯誤、請確認!"},
        {"", "12345678", true, "S 愛心碼格式錯誤、請確認!"},
        {"", "9190", true, "S 愛心碼錯誤、請確認是否輸入正確!"},
        {"", "", true, "S 勾選捐贈請輸入愛心碼!"},
    };
    // A refused entry keeps the dialog open, so all cases run in one window, and each sets all
    // three fields anew.
    enter([&](QWidget &window) {
        for (const auto &c : cases) {
            form(window).setValue("carryid", c.carrier);
            form(window).setValue("loveid", c.code);
            form(window).setValue("donamark", c.donated);
            shop.messages.asked.clear();
            click(window, "ok");
            EXPECT_EQ(shop.messages.last(), c.message) << c.carrier << c.code;
        }
        // The donation mark is still set from the last case, so with a valid code only the buyer's
        // number stands in the way.
        sale.set("idno", "04595257");
        form(window).setValue("loveid", "91905");
        click(window, "ok");
        EXPECT_EQ(shop.messages.last(), "S 有買方統編的發票不可捐贈!");
        sale.set("idno", "");
        form(window).setValue("loveid", "");
        form(window).focusFirst();
        // The space before the slash must not reach the sale. The mark is still set, which gives
        // the 1 at the end of the expected text.
        type(window, " /ABC+123\r91905");
        picture(window, "loveadd");
        click(window, "ok");
    });
    EXPECT_EQ(entered(), "/ABC+123|91905|1");
    enter([&](QWidget &window) {
        // Clearing touches only the form: after Escape the sale keeps its values, and only ok in
        // the next dialog empties them.
        click(window, "clear");
        press(window, Qt::Key_Escape);
    });
    EXPECT_EQ(entered(), "/ABC+123|91905|1");
    enter([&](QWidget &window) {
        click(window, "clear");
        click(window, "ok");
    });
    EXPECT_EQ(entered(), "||0");
}

TEST_F(CarrierTest, TheSearchListsWhatHoldsBothTexts) {
    const struct {
        // Both texts must match: 基金 alone would fit both codes, and 90 narrows it to 91905. The
        // percent sign is taken as plain text and not as a wildcard, so it finds nothing.
        const char *code, *name, *listed;
    } cases[] = {
        {"", "", "91905|12345678"}, {"90", "基金", "91905"}, {"", "兒童", "12345678"}, {"%", "", ""}};
    for (const auto &c : cases) {
        inDialog([&](QWidget &query) {
            form(query).setValue("loveid", c.code);
            form(query).setValue("shortname", c.name);
            // Has to be ready before the query is accepted, as that is what opens the list.
            inDialog([&](QWidget &list) {
                EXPECT_EQ(column(list, 0), c.listed);
                if (!*c.code && !*c.name) picture(list, "looklovecode");
                press(list, Qt::Key_Return);
            });
            static_cast<QDialog &>(query).accept();
        });
        // Return picks the first row, so the result is the part before the first bar. An empty
        // list gives no value, which compares as empty text.
        EXPECT_EQ(desk.open("lovecodesfmt").value_or(Value()).text(), QString(c.listed).section('|', 0, 0));
    }
}

TEST_F(CarrierTest, TheImportReplacesAllCodesOrNone) {
    // In the form of the tax authority's list. The second byte of 會 is '|' in Big5, and that of 功 a
    // backslash.
    const QString head = "序號,名稱,捐贈碼,簡稱,統編,縣市\r\n",
                  list = "1,\"愛心協會,北區\",=\"0123\",愛心,=\"00000001\",臺北市\r\n"
                         "2,財團法人好鄰居基金會,=\"7654321\",,=\"10000002\",新北市\r\n"
                         "3," +
                         QString("長").repeated(51) + ",=\"555\",成功,=\"\",臺南市\r\n";
    in("loveimport", [&](QWidget &window) {
        const auto import = [&](const QString &lines) {
            form(window).setValue("file", fileWith(big5::encode(QString(head + lines))));
            click(window, "import");
            return shop.messages.last();
        };
        picture(window, "loveimport");
        EXPECT_EQ(import("just some words\r\n"), "S 檔案內沒有愛心碼,資料未匯入");
        // Has six columns like the real list and a number where the code would be, so counting
        // columns is not enough to tell them apart.
        const QString goods = "A001,鳳梨酥,35,盒,4710088410037,\r\n"; // a price list
        EXPECT_EQ(import(goods.repeated(3)), "S 檔案內沒有愛心碼,資料未匯入");
        // Neither failed import may have removed the codes that were there.
        EXPECT_EQ(count("lovecode"), 2);
        EXPECT_EQ(import(list), "S 匯入完成");
    });
    QStringList stored;
    // Reading the whole table shows that the two old codes are gone and that the new ones stand in
    // the order of the file.
    for (const Row &code :
         shop.store.read("SELECT lovenamec, loveid, shortname, vat, cityname FROM lovecode ORDER BY id")) {
        QStringList cells;
        for (int i = 0; i < code.size(); ++i) cells << code.at(i).text();
        stored << cells.join('|');
    }
    // The quoted comma stays inside the name, 0123 keeps its zero, and the name of 51 characters
    // is cut to 50. The missing short name and business number are stored as empty text.
    EXPECT_EQ(stored, (QStringList{"愛心協會,北區|0123|愛心|00000001|臺北市",
                                   "財團法人好鄰居基金會|7654321||10000002|新北市",
                                   QString("長").repeated(50) + "|555|成功||臺南市"}));
}
