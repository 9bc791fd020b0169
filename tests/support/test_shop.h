#pragma once
#include "core/change_log.h"
#include "core/shop.h"
#include "store/presence.h"
#include "support/test_devices.h"
#include <QTemporaryDir>
#include <deque>
#include <gtest/gtest.h>

/// Stands still until a test moves it: Monday, 16 March 2026, ten o'clock.
struct TestClock : Clock {
    QDateTime time{QDate(2026, 3, 16), QTime(10, 0)};
    QDateTime now() const override { return time; }
};

/// Gives the answers that a test has put into `answers`. A question without one fails the test and is
/// cancelled.
struct TestMessages : Messages {
    std::deque<Answer> answers;
    QStringList asked; ///< every text that was shown, in order

    Answer msgbox(const QString &text) override {
        if (text.isEmpty()) return Answer::None;
        asked << text;
        if (!QString("SWXYNZRIDC").contains(text.left(1).toUpper()))
            ADD_FAILURE() << "a message without its kind letter is never shown: " << text.toStdString();
        if (!QString("XYZRIN").contains(text.left(1).toUpper())) return Answer::Ok;
        if (answers.empty()) {
            ADD_FAILURE() << "unexpected question: " << text.toStdString();
            return Answer::Cancel;
        }
        const Answer answer = answers.front();
        answers.pop_front();
        return answer;
    }
    void ownFault(const QString &technical) override { ADD_FAILURE() << technical.toStdString(); }
    /// The last text, or an empty one.
    QString last() const { return asked.value(asked.size() - 1); }
};

/// A folder of its own, named as a shop's may be: on the desktop, which is called 桌面, and with a blank.
struct TestFolder : QTemporaryDir {
    TestFolder() : QTemporaryDir(QDir::tempPath() + "/桌面 小店 XXXXXX") {}
};

/// What a TestShop is made of, in the order in which it has to come into being.
struct TestShopParts {
    std::unique_ptr<TestFolder> temporary;
    const QString path;
    Store store{made(path + "/data") + "/zaradido.db"};
    Settings settings{path};
    Session session;
    TestMessages messages;
    TestClock clock;
    ChangeLog log{path, settings, session, clock};
    TestDevices devices;
    Presence presence{path + "/data"};

    explicit TestShopParts(const QString &folder)
        : temporary(folder.isEmpty() ? new TestFolder : nullptr)
        , path(temporary ? temporary->path() : folder) {}

    static QString made(const QString &folder) {
        QDir().mkpath(folder);
        return folder;
    }
};

/// A complete shop in a folder of its own. Hand it to anything that wants a Shop &:
///
///     TestShop shop;
///     shop.add("goods", {{"goodno", "A01"}, {"goodname", "鳳梨酥"}, {"listprice", 35}});
///     shop.settings.set(Setting::ui_english, true);
///     shop.clock.time = QDateTime(QDate(2026, 2, 28), QTime(23, 59));
///     shop.messages.answers = {Answer::Yes, Answer::No};
///     ...
///     EXPECT_EQ(shop.messages.last(), "S存檔完成");
struct TestShop : TestShopParts, Shop {
    using TestShopParts::clock, TestShopParts::devices, TestShopParts::log, TestShopParts::messages,
        TestShopParts::presence, TestShopParts::session, TestShopParts::settings, TestShopParts::store;

    /// Another station works in the folder of the first one.
    explicit TestShop(const QString &folder = {})
        : TestShopParts(folder)
        , Shop{path,
               TestShopParts::store,
               TestShopParts::settings,
               TestShopParts::session,
               TestShopParts::messages,
               TestShopParts::clock,
               TestShopParts::log,
               TestShopParts::devices,
               TestShopParts::presence} {
        store.read("PRAGMA synchronous=OFF"); // the power doesn't fail in a test
    }

    /// Stores a record. Throws std::out_of_range for a field that the table doesn't have.
    qint64 add(std::string_view table, const Row &fields) {
        Row row = store.blank(table);
        for (int i = 0; i < fields.size(); ++i) row.set(fields.name(i), fields.at(i));
        qint64 id = 0;
        store.write([&] { id = store.insert(table, row); });
        return id;
    }
};

/// The text of the Refusal that the steps throw; empty when they throw none.
inline QString refusalOf(const std::function<void()> &steps) {
    try {
        steps();
    } catch (const Refusal &refusal) {
        return refusal.text();
    }
    return {};
}
