#include "core/format.h"
#include "framework/kinds/help_buttons.h"
#include "framework/kinds/record_window.h"
#include "trade/customers/ledger.h"
#include "trade/customers/unpaid.h"

using namespace field;

namespace {
std::vector<FormField> fields() {
    using enum Setting;
    const auto hasReferrer = [](const Shop &shop) {
        return shop.settings.on(pts_show_referrer) && shop.settings.on(pts_enabled);
    };
    return {
        section("基本資料"),
        key("客戶代號", "ctmno").opens("seekctm"),
        text("客戶類別", "ctmkname").opens("lookctmkind").keeping(),
        text("客戶名稱", "ctmname").span(12).phrases(),
        text("電 話(一)", "tel1"),
        text("行動電話", "mobtel"),
        text("傳 真(一)", "fax1"),
        text("聯  絡  人", "attention"),
        address("地　　址", "addressc").phrases(),
        text("E_MAIL", "email").span(12),
        text("客戶統編", "ctmidno"),
        date("建檔日期", "datadate"),

        section("會員"),
        text("會員卡號", "membno"),
        date("有效日期", "expdate"),
        text("身分證號", "idno"),
        date("出生日期", "birthdate"),
        number("身　　高", "tall").span(6),
        number("體　　重", "weight").span(6),
        text("會員特性", "hobby").span(12),
        lookup("回饋客戶", "rctmno", "seekctm", "ctm", "ctmno").shows("ctmname").span(12).when(hasReferrer),

        section("交易條件"),
        number("盤商等級", "outside").note("(0~10)"),
        number("折　　數", "discrate").note("％"),
        number("結  帳  日", "debtday"),

        section("佣金"),
        number("佣金(一)", "cmrate1").note("％").when(staff_comm_enabled),
        number("佣金(二)", "cmrate2").note("％").when(staff_comm_enabled),
        number("佣金(三)", "cmrate3").note("％").when(staff_comm_enabled),
        number("佣金(四)", "cmrate4").note("％").when(staff_comm_enabled),
        number("佣金(五)", "cmrate5").note("％").when(staff_comm_enabled),
        number("客戶佣金", "cmrate").note("％").when(staff_comm_show_rate),

        section(""),
        memo("備        註", "rem").phrases(),
    };
}

void copyCustomer(RecordWindow &window) {
    Row customer = window.draft();
    if (customer["ctmno"].isBlank()) throw Refusal("S 客戶代號無法為空白");
    const auto code = window.desk().open("ctmcopy");
    const Row other = code && !code->isBlank() ? window.shop().store.find("ctm", "ctmno", *code) : Row();
    if (!other) return;
    for (const char *name :
         {"ctmname", "datadate", "addressc", "email",   "birthdate", "idno",    "attention", "tel1",
          "fax1",    "mobtel",   "tall",     "weight",  "hobby",     "outside", "discrate",  "debtday",
          "rem",     "cmrate1",  "cmrate2",  "cmrate3", "cmrate4",   "cmrate5"})
        customer.set(name, other[name]);
    window.setDraft(customer);
}

/// Names what the customer would lose or still owes. It would fall to the next customer with this code.
QString deleteQuestion(RecordWindow &window, const Row &customer) {
    Shop &shop = window.shop();
    const QString code = customer["ctmno"].text();
    QStringList open;
    const auto add = [&](const char *name, const QString &amount, Decimal value) {
        if (!value.isZero()) open << name + (' ' + amount);
    };
    const Decimal prepaid = balanceOf(shop.store, Balance::Prepaid, code),
                  points = balanceOf(shop.store, Balance::Points, code), debt = getunpay(shop, code);
    add("預收餘額", amountText(shop.settings, prepaid), prepaid);
    add("點數", points.text(), points);
    add("未收帳款", amountText(shop.settings, debt), debt);
    return open.empty() ? QString() : "N此客戶尚有" + open.join("、") + ",是否確定刪除?";
}
}

/// 客戶: who buys. Points and prepayments are moved by their documents, never here.
void addCustomerWindow(WindowTable &windows) {
    addRecordWindow(windows,
                    {
                        .name = "ctm",
                        .title = "客戶基本資料管理系統",
                        .table = "ctm",
                        .key = "ctmno",
                        .fields = fields(),
                        .list = {{"客戶代號", "ctmno", 10}, {"客戶名稱", "ctmname", 17}},
                        .query = "ctmsfmt",
                        .print = "pctm",
                        .keyMissing = "S客戶代號未輸入",
                        .keypad = KeypadSpec{.target = KeypadSpec::Focus},
                        .start = "ctmname",
                        .buttons = {{"copy", "覆製&Q", copyCustomer, RecordButton::Editing},
                                    mailButton("客戶", "ctmno", "ctmname"),
                                    messageButton()},
                        .fresh = [](RecordWindow &window,
                                    Row &customer) { customer.set("datadate", window.shop().clock.today()); },
                        .deleteQuestion = deleteQuestion,
                        .adjustment = {"客戶資料建立系統調整劃面"},
                    });
}
