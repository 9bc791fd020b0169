/*
 * Drives the import windows for goods and customers as a user would: choose a file and its type,
 * name the columns, import, and read the message. The steps are handed to inDialog() first and
 * desk.open() then opens the window they work on. Afterwards the tests look into the store, since
 * an import also touches balances, opening entries and stock quantities. Where it would overwrite
 * figures that have moved since, a question must come first.
 */
#include "support/source_file.h"
#include "support/test_outside.h"
#include "support/whole_program.h"
#include "trade/customers/ledger.h"
#include "trade/goods/stock.h"
#include <QLabel>
#include <QLineEdit>

namespace {
struct RecordImportTest : WholeProgram {
    QString told(QWidget &window) {
        click(window, "匯入");
        return shop.messages.last();
    }
    /// Imports twice: the question is first answered with No, then with Yes.
    void answerBoth(QWidget &window, const char *question, const std::function<void(bool imported)> &check) {
        // No has to come first: it must leave everything as it was, so that Yes still finds the
        // same state to ask about.
        for (const Answer answer : {Answer::No, Answer::Yes}) {
            // Emptied so that the first message below is the question of this run and not one of
            // the run before.
            shop.messages.asked.clear();
            shop.messages.answers = {answer};
            told(window);
            EXPECT_TRUE(shop.messages.asked.contains(answer == Answer::No ? "S資料未匯入" : "S 更新完成"));
            EXPECT_TRUE(shop.messages.asked.at(0).startsWith(question));
            check(answer == Answer::Yes);
        }
    }
};
}

TEST_F(RecordImportTest, GoodsComeFromASpreadsheet) {
    inDialog([this](QWidget &window) {
        put(window, "file", sourceFile("tests/store/formats/files/saved.xlsx"));
        EXPECT_EQ(told(window), "S所選擇匯入的檔案,與選擇的標準型態不一致,無法匯入");
        click(window, "XLS");
        EXPECT_EQ(told(window), "S 請從第2項起,照檔案的欄位順序填入欄位名稱") << "or nameless goods came in";
        window.findChild<QLineEdit *>("file")->setFocus();
        type(window, "\r"); // leads on to the names of the columns
        type(window, "goodna\r");
        // The message on the unknown column only comes once the waiting events have been handled.
        QCoreApplication::processEvents();
        EXPECT_EQ(shop.messages.last(), "S貨品基本資料無此欄位，請重新輸入");
        // Goes on in the field that refused goodna. The empty Enter leaves field3 blank, listprice
        // goes into field4, and goodno in field5 repeats the name already in the first field.
        type(window, "GoodName\r\rlistprice\rgoodno");
        EXPECT_EQ(window.findChild<QLabel *>("length4")->text(), "14");
        EXPECT_EQ(told(window), "S 欄位建立已有重複，請檢查goodno");
        put(window, "field5", "cost");
        // The message says column 4 although the name stands in field5: blank fields aren't
        // counted, so the names apply to the file's columns in turn. One wrong value stops the
        // whole import.
        EXPECT_EQ(told(window), "W第1行第4欄：「2026-12-26」不是數字\n資料未匯入");
        put(window, "field5", "datadate");
        picture(window, "goodsin");
        EXPECT_EQ(told(window), "S 更新完成");

        // The second column of the file holds 鳳梨酥. Once it is imported as the barcode, 0012 would
        // share its barcode with this record.
        shop.add("goods", {{"goodno", "OTHER"}, {"gbarcode", "鳳梨酥"}});
        click(window, "取代");
        put(window, "field2", "gbarcode");
        EXPECT_EQ(told(window), "S 下列貨品與其他貨品有相同之條碼編號:\n0012");
        click(window, "離開");
    });
    desk.open("goodsin");
    const Row goods = shop.store.find("goods", "goodno", "0012");
    ASSERT_TRUE(goods);
    EXPECT_EQ(goods["goodname"].text(), "鳳梨酥");
    EXPECT_EQ(goods["listprice"].text(), "35");
    EXPECT_EQ(goods["datadate"].date(), QDate(2026, 12, 26));
}

TEST_F(RecordImportTest, CustomersNeedRightsAndTheirBalancesGetOpeningEntries) {
    QFile file(shop.path + "/Members.csv");
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    // The remark is longer than its column; 250 of the 300 characters are kept.
    file.write("代號,點數,預收,備註\nC1,120,500," + QByteArray(300, 'x'));
    file.close();
    shop.settings.set(Setting::rights_check, true);
    inDialog([&](QWidget &window) {
        click(window, "CSV");
        put(window, "file", file.fileName());
        put(window, "field2", "pointqty");
        put(window, "field3", "prepay");
        // The third name after the code, so it belongs to the fourth column of the file, however
        // far down its field is.
        put(window, "field20", "rem");
        // Each text lacks a single right, the second or the fourth, and either is enough to refuse
        // the import.
        for (const char *rights : {"1011111111", "1110111111"}) {
            shop.session.rights = rights;
            EXPECT_EQ(told(window), "W本功能未授權,請洽資訊管理人員");
        }
        // The rights still lack the fourth one from the loop. With 忽略 chosen, that no longer
        // stands in the way.
        click(window, "忽略");
        EXPECT_EQ(told(window), "S 更新完成");
        click(window, "離開");
    });
    desk.open("ctmin");
    EXPECT_EQ(balanceOf(shop.store, Balance::Points, "C1"), 120);
    EXPECT_EQ(shop.store.find("ctm", "ctmno", "C1")["rem"].text().size(), 250);
    EXPECT_EQ(balanceOf(shop.store, Balance::Prepaid, "C1"), 500);
    // The balances must not appear from nowhere: points and prepayments each get a document for
    // the customer.
    for (const char *documents : {"adpoint", "preout"})
        EXPECT_TRUE(shop.store.find(documents, "ctmno", "C1")) << documents;
}

TEST_F(RecordImportTest, AnOldMemberListAsksBeforeItChangesMovedBalances) {
    for (const char *code : {"C1", "C2", "C3"}) shop.add("ctm", {{"ctmno", code}, {"prepay", 500}});
    // C1 and C2 get opening entries, and C1 then moves on by 441, to 941. Against the file's 500
    // only C1 would lose something: C2 still stands at 500, C3 has no entries and C4 is new. Hence
    // the question speaks of one customer.
    shop.store.write([&] {
        for (const char *code : {"C1", "C2"}) openImportedBalance(shop.store, Balance::Prepaid, code, {});
        addToBalance(shop.store, Balance::Prepaid, "C1", 441);
    });
    const QString file = writeFile(shop.path + "/Members.csv", "代號,預收\nC1,500\nC2,500\nC3,9\nC4,5\n");
    inDialog([&](QWidget &window) {
        click(window, "CSV");
        put(window, "file", file);
        put(window, "field2", "prepay");
        answerBoth(window, "N有 1 位客戶", [&](bool imported) {
            // After No the later 441 are still there; after Yes the file's figure counts.
            EXPECT_EQ(balanceOf(shop.store, Balance::Prepaid, "C1"), imported ? 500 : 941);
        });
        click(window, "離開");
    });
    desk.open("ctmin");
}

TEST_F(RecordImportTest, AnOldPriceListAsksBeforeItChangesCostsThatPurchasesMade) {
    for (const char *code : {"A", "B", "C"}) shop.add("goods", {{"goodno", code}, {"cost", 120}});
    // B was never bought under its own code, but its BOX was. So the question speaks of two goods,
    // A and B; C has no purchase.
    shop.add("goods", {{"goodno", "BOX"}, {"pgoodno", "B"}});
    for (const char *code : {"A", "BOX"}) shop.add("ipitem", {{"tradeno", "P1"}, {"goodno", code}});
    // Stock without a goods record: the import creates GONE and has to take over the 61 pieces
    // already in the warehouse.
    shop.store.write([&] { addToStock(shop.store, "W1", {"GONE", 61}); });
    const QString file =
        writeFile(shop.path + "/Goods.csv", "代號,成本,售價\nA,100,150\nB,100,150\nC,100,150\nGONE,9,15\n");
    inDialog([&](QWidget &window) {
        click(window, "CSV");
        put(window, "file", file);
        put(window, "field2", "cost");
        put(window, "field3", "listprice");
        answerBoth(window, "N有 2 項貨品已有進貨", [&](bool imported) {
            EXPECT_EQ(shop.store.find("goods", "goodno", "A")["cost"].number(), imported ? 100 : 120);
        });
        // All four have a price from the file, so they are listed for their missing names.
        EXPECT_EQ(shop.messages.last(), "S 下列貨品沒有名稱或標準售價是0:\nA、B、C、GONE");
        click(window, "離開");
    });
    desk.open("goodsin");
    EXPECT_EQ(shop.store.find("goods", "goodno", "GONE")["quantity"].number(), 61) << "from its warehouse";
}
