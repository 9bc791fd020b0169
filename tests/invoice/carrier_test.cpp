#include "base/big5.h"
#include "invoice_desk.h"
#include "trade/sale.h"

namespace {
struct CarrierTest : InvoiceDesk {
    Sale sale{shop.store.blank("outp"), shop.store.blank("opitem"), {}};

    CarrierTest() {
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
    enter([&](QWidget &window) {
        for (const auto &c : cases) {
            form(window).setValue("carryid", c.carrier);
            form(window).setValue("loveid", c.code);
            form(window).setValue("donamark", c.donated);
            shop.messages.asked.clear();
            click(window, "ok");
            EXPECT_EQ(shop.messages.last(), c.message) << c.carrier << c.code;
        }
        form(window).focusFirst();
        type(window, " /ABC+123\r91905");
        picture(window, "loveadd");
        click(window, "ok");
    });
    EXPECT_EQ(entered(), "/ABC+123|91905|1");
    enter([&](QWidget &window) {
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
        const char *code, *name, *listed;
    } cases[] = {
        {"", "", "91905|12345678"}, {"90", "基金", "91905"}, {"", "兒童", "12345678"}, {"%", "", ""}};
    for (const auto &c : cases) {
        inDialog([&](QWidget &query) {
            form(query).setValue("loveid", c.code);
            form(query).setValue("shortname", c.name);
            inDialog([&](QWidget &list) {
                EXPECT_EQ(column(list, 0), c.listed);
                if (!*c.code && !*c.name) picture(list, "looklovecode");
                press(list, Qt::Key_Return);
            });
            static_cast<QDialog &>(query).accept();
        });
        EXPECT_EQ(desk.open("lovecodesfmt").value_or(Value()).text(), QString(c.listed).section('|', 0, 0));
    }
}

TEST_F(CarrierTest, TheImportReplacesAllCodesOrNone) {
    const QString head = "序號,名稱,捐贈碼,簡稱,統編,縣市\r\n";
    in("loveimport", [&](QWidget &window) {
        const auto import = [&](const QString &lines) {
            form(window).setValue("file", fileWith(big5::encode(QString(head + lines))));
            click(window, "import");
            return shop.messages.last();
        };
        picture(window, "loveimport");
        EXPECT_EQ(import("just some words\r\n"), "S 檔案內沒有愛心碼,資料未匯入");
        EXPECT_EQ(count("lovecode"), 2);
        EXPECT_EQ(import("1,\"愛心協會,北區\",=\"0123\",愛心,=\"04140854\",臺北市\r\n"), "S 匯入完成");
    });
    const Rows codes = shop.store.read("SELECT lovenamec, loveid, shortname, vat, cityname FROM lovecode");
    ASSERT_EQ(codes.size(), 1u);
    QStringList cells;
    for (int i = 0; i < codes[0].size(); ++i) cells << codes[0].at(i).text();
    EXPECT_EQ(cells.join('|'), "愛心協會,北區|0123|愛心|04140854|臺北市");
}

TEST_F(CarrierTest, ImportsTheMinistrysOwnList) {
    const QString list = qEnvironmentVariable("DONATION_CODES");
    if (list.isEmpty()) GTEST_SKIP() << "DONATION_CODES names no downloaded list";
    in("loveimport", [&](QWidget &window) {
        form(window).setValue("file", list);
        click(window, "import");
    });
    EXPECT_EQ(shop.messages.last(), "S 匯入完成");
    QFile file(list);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    EXPECT_EQ(count("lovecode"), file.readAll().trimmed().count('\n'));
    EXPECT_FALSE(
        shop.store.readOne("SELECT id FROM lovecode WHERE loveid = '' OR loveid || vat GLOB '*[^0-9]*'"));
}
