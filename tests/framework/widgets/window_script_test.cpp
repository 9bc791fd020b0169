/*
 * Runs small scripts against windows and forms and checks what they can change. A script reaches
 * the controls through ooKey under their object names, and its errors come back as a message or an
 * exception. The tests pin down the limits: rights still hold, secrets read as blanks, and a
 * preview leaves the real fields alone. The last one concerns the menu of a right click instead.
 */
#include "framework/forms/form.h"
#include "framework/widgets/window_care.h"
#include "framework/widgets/window_script.h"
#include "inventory/window_list.h"
#include "support/test_desk.h"
#include "support/test_outside.h"
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QToolButton>

namespace {
struct WindowScriptTest : testing::Test, TestDesk {
    WindowScriptTest() {
        QDir(shop.folder).mkpath("prg");
        addInventoryWindows(windows);
        shop.add("stock", {{"stno", "A1"}, {"stname", "門市"}});
    }
    void write(const QString &name, const QByteArray &script) {
        writeFile(shop.folder.filePath("prg/" + name), script);
    }
};
}

TEST_F(WindowScriptTest, ChangesCaptionsButNoRights) {
    shop.settings.set(Setting::rights_check, true);
    shop.session.rights = "1110111111"; // may not edit
    // StNo finds the control stno, so case doesn't matter. The fourth line names a control that
    // doesn't exist and ends the script there: the first caption stays and the last line never
    // runs.
    write("SCR_Stock.js", "ooKey.StNo.caption = '倉庫' + getmark(40, 1);\n"
                          "ooKey.editbtn.visible = true;\n"
                          "ooKey.stname.visible = false;\n"
                          "ooKey.nobody.visible = false;\n"
                          "ooKey.stno.caption = 'never';");
    inDialog([](QWidget &window) {
        EXPECT_EQ(window.findChild<QLabel *>("stno_caption")->text(), "倉庫1");
        // The script asks for the button to be visible, but the missing right prevails.
        EXPECT_FALSE(window.findChild<QToolButton *>("editbtn")->isVisible());
        EXPECT_FALSE(window.findChild<QLabel *>("stname_caption")->isVisible());
        press(window, Qt::Key_C, Qt::AltModifier);
    });
    desk.open("stock");
    ASSERT_EQ(shop.messages.asked.size(), 1);
    EXPECT_TRUE(shop.messages.last().startsWith("W調整程式prg/SCR_Stock.js有誤,請修正"))
        << "the window opens";
    EXPECT_TRUE(shop.messages.last().contains("第 4 行"));
}

TEST_F(WindowScriptTest, NothingIsWithinReachButTheControls) {
    shop.settings.set(Setting::sms_password, "secret");
    const SettingPlace &place = Settings::place(Setting::sms_password);
    QWidget window;
    QLineEdit field("a", &window);
    field.setObjectName("stno");
    const auto seen = [&](const QString &script) {
        QString told;
        try {
            // Throwing the value carries it out of the script in the text of the exception; what
            // follows the first full-width colon is the value itself. If nothing is thrown, the
            // result is empty.
            previewScript(shop, window, "throw " + script, "x.js");
        } catch (const std::exception &error) {
            told = QString::fromUtf8(error.what()).section("：", 1);
        }
        return told.toStdString();
    };
    EXPECT_EQ(seen("typeof ooKey.stno.parent + typeof ooKey.stno.window"), "undefinedundefined");
    // The script asks for the very place where the password is stored. Only blanks come back, so
    // that trim leaves nothing before the full stop.
    EXPECT_EQ(
        seen(QString("getNmark('%1', %2, 6).trim() + '.'").arg(QChar(place.string)).arg(place.position)),
        ".");
    // Within the preview the script sees its own change, while the real field keeps its text.
    EXPECT_EQ(seen("ooKey.stno.value = 'b'"), "b");
    EXPECT_EQ(field.text(), "a") << "a preview leaves no trace";
}

TEST_F(WindowScriptTest, ReckonsWithASumThatIsShownWithSeparators) {
    Form form(desk, {field::number("實付", "moneypay").amount()}, "outp");
    form.setValue("moneypay", 1234);
    // The field shows 1,234, and JavaScript would make NaN of that text times 2. The value must
    // therefore reach the script as a number and give 2468.
    write("double.js", "ooKey.moneypay.value = ooKey.moneypay.value * 2;");
    runScriptOn(shop, form, shop.folder.filePath("prg/double.js"));
    EXPECT_EQ(form.value("moneypay").number(), 2468);
}

TEST_F(WindowScriptTest, ARightClickOffersToCopy) {
    WindowCare care;
    qApp->installEventFilter(&care);
    QWidget window;
    QLineEdit field("abc", &window);
    show(window);
    field.setFocus();
    field.selectAll();
    // The timer is set first because the menu has its own event loop: sendEvent comes back only
    // when the menu is closed, and the timer fires meanwhile.
    QTimer::singleShot(0, [&] {
        auto *menu = qobject_cast<QMenu *>(QApplication::activePopupWidget());
        ASSERT_TRUE(menu);
        menu->actions()[0]->trigger();
        menu->close();
    });
    // The click goes to the window and not to the field, yet the menu works on the field that has
    // the focus.
    QContextMenuEvent click(QContextMenuEvent::Mouse, {200, 200}, {200, 200});
    QApplication::sendEvent(&window, &click);
    EXPECT_EQ(field.text(), "") << "cut from the field in use";
}
