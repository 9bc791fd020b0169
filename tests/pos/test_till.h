/*
 * Gives tests an open sales screen on the sample shop, with short helpers that press, touch and
 * scan on it and put its lines into one comparable string. A test that changes settings calls
 * open() again to get a window that has read them.
 */
#pragma once
#include "devices/real_devices.h"
#include "pos/sales_window.h"
#include "support/test_desk.h"
#include "support/test_outside.h"
#include "trade/sample/sample.h"
#include <QLabel>
#include <QLineEdit>

/// The sample shop with its sales screen open.
struct TestTill : testing::Test, TestDesk {
    TestTill() {
        loadSample(shop);
        addSalesWindows(windows);
        shop.devices.openPrinter = realDevices(shop.folder).openPrinter;
        shop.session.user = "S01";
        shop.session.shift = "早班";
        open();
    }
    /// Again, with the settings as they are now.
    void open(QSize size = {1024, 768}) {
        // Without this the old window would live on until the new one was built, since assignment
        // destroys it last.
        window.reset();
        window = std::make_unique<SalesWindow>(desk);
        window->setModal(true);
        show(*window, size);
    }
    Sale &sale() { return window->sale(); }
    void alt(Qt::Key key) { press(*window, key, Qt::AltModifier); }
    // A failed ASSERT leaves only this helper; the calling test runs on.
    static void touch(QWidget &within, const QString &name) {
        auto *key = within.findChild<QWidget *>(name);
        ASSERT_TRUE(key) << name.toStdString();
        QTest::mouseClick(key, Qt::LeftButton);
    }
    void scan(QWidget &front, const QString &code) { ::scan(care, front, code); }
    void writeScript(const QString &name, const QByteArray &text) {
        writeFile(shop.folder.filePath("prg/" + name + ".js"), text);
    }
    /// "A001 2x35 A002 1x380"
    QString lines() {
        QStringList all;
        // The remark follows the price without a blank.
        for (const SaleLine &line : sale().lines())
            all << line.code() + ' ' + line.quantity().text() + 'x' + line.price().text() + line.remark();
        return all.join(' ');
    }

    TestCare care;
    std::unique_ptr<SalesWindow> window;
};
