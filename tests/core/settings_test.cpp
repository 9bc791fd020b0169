/*
 * Keeps a shop's settings in a file of fixed-width strings and checks that nothing gets lost or
 * mixed up on the way. Most tests change one Settings object, save it and load another from the
 * same folder, as a second till would. Others write the file by hand to see how short, overlong or
 * damaged content is taken. Secrets depend on a key file beside the settings, and the last test
 * compares two states and expects passwords to be masked.
 */
#include "core/settings.h"
#include "core/settings_check.h"
#include "support/test_outside.h"
#include "support/test_shop.h"
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace {
struct SettingsTest : testing::Test {
    QTemporaryDir folder;
    QString path = folder.filePath("sysinit.ovl");

    // Reads the folder anew on each call, so two results share nothing but the file.
    Settings load() { return Settings(folder.path()); }
    QByteArray content() { return contentOf(path); }
    void write(const QByteArray &text) { writeFile(path, text); }
};
}

TEST(SettingPlaces, DontOverlapAndStayInTheirStrings) {
    // Maps each single position of a string to the setting that holds it. emplace() doesn't
    // replace an entry, so on a clash `other` still names the earlier owner.
    std::map<std::pair<char, int>, std::string> taken;
    for (const SettingPlace &place : Settings::places())
        for (int at = place.position; at < place.position + place.width; ++at) {
            const auto [other, free] = taken.emplace(std::pair(place.string, at), place.name);
            ASSERT_TRUE(free) << place.name << " lies over " << other->second;
            // Places in the '+' string are exempt from the limit of 500 positions.
            ASSERT_TRUE(place.string == '+' || (at >= 1 && at <= 500)) << place.name;
        }
}

TEST_F(SettingsTest, EverySettingSurvivesTheFile) {
    Settings settings = load();
    // Fills each place to its full width, so that one position too many would spill into a
    // neighbour. The digit runs from 1 to 9 and starts over (index 8 gives 9, index 9 gives 1), so
    // settings next to each other in the list differ, and 0, which can also mean "not set",
    // doesn't occur.
    for (size_t i = 0; i < Settings::places().size(); ++i)
        settings.set(Setting(i), QString::number(i % 9 + 1).repeated(Settings::places()[i].width));
    settings.setNamed("title", "好鄰居商店");
    settings.save();
    const Settings again = load();
    for (size_t i = 0; i < Settings::places().size(); ++i)
        EXPECT_EQ(again.raw(Setting(i)), settings.raw(Setting(i))) << Settings::places()[i].name;
    EXPECT_EQ(again.named("title"), "好鄰居商店");
}

TEST_F(SettingsTest, WhatWasNeverFilledInReadsAsNotSet) {
    Settings settings = load();
    EXPECT_EQ(settings.text(Setting::ctm_walkin_code), "");
    EXPECT_EQ(settings.text(Setting::prt_receipt1_name), "");
    EXPECT_EQ(settings.number(Setting::goods_warranty_days), 0);
    // What an untouched place holds depends on the setting: '0' here, a blank for the date format.
    EXPECT_TRUE(settings.is(Setting::pos_plu_bar, '0'));
    EXPECT_TRUE(settings.is(Setting::date_format, ' '));
    // A zero that was really entered must not be taken for "not set".
    settings.set(Setting::ctm_walkin_code, "0");
    EXPECT_EQ(settings.text(Setting::ctm_walkin_code), "0");
}

TEST_F(SettingsTest, ChineseTextLeavesItsNeighboursAlone) {
    Settings settings = load();
    settings.set(Setting::price_level2_name, "會員");
    settings.set(Setting::price_level3_name, "VIP");
    // Set last on purpose: if it ran over its width, it would damage the two names already in
    // place.
    settings.set(Setting::price_level1_name, "零");
    EXPECT_EQ(settings.text(Setting::price_level1_name), "零");
    // A Chinese character takes two positions, so 會員 is cut to 會 just as VIP is cut to VI.
    EXPECT_EQ(settings.text(Setting::price_level2_name), "會");
    EXPECT_EQ(settings.text(Setting::price_level3_name), "VI");
    EXPECT_EQ(settings.get2mark(188, 10).size(), 10);
}

TEST_F(SettingsTest, OldStringsAreFilledUp) {
    write(R"({"strings": {"m": ")" + QByteArray(300, 'x') + R"(", "4": ")" + QByteArray(520, 'y') +
          R"(", "3": "   ", "b": ")" + QByteArray(120, '1') + R"("}})");
    const Settings settings = load();
    // The string had 300 characters: position 300 is its last x, and 301 was filled up with a
    // blank.
    EXPECT_EQ(settings.getmark(300, 2), "x ");
    // Only positions 499 and 500 come back, as the 520 characters are cut at 500.
    EXPECT_EQ(settings.getNmark('4', 499, 5), "yy");
    EXPECT_EQ(settings.getNmark('3', 400, 2), "0 ");
    // The letter's case doesn't matter. This string isn't filled up: it ends at position 120, so
    // one character comes back of the two asked for, and none from position 200.
    EXPECT_EQ(settings.getNmark('B', 120, 2), "1");
    EXPECT_EQ(settings.getNmark('b', 200, 1), "");
    EXPECT_EQ(settings.get2mark(501, 1), "");
}

TEST_F(SettingsTest, ADamagedFileIsRefusedAndLeftAlone) {
    load().save();
    const QByteArray half = content().left(2000);
    // Cut off, empty, without strings, and with a number in place of a string: loading must throw
    // on each and not write defaults over what might still be rescued.
    for (const QByteArray &damaged :
         {half, QByteArray(), QByteArray("{}"), QByteArray(R"({"strings": {"m": 3}})")}) {
        write(damaged);
        EXPECT_THROW(load(), std::runtime_error) << damaged.left(30).toStdString();
        EXPECT_EQ(content(), damaged);
    }
}

TEST_F(SettingsTest, TillsKeepWhatEachOtherSaved) {
    load().save();
    // Both are loaded before either saves, so the second knows nothing of the new roll. Its save
    // must write its own changes into the current file, not its whole state.
    Settings first = load(), second = load();
    first.set(Setting::inv_current_roll, "A00002");
    first.set(Setting::einv_printer, "TM-T88");
    first.setNamed("title", "好鄰居商店");
    first.save();
    second.set(Setting::einv_printer, "TM-m30");
    second.set(Setting::sms_password, "Geheim");
    second.save();
    Settings third = load();
    EXPECT_EQ(third.text(Setting::inv_current_roll), "A00002");
    EXPECT_EQ(third.named("title"), "好鄰居商店");
    EXPECT_EQ(third.text(Setting::einv_printer), "TM-m30") << "changed on both: the last one counts";
    EXPECT_EQ(third.text(Setting::sms_password), "Geheim");

    third.set(Setting::inv_current_roll, "");
    third.save();
    // Nothing was changed here since its last save, so it must not bring back the roll that was
    // cleared in the meantime.
    second.save();
    EXPECT_EQ(load().text(Setting::inv_current_roll), "");
}

TEST_F(SettingsTest, AFailedSaveIsSaid) {
    // Loaded before the folder takes the file's place, so that the exception can only come from
    // save().
    Settings settings = load();
    ASSERT_TRUE(QDir().mkdir(path)); // nothing can take the place of a folder
    EXPECT_THROW(settings.save(), std::runtime_error);
}

TEST_F(SettingsTest, SecretsAreUnreadableInTheFileAndNeedTheKey) {
    Settings settings = load();
    settings.set(Setting::xfer_up_password, "Geheim#1");
    settings.set(Setting::sms_password, "Geheim#2");
    settings.setNamed("cpyaeskey", "Geheim#3");
    settings.save();
    EXPECT_FALSE(content().contains("Geheim"));
    const QString key = folder.filePath("sysinit.key");
    EXPECT_FALSE(QFileInfo(key).permissions() & (QFile::ReadGroup | QFile::ReadOther));
    EXPECT_EQ(load().text(Setting::xfer_up_password), "Geheim#1");
    EXPECT_EQ(load().named("cpyaeskey"), "Geheim#3");

    // A station that can't open them must not destroy them with its next save.
    ASSERT_TRUE(QFile::rename(key, key + ".away"));
    Settings stranger = load();
    EXPECT_EQ(stranger.text(Setting::sms_password), "");
    // The two passwords and the named key: what can't be opened reads as empty but is reported.
    EXPECT_EQ(stranger.lockedSecrets().size(), 3);
    stranger.save();
    // QFile::rename() doesn't overwrite, so this also fails if the station without the key has
    // made a new one.
    ASSERT_TRUE(QFile::rename(key + ".away", key));
    EXPECT_EQ(load().text(Setting::sms_password), "Geheim#2");
}

TEST_F(SettingsTest, TheCheckNamesWhatChangedButNoPassword) {
    TestMessages messages;
    Settings settings = load();
    SettingsCheck check;
    check.note(settings);
    EXPECT_EQ(check.compare(settings, messages), "");
    settings.set(Setting::ui_english, '1');
    // Reads as string 0, position 97, value before and after.
    EXPECT_EQ(check.compare(settings, messages), "<參0>  97:0/1,");
    settings.set(Setting::sms_password, "xyz");
    // The position is told but both values are masked. The text starts with string 5, not with the
    // change of ui_english that was told before.
    EXPECT_TRUE(check.compare(settings, messages).startsWith("<參5>  73:*/*,"));
}
