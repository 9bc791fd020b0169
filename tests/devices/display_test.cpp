#include "base/big5.h"
#include "devices/customer_display.h"
#include "support/test_shop.h"
#include <QSemaphore>

namespace {
std::string blanks(int count) { return std::string(size_t(count), ' '); }

struct DisplayTest : testing::Test {
    TestShop shop;

    void use(char model) {
        shop.settings.set(Setting::disp_enabled, true);
        shop.settings.set(Setting::disp_model, model);
        shop.settings.set(Setting::disp_port, 3);
        shop.settings.set(Setting::disp_welcome_text, "歡迎光臨");
    }
    /// What the display got for these calls.
    std::string sent(const std::function<void(CustomerDisplay &)> &calls) {
        CustomerDisplay display(shop);
        calls(display);
        display.wait();
        return shop.devices.takeSent(3).toStdString();
    }
    std::string shown(const std::function<void(CustomerDisplay &)> &calls) {
        return big5::decode(QByteArray::fromStdString(sent(calls))).toStdString();
    }
    const DisplayLine line{"鳳梨酥 A", 2, 35, 70};
};
}

TEST_F(DisplayTest, wideDisplayShowsThreeRowsOfThirtyBytes) {
    EXPECT_EQ(DisplayFormat::from(shop.settings).welcome, "") << "never filled in";
    use('0');
    EXPECT_EQ(shown([](auto &d) { d.idle(); }), "\x0C歡迎光臨" + blanks(90));
    EXPECT_EQ(
        shown([&](auto &d) { d.line(line, 160); }),
        "\x0C鳳梨酥　Ａ　　　　　　　　　　Ｘ　　　　２　　　　　　　７０小計：　　　　　　　　　１６０");
    EXPECT_EQ(shown([&](auto &d) { d.line({}, 160); }),
              "\x0CＸ　　　　０　　　　　　　　０" + blanks(30) + "小計：　　　　　　　　　１６０");
    EXPECT_EQ(shown([&](auto &d) { d.line({}, 176, true); }),
              "\x0CＸ　　　　０　　　　　　　　０" + blanks(30) + "含服務費　　　　　　　　１７６");
    EXPECT_EQ(
        shown([&](auto &d) { d.paid(160, 200); }),
        "\x0C合計：　　　　　　　　　１６０收款：　　　　　　　　　２００找零：　　　　　　　　　　４０");
}

TEST_F(DisplayTest, textDisplayShowsTwoRowsOfTwentyLetters) {
    use('1');
    EXPECT_EQ(sent([](auto &d) { d.idle(); }), "\x0C" + blanks(40));
    EXPECT_EQ(sent([&](auto &d) {
                  d.line({"折讓", 1, -5, -5}, 65);
              }),
              "\x0CPRICE:            -5TOTAL:            65");
    EXPECT_EQ(sent([](auto &d) { d.due(160); }), "\x0CTOTAL:           160" + blanks(20));
    EXPECT_EQ(sent([](auto &d) { d.paid(160, 1000); }), "\x0CTOTAL:           160CA:   1000CH:    840");
    EXPECT_EQ(sent([](auto &d) { d.change(840); }), "");
}

TEST_F(DisplayTest, ledShowsOneNumberAndKeepsItsPortOpen) {
    use('2');
    EXPECT_EQ(sent([&](auto &d) {
                  d.idle();
                  d.line(line, 160);
                  d.paid(160, 200);
                  d.change(40);
              }),
              "\x1BQA0\r\x1Bs0"
              "\x1BQA35\r\x1Bs1"
              "\x1BQA200\r\x1Bs3"
              "\x1BQA40\r\x1Bs4");
    EXPECT_EQ(shop.devices.opened[3], 1);
}

// Rows are counted in bytes: one character of another width would shift all that follow.
TEST_F(DisplayTest, everyCharacterHasADoubleWidthForm) {
    QString all = "犇𠮷\t";
    for (char c = ' '; c < 0x7F; ++c) all += c;
    const QByteArray bytes = big5::encode(displayText::wide(all));
    EXPECT_EQ(bytes.size(), 2 * (all.size() - 1)) << bytes.toStdString();
}

TEST_F(DisplayTest, numbersTooLongForTheirPlaceAreNeverCut) {
    use('0');
    shop.settings.set(Setting::sys_amount_decimals, 2);
    shop.settings.set(Setting::sys_qty_decimals, 3);
    const QString shown = big5::decode(sent([&](auto &d) {
        d.line({"金", 1000, 12345, 12345000}, 12345000);
    }));
    EXPECT_TRUE(shown.contains("　　　　１２３４５０００．００")) << shown.toStdString();
    use('1');
    EXPECT_TRUE(sent([](auto &d) { d.paid(100, 123456); }).ends_with("CH:        123356.00"));
}

TEST_F(DisplayTest, aDeadDisplayStaysDarkForThisRunOnly) {
    use('2');
    shop.devices.deadPorts = {3};
    sent([](auto &d) { d.idle(); });
    shop.devices.deadPorts.clear();
    {
        CustomerDisplay next(shop);
        next.idle();
        EXPECT_FALSE(next.hasChangeWindow());
    }
    EXPECT_EQ(shop.devices.takeSent(3), "");
    EXPECT_TRUE(shop.settings.on(Setting::disp_enabled));
}

TEST_F(DisplayTest, aScanDoesNotWaitForTheDisplay) {
    use('1');
    QSemaphore scanned;
    std::atomic<bool> waitedForScan = false;
    const auto open = shop.devices.openPort;
    shop.devices.openPort = [&, open](int port, const LineSettings &line) {
        waitedForScan = scanned.tryAcquire(1, 5000); // the display answers only after the scan is through
        return open(port, line);
    };
    CustomerDisplay display(shop);
    for (int i = 1; i <= 3; ++i) display.due(i);
    scanned.release(3);
    display.wait();
    EXPECT_TRUE(waitedForScan);
    EXPECT_TRUE(shop.devices.takeSent(3).endsWith("TOTAL:             3" + QByteArray(20, ' ')));
}
