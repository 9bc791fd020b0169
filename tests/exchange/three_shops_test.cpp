#include "exchange/exchange.h"
#include "exchange/last_run.h"
#include "store/rows.h"
#include "trade/customers/ledger.h"
#include "trade/customers/unpaid.h"
#include "trade/inventory/movements.h"
#include "trade/inventory/purchase.h"
#include "trade/stored_sale/void.h"
#include <random>

namespace {
enum class Way { Folders, FirstLayout, SecondLayout };

/// What really happened, as the shopkeepers have it in their own books.
struct Deal {
    int shop;
    bool sale;
    QDate day;
    QString partner;
    int quantity, price, prepaid, points, debt, paid = 0;
    bool voided = false;
    int changedAt = 0; ///< by which shop, and when
    QDate changedOn = {};

    int total() const { return quantity * price; }
    int open() const { return (sale ? debt : total()) - paid; }
    int received() const { return total() - open(); }
};

/// Three shops that share their members. Each transfers at its own time of the evening, for the days that the
/// windows propose: with the head office, or with the folder of the first shop. Now and then one can't.
struct ThreeShops {
    static constexpr int count = 3;
    TestShop shops[count];
    TestServer &office = shops[0].devices.headOffice;
    const Way way;
    const bool corrects; ///< what was transferred already, too
    std::mt19937 random;
    std::map<QString, Deal> books;
    QDate day = today;

    ThreeShops(Way way, bool corrects, unsigned seed) : way(way), corrects(corrects), random(seed) {
        createOfficeTables(office, way == Way::SecondLayout);
        for (TestShop &shop : shops) {
            shop.devices.openServer = shops[0].devices.openServer;
            shop.settings.set(Setting::xfer_folder_path, shops[0].path);
            for (const Setting none : {Setting::xfer_folder_dept, Setting::xfer_dept_code})
                shop.settings.set(none, "");
            for (const Setting layout : {Setting::xfer_up_target, Setting::xfer_down_source})
                shop.settings.set(layout, way == Way::SecondLayout);
            for (const Setting on : {Setting::pre_enabled, Setting::pts_enabled}) shop.settings.set(on, true);
            shop.add("goods", {{"goodno", "A"}});
        }
        for (const char *member : {"M1", "M2", "M3"}) {
            shops[0].add("ctm", {{"ctmno", member}, {"datadate", today}, {"prepay", 5000}});
            shops[0].add("preout", {{"cashino", member}, {"ctmno", member}, {"preamt", 5000}});
        }
    }

    int upTo(int highest) { return int(random() % unsigned(highest)) + 1; }
    bool oneIn(int many) { return upTo(many) == 1; }
    QString anyMember() { return QString("M%1").arg(upTo(3)); }

    void trade(int at) {
        const bool sale = !oneIn(4);
        const QString number = QString("%1%2").arg(QChar('A' + at)).arg(books.size(), 4, 10, QChar('0')),
                      partner = sale ? anyMember() : "S";
        const int quantity = upTo(9), price = 10, prepaid = upTo(quantity) * price - price,
                  debt = oneIn(2) ? quantity * price - prepaid : 0;
        const Deal deal{at, sale, day, partner, quantity, price, prepaid, upTo(5), debt};
        books[number] = deal;
        TestShop &shop = shops[at];
        Row head{{"tradeno", number},
                 {"tradedate", day},
                 {"stno", QString("W%1").arg(at)},
                 {"tamount", deal.total()}};
        if (sale)
            head = joined(head, {{"ctmno", deal.partner},
                                 {"othpay2", prepaid},
                                 {"prepaymk", 1},
                                 {"addpoint", deal.points},
                                 {"debtamt", deal.debt},
                                 {"cashpay", deal.total() - prepaid - deal.debt},
                                 {"moneypay", deal.total() - deal.debt}});
        else
            head = joined(head, {{"supno", "S"}, {"amount", deal.total()}, {"taxmark", 3}});
        shop.add(sale ? "outp" : "inp", head);
        Row line{{"tradeno", number}, {"tradedate", day},     {"line_no", 1},
                 {"goodno", "A"},     {"tradeqty", quantity}, {"saleprice", price}};
        shop.add(sale ? "opitem" : "ipitem", sale ? joined(line, {{"pkno", 1}}) : line);
    }

    /// Whether the shop has a document on file as it really is. Only such a one is changed: nobody corrects
    /// what another shop has corrected on the same day.
    bool knows(int at, const QString &number, const Deal &deal) {
        const Row head = shops[at].store.find(deal.sale ? "outp" : "inp", "tradeno", number);
        return head && !deal.voided && (deal.changedAt == at || deal.changedOn < day.addDays(-1)) &&
               head["moneypay"].number() == deal.received() && head["tamount"].number() == deal.total() &&
               head[deal.sale ? "ctmno" : "supno"].text() == deal.partner;
    }

    /// Something happens to a document that the shop has on file.
    void changeOne(int at) {
        auto &[number, deal] = *std::next(books.begin(), upTo(int(books.size())) - 1);
        if (!knows(at, number, deal)) return;
        deal.changedAt = at;
        deal.changedOn = day;
        const bool isOwn = deal.shop == at, isLate = deal.day < day.addDays(-1);
        if (deal.sale && oneIn(4) && !isLate) {
            if (refusalOf([&] { voidSale(shops[at], number); }).isEmpty()) deal.voided = true;
        } else if (deal.open() > 0 && oneIn(2) && (deal.sale || isOwn)) {
            pay(at, number, deal, upTo(deal.open()));
        } else if (deal.paid > 0 && oneIn(3) && isOwn && (deal.sale || corrects)) {
            pay(at, number, deal, -deal.paid); // it was for another one
        } else if (isOwn && (deal.day == day || (corrects && !isLate))) {
            correct(at, number, deal);
        }
    }
    void pay(int at, const QString &number, Deal &deal, int amount) {
        deal.paid += amount;
        if (deal.sale) return writeOff(shops[at], {{{"tradeno", number}, {"thispay", amount}}});
        Row payment{{"moneypay", deal.paid}};
        if (amount > 0 && !shops[at].store.find("inp", "tradeno", number)["paydate"].isBlank())
            payment = joined(payment, {{"paydate", day}}); // a blank one is filled in by itself
        book(at, number, payment, {});
    }
    void correct(int at, const QString &number, Deal &deal) {
        Store &store = shops[at].store;
        if (deal.sale) {
            deal.partner = anyMember();
            store.write([&] {
                store.execute("UPDATE outp SET ctmno=? WHERE tradeno=?", {deal.partner, number});
            });
        } else if (deal.paid == 0) {
            (oneIn(2) ? deal.quantity : deal.price) = upTo(90);
            book(at, number, {}, {{"tradeqty", deal.quantity}, {"saleprice", deal.price}});
        }
    }
    void book(int at, const QString &number, const Row &head, const Row &line) {
        TestShop &shop = shops[at];
        shop.store.write([&] {
            const Row stored = shop.store.find("inp", "tradeno", number);
            Row changed = stored;
            changed.take(head);
            Rows lines = shop.store.read("SELECT * FROM ipitem WHERE tradeno=?", {number});
            const Row storedLine = lines[0];
            lines[0].take(line);
            bookPurchase(shop, stored, changed, lines);
            shop.store.update("inp", stored, changed);
            shop.store.update("ipitem", storedLine, lines[0]);
        });
    }

    /// The user knows which copy is right: the one that is as their books have it.
    bool answer(const QString &question) {
        if (!corrects) ADD_FAILURE() << question.toStdString();
        const QString number = question.section(' ', 1, 1), coming = question.section('\n', 2, 2) + ' ';
        EXPECT_TRUE(books.contains(number)) << question.toStdString();
        const Deal &deal = books[number];
        const QString paid = deal.sale ? "沖帳 " : "實付 ",
                      received = paid + QString::number(deal.received()),
                      trade = QString(" %1 數量 %2 總計 %3 ").arg(deal.partner).arg(deal.quantity);
        const bool isPaidRight = coming.contains(paid) ? coming.contains(received + ' ')
                                                       : !question.contains(paid) || deal.received() == 0;
        return isPaidRight && coming.contains(trade.arg(deal.total()));
    }

    /// What a window does with the documents of its proposed days. Lines drop, and the user tries again.
    void run(int at, bool down, QDate since = {}) {
        if (way == Way::Folders && at == 0) return; // the others come to its folder
        const QString window = QString(down ? "downsys" : "updsys") + (way == Way::Folders ? "nv" : "");
        const auto begin = way == Way::Folders ? (down ? fetchFromFolder : sendToFolder)
                                               : (down ? downloadFromOffice : uploadToOffice);
        for (const int kind : {kinds::Sales, kinds::Purchases}) {
            const LastRun last(window, dataKind(kind), down ? 7 : 1);
            const Days days{since.isValid() ? since : last.firstOfNext(shops[at]), day};
            for (bool done = false; !done;) done = moves(*begin(shops[at]), kind, days);
            last.note(shops[at], days);
        }
    }
    bool moves(Transfer &transfer, int kind, const Days &days) try {
        int left = oneIn(3) ? upTo(12) : 1 << 30;
        const bool dropsAtQuestion = oneIn(5);
        transfer.move(
            dataKind(kind), days, [&](const QString &, double) { return --left > 0; },
            [&](const QString &question) {
                if (dropsAtQuestion) throw RunEnded("dropped");
                return answer(question);
            });
        return true;
    } catch (const RunEnded &) {
        return false;
    }
    void transfer(int at) {
        for (const bool down : {true, false}) run(at, down);
    }

    /// The members go to the other shops once, after closing, when the first one knows all of their sales.
    void shareMembers() {
        for (const int at : {1, 2}) run(at, false, today);
        run(0, true, today);
        recompute();
        for (const int at : {1, 2}) {
            EXPECT_EQ(moved(*fetchFromFolder(shops[at]), kinds::Customers, {{}, day}), "S 客戶檔下載成功!");
            run(at, true, today);
        }
    }

    void recompute() {
        for (TestShop &shop : shops) {
            rebuildStock(shop.store, shop.settings);
            for (const Balance balance : {Balance::Points, Balance::Prepaid})
                recomputeBalances(shop.store, balance, "M1", "M3");
        }
    }

    void openOn(QDate next) {
        day = next;
        for (int at = 0; at < count; ++at) shops[at].clock.time = QDateTime(day, QTime(20 + at, 0));
    }
    void liveOneDay() {
        for (int at = 0; at < count; ++at)
            for (int i = upTo(3); i > 0; --i) trade(at);
        for (int at = 0; at < count; ++at) {
            for (int i = 0; i < 6; ++i) changeOne(at);
            if (day == today || !oneIn(6)) transfer(at); // else its line is down all evening
        }
    }

    /// What a shop has on file, and what it should have.
    static QStringList held(Store &store) {
        return (listed(store.read("SELECT stno, quantity FROM dgoods ORDER BY stno")) + '|' +
                listed(store.read("SELECT ctmno, prepay, pointqty FROM ctm ORDER BY ctmno")) + '|' +
                listed(store.read("SELECT tradeno, ctmno, tamount, outmark, iif(outmark=0, moneypay, 0) AS "
                                  "[paid:amount] FROM outp UNION ALL "
                                  "SELECT tradeno, supno, tamount, 0, moneypay FROM inp ORDER BY tradeno")))
            .split('|');
    }
    QStringList wanted() const {
        int stock[count]{};
        std::map<QString, std::pair<int, int>> members{
            {"M1", {5000, 0}}, {"M2", {5000, 0}}, {"M3", {5000, 0}}};
        QStringList documents, all;
        for (const auto &[number, deal] : books) {
            documents << QString("%1 %2 %3 %4 %5")
                             .arg(number, deal.partner)
                             .arg(deal.total())
                             .arg(deal.voided)
                             .arg(deal.voided ? 0 : deal.received());
            if (deal.voided) continue;
            stock[deal.shop] += deal.sale ? -deal.quantity : deal.quantity;
            if (!deal.sale) continue;
            members[deal.partner].first -= deal.prepaid;
            members[deal.partner].second += deal.points;
        }
        for (int at = 0; at < count; ++at) all << QString("W%1 %2").arg(at).arg(stock[at]);
        for (const auto &[member, has] : members)
            all << QString("%1 %2 %3").arg(member).arg(has.first).arg(has.second);
        return all + documents;
    }
};
}

/// Other runs: SEED=1 ...
TEST(ThreeShopsTest, AgreeAfterTwoWeeksOfTradeSlipsAndBrokenTransfers) {
    const unsigned seed = 1 + unsigned(qEnvironmentVariableIntValue("SEED"));
    for (const Way way : {Way::Folders, Way::FirstLayout, Way::SecondLayout})
        for (const bool corrects : {false, true}) {
            SCOPED_TRACE(testing::Message() << "way " << int(way) << (corrects ? " with corrections" : ""));
            ThreeShops at(way, corrects, seed);
            for (int evening = 1; evening <= 14; ++evening) {
                at.liveOneDay();
                if (evening == 4) at.shareMembers();
                at.openOn(at.day.addDays(1));
            }
            for (const int shop : {0, 1, 2, 0, 1}) at.transfer(shop);
            at.recompute();
            for (TestShop &shop : at.shops) EXPECT_EQ(ThreeShops::held(shop.store), at.wanted());
        }
}
