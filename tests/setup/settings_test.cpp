/*
 * Drives the settings windows with simulated clicks and keystrokes, then checks what reached the
 * settings in force, the settings file, the store and the recorded messages. A test first prepares
 * shop.settings or the store, then hands its steps to the fixture, which queues them and opens the
 * window they act on. Dialogs opened from within a window follow the same order: their steps are
 * queued before the click that opens them. The settings in force and the settings on disk are
 * compared separately, since a refused or cancelled save must leave both alone.
 */
#include "all_windows.h"
#include "core/temporary_folder.h"
#include "framework/paper/layout_file.h"
#include "framework/widgets/form_colour.h"
#include "setup/settings_desk.h"
#include "setup/window_list.h"
#include "support/test_outside.h"
#include "trade/invoice/invoice_plan.h"
#include "trade/sample/sample.h"
#include <QColorDialog>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QScrollArea>
#include <QScrollBar>
#include <QTableView>

namespace {
using S = Setting;
using User = const SettingsUser &;
// The tests that claim something about every settings window loop over this list, so a window
// missing here escapes the untouched save, the one-control rule and the refusal for lack of
// rights.
const QStringList settingsWindows{"setmark", "settitle",    "setpsmark", "setpermark",
                                  "advmark", "setpermark2", "barcodeset"};

struct SettingsWindowTest : testing::Test, TestDesk {
    TestCare care;
    SettingsWindowTest() { addSetupWindows(windows); }
    // The steps have to be queued first because they run while desk.open shows the window. They
    // must also end by closing it, with a save or a cancel, so that the test can go on to its
    // checks.
    void in(const QString &window, const std::function<void(User)> &steps) {
        asUser(steps);
        desk.open(window);
    }
    // The wrapper holds steps by reference, which works because the window has been opened and
    // closed again before this method returns.
    void saveIn(const QString &window, const std::function<void(User)> &steps) {
        in(window, [&](User user) {
            steps(user);
            user.save();
        });
    }
    // Reads the file again at each call, so a result shows what a save really wrote, whatever
    // shop.settings holds at that moment.
    Settings file() const { return Settings(shop.path); }

    // Gives the names of the settings that differ, numbered ones first in the order of places(),
    // then the named ones. Callers compare the whole list, so the order matters as well as the
    // content.
    static QStringList differences(const Settings &a, const Settings &b) {
        QStringList names;
        // The index serves both as the Setting value and as the position in places(), so the two
        // must run in the same order for the right names to be reported.
        for (size_t i = 0; i < Settings::places().size(); ++i)
            if (a.raw(S(i)) != b.raw(S(i))) names << Settings::places()[i].name;
        // These have no place number and are compared by name. A named setting that is not in this
        // list can change without being noticed here.
        for (const char *name : {"title", "temppath", "bkdir", "formrgb", "cpyaeskey", "smtppwd"})
            if (a.named(name) != b.named(name)) names << name;
        return names;
    }
};
}

// Runs the same round twice, first on the settings as a new shop has them, then on deliberately
// odd ones. The odd fill picks its character by position modulo five: position 5 gets a blank, 6 a
// 9, 7 an x, 8 a 9 and 9 a 7.
TEST_F(SettingsWindowTest, ASaveWithoutAChangeKeepsEverySetting) {
    const auto saveAll = [&] {
        // Without this save the settings prepared in memory would not be in the file yet, and the
        // comparison with before would count them as changes.
        shop.settings.save();
        const Settings before = file(), inForce = shop.settings;
        for (const QString &window : settingsWindows) saveIn(window, [](User) {});
        // Whatever the untouched saves alter must be altered alike in memory and on disk;
        // otherwise the running program and the next start would disagree.
        EXPECT_EQ(differences(inForce, shop.settings), differences(before, file()));
        return differences(before, file());
    };
    // These two change even when nobody touches a control. The list is compared exactly, so one
    // more changed setting fails the test, and so does one less.
    const QStringList forced{"rpt_export_type", "rpt_export_spare"};
    EXPECT_EQ(saveAll(), forced) << "blanks and zeros";

    // Digits beyond the options, letters among the numbers, texts that begin with a blank.
    for (char string : std::string("m23567890"))
        for (int position = 1; position <= 400; ++position)
            shop.settings.setMark(string, position, QLatin1Char(" 9x97"[position % 5]));
    shop.settings.setNamed("title", QString(80, u'長'));
    shop.settings.setNamed("cpyaeskey", "secret");
    EXPECT_EQ(saveAll(), forced);
}

// Visits each window at two scales and collects every control whose object name is a setting. The
// set of seen names spans all windows of one scale, so a setting offered in two different windows
// is caught as well as one offered twice in the same window.
TEST_F(SettingsWindowTest, EverySettingHasOneControlAndEveryPageFitsASmallScreen) {
    loadSample(shop);
    for (const double scale : {1.0, 1.125}) {
        theme::apply(*qApp, scale);
        QStringList twice;
        std::set<QString> seen;
        for (const QString &name : settingsWindows)
            in(name, [&](User user) {
                // findChildren also returns the controls on pages that are not showing, so one
                // look per window is enough. The insert reports false for a name already seen, and
                // that name is then noted as a duplicate.
                for (QWidget *control : user.window.findChildren<QWidget *>())
                    if (Settings::find(control->objectName().toStdString()) &&
                        !seen.insert(control->objectName()).second)
                        twice << control->objectName();
                // The suffix keeps the pictures of the larger scale apart from those of the first
                // round.
                const QString shot = name + (scale > 1 ? "-wide" : "");
                const auto *pages = user.window.findChild<QStackedWidget *>();
                if (!pages) picture(user.window, shot);
                if (scale == 1) {
                    // The rectangle of the window itself starts at 0,0, so this tests its size and
                    // not its position on the screen.
                    EXPECT_TRUE(QRect(0, 0, 1024, 768).contains(user.window.rect())) << name.toStdString();
                } else if (pages) {
                    user.window.resize(1920, 1080);
                }
                // Pages count from 1. A window without pages skips the loop and has already been
                // pictured as a whole.
                for (int page = 1; pages && page <= pages->count(); ++page) {
                    user.turnTo(page);
                    // The turned page needs its pending layout events handled before it is
                    // pictured and its scroll bar is measured.
                    QCoreApplication::processEvents();
                    // Pads the page number to two digits, so page 3 of advmark becomes advmark-03,
                    // or advmark-wide-03 at the larger scale, and the pictures sort in page order.
                    picture(user.window, QString("%1-%2").arg(shot).arg(page, 2, 10, QChar('0')));
                    // The cast is unchecked, so every page added to such a stack has to be a
                    // QScrollArea.
                    const auto *scroll = static_cast<QScrollArea *>(pages->currentWidget());
                    // A maximum of 0 means that nothing lies beyond the right edge. Scrolling
                    // downwards is allowed.
                    EXPECT_EQ(scroll->horizontalScrollBar()->maximum(), 0) << name.toStdString() << page;
                }
                user.cancel();
            });
        // The match mode is the one setting meant to have two controls. ControlsFollowEachOther
        // checks that they show the same choice.
        EXPECT_EQ(twice, QStringList({"goods_match_mode"}));
    }
}

TEST_F(SettingsWindowTest, AMenuOpensThePageOfItsModule) {
    // The menus belong to other modules, which the fixture does not register.
    windows = allWindows();
    // Each menu is paired with one switch for each of its advmark buttons, in the order in which
    // findChildren returns those buttons.
    const std::pair<const char *, QStringList> menus[] = {
        {"mailmodule", {"mail_enabled"}},
        {"smsgmodule", {"sms_enabled"}},
        {"ctminmodule", {"ctm_import_enabled", "goods_import_enabled"}},
        {"pointmodule", {"pts_enabled"}},
        {"preoutmodule", {"pre_enabled"}},
        {"inpmodule", {"pur_enabled"}},
        {"chkstmodule", {"stock_count_enabled"}},
        {"pdsnmodule", {"goods_serial_enabled"}},
        {"upmodule", {"xfer_upload_enabled"}},
        {"downmodule", {"xfer_download_enabled"}},
        {"commmodule", {"staff_comm_enabled"}},
        {"erecpmodule", {"einv_enabled"}}};
    for (const auto &[menu, switches] : menus) {
        inDialog([&](QWidget &window) {
            const auto buttons = window.findChildren<QPushButton *>("advmark");
            // Stops the steps on a mismatch, because the loop below uses the button index to read
            // from switches.
            ASSERT_EQ(buttons.size(), switches.size()) << menu;
            for (int i = 0; i < buttons.size(); ++i) {
                asUser([&](User user) {
                    // Controls of all pages exist from the start, so finding the switch proves
                    // nothing; it is visible only if its page was opened.
                    EXPECT_TRUE(user.window.findChild<QWidget *>(switches[i])->isVisible()) << menu;
                    user.cancel();
                });
                buttons[i]->click();
            }
            // Leaves the menu, so that desk.open returns and the next menu can be tried.
            press(window, Qt::Key_Escape);
        });
        desk.open(menu);
    }
}

TEST_F(SettingsWindowTest, TheKeyboardAloneReachesThePagesAndTheSave) {
    in("setmark", [](User user) {
        press(user.window, Qt::Key_Right);
        press(user.window, Qt::Key_PageUp);
        // Each \r is the Enter key, which moves on to the next box. A goes into the first price
        // name and B into the second, three Enters lead to the fifth, which takes E, and the
        // Enters after it end in the save. No mouse and no save call is involved.
        type(user.window, "A\rB\r\r\rE\r\r");
    });
    EXPECT_EQ(file().text(S::date_format) + file().text(S::price_level1_name) +
                  file().text(S::price_level5_name),
              "1AE");
}

TEST_F(SettingsWindowTest, TwoStationsKeepEachOthersChanges) {
    shop.add("seqno", {{"outseqno", "A00100"}, {"recpseqno", "B00001"}});
    saveIn("setmark", [&](User user) {
        // A second shop on the same path plays the other station. It writes while this window is
        // open, after the window has read its values.
        TestShop other(shop.path);
        other.settings.set(S::date_format, '2');
        other.settings.save();
        other.store.write([&] { other.store.execute("UPDATE seqno SET outseqno='A00101'"); });
        // Merely passing through the box must not write back the A00100 it still shows, since the
        // store already holds A00101.
        user.control("outseqno").setFocus(); // passed, not changed
        user.enter("recpseqno", "B00500");
        user.choose("sys_qty_decimals", "3");
    });
    // The 2 was saved by the other station while this window was open and the 3 by this one. A
    // save that wrote back all the settings as first read would lose the 2.
    EXPECT_EQ(file().text(S::date_format) + file().text(S::sys_qty_decimals), "23");
    EXPECT_EQ(shop.store.readValue("SELECT outseqno FROM seqno").text(), "A00101");
    EXPECT_EQ(shop.store.readValue("SELECT recpseqno FROM seqno").text(), "B00500");
}

TEST_F(SettingsWindowTest, AFailedSaveIsSaidAndPutsNothingInForce) {
    // A folder under the name of the settings file makes the write fail until it is removed again
    // below.
    shop.folder.mkdir("sysinit.ovl");
    in("setpsmark", [&](User user) {
        user.enter("tax_rate", "5.0");
        user.save();
        // The window stays open after the failure, so the same steps can save a second time.
        // Nothing but the failure has been said so far.
        ASSERT_EQ(shop.messages.asked.size(), 1);
        EXPECT_TRUE(shop.messages.last().startsWith("W設定檔")) << shop.messages.last().toStdString();
        // The entered rate may come into force only once it is on disk, so here it still has its
        // old value.
        EXPECT_EQ(shop.settings.decimal(S::tax_rate), Decimal());
        shop.folder.rmdir("sysinit.ovl");
        user.save();
    });
    EXPECT_EQ(shop.messages.last(), "S系統參數更新完成,請關閉本系統,重新進入");
    EXPECT_EQ(shop.settings.decimal(S::tax_rate), Decimal(5));
    EXPECT_EQ(file().decimal(S::tax_rate), Decimal(5));
}

TEST_F(SettingsWindowTest, CancelKeepsTheSettingsButNotCountersAndStoreData) {
    windows = {};
    addCounterSettings(windows);
    addAdvancedSettings(windows);
    windows.add("getaddr", [](const Desk &, const Values &) { return Value("台北市"); });
    const Settings before = shop.settings;
    in("setpsmark", [&](User user) {
        // No row was added by this test; the company row is there as soon as the window is open,
        // so the boxes have something to write to.
        EXPECT_TRUE(shop.store.readOne("SELECT * FROM company"));
        user.enter("titlename", "好鄰居");
        user.enter("addresss", "106 ");
        // Store data is written when its box is left, long before any save. That is why the cancel
        // below cannot take it back.
        EXPECT_EQ(shop.store.readValue("SELECT titlename FROM company").text(), "好鄰居");
        // The picked city is joined to the typed 106 without the blank between them, giving
        // 106台北市.
        user.click("addresss_pick");
        user.choose("tax_default_kind", "免稅");
        user.enter("pettycash", "3000");
        user.cancel();
    });
    const Row company = shop.store.readOne("SELECT * FROM company");
    EXPECT_EQ(company["addresss"].text(), "106台北市");
    EXPECT_EQ(company["pettycash"].number(), Decimal(3000));
    in("advmark", [](User user) {
        user.enter("sveventno", "T00042");
        user.cancel();
    });
    EXPECT_EQ(shop.store.readValue("SELECT sveventno FROM crseqno").text(), "T00042") << "the row is made";
    EXPECT_EQ(differences(before, shop.settings), QStringList());
    // A cancel does not even create the settings file, let alone change it.
    EXPECT_FALSE(shop.folder.exists("sysinit.ovl"));
}

TEST_F(SettingsWindowTest, ASaveCorrectsWhatCannotWorkTogether) {
    using Set = std::vector<std::pair<Setting, char>>;
    const Set eInvoices{{S::einv_enabled, '1'}};
    // given is put in force before the window opens, setting is expected to hold stored after a
    // save without any input, and said is how the extra message begins, empty where none is due.
    // In the first row quick input 2 switches the quantity window from 1 to 0; in the second the 1
    // stands because quick input was not set.
    const struct {
        const char *window;
        Set given;
        Setting setting;
        char stored;
        QString said;
    } cases[] = {
        {"setpsmark", {{S::pos_quick_input, '2'}, {S::pos_qty_window, '1'}}, S::pos_qty_window, '0', ""},
        {"setpsmark", {{S::pos_qty_window, '1'}}, S::pos_qty_window, '1', ""},
        {"setpermark", {{S::disp_enabled, '1'}}, S::disp_enabled, '0', "S 客顯精靈未啟動"},
        {"setpermark", {{S::disp_enabled, '1'}, {S::disp_allowed, '1'}}, S::disp_enabled, '1', ""},
        {"setpermark", eInvoices, S::einv_print_format, '1', "S 未選擇任一發票機"},
        {"advmark", eInvoices, S::einv_print_format, '1', "S 電子發票採傳統列印"},
        {"advmark",
         {{S::einv_enabled, '1'}, {S::inv_printer_three_part, '1'}},
         S::einv_print_format,
         '0',
         ""},
        {"advmark", {}, S::einv_print_format, '0', ""},
    };
    for (const auto &each : cases) {
        // With the file gone, reading it yields fresh settings, so nothing given in one case leaks
        // into the next.
        shop.folder.remove("sysinit.ovl");
        shop.settings = file();
        shop.messages.asked.clear();
        for (const auto &[setting, value] : each.given) shop.settings.set(setting, value);
        saveIn(each.window, [](User) {});
        // The distance from the start of the table is the index of the case, which identifies a
        // failing row. This needs each to be a reference into cases, not a copy.
        SCOPED_TRACE(&each - cases);
        EXPECT_TRUE(file().is(each.setting, each.stored));
        // A successful save is confirmed by one message of its own; a correction that is announced
        // comes before it and makes two.
        EXPECT_EQ(shop.messages.asked.size(), each.said.isEmpty() ? 1 : 2);
        EXPECT_TRUE(shop.messages.asked.value(0).startsWith(each.said));
    }
}

TEST_F(SettingsWindowTest, WhatLeadsToWrongStockOrTaxIsToldAndStillSaved) {
    shop.add("stock", {{"stno", "W01"}});
    shop.add("goods", {{"goodno", "Z1"}});
    shop.settings.set(S::pos_default_store, "W01");
    // Returns the first message if the save brought more than its confirmation, otherwise an empty
    // text. The messages are cleared beforehand so that earlier saves do not count.
    const auto told = [&](const char *window, const std::function<void(User)> &steps) {
        shop.messages.asked.clear();
        saveIn(window, steps);
        return shop.messages.asked.size() > 1 ? shop.messages.asked.front() : QString();
    };
    EXPECT_EQ(told("setpsmark", [](User user) { user.enter("pos_discount_goods", "Z1"); }), "");
    // The codes differ from the existing W01 and Z1 only in case, or do not exist at all. Upper
    // and lower case are told apart, and all three are listed in a single message.
    const QString unknown = told("setpsmark", [](User user) {
        user.enter("pos_default_store", "w01");
        user.enter("ctm_walkin_code", "C9");
        user.enter("pos_quick_goods", "z1");
    });
    for (const char *code : {"庫別代號 w01", "零售客戶 C9", "快速輸入預設貨品 z1"})
        EXPECT_TRUE(unknown.contains(code)) << unknown.toStdString();
    // The discount code Z1 from the first save is still in force and exists, so it must not appear
    // among the unknown ones.
    EXPECT_FALSE(unknown.contains("\n折扣代碼"));
    EXPECT_EQ(file().text(S::pos_default_store), "w01");
    EXPECT_TRUE(
        told("setpsmark", [](User user) { user.enter("pos_default_store", ""); }).contains("庫別代號"));

    // Makes the earlier codes valid or empty again, so that only the tax warning can come next.
    shop.settings.set(S::pos_default_store, "W01");
    shop.settings.set(S::ctm_walkin_code, "");
    shop.settings.set(S::pos_quick_goods, "");
    for (const S on : {S::einv_enabled, S::einv_print_format}) shop.settings.set(on, true);
    EXPECT_TRUE(
        told("setpsmark", [](User user) { user.choose("tax_default_kind", "免稅"); }).contains("不計稅額"));
    EXPECT_EQ(told("setpsmark", [](User user) { user.choose("tax_default_kind", "內含"); }), "");

    const QString rebuild = "W請先重新計算庫存,再盤點有換算的貨品";
    // The warning follows a change of the unit conversion and not its state: switching it on
    // warns, saving again with it on does not, and switching it off warns once more.
    EXPECT_EQ(told("advmark", [](User user) { user.choose("goods_unit_conv", "啟動"); }), rebuild);
    EXPECT_EQ(told("advmark", [](User) {}), "");
    EXPECT_EQ(told("advmark", [](User user) { user.choose("goods_unit_conv", "不使用"); }), rebuild);
}

TEST_F(SettingsWindowTest, TheHourAtWhichTheDayEndsIsOne) {
    for (S on : {S::shift_overnight_enabled, S::shift_overnight}) shop.settings.set(on, true);
    in("advmark", [&](User user) {
        user.enter("shift_overnight_time", "25:99");
        // This save is refused and the window stays open for the corrected time, which is stored
        // with two digits for the hour, so 4:00 becomes 04:00.
        user.save();
        EXPECT_TRUE(shop.messages.last().contains("設定時間有誤"));
        user.enter("shift_overnight_time", "4:00");
        user.save();
    });
    EXPECT_EQ(file().text(S::shift_overnight_time), "04:00");
}

TEST_F(SettingsWindowTest, BoxesShowWhatIsMeantAndTakeWhatIsKept) {
    shop.settings.set(S::sms_password, "hidden");
    shop.settings.setNamed("cpyaeskey", "old");
    saveIn("advmark", [](User user) {
        EXPECT_EQ(user.shown("xfer_up_server"), "");
        EXPECT_EQ(user.shown("xfer_dept_code"), "0000000000");
        for (const char *secret :
             {"sms_password", "xfer_up_password", "xfer_down_password", "cpyaeskey", "smtppwd"})
            EXPECT_EQ(user.control<QLineEdit>(secret).echoMode(), QLineEdit::Password) << secret;
        // The text is one blank and twelve characters. The box keeps ten, the blank included, and
        // the save then drops the leading blank, so nine characters are stored.
        user.enter("pre_invoice_item_name", " 預收款項預收款項預收款項");
        EXPECT_EQ(user.shown("pre_invoice_item_name"), " 預收款項預收款項預");
        // The box lets only digits through, so 3x65 arrives as 365.
        user.enter("goods_warranty_days", "3x65");
        user.enter("cpyaeskey", "");
    });
    EXPECT_EQ(file().text(S::pre_invoice_item_name), "預收款項預收款項預");
    EXPECT_EQ(file().number(S::goods_warranty_days), 365);
    EXPECT_EQ(file().named("cpyaeskey"), "");
    // A password that nobody touched comes through the save unchanged although its box shows it
    // masked.
    EXPECT_EQ(file().text(S::sms_password), "hidden");

    shop.add("company", {{"titleno", "01"}});
    saveIn("setpsmark", [](User user) {
        EXPECT_FALSE(user.control<QLineEdit>("titleno").hasSelectedText());
        EXPECT_EQ(user.shown("ctm_walkin_code"), "0000000000");
        // Typing after the click replaces the zeros that fill an unset code instead of adding to
        // them, so the box shows C1 alone.
        user.click("ctm_walkin_code");
        type(user.window, "C1");
        EXPECT_EQ(user.shown("ctm_walkin_code"), "C1");
        user.choose("pos_noinvoice_tax", "依參數");
        // Turning the page puts the focus into a box there, and the typed character goes straight
        // into it.
        user.turnTo(3);
        type(user.window, "!");
    });
    EXPECT_TRUE(file().is(S::pos_pay_off_enabled, '!')) << "in place of the 0 that filled the box";
    EXPECT_TRUE(file().is(S::pos_noinvoice_tax, '1')) << "the checkout makes a sale zero-rated with 0";
}

TEST_F(SettingsWindowTest, AMistypedQrKeyIsSaidAndSealsNothing) {
    // The flag says whether the key is accepted. The good one has 32 hexadecimal digits in mixed
    // case; the others have 31 digits, a letter O in place of a zero, and 33 digits.
    const std::pair<const char *, bool> keys[] = {{"00112233445566778899AABBCCDDeeff", true},
                                                  {"0112233445566778899AABBCCDDEEFF", false},
                                                  {"0O112233445566778899AABBCCDDEEFF", false},
                                                  {"00112233445566778899AABBCCDDEEFF0", false}};
    for (const auto &key : keys) {
        shop.messages.asked.clear();
        saveIn("advmark", [&](User user) { user.enter("cpyaeskey", key.first); });
        EXPECT_EQ(proofKey(file()).isEmpty(), !key.second) << key.first;
        // Counts only the messages that mention the key, because the confirmation of the save is
        // recorded too.
        EXPECT_EQ(shop.messages.asked.filter("金鑰").size(), key.second ? 0 : 1) << key.first;
    }
}

TEST_F(SettingsWindowTest, ASecondReceiptPrinterStartsFromTheLayoutOfTheFirst) {
    in("setpermark", [&](User user) {
        user.click("prt_receipt2_small");
        // Other printers have buttons with the same captions, so the two pushes below are limited
        // to the row that holds this check box.
        const QWidget *row = user.control("prt_receipt2_small").parentWidget()->parentWidget();
        // The editor is saved as it opens, without typing, so whatever it stores is what it was
        // given to start with.
        asUser([](User editor) { editor.push("存檔"); });
        user.push("報表格式", row);
        user.push("列印程式", row);
        EXPECT_EQ(shop.messages.last(), "S欄位名稱調整檔(prg/rptset2.js),不存在");
        user.cancel();
    });
    // The opener was cancelled, so the layout was stored by the editor itself. Blanks and line
    // ends around the text do not count.
    EXPECT_EQ(layoutSource(shop, "rpoutfmtg2s").trimmed(), layoutSource(shop, "rpoutfmtgs").trimmed());
}

TEST_F(SettingsWindowTest, ControlsFollowEachOther) {
    // Without this the save would switch the display off again, as the table in
    // ASaveCorrectsWhatCannotWorkTogether shows.
    shop.settings.set(S::disp_allowed, true);
    saveIn("setpermark", [](User user) {
        user.click("inv_printer_two_part");
        user.click("inv_printer_three_part");
        EXPECT_FALSE(user.control<QAbstractButton>("inv_printer_two_part").isChecked());
        user.click("disp_enabled");
    });
    EXPECT_EQ(file().text(S::inv_printer_two_part) + file().text(S::inv_printer_three_part), "01");
    EXPECT_EQ(file().text(S::disp_model), "0") << "as it was shown";
    in("setpermark", [](User user) {
        EXPECT_FALSE(user.control("disp_disp8_content").isVisible());
        user.choose("disp_model", "DISP8");
        EXPECT_TRUE(user.control("disp_disp8_content").isVisible());
        user.cancel();
    });

    shop.settings.set(S::scale_unit, '4');
    saveIn("advmark", [](User user) {
        EXPECT_EQ(user.chosen("scale_unit"), "4");
        // Ounces cannot be picked for the model first shown, only after the change to APP-II.
        EXPECT_FALSE(user.button("盎司(oz)")->isEnabled());
        user.choose("scale_model", "APP-II");
        user.choose("scale_unit", "盎司(oz)");
        EXPECT_EQ(user.chosen("scale_unit"), "5");
        user.choose("scale_model", "AE3-30");
        user.turnTo(4);
        user.choose("goods_match_mode", "依貨品條碼編號");
        user.turnTo(5);
        EXPECT_EQ(user.chosen("goods_match_mode"), "1");
    });
    // The change to AE3-30 does not keep the ounces chosen for APP-II, so the unit is stored as 0.
    // The 1 is the match mode chosen on page 4 and mirrored on page 5.
    EXPECT_EQ(file().text(S::scale_unit) + file().text(S::goods_match_mode), "01");

    saveIn("barcodeset", [](User user) {
        user.choose("label_format", "格式二[60mm*30mm,間格2mm]");
        user.click("label_price_len");
        type(user.window, "6");
    });
    // The 36 came with the chosen label format and was never typed; the 6 was typed over the
    // length that the format had put there.
    EXPECT_EQ(file().text(S::label_name_len) + ' ' + file().text(S::label_price_len), "36 6");
}

TEST_F(SettingsWindowTest, PrintersAndFoldersAreChosen) {
    shop.settings.set(S::prt_receipt2_port, 3);
    saveIn("setpermark", [](User user) {
        user.click("prt_receipt2_enabled");
        asUser([](User list) {
            list.push("最後");
            list.save();
        });
        user.click("prt_receipt2_name_pick");
        user.control("drawer_port").setFocus();
        type(user.window, "4");
    });
    EXPECT_EQ(file().text(S::prt_receipt2_name), "file:" + shop.folder.filePath("pdf"));
    // Choosing a printer by name clears the port 3 set above, so the two ways of reaching a
    // printer do not compete.
    EXPECT_EQ(file().number(S::prt_receipt2_port), 0);
    EXPECT_EQ(file().number(S::prt_receipt2_copies), 1);
    EXPECT_EQ(file().number(S::drawer_port), 4);

    EXPECT_EQ(temporaryFolder(shop), QDir::temp());
    const QString folder = shop.folder.filePath("a folder whose path is longer than thirty letters");
    QDir().mkpath(folder);
    saveIn("setmark", [&](User user) {
        inDialog([&](QWidget &dialog) {
            dialog.findChild<QLineEdit *>()->setText(folder);
            press(dialog, Qt::Key_Return);
        });
        user.click("temppath_pick");
    });
    // The folder is removed so that the next line can prove that temporaryFolder makes it again.
    // The check that it exists has to come after that call.
    QDir().rmdir(folder);
    EXPECT_EQ(temporaryFolder(shop).path(), folder);
    EXPECT_TRUE(QDir(folder).exists());
}

TEST_F(SettingsWindowTest, TheProbeFillsTheCheckCode) {
    Value answer = "118";
    // The answer is captured by reference, which lets the steps below change what the probe
    // returns between two pushes.
    windows.add("checkrecp", [&](const Desk &, const Values &port) {
        EXPECT_EQ(port.at(0).integer(), 2) << "not yet saved";
        return answer;
    });
    in("setpermark", [&](User user) {
        user.control("inv_printer_port").setFocus();
        type(user.window, "2");
        user.push("偵測");
        EXPECT_EQ(user.shown("inv_printer_check_code"), "118");
        EXPECT_EQ(shop.messages.last(), "");
        // A reply of 0 is still put into the box, but unlike 118 it also brings the message that
        // no printer was found.
        answer = "0";
        user.push("偵測");
        EXPECT_EQ(user.shown("inv_printer_check_code"), "0");
        EXPECT_EQ(shop.messages.last(), "S 偵測不到發票機,請檢查是否有開機或錢櫃未關上");
        user.cancel();
    });
}

TEST_F(SettingsWindowTest, ACheckCodeThatWasStoredInTwoPlacesIsStillRead) {
    // Positions 128 and 129 are read together: 1 and 8 give 18, a 5 followed by a blank gives 5,
    // and two zeros give 0.
    for (const auto &[stored, code] : {std::pair("18", 18), {"5 ", 5}, {"00", 0}}) {
        shop.settings.setMark('2', 128, QLatin1Char(stored[0]));
        shop.settings.setMark('2', 129, QLatin1Char(stored[1]));
        EXPECT_EQ(shop.settings.number(Setting::inv_printer_check_code), code);
    }
}

TEST_F(SettingsWindowTest, AnAccountThatMayChangeNothingCannotSwitchItsLimitsOff) {
    shop.settings.set(Setting::rights_check, true);
    shop.session.rights = "1110111111";
    // No steps are queued because no window is expected to appear. Each attempt ends in the
    // refusal, so there is one message for each window.
    for (const QString &window : settingsWindows) desk.open(window);
    EXPECT_EQ(shop.messages.asked, QStringList(settingsWindows.size(), "W本功能未授權,請洽資訊管理人員"));
}

TEST_F(SettingsWindowTest, InvoiceColumnsFillALineAndOutliveTheSaveOfTheirOpener) {
    saveIn("setpermark", [](User user) {
        user.choose("inv_std_connection", "COM");
        EXPECT_FALSE(user.button("欄位長度"));
    });
    saveIn("setpermark", [&](User user) {
        user.enter("inv_lines_per_page", "15");
        asUser([&](User columns) {
            columns.choose("inv_tri_layout", "自訂");
            // The widths must add up to 34. A name of 29 and an amount of 4 make 33, so the first
            // save is refused and writes nothing; a quantity of 1 completes the line.
            columns.enter("inv_tri_name_width", "29");
            columns.enter("inv_tri_amount_width", "4");
            columns.save();
            EXPECT_EQ(shop.messages.last(), "S 總長度不等於34請重新設定");
            EXPECT_FALSE(file().on(S::inv_tri_layout));
            columns.enter("inv_tri_qty_width", "1");
            columns.save();
        });
        user.push("欄位長度");
        // The save of the columns window writes its own settings only. The 15 entered in the
        // opener waits for the opener's own save.
        EXPECT_EQ(file().number(S::inv_lines_per_page), 0);
    });
    // Read from position 143: layout 1, then widths 29, 1, 0 and 4 in two places each. The opener
    // saved last, and its older view of these columns must not overwrite them, either on disk or
    // in memory.
    EXPECT_EQ(file().getNmark('6', 143, 9), "1291 004 ");
    EXPECT_EQ(shop.settings.getNmark('6', 143, 9), "1291 004 ");
}

TEST_F(SettingsWindowTest, ThePointsFormulaIsMadeOnRequest) {
    in("advmark", [&](User user) {
        user.turnTo(16);
        EXPECT_FALSE(user.button("自定公式"));
        user.choose("pts_earn_basis", "自訂");
        shop.settings.set(Setting::rights_enabled, true);
        shop.session.seesCost = false;
        user.push("自定公式");
        EXPECT_TRUE(shop.messages.asked.join(u' ').contains("無檢視成本的權限"));
        shop.session.seesCost = true;
        // The answers are used up in order. The first push is told No and makes no file; the push
        // after the editor steps are queued gets the Yes and opens the editor.
        shop.messages.answers = {Answer::No, Answer::Yes};
        user.push("自定公式");
        EXPECT_FALSE(shop.folder.exists("prg/set_point.js"));
        asUser([](User editor) {
            type(editor.window, "nAmount");
            editor.push("存檔");
        });
        user.push("自定公式");
        user.cancel();
    });
    // nAmount has seven letters, so the editor added nothing, not even a line end. The file
    // remains although the settings window was cancelled.
    EXPECT_EQ(QFileInfo(shop.folder.filePath("prg/set_point.js")).size(), 7);
}

TEST_F(SettingsWindowTest, TheSmsBalanceIsThatOfTheStoredAccount) {
    shop.settings.setNamed("smshost", "sms.example");
    shop.settings.set(S::sms_account, "shop");
    shop.settings.set(S::sms_password, "p&w");
    const QString failure = "S 查詢簡訊主機失敗,請檢查是否可上網或是稍候再查詢";
    in("advmark", [&](User user) {
        // Typed but not saved, so the query must still go out with the stored account, as the
        // request checked at the end shows.
        user.enter("sms_account", "other");
        const auto ask = [&](const QByteArray &answer) {
            shop.devices.httpAnswer = answer;
            user.push("簡訊餘額查詢");
            return shop.messages.last();
        };
        EXPECT_EQ(ask("<html>AccountPoint=350\r\n</html>"), "S 目前簡訊剩餘350通");
        // The reply echoes the password, so the message has to match exactly and may not quote the
        // reply.
        EXPECT_EQ(ask("bad request: password=p%26w"), failure);
        shop.devices.unreachable = QStringList{"sms.example"};
        EXPECT_TRUE(ask("AccountPoint=1").startsWith(failure));
        shop.messages.asked.clear();
        shop.settings.set(S::sms_isp, '1');
        EXPECT_EQ(ask("AccountPoint=1"), "");
        user.cancel();
    });
    // The & in the password is sent as %26; left as it is, it would start a new parameter of the
    // query.
    EXPECT_EQ(shop.devices.requests.value(0),
              "http://sms.example:9600/SmQueryGet.asp?username=shop&password=p%26w");
}

TEST_F(SettingsWindowTest, ALinkIsTestedWithWhatWouldBeSaved) {
    shop.settings.set(S::xfer_down_password, "stored");
    saveIn("advmark", [&](User user) {
        user.enter("xfer_down_server", "a-host-of-25-characters.x");
        user.push("測試通道");
        EXPECT_EQ(shop.messages.last(), "S通道測試成功");
        shop.devices.headOffice.down = true;
        user.push("測試通道");
        EXPECT_TRUE(shop.messages.last().startsWith("W通道無法建立,測試失敗"));
    });
    // The box holds 20 characters, so both the test of the link and the later save use the
    // shortened host. The password comes from the stored setting, as nobody typed one.
    EXPECT_EQ(shop.devices.headOffice.login.host, "a-host-of-25-charact");
    EXPECT_EQ(shop.devices.headOffice.login.password, "stored");
    EXPECT_EQ(file().text(S::xfer_down_server), "a-host-of-25-charact");
}

TEST_F(SettingsWindowTest, TheChosenColourBecomesTheGround) {
    EXPECT_EQ(formColour(shop.settings), theme::colour("desk"));
    const auto chooseColour = [](User user, const QColor &colour) {
        inDialog([&](QWidget &dialog) {
            auto &colours = dynamic_cast<QColorDialog &>(dialog);
            colours.setCurrentColor(colour);
            // An invalid colour stands for a user who cancels the colour dialog.
            colour.isValid() ? colours.accept() : colours.reject();
        });
        user.push("更改顏色");
    };
    saveIn("setmark", [&](User user) { chooseColour(user, QColor(255, 240, 1)); });
    // Red counts once, green 256 times and blue 65536 times: 255 + 61440 + 65536 = 127231.
    EXPECT_EQ(file().named("formrgb").toInt(), 255 + 256 * 240 + 65536);
    saveIn("setmark", [&](User user) {
        EXPECT_EQ(user.window.grab().toImage().pixelColor(4, 4), QColor(255, 240, 1));
        chooseColour(user, Qt::red);
        // The cancelled dialog also drops the red accepted just before, so the save keeps the
        // colour that was stored earlier.
        chooseColour(user, QColor());
    });
    EXPECT_EQ(formColour(file()), QColor(255, 240, 1));
}

TEST_F(SettingsWindowTest, ASaveIsLoggedAndItsChangesAreListedOnRequest) {
    shop.settings.set(S::sys_show_settings_changes, true);
    saveIn("setmark", [](User user) { user.choose("log_change_log", "啟動記錄"); });
    saveIn("advmark", [](User user) { user.choose("mail_enabled", "啟動"); });
    // Skips the two messages of the first save. The change list gives position, old and new value,
    // here 0/1 for the switch just turned on.
    EXPECT_EQ(shop.messages.asked.mid(2),
              QStringList({"S<參5>  49:0/1,", "S進階參數更新完成,請關閉本系統,重新進入"}));
    saveIn("setmark", [](User user) { user.choose("log_change_log", "不使用"); });
    QStringList commands;
    for (const Row &entry : shop.log.entries()) commands << entry["cmdname"].text();
    // The newest entry comes first: switching the log off, the save in advmark, and switching the
    // log on.
    EXPECT_EQ(commands, QStringList({"s參數設定-END", "Form1", "s參數設定-START"}));
}

TEST_F(SettingsWindowTest, AScriptHidesRowsAndFillsBoxes) {
    shop.folder.mkpath("prg");
    for (const char *name : {"prg/Scr_settsmark.js", "prg/Scr_advmark.js"}) {
        writeFile(shop.folder.filePath(name), "ooKey.tax_rate.value = '5'; ooKey.tax_rate.visible = false;");
    }
    saveIn("advmark", [&](User) { EXPECT_EQ(shop.messages.last(), "") << "it runs no script"; });
    saveIn("setpsmark", [](User user) {
        // Choosing a tax kind afterwards must not bring back the row that the script has hidden.
        // Its caption goes with it, and the value set by the script is saved all the same.
        user.choose("tax_default_kind", "內含");
        EXPECT_FALSE(user.control("tax_rate_caption").isVisible());
    });
    EXPECT_EQ(file().number(S::tax_rate), 5);
}
