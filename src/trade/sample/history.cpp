#include "trade/sample/history.h"
#include "trade/customers/ledger.h"
#include "trade/customers/points.h"
#include "trade/customers/prepayment.h"
#include "trade/customers/unpaid.h"
#include "trade/invoice/invoice_book.h"
#include "trade/sale/discounts.h"
#include "trade/sale/sale_customer.h"
#include "trade/sample/stock.h"
#include "trade/sample/till.h"
#include "trade/staff/attendance.h"
#include "trade/stored_sale/held.h"
#include "trade/stored_sale/returns.h"
#include "trade/stored_sale/void.h"

namespace sample {
namespace {
// Times of day, in minutes.
constexpr int hour = 60, opening = 8 * hour, changeOfShift = 16 * hour, closing = 23 * hour;
constexpr int firstArrival = opening - 10;

class History {
public:
    History(Past &past, const QDateTime &now)
        : m_past(past)
        , m_shop(past.shop)
        , m_today(now.date())
        , m_minuteNow(now.time().msecsSinceStartOfDay() / 60'000)
        , m_random(quint32(m_today.toJulianDay()))
        , m_fullShelves(m_shop.store.read("SELECT * FROM goods WHERE quantity<>0 ORDER BY goodno"))
        , m_till(m_shop, m_fullShelves, m_random) {}

    void live(QDate day);

private:
    using Event = void (History::*)();
    std::vector<Event> eventsOfDay();
    int daysAgo() const { return int(m_day.daysTo(m_today)); }
    QDateTime timeAt(int minute) const;
    void clockShift(const QString &staff, int from, int to);
    void takeDeliveries();

    int between(int lowest, int highest) { return m_random.bounded(lowest, highest + 1); }
    bool oneIn(int count) { return m_random.bounded(count) == 0; }
    QString anyMember();
    ReturnDesk returnDesk() const {
        return {m_shop.session.user, m_shop.settings.text(Setting::pos_default_store)};
    }
    void fillBasket(const QString &customer = {}) {
        m_till.start(customer);
        m_till.scanAny(between(1, 5));
    }

    void everydaySale();
    void payByCard();
    void payByPhone();
    void payByVoucher();
    void payByPrepaidCard();
    void payByPoints();
    void payFromPrepayment();
    void roundDown();
    void donateInvoice();
    void sellToOffice();
    void sellPromoted();
    void sellGiftBoxes();
    void sellKettle();
    void sellForExport();
    void sellWithoutInvoice();
    void chargeBreakfastShop();
    void chargeWholesale();
    void collectDebts();
    void voidMistake();
    void returnOneLine();
    void returnWhole();
    void prepay();
    void welcomeMembers();
    void redeemGift();
    void holdBasket();
    void count() { countSnacks(m_shop); }

    Past &m_past;
    Shop &m_shop;
    const QDate m_today;
    const int m_minuteNow;
    QRandomGenerator m_random;
    const Rows m_fullShelves;
    Till m_till;
    QDate m_day;
    QString m_returnable; ///< the last sale without an invoice
};

/// The everyday sales, and between them what happens now and then. Today has nearly all of it, since most
/// reports begin with today.
std::vector<History::Event> History::eventsOfDay() {
    constexpr int once = historyDays + 1;
    static constexpr struct {
        Event event;
        int lastDaysAgo, everyDays;
    } calendar[] = {{&History::payByCard, 0, 1},
                    {&History::payByPhone, 0, 1},
                    {&History::payByVoucher, 0, 5},
                    {&History::payByPrepaidCard, 0, 3},
                    {&History::payByPoints, 0, 6},
                    {&History::payFromPrepayment, 0, 2},
                    {&History::roundDown, 0, 4},
                    {&History::donateInvoice, 0, 1},
                    {&History::sellToOffice, 0, 3},
                    {&History::sellPromoted, 0, 2},
                    {&History::sellGiftBoxes, 0, 2},
                    {&History::sellKettle, 0, 8},
                    {&History::sellForExport, 5, 20},
                    {&History::sellWithoutInvoice, 0, 7},
                    {&History::chargeBreakfastShop, 0, 4},
                    {&History::chargeWholesale, 1, 5},
                    {&History::collectDebts, 3, 7},
                    {&History::voidMistake, 0, 11},
                    {&History::returnOneLine, 6, 14},
                    {&History::returnWhole, 13, once},
                    {&History::prepay, 0, 7},
                    {&History::welcomeMembers, historyDays, once},
                    {&History::redeemGift, 9, once},
                    {&History::holdBasket, 0, once},
                    {&History::count, 10, once}};
    const bool weekend = m_day.dayOfWeek() >= Qt::Saturday;
    std::vector<Event> events(size_t(weekend ? between(18, 24) : between(12, 18)), &History::everydaySale);
    for (const auto &[event, lastDaysAgo, everyDays] : calendar)
        if (daysAgo() >= lastDaysAgo && (daysAgo() - lastDaysAgo) % everyDays == 0)
            events.insert(events.begin() + between(0, int(events.size())), event);
    return events;
}

/// Today's events are squeezed into the hours that have passed: the next real sale must be the latest one.
QDateTime History::timeAt(int minute) const {
    if (m_day == m_today && m_minuteNow < closing) {
        const int first = std::clamp(m_minuteNow - 2 * hour, 0, firstArrival);
        minute = first + (minute - firstArrival) * (m_minuteNow - first) / (closing - firstArrival);
    }
    return {m_day, QTime(minute / hour, minute % hour)};
}

/// Today's late shift is still at work. On Saturdays the early one stays longer.
void History::clockShift(const QString &staff, int from, int to) {
    const auto press = [&](Punch what, int minute) { punch(m_shop, what, staff, timeAt(minute)); };
    press(Punch::In, from - between(1, 10));
    if (m_day == m_today && to == closing) return;
    press(Punch::Out, to + between(0, 9));
    if (m_day.dayOfWeek() != Qt::Saturday || to == closing) return;
    press(Punch::OvertimeStart, to + hour / 2);
    press(Punch::OvertimeEnd, to + 2 * hour);
}

void History::takeDeliveries() {
    static constexpr struct {
        const char *supplier;
        int lastDaysAgo, everyDays;
    } rounds[] = {{"S001", 0, 7}, {"S002", 4, 14}, {"S003", 0, 3}, {"S004", 2, 7}};
    for (const auto &[supplier, lastDaysAgo, everyDays] : rounds)
        if (daysAgo() % everyDays == lastDaysAgo) restock(m_shop, supplier, m_fullShelves, m_today);
    if (daysAgo() == historyDays - 1) receiveKettles(m_shop, m_today);
    if (daysAgo() == 16) fillStoreroom(m_shop, m_today);
}

void History::live(QDate day) {
    m_day = day;
    m_past.goTo(timeAt(opening));
    if (InvoicePeriod::ofBook(InvoiceBooks(m_shop).current()).last < day) buyInvoiceBook(m_shop);
    takeDeliveries();

    const QString early = day.toJulianDay() % 3 ? "001" : "002", late = day.toJulianDay() % 2 ? "003" : "004";
    clockShift(early, opening, changeOfShift);
    clockShift(late, changeOfShift, closing);

    const std::vector<Event> events = eventsOfDay();
    const int gap = (closing - opening) / int(events.size());
    for (int at = 0; const Event event : events) {
        const int minute = opening + gap * at++ + between(0, gap - 1);
        m_past.goTo(timeAt(minute));
        m_shop.session.user = minute < changeOfShift ? early : late;
        m_shop.session.shift = minute < changeOfShift ? "早班" : "晚班";
        (this->*event)();
    }
}

QString History::anyMember() {
    const Rows members =
        m_shop.store.read("SELECT ctmno FROM ctm WHERE membno<>'' AND expdate>=? ORDER BY ctmno", {m_day});
    return members[size_t(m_random.bounded(int(members.size())))]["ctmno"].text();
}

// Sales

void History::everydaySale() {
    fillBasket(oneIn(4) ? anyMember() : oneIn(20) ? "C0006" : "");
    if (m_till.due() > 400 && oneIn(2)) m_till.pay(Tender::Card);
    m_till.finish(oneIn(4) ? Till::Carrier : Till::Paper);
}

void History::payByCard() {
    fillBasket(anyMember());
    m_till.scanAny(3);
    m_till.pay(Tender::Card);
    m_till.finish();
}

void History::payByPhone() {
    fillBasket();
    m_till.pay(Tender::Other1);
    m_till.finish(Till::Carrier);
}

void History::payByVoucher() {
    fillBasket();
    m_till.scan("A008");
    m_till.pay(Tender::Voucher, 100);
    m_till.finish();
}

void History::payByPrepaidCard() {
    fillBasket();
    m_till.pay(Tender::PrepaidCard);
    m_till.finish();
}

void History::payByPoints() {
    const QString member =
        m_shop.store
            .readValue("SELECT ctmno FROM ctm WHERE expdate>=? ORDER BY pointqty DESC, ctmno", {m_day})
            .text();
    fillBasket(member);
    const PointRate rate = PointRate::from(m_shop.settings);
    const Decimal points =
        std::min({usablePoints(m_shop, member), rate.pointsWithin(m_till.due()), Decimal(50)});
    m_till.sale.set("usepoint", points);
    m_till.pay(Tender::Other3, rate.worth(points));
    m_till.finish();
}

void History::payFromPrepayment() {
    const QString member =
        m_shop.store.readValue("SELECT ctmno FROM ctm WHERE expdate>=? ORDER BY prepay DESC, ctmno", {m_day})
            .text();
    fillBasket(member);
    m_till.pay(Tender::Other2, balanceOf(m_shop.store, Balance::Prepaid, member));
    m_till.finish();
}

void History::roundDown() {
    fillBasket("C0006");
    m_till.scan("E001");
    const qint64 odd = m_till.due().whole() % 10;
    m_till.pay(Tender::Discount, odd ? odd : 10);
    m_till.finish();
}

void History::donateInvoice() {
    fillBasket();
    m_till.finish(Till::Donated);
}

void History::sellToOffice() {
    m_till.start();
    setBuyer(m_shop.settings, m_till.sale, "80001017");
    m_till.scan("C008", between(1, 2));
    m_till.scan("G001", between(1, 3));
    m_till.finish();
}

void History::sellPromoted() {
    fillBasket();
    m_till.scan("G004", daysAgo() <= 10 ? 2 : 1);
    m_till.finish();
}

void History::sellGiftBoxes() {
    m_till.start();
    m_till.scan(oneIn(3) ? "A011" : "A002", between(2, 4));
    if (m_till.sale.quantity() >= 3) discountLineTo(m_till.sale, 90);
    m_till.scan(oneIn(2) ? "C001" : "C002");
    m_till.pay(Tender::Card);
    m_till.finish();
}

/// The till reads serial numbers for this sale only: while it does, it gives every scan a line of its own.
void History::sellKettle() {
    m_shop.settings.set(Setting::goods_serial_at_pos, true);
    m_till.start(anyMember());
    m_till.scanUnit(m_shop.store.readValue("SELECT sno FROM pdsn WHERE otradeno='' ORDER BY sno").text());
    m_till.finish();
    m_shop.settings.set(Setting::goods_serial_at_pos, false);
}

void History::sellForExport() {
    m_till.start("C0105");
    m_till.scan("H001", between(4, 8));
    m_till.pay(Tender::Account);
    m_till.finish();
}

/// Only a sale without an invoice can be returned; one with an invoice is voided instead.
void History::sellWithoutInvoice() {
    m_till.start();
    m_till.scan("E001", 2);
    m_till.scan("F006");
    m_returnable = m_till.finish(Till::None);
}

void History::holdBasket() {
    fillBasket(anyMember());
    holdSale(m_shop, m_till.sale);
}

// Customers with an account

void History::chargeBreakfastShop() {
    m_till.start("C0102");
    for (const char *goods : {"D006", "D008", "E007", "F006"}) m_till.scan(goods, between(3, 8));
    m_till.pay(Tender::Account);
    m_till.finish();
}

void History::chargeWholesale() {
    const char *const customers[] = {"C0101", "C0103", "C0104"};
    m_till.start(customers[daysAgo() % 3]);
    m_till.sale.setTaxKind(TaxKind::Added);
    m_till.scan("D002", between(1, 2));
    for (const char *goods : {"A001", "A004", "B008"}) m_till.scan(goods, 5 * between(2, 4));
    m_till.pay(Tender::Account);
    m_till.finish();
}

void History::collectDebts() {
    Rows payments;
    for (const Row &sale : unpaidSales(m_shop.store))
        if (sale["tradedate"].date().daysTo(m_day) >= 14)
            payments.push_back({{"tradeno", sale["tradeno"]}, {"thispay", unpaidOf(sale)}});
    writeOff(m_shop, payments);
}

// After the sale

void History::voidMistake() {
    fillBasket();
    voidSale(m_shop, m_till.finish(), {.reason = "數量輸入錯誤"});
}

void History::returnOneLine() {
    for (Row line : returnableOfDays(m_shop, m_day.addDays(-1), m_day)) {
        if (line["tradeno"].text() != m_returnable) continue;
        line.set("tradeqty2", Decimal(1));
        returnLines(m_shop, returnDesk(), {line});
        return;
    }
}

void History::returnWhole() {
    returnWholeSale(m_shop, returnDesk(), wholeSaleToReturn(m_shop, m_returnable));
}

// Members' balances

void History::prepay() {
    takePrepayment(m_shop, {.customer = daysAgo() % 2 ? "C0002" : "C0003", .cash = 1500, .bonus = 50});
}

void History::welcomeMembers() {
    for (const Row &member : m_shop.store.read("SELECT ctmno FROM ctm WHERE membno<>'' ORDER BY ctmno")) {
        Row adjustment = m_shop.store.blank("adpoint");
        adjustment.take({{"ctmno", member["ctmno"]}, {"addpoint", Decimal(100)}, {"remark", "開幕贈點"}});
        adjustPoints(m_shop, m_day, adjustment);
    }
}

void History::redeemGift() {
    Row adjustment = m_shop.store.blank("adpoint");
    adjustment.take({{"ctmno", "C0005"}, {"usepoint", Decimal(30)}, {"remark", "兌換贈品"}});
    adjustPoints(m_shop, m_day, adjustment);
}
}

Past::Past(const Shop &present, QDate day)
    : m_withoutLog(present.settings)
    , m_log(present.folder, m_withoutLog, m_session, m_clock)
    , shop{present.folder, present.store, present.settings, m_session,       present.messages,
           m_clock,        m_log,         present.devices,  present.presence} {
    m_withoutLog.set(Setting::log_change_log, false);
    goTo(day.startOfDay());
}

void liveUntil(Past &past, const QDateTime &now) {
    History history(past, now);
    for (QDate day = past.shop.clock.today(); day <= now.date(); day = day.addDays(1)) history.live(day);
}
}
