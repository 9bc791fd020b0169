#include "support/test_shop.h"

TEST(ChangeLogTest, WritesWhoDidWhat) {
    TestShop shop;
    shop.log.insert("銷貨", "A00001", "savebtn", "存檔進行中_0");
    EXPECT_TRUE(shop.log.entries().empty()) << "switched off";

    shop.settings.set(Setting::log_change_log, true);
    shop.session.user = "001";
    shop.log.insert("前檯銷貨收銀作業視窗系統", "A00001", "SaveBtn", "存檔進行中_0", "現金 500");
    shop.log.insert("銷貨", "A00001", "newbtn2", "");
    const Rows entries = shop.log.entries();
    ASSERT_EQ(entries.size(), 2u);
    EXPECT_EQ(entries[0]["sysname"].text(), "前檯銷貨收銀作業視窗") << "cut to 20 bytes of Big5";
    EXPECT_EQ(entries[0]["cmdname"].text(), "存檔");
    EXPECT_EQ(entries[0]["dbuser"].text(), "001");
    EXPECT_EQ(entries[0]["rem"].text(), "現金 500");
    EXPECT_EQ(entries[0]["transnote"].text().size(), 19);
    EXPECT_EQ(entries[1]["cmdname"].text(), "newbtn2");
}

TEST(ChangeLogTest, IsEmptiedOnlyWhenItsArchiveIsWritten) {
    TestShop shop;
    shop.settings.set(Setting::log_change_log, true);
    for (int i = 0; i < 10000; ++i) shop.log.insert("銷貨", QString::number(i), "savebtn", "說\"好\",\n再見");
    EXPECT_EQ(shop.log.entries().size(), 10000u);
    shop.log.archive(shop.messages);
    EXPECT_TRUE(shop.messages.asked.isEmpty()) << "not yet over-full";

    shop.log.insert("銷貨", "10000", "savebtn", "");
    shop.log.entries();
    QFile blocked(shop.folder.filePath("upd"));
    ASSERT_TRUE(blocked.open(QIODevice::WriteOnly)); // a file where the folder should be
    shop.log.archive(shop.messages);
    EXPECT_TRUE(shop.messages.last().startsWith('W'));
    EXPECT_EQ(shop.log.entries().size(), 10001u);

    blocked.remove();
    shop.log.archive(shop.messages);
    EXPECT_EQ(shop.log.entries().size(), 0u);
    QFile archive(shop.folder.filePath("upd/nvlog20260316_10.csv"));
    ASSERT_TRUE(archive.open(QIODevice::ReadOnly));
    const QByteArray text = archive.readAll();
    EXPECT_EQ(text.count("\r\n"), 10002);
    EXPECT_TRUE(text.contains("\"說\"\"好\"\",\n再見\""));
}

TEST(ChangeLogTest, KeepsTheEntriesOfAnOlderStructure) {
    TestShop shop;
    const schema::Table older{"", "sysnvlog", {schema::D("datadate"), schema::C("sysname", 20)}};
    {
        Store file(shop.folder.filePath("sysnvlog.db"), std::span(&older, 1));
        file.write([&] { file.insert(older, Row{{"sysname", "銷貨"}}); });
    }
    shop.settings.set(Setting::log_change_log, true);
    shop.log.insert("進貨", "", "", "", "備註");
    const Rows entries = shop.log.entries();
    ASSERT_EQ(entries.size(), 2u);
    EXPECT_EQ(entries[0]["sysname"].text(), "銷貨");
    EXPECT_EQ(entries[1]["rem"].text(), "備註");
}
