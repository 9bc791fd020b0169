#include "framework/kinds/help_buttons.h"
#include "framework/kinds/record_window.h"
#include "framework/kinds/table_window.h"
#include "framework/widgets/office_files.h"
#include "framework/widgets/window_care.h"
#include "framework/widgets/window_script.h"
#include "setup/phrases.h"
#include "support/test_desk.h"
#include "support/test_outside.h"
#include <QContextMenuEvent>
#include <QFileDialog>
#include <QLabel>
#include <QMenu>
#include <QPlainTextEdit>
#include <QSlider>
#include <QStatusBar>
#include <QTableView>
#include <QToolButton>

namespace {
using namespace field;

struct WindowHabitsTest : testing::Test, TestDesk {
    RecordSpec spec{.name = "stock",
                    .title = "庫別",
                    .table = "stock",
                    .key = "stno",
                    .fields = {key("庫別代號", "stno"), text("庫別名稱", "stname")},
                    .list = {{"庫別代號", "stno", 8}},
                    .buttons = helpButtons()};

    WindowHabitsTest() { shop.add("stock", {{"stno", "A1"}, {"stname", "門市"}}); }
    void write(const char *file, const QByteArray &content) {
        writeFile(shop.folder.filePath(file), content);
    }
    std::unique_ptr<Form> formOf(std::vector<FormField> fields) {
        auto form = std::make_unique<Form>(desk, std::move(fields));
        form->setState(Editing::Changing);
        show(*form, {700, 560});
        return form;
    }
};
}

TEST_F(WindowHabitsTest, DescriptionAndScriptSetKeysPlaceAndEntries) {
    shop.settings.setNamed("left2", "30");
    shop.settings.setNamed("top2", "40");
    spec.habits = {.pfocus = {"stname"}, .pshortcut = {"大寫@shout"}, .pdelask = false};
    write("prg/Scr_stock.js",
          "ooKey.pxytype = 2; ooKey.pfocus_F8 = 'form1.STNO';\n"
          "ooKey.pshortcut2 = '壞@shout()'; ooKey.pshortcut4 = '不見@shout';\n"
          "function shout() { ooKey.stname.value += ['savebtn', 'cmdmenu1.savebtn', 'none.savebtn']\n"
          "    .map(path => +isSenabled(path + '.Enabled')); }");
    WindowCare care;
    qApp->installEventFilter(&care);
    RecordWindow window(desk, spec);
    show(window);
    EXPECT_EQ(window.pos(), QPoint(30, 40));
    window.press("newbtn");
    press(window, Qt::Key_F5);
    EXPECT_TRUE(window.form().editor("stname")->hasFocus());
    press(window, Qt::Key_F8);
    EXPECT_TRUE(window.form().editor("stno")->hasFocus());

    QTimer::singleShot(0, [] {
        auto *menu = qobject_cast<QMenu *>(QApplication::activePopupWidget());
        ASSERT_TRUE(menu);
        const QList<QAction *> entries = menu->actions();
        menu->close();
        ASSERT_EQ(entries.size(), 7) << "a blank entry ends the list";
        entries[5]->trigger();
        entries[6]->trigger();
    });
    QContextMenuEvent click(QContextMenuEvent::Mouse, {}, {});
    QApplication::sendEvent(&window, &click);
    EXPECT_EQ(window.form().value("stname").text(), "1,1,0");
    ASSERT_EQ(shop.messages.asked.size(), 1);
    EXPECT_TRUE(shop.messages.last().contains("這不是函式的名稱"));

    window.press("abortbtn");
    window.press("delbtn");
    EXPECT_FALSE(shop.store.find("stock", "stno", "A1")) << "without a question";
}

TEST_F(WindowHabitsTest, AScriptNeitherReadsNorSetsAPassword) {
    QWidget window;
    auto *password = new QLineEdit("sesame", &window), *loot = new QLineEdit(&window);
    password->setEchoMode(QLineEdit::Password);
    password->setObjectName("pwd");
    loot->setObjectName("loot");
    write("prg/a.js", "ooKey.loot.value = `<${ooKey.pwd.value}${ooKey.pwd.caption}>`;\n"
                      "ooKey.pwd.value = ooKey.pwd.caption = 'mine';");
    runScriptOn(shop, window, shop.folder.filePath("prg/a.js"));
    EXPECT_EQ(loot->text(), "<>");
    EXPECT_EQ(password->text(), "sesame");
}

TEST_F(WindowHabitsTest, ACellSwitchesTheKeyboard) {
    TestPrograms programs;
    programs.add("fcitx5-remote");
    shop.settings.set(Setting::kbd_ime_switch, true);
    addTableWindow(windows,
                   {"stocks",
                    "庫別",
                    {.table = "stock", .order = "stno", .columns = {{text("名稱", "stname").phonetic()}}},
                    "stname"});
    inDialog([&](QWidget &window) {
        press(window, Qt::Key_E, Qt::AltModifier);
        type(window, "a");
        press(window, Qt::Key_F4);
        press(window, Qt::Key_C, Qt::AltModifier);
    });
    desk.open("stocks");
    EXPECT_EQ(programs.calls(), (QStringList{"fcitx5-remote|-o", "fcitx5-remote|-c"}));
}

TEST_F(WindowHabitsTest, HelpAndStatusBarAreThereWhenTheShopHasThem) {
    {
        RecordWindow plain(desk, spec);
        show(plain);
        press(plain, Qt::Key_F1);
        EXPECT_FALSE(plain.findChild<QStatusBar *>() || plain.findChild<QToolButton *>("Scmdbtn2"));
    }
    write("udf/helpnv.txt", "# goods 商品\n商品的說明\n# STOCK 庫別\n庫別的說明\n");
    shop.settings.set(Setting::ui_status_bar, true);
    shop.session.userName = "王小明";
    RecordWindow window(desk, spec);
    show(window);
    picture(window, "status_bar");
    EXPECT_EQ(window.findChild<QStatusBar *>()->geometry().bottom(), window.height() - 1);
    const auto expectHelp = [](const char *text) {
        inDialog([text](QWidget &help) {
            picture(help, "help");
            EXPECT_EQ(help.findChild<QPlainTextEdit *>()->toPlainText(), text);
            press(help, Qt::Key_Escape);
        });
    };
    expectHelp("庫別的說明");
    press(window, Qt::Key_F1);
    window.setProperty("ptopic", "goods");
    expectHelp("商品的說明");
    window.findChild<QToolButton *>("Scmdbtn2")->click();
}

TEST_F(WindowHabitsTest, ATableIsTypedInOneGrid) {
    shop.add("stock", {{"stno", "A2"}, {"stname", "倉庫"}});
    addTableWindow(
        windows,
        {"stocks",
         "庫別",
         {.table = "stock", .order = "stno", .columns = {{text("代號", "stno")}, {text("名稱", "stname")}}},
         "stno"});
    inDialog([&](QWidget &window) {
        auto *grid = window.findChild<LineGrid *>();
        press(window, Qt::Key_E, Qt::AltModifier);
        Rows lines = grid->lines();
        lines[0].set("stname", "mine");
        lines[1].set("stno", "");
        lines.push_back(lines[0]);
        lines[2].set("stno", "A3");
        grid->setLines(lines);
        shop.store.write([&] { shop.store.execute("UPDATE stock SET stname='theirs'"); });
        picture(window, "table_window");
        press(window, Qt::Key_F3);
        EXPECT_EQ(shop.messages.last(), "S存檔完畢!");
        press(window, Qt::Key_E, Qt::AltModifier);
        grid->setLines({});
        press(window, Qt::Key_F4);
        EXPECT_EQ(grid->lines().size(), 2u);
        press(window, Qt::Key_C, Qt::AltModifier);
    });
    desk.open("stocks");
    EXPECT_EQ(shop.store.readValue("SELECT group_concat(stno || stname) FROM stock").text(), "A1mine,A3mine");
}

TEST_F(WindowHabitsTest, ATableIsReadAgainOnlyIfItsDescriptionAsks) {
    for (const bool again : {true, false}) {
        const QString name = again ? "fresh" : "kept";
        addTableWindow(windows,
                       {.name = name,
                        .title = "庫別",
                        .lines = {.table = "stock", .order = "stno", .columns = {{text("代號", "stno")}}},
                        .pdelkey = "stno",
                        .pviewdbf = again});
        inDialog([&](QWidget &window) {
            const auto *grid = window.findChild<LineGrid *>();
            for (const Qt::Key key : {Qt::Key_F3, Qt::Key_F4}) {
                press(window, Qt::Key_E, Qt::AltModifier);
                const size_t before = grid->lines().size();
                shop.add("stock", {{"stno", QString("B%1").arg(before)}});
                press(window, key);
                EXPECT_EQ(grid->lines().size(), before + again);
            }
            press(window, Qt::Key_C, Qt::AltModifier);
        });
        desk.open(name);
    }
}

TEST_F(WindowHabitsTest, FieldsSlideSwitchTheKeyboardAndTakeATypedPath) {
    TestPrograms programs;
    programs.add("fcitx5-remote");
    shop.settings.set(Setting::kbd_ime_switch, true);
    const auto form = formOf({slider("目前刻度", "level", 0, 50), text("名稱", "name").phonetic(),
                              field::picture("照片", "path").width(9)});
    form->focusOn("name");
    form->focusOn("level");
    EXPECT_EQ(programs.calls(), (QStringList{"fcitx5-remote|-o", "fcitx5-remote|-c"}));

    auto *slider = form->findChild<QSlider *>();
    slider->setValue(30);
    EXPECT_EQ(form->value("level").integer(), 30);
    QTest::keyClicks(form->findChild<QLineEdit *>("typed_path"), "jpg/a.jpgs");
    EXPECT_EQ(form->value("path").text(), "jpg/a.jpg");
    ::picture(*form, "fields");
    form->setState(Editing::Browsing);
    form->setValue("level", 7);
    EXPECT_EQ(slider->value(), 7);
    slider->setValue(9);
    EXPECT_EQ(form->value("level").integer(), 7);
}

TEST_F(WindowHabitsTest, APhotoLivesInItsField) {
    TestPrograms desktop;
    desktop.add("xdg-open");
    const auto form = formOf({photo("照片處理", "gphoto")});
    const auto paint = [](const QString &file, Qt::GlobalColor colour) {
        QImage image(40, 30, QImage::Format_RGB32);
        image.fill(colour);
        image.save(file);
    };
    const auto shown = [&] {
        return form->editor("gphoto")->grab().toImage().pixelColor(form->editor("gphoto")->rect().center());
    };
    paint(shop.folder.filePath("a.bmp"), Qt::red);
    inDialog([&](QWidget &dialog) {
        dialog.findChild<QLineEdit *>("fileNameEdit")->setText(shop.folder.filePath("a.bmp"));
        static_cast<QDialog &>(dialog).accept();
    });
    form->findChild<QToolButton *>("choose")->click();
    QFile::remove(shop.folder.filePath("a.bmp"));
    EXPECT_EQ(shown(), Qt::red);
    ::picture(*form, "photo");
    form->findChild<QToolButton *>("edit")->click();
    paint(desktop.calls().value(0).section(u'|', 1), Qt::blue);
    EXPECT_TRUE(QTest::qWaitFor([&] { return shown() == Qt::blue; }, 30000));
}

TEST_F(WindowHabitsTest, LookUpsOpenSpreadsheetsOnlyAndTheFieldsOwnPhrases) {
    TestPrograms desktop;
    desktop.add("xdg-open");
    addSpreadsheetLookup(windows);
    addPhraseWindows(windows);
    const auto form = formOf({spreadsheet("試算表", "sheet"), text("備註", "remark").phrases(),
                              memo("備註", "memo").phrases("備註")});
    write("prices.csv", "a,1\n");
    write("start.desktop", "a,1\n");
    write("start.xls", "[Desktop Entry]\nExec=true\n");
    for (const char *file : {"start.desktop", "start.xls", "none.xls", "prices.csv"}) {
        form->setValue("sheet", file);
        form->choose("sheet");
    }
    EXPECT_EQ(desktop.calls(), QStringList("xdg-open|" + shop.folder.filePath("prices.csv")));
    EXPECT_EQ(shop.messages.asked.size(), 3);

    shop.settings.set(Setting::ui_phrase_lookup_mode, '0');
    for (const char *group : {"COMMDATA", "備註"})
        shop.add("phrase", {{"phmstno", group}, {"phrasename", group}});
    const auto choose = [](QWidget &list) {
        EXPECT_EQ(list.objectName(), "seekphra");
        press(list, Qt::Key_Return);
    };
    inDialog(choose);
    form->focusOn("remark");
    press(*form, Qt::Key_F2);
    EXPECT_EQ(form->value("remark").text(), "備註");
    inDialog(choose);
    QTest::mouseDClick(static_cast<QPlainTextEdit *>(form->editor("memo"))->viewport(), Qt::LeftButton);
    type(*form, "2");
    EXPECT_EQ(form->value("memo").text(), "備註2");
}
