/*
 * Checks how invoices, void invoices and blank numbers are written to files, and how an outside
 * platform is opened instead. The tests store sales, tick them in the window and start the
 * transfer, then look at three things: the files in the `out` folder, the last message and the
 * marks kept with the sales. A folder has to be set for each kind of file before anything is
 * written. The order of the prepared answers matters, since each question takes the next one.
 */
#include "invoice_desk.h"
#include "support/test_outside.h"
#include "trade/invoice/invoice_book.h"

namespace {
struct TransferTest : InvoiceDesk {
    const QDir out{shop.folder.filePath("out")};

    // Creates the folder itself, so files() looks into a real and empty folder at the start of
    // each test.
    TransferTest() { out.mkpath("."); }
    QString files() const { return out.entryList(QDir::Files).join(' '); }
};
constexpr int invoiceColumn = 5, reasonColumn = 11;
}

TEST_F(TransferTest, WritesTheTickedInvoicesAndSaysWhyNot) {
    // The periods count years from 1911, so 10901 is January 2020 and covers S1, while 11503 is
    // March 2026.
    ownBook("10901", "10902");
    ownBook("11503", "11504");
    sell("S1", "AB00000001", {{"tradedate", QDate(2020, 1, 1)}, {"idno", "12345675"}, {"schno", "早班"}});
    // Without its check code this counts as a paper invoice and is refused with a reason. S4 has
    // no number at all and isn't even listed.
    sell("S2", "AB00000002", {{"chkcode", ""}});
    sell("S3", "AB00000003", {{"outmark", 1}, {"brecpdate", QDate(2026, 3, 16)}, {"btime", "10:00"}});
    sell("S4", "");
    in("erecpup1", [&](QWidget &window) {
        click(window, "load");
        EXPECT_EQ(column(window, invoiceColumn), "AB00000001|AB00000002|AB00000003");
        click(window, "all");
        click(window, "transfer");
        EXPECT_EQ(shop.messages.last(), "W轉檔失敗!\n未設定轉檔路徑,請至電子發票傳輸參數設定");

        shop.settings.set(Setting::einv_issue_export_path, out.path());
        shop.settings.set(Setting::einv_void_export_path, out.path());
        QAbstractItemModel *list = grid(window).model();
        // Unticks the void invoice in the third row, so it gets neither a file nor a reason.
        list->setData(list->index(2, 0), Qt::Unchecked, Qt::CheckStateRole);
        form(window).setValue("state", 2); // counts when the list is loaded again
        click(window, "transfer");
        EXPECT_EQ(files(), "C0401_v31_AB00000001.xml");
        EXPECT_EQ(column(window, reasonColumn), "|是紙本發票,不用轉檔|");
        EXPECT_EQ(shop.messages.last(), "W1 張發票未轉檔:\nAB00000002  是紙本發票,不用轉檔");
        window.resize(1024, 768);
        picture(window, "erecpup1");

        // Now the state set above counts: the void S3 is loaded and written as a C0501 file.
        click(window, "load");
        click(window, "all");
        click(window, "transfer");
        EXPECT_EQ(files(), "C0401_v31_AB00000001.xml C0501_v31_AB00000003.xml");

        shop.settings.set(Setting::einv_skip_same_day_void, true);
        form(window).setValue("state", 1);
        click(window, "load");
        form(window).setValue("xendno", QDate(2019, 1, 1));
        click(window, "load");
        EXPECT_EQ(shop.messages.last(), "S查無資料");
        // A search that finds nothing leaves the rows of the search before it in the list.
        EXPECT_EQ(column(window, invoiceColumn), "AB00000001|AB00000002");
    });
    // Each pair is the mark for the invoice and the mark for its voiding: S1 was sent, S3 was sent
    // as void only, and S2 and S4 never were.
    EXPECT_EQ(shop.store.readValue("SELECT group_concat(transmk || btransmk) FROM outp").text(),
              "10,00,01,00");
}

TEST_F(TransferTest, AsksOnceBeforeFilesAreWrittenAgain) {
    ownBook("11503", "11504");
    shop.settings.set(Setting::einv_issue_export_path, out.path());
    sell("S1", "AB00000001", {{"transmk", 1}});
    sell("S2", "AB00000002", {{"transmk", 1}});
    sell("S3", "AB00000004", {{"rem", "/AB00000003/AB00000004"}});
    in("erecpup1", [&](QWidget &window) {
        click(window, "load");
        click(window, "all");
        // S1 and S2 are marked as sent already. No leaves these two out but still writes the new
        // S3, whose file is named after the last of its two pages.
        shop.messages.answers = {Answer::No};
        click(window, "transfer");
        EXPECT_EQ(files(), "C0401_v31_AB00000004.xml");
        EXPECT_TRUE(shop.messages.last().contains("AB00000003")) << "its number is in no file";
        click(window, "all");
        shop.messages.answers = {Answer::Yes};
        click(window, "transfer");
        EXPECT_EQ(files(), "C0401_v31_AB00000001.xml C0401_v31_AB00000002.xml C0401_v31_AB00000004.xml");
    });
}

TEST_F(TransferTest, AsksBeforeNumbersBelowTheCounterAreReportedBlank) {
    InvoiceBooks books(shop);
    books.buy({"AB", "1", "50"});
    // Takes the numbers 1 to 3 but sells only the last, so 1 and 2 lie below the counter without a
    // sale.
    sell("S1", books.take(InvoiceKind::Roll, shop.clock.today(), 3).last());
    in("pblankrecp", [&](QWidget &window) {
        picture(window, "pblankrecp");
        shop.messages.answers = {Answer::No};
        click(window, "export");
        EXPECT_TRUE(shop.messages.last().startsWith("N11504 這一期還沒有結束"));
        // The period 11504 ends with April, so from the first of May it can be reported without
        // the earlier question.
        shop.clock.time = QDateTime(QDate(2026, 5, 1), QTime(9, 0));
        // One answer for each of the four exports below. Cancel writes no file, No starts the file
        // with the range 1 to 2, and Yes leaves that out and starts with 4 to 50.
        shop.messages.answers = {Answer::No, Answer::Cancel, Answer::No, Answer::Yes};
        click(window, "export");
        EXPECT_TRUE(shop.messages.last().startsWith("S 轉檔失敗!\n未設定轉檔路徑"));
        shop.settings.set(Setting::einv_blank_export_path, out.path());
        click(window, "export");
        EXPECT_TRUE(shop.messages.last().startsWith("Z其中 2 個號碼"));
        EXPECT_EQ(files(), "");
        for (const char *first : {"00000001,00000002", "00000004,00000050"}) {
            click(window, "export");
            EXPECT_EQ(shop.messages.last(), "S 轉檔完成!");
            EXPECT_TRUE(contentOf(out.filePath("E0402__11504.csv"))
                            .contains(QByteArray("00001,04595257,11504,AB,") + first));
        }
    });
}

TEST_F(TransferTest, AnOutsidePlatformOpensInTheBrowser) {
    TestPrograms programs;
    programs.add("xdg-open");
    shop.settings.set(Setting::einv_upload_channel, '1');
    in("erecpmodule", [&](QWidget &menu) {
        picture(menu, "erecpmodule");
        click(menu, "pblankrecp");
        EXPECT_EQ(shop.messages.last(), "S 請至第三方平台操作轉出");
        click(menu, "erecpup");
        EXPECT_TRUE(shop.messages.last().contains("未設定第三方平台的網址"));
        shop.settings.set(Setting::einv_platform_url, "https://platform.test/shop/");
        click(menu, "erecpup");
        EXPECT_EQ(programs.calls(), QStringList{"xdg-open|https://platform.test/shop/webrecpps.aspx"});
        EXPECT_FALSE(shop.messages.last().contains("瀏覽器"));
        // The same program now ends with an error, which must be told to the user.
        programs.add("xdg-open", "exit 3");
        click(menu, "erecpup");
        EXPECT_TRUE(shop.messages.last().startsWith("W無法開啟瀏覽器"));
    });
}
