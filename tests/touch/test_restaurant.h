#pragma once
#include "support/test_desk.h"
#include "touch/example/restaurant.h"
#include "touch/host.h"
#include <QAbstractButton>

using namespace touch;
using S = Setting;

/// The example's restaurant, with every setting off. Monday, 16 March 2026, ten o'clock.
struct Restaurant {
    const ButtonSet set;
    QTemporaryDir folder = {};
    Store store{folder.filePath("restaurant.db"), tables(set)};
    Settings settings{folder.path()};
    Session session = {};
    TestMessages messages = {};
    TestClock clock = {};
    ChangeLog log{folder.path(), settings, session, clock};
    TestDevices devices = {};
    Presence presence{folder.path()};
    Shop shop{folder.path(), store, settings, session, messages, clock, log, devices, presence};
    WindowTable windows = {};
    Desk desk{shop, windows};
    bool onServer = false;

    explicit Restaurant(ButtonSet set = ButtonSet::Full);
    /// "pos_cost_basis price_default_mode=3": a name alone is switched on.
    void choose(const QString &settings);
    /// Each text is a table's name, then its lines for addRows(), parted by ";".
    void add(const QStringList &tables);
    /// Gives the tables their twins, on the server in memory unless another one is given. The local ones are
    /// emptied, so that a button that reads them finds nothing.
    void moveToServer(std::shared_ptr<Server> server = {});
    Options options() const { return {.set = set, .onServer = onServer, .assembles = true}; }
    /// What was shown since the last call.
    QString told() { return std::exchange(messages.asked, {}).join(" / "); }
};

/// Gives the answers that a test has put into it.
struct TestHost : Host {
    explicit TestHost(Restaurant &restaurant) : Host(restaurant.desk, restaurant.options()) {
        beginSale(SaleRules::from(shop.settings));
    }

    Tally tally = {};
    int lineChanges = 0;
    std::optional<SizeAndFlavours> sizeAndFlavours;
    std::optional<Chosen> setItems, flavours;
    int setItemQuantity = 3;
    QString unit;
    std::function<void(const TableOrder &)> serving = [](const TableOrder &) {};
    std::optional<Staff> staff = Staff{"amy", {}};
    std::function<std::optional<Rows>(const Row &)> splitting;

    void showTally(const Tally &shown) override { tally = shown; }
    void changeCurrentLine() override { ++lineChanges; }
    std::optional<SizeAndFlavours> chooseSizeAndFlavours(const MenuGoods &, bool) override {
        return sizeAndFlavours;
    }
    std::optional<Chosen> chooseSetItems(const MenuGoods &) override { return setItems; }
    std::optional<Chosen> chooseFlavours(const Row &) override { return flavours; }
    int askSetItemQuantity(int) override { return setItemQuantity; }
    bool chooseAddOn(AddOn &addOn) override {
        addOn.quantity = addOn.most;
        return true;
    }
    void chooseCompanions(const QString &, Rows &rows) override { rows.back().set("chkmark", 1); }
    QString choosePairing(const Rows &rows) override { return rows.front()["promono"].text(); }
    QString chooseUnit(const QString &) override { return unit; }
    int askPeople() override { return 4; }
    QString taxWord() const override { return "應稅"; }
    std::optional<Staff> checkStaff(bool) override { return staff; }
    void serveTable(const TableOrder &order) override { serving(order); }
    std::optional<Rows> splitTable(const Row &table) override { return splitting(table); }
};

/// "TEA 2x50, CAKE 6x0附", with these further fields after each line.
QString linesOf(const Sale &sale, const QString &fields = {});
/// Touches the visible button with that object name or caption.
void tap(QWidget &window, const QString &name);
