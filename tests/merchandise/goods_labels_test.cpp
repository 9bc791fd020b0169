/*
 * Checks the labels for goods, from the printed page and the printer libraries to data files for
 * other programs and the shop's own script. The print service chosen by use() decides which of
 * these ways is taken. Libraries are replaced by a recorder, so a test compares the calls as text,
 * and programs are small shell scripts in the shop's folder. Messages and calls both build up in
 * the shop, so they are emptied before a run whose result is compared. A refused print must reach
 * neither library nor program.
 */
#include "base/big5.h"
#include "support/test_outside.h"
#include "support/whole_program.h"
#include "trade/goods/goods_code.h"

namespace {
struct GoodsLabelsTest : WholeProgram {
    GoodsLabelsTest() {
        shop.settings.set(Setting::label_barcode_source, 1);
        shop.settings.set(Setting::sys_price_decimals, 1);
        shop.settings.set(Setting::label_barcode_printer_name, "P1");
        shop.settings.setNamed("temppath", "tmp");
        // The name holds a comma, quotes and a line break, the characters that can upset a data
        // file or a printer command.
        shop.add("goods", {{"goodno", "A"},
                           {"goodname", "茶,\"冷\"\n泡"},
                           {"gbarcode", "4710000000016"},
                           {"listprice", 35},
                           {"kindno", "飲料"}});
    }
    void use(int method) { shop.settings.set(Setting::label_print_service, method); }
    /// Prints two labels of every goods and gives what was said.
    QString print(const std::function<void(QWidget &)> &choose = {}) {
        // Messages and calls of an earlier print would otherwise be taken for those of this one.
        shop.messages.asked.clear();
        shop.devices.calls.clear();
        in("plabelg2", [&](QWidget &window) {
            put(window, "nw", "2");
            if (choose) choose(window);
            inDialog([](QWidget &list) {
                click(list, "確定");
                // After a refusal the list stays open and would keep the window waiting, so it is
                // closed here.
                if (list.isVisible()) click(list, "取消");
            });
            click(window, "條碼列印");
        });
        return shop.messages.asked.join(u'|');
    }
    QString file(const QString &name) {
        QFile file(shop.folder.filePath(name));
        // A missing file gives "-", which sets it apart from an empty one.
        return file.open(QFile::ReadOnly) ? big5::decode(file.readAll()) : "-";
    }
    void write(const QString &name, const QByteArray &content) {
        QFile file(writeFile(shop.folder.filePath(name), content));
        // Some of these files are started as programs, which needs the right to execute.
        file.setPermissions(file.permissions() | QFile::ExeOwner);
    }
};
}

TEST_F(GoodsLabelsTest, PrintedLabelsScanAndTheTillFindsTheirGoods) {
    // A barcode of 25 characters in both cases: it must fit on the label and keep its capital to
    // be found again.
    shop.add("goods", {{"goodno", "B"},
                       {"goodname", "阿里山高山金萱茶 半斤"},
                       {"spec", "300g"},
                       {"listprice", 1200},
                       {"gbarcode", "Ab-cdefghijklmnopqrstuvwx"}});
    shop.add("goods", {{"goodno", "C"}, {"gbarcode", "77"}});
    shop.add("inp", {{"tradeno", "P1"}});
    int line = 0;
    // The number of labels is the quantity rounded: 1 gives one, 0.4 gives none and 2.5 gives
    // three. So four labels are expected, and none for C.
    for (const auto &[code, quantity] : {std::pair{"B", "1"}, {"C", "0.4"}, {"A", "2.5"}})
        shop.add("ipitem", {{"tradeno", "P1"},
                            {"line_no", ++line},
                            {"goodno", code},
                            {"tradeqty", Decimal::from(QString(quantity))}});
    shop.settings.set(Setting::pur_enabled, '1');
    in("plabelg2", [&](QWidget &window) {
        put(window, "tradeno", "P1");
        picture(window, "plabelg2");
        inDialog([&](QWidget &list) {
            picture(list, "plabbrog2");
            // Three dialogs open one out of the other: the list, the preview and the choice of
            // pages. Each is prepared before the click that opens it.
            inDialog([&](QWidget &preview) {
                inDialog([](QWidget &pages) { static_cast<QDialog &>(pages).accept(); });
                click(preview, "prtbtn");
                static_cast<QDialog &>(preview).done(0);
            });
            click(list, "確定");
        });
        click(window, "條碼列印");
    });
    // Turns the paper into black and white pictures at 203 dots per inch, so that the barcodes are
    // read from what was really printed.
    outputOf("pdftoppm", {"-r", "203", "-mono", "-png", paper("貨品標籤列印"), shop.path + "/label"});
    QStringList found;
    for (const QFileInfo &label : shop.folder.entryInfoList({"label*.png"})) {
        const QString scanned = outputOf("zbarimg", {"-q", "--raw", label.filePath()}).trimmed();
        const Row goods = findCode(shop, scanned).goods;
        // If no goods are found, the scanned text itself goes into the list, and a failure shows
        // what was read.
        found << (goods ? goods["goodno"].text() : scanned);
    }
    EXPECT_EQ(found, (QStringList{"B", "A", "A", "A"}));
    EXPECT_TRUE(takePaper("貨品標籤列印").contains("1,200.0"));
}

TEST_F(GoodsLabelsTest, EachLibraryGetsItsCalls) {
    const QString name = "茶,\"冷\" 泡";
    // For each service: the library it needs, the number of all its calls, and a few of them that
    // must appear word for word. The two labels show up as the 2 in calls such as printlabel(1,
    // 2).
    const struct {
        int method;
        const char *driver;
        int calls;
        QStringList some; ///< in their order
    } cases[] = {
        {3,
         "WINPPLA.dll",
         8,
         {"A_CreatePrn(1, bacode.prn)", "A_Prn_Barcode(10, 22, 1, 65, 2, 6, 30, 78, 0, 4710000000016)",
          "A_Print_Out(1, 1, 2, 1)", "A_ClosePrn()"}},
        {4,
         "ezweb.dll",
         23,
         {"openport(P1)", "sendcommand(^P2)", "sendcommand(BA,24,126,2,4,58,0,1,4710000000016)",
          "ecTextOut(218, 26, 28, 細明體, 售價35.0)", "closeport()"}},
        {6,
         "tsclib.dll",
         9,
         {"openport(P1)", "windowsfont(25, 105, 25, 0, 0, 0, 細明體, " + name + ")", "printlabel(1, 2)",
          "closeport()"}},
    };
    for (const auto &c : cases) {
        use(c.method);
        // The first print runs without the library and must name it; the second runs with it and
        // must say nothing.
        EXPECT_TRUE(print().contains(c.driver)) << "what is missing is named";
        shop.devices.libraries = {c.driver};
        EXPECT_EQ(print(), "");
        QStringList calls = shop.devices.calls;
        EXPECT_EQ(calls.size(), c.calls) << c.driver;
        // Drops the calls that aren't listed. What remains must equal the list, so order and
        // repeats are checked too.
        calls.removeIf([&](const QString &call) { return !c.some.contains(call); });
        EXPECT_EQ(calls, c.some);
    }
}

TEST_F(GoodsLabelsTest, LabelProgramsOfWindowsSayThatTheyAreNotAvailable) {
    for (const int method : {1, 7}) {
        use(method);
        EXPECT_TRUE(print().contains("只能在 Windows 上使用")) << method;
    }
}

TEST_F(GoodsLabelsTest, DataFilesGoToTheirPrograms) {
    // The arguments are written to another name and then moved, so a waiting test never reads half
    // a file.
    const QByteArray program = "#!/bin/sh\nprintf '%s ' \"$@\" > started.new && mv started.new started\n";
    const auto started = [&] {
        EXPECT_TRUE(QTest::qWaitFor([&] { return shop.folder.exists("started"); }, 30000));
        const QString arguments = QString::fromUtf8(contentOf(shop.folder.filePath("started"))).trimmed();
        // Removed so that the next start is waited for anew and not taken from this one.
        shop.folder.remove("started");
        return arguments;
    };
    const QString csv = shop.folder.filePath("tmp/barcode.CSV");
    use(5);
    EXPECT_EQ(print(), "W轉檔完成,檔名:" + csv);
    // The line break of the name is now a blank, its quotes are doubled, and the number of labels
    // has four digits.
    EXPECT_EQ(file(csv),
              "gbarcode,goodname,listprice,pnw\r\n\"4710000000016\",\"茶,\"\"冷\"\" 泡\",35.0,\"0002\"\r\n");
    // No goods are of this kind. The file is still written anew with its heading alone, so no rows
    // of the last print are left for the label program.
    print([](QWidget &window) { put(window, "kindno", "麵包"); });
    EXPECT_EQ(file(csv), "gbarcode,goodname,listprice,pnw\r\n");

    use(8);
    EXPECT_TRUE(print().startsWith("W找不到條碼機的程式"));
    // On this system the path is a plain relative one, so the program lands inside the shop's
    // folder.
    write("C:/Program Files (x86)/WINCODE Technology/WinLabel/WinLabel.exe", program);
    EXPECT_EQ(print(), "S轉檔完成,檔名:" + csv);
    // This service gets no quotes at all; the comma and the quotes in the name give way to blanks.
    EXPECT_EQ(file(csv), "gbarcode,goodname,listprice,spec,pnw\r\n4710000000016,茶 冷 泡,35.0,,0002\r\n");
    EXPECT_EQ(started(), "-s -Frpt\\gbarcode.wlf");

    use(2);
    // The length counts bytes of Big5: 茶 takes two, the comma and the quote one each. The next
    // character would need bytes 5 and 6, so the name is cut after four and not in the middle of
    // it.
    shop.settings.set(Setting::label_name_len, 5);
    EXPECT_TRUE(print().contains("HTCLE"));
    write("HTCLE", program);
    EXPECT_EQ(print(), "");
    // The fields have fixed widths and no separators, so the price 35.0 runs straight into the
    // count 0002 and the goods number A.
    EXPECT_EQ(file("tmp/barcode.txt"),
              "4710000000016            茶,\"           35.00002A" + QString(129, u' ') + "\r\n");
    EXPECT_EQ(started(), "GLABEL.INI " + shop.folder.filePath("tmp/barcode.txt"));
}

TEST_F(GoodsLabelsTest, WhatCannotBePrintedAsItIsIsRefused) {
    use(6);
    shop.devices.libraries = {"tsclib.dll"};
    // The barcode has 13 characters, one more than allowed. The price 35.0 may lose its zero and
    // fit into two places, but not into one.
    const struct {
        Setting setting;
        QString value, told;
    } cases[] = {{Setting::label_barcode_len, "12", "W貨品 A 的條碼超過12個字元,請調整參數"},
                 {Setting::label_price_len, "1", "W貨品 A 的售價超過列印長度,請調整參數"},
                 {Setting::label_price_len, "2", ""}, // 35 without its zero
                 {Setting::label_barcode_printer_name, QString(200, u'0'), "W參數設定之條碼機名稱位設定!"}};
    for (const auto &c : cases) {
        const QString before = shop.settings.raw(c.setting);
        shop.settings.set(c.setting, c.value);
        EXPECT_EQ(print(), c.told);
        // A refusal must come before the first call to the library, not halfway through a label.
        EXPECT_EQ(shop.devices.calls.isEmpty(), !c.told.isEmpty());
        // Put back so that each case fails for its own setting alone.
        shop.settings.set(c.setting, before);
    }
    // A line break in a name becomes a blank, but a barcode changed like that would no longer
    // match its goods, so the print is refused.
    shop.add("goods", {{"goodno", "B"}, {"gbarcode", "1\r\nCLS"}});
    EXPECT_EQ(print(), "W貨品 B 的條碼含有無法列印的字元");
}

TEST_F(GoodsLabelsTest, AnOwnScriptTakesThePlaceOfTheList) {
    use(6);
    shop.devices.libraries = {"tsclib.dll"};
    // The script gets the printer's name and the chosen goods as ready variables. With service 6
    // it sees nSertype as 7.
    write("prg/plabelset.js",
          "openport(cBarcode_Printer_name); for (const r of rows) printlabel(r.goodno, nSertype);");
    // No dialog is prepared here, because with a script the list doesn't open.
    in("plabelg2", [](QWidget &window) { click(window, "條碼列印"); });
    EXPECT_EQ(shop.devices.calls, (QStringList{"openport(P1)", "printlabel(A, 7)"}));
}

TEST_F(GoodsLabelsTest, AScriptsArgumentsReachTheLibraryInItsTypesOrNotAtAll) {
    use(4);
    shop.devices.openLibrary = [this](const QString &) {
        // Writes whole numbers bare and texts in quotes, which shows the type that each argument
        // arrived in.
        struct Typed : MakerLibrary {
            explicit Typed(QStringList &calls) : calls(calls) {}
            int call(const char *, const std::vector<Argument> &arguments) override {
                QStringList texts;
                for (const Argument &each : arguments)
                    texts << (each.index() == 0 ? QString::number(std::get<int>(each))
                                                : '"' + std::get<QString>(each) + '"');
                calls << texts.join(u' ');
                return 0;
            }
            // A reference, so the calls are still there after the library object is gone.
            QStringList &calls;
        };
        return std::make_unique<Typed>(shop.devices.calls);
    };
    const struct {
        // The types follow the library's function and not the script: '26' arrives as a number and
        // 1200000.5 as text. 4710000000000 is too large for an int, but its place takes text and
        // all its digits are kept. A wrong count, a fraction where a whole number is due, or a
        // field that doesn't exist stops the call.
        const char *script, *called, *told;
    } cases[] = {
        {"ecTextOut('26', 94, 56 / 2, 'Arial', 1200000.5)", R"(26 94 28 "Arial" "1200000.5")", ""},
        {"ecTextOut(26, 94, 28, 'Arial', 4710000000000)", R"(26 94 28 "Arial" "4710000000000")", ""},
        {"ecTextOut(26, 94, 28, 'Arial')", "", "ecTextOut: 須有5個參數"},
        {"endjob(1)", "", "endjob: 須有0個參數"},
        {"ecTextOut(26, 'Arial', 28, 'a', 'b')", "", "第2個參數須為整數"},
        {"ecTextOut(26, 94, 2.5, 'a', 'b')", "", "第3個參數須為整數"},
        {"sendcommand(rows[0].misspelt)", "", "第1個參數須為文字"},
    };
    for (const auto &c : cases) {
        write("prg/plabelset.js", c.script);
        shop.devices.calls.clear();
        shop.messages.asked.clear();
        in("plabelg2", [](QWidget &window) { click(window, "條碼列印"); });
        EXPECT_EQ(shop.devices.calls.join(u'|'), c.called) << c.script;
        EXPECT_TRUE(shop.messages.asked.join(u'|').contains(c.told)) << c.script;
    }
}

TEST_F(GoodsLabelsTest, AScriptWritesOnlyPrintFilesThroughTheLibrary) {
    use(3);
    shop.devices.libraries = {"WINPPLA.dll"};
    // Of the three names only a.prn is a print file in the folder itself. Each refusal is caught
    // in the script, so the loop goes on to the next name.
    write("prg/plabelset.js", "for (const file of ['sysinit.ovl', '../a.prn', 'a.prn'])\n"
                              "    try { A_CreatePrn(1, file); } catch (refused) {}");
    in("plabelg2", [](QWidget &window) { click(window, "條碼列印"); });
    EXPECT_EQ(shop.devices.calls, QStringList("A_CreatePrn(1, a.prn)"));
}

TEST_F(GoodsLabelsTest, AScriptOpensOnlyTheShopsPrinterOrAPort) {
    use(6);
    shop.devices.libraries = {"tsclib.dll"};
    // P1 is the shop's printer, and lpt1: and 6 are ports; these three are opened. P2 is refused
    // although it looks like a printer's name, because the settings don't name it.
    write("prg/plabelset.js",
          "for (const port of ['sysinit.ovl', '/dev/sda', 'USB/../a', 'P2', 'P1', 'lpt1:', '6'])\n"
          "    try { openport(port); } catch (refused) {}");
    in("plabelg2", [](QWidget &window) { click(window, "條碼列印"); });
    EXPECT_EQ(shop.devices.calls, (QStringList{"openport(P1)", "openport(lpt1:)", "openport(6)"}));
}
