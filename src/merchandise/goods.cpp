/*
 * Builds the record window for goods and a window that enlarges their picture. The field list
 * decides what is shown, partly by the shop's settings, and hooks add the rest: captions and the
 * barcode double click on opening, today's date on a fresh record, a check for shared barcodes,
 * and the stock on a first save. The copy and promotion buttons take the draft as a row, change it
 * and hand it back with setDraft. Column names tie these parts together, so a renamed field must
 * be followed through the hooks.
 */
#include "core/accounts.h"
#include "core/attempt.h"
#include "framework/kinds/field_popup.h"
#include "framework/kinds/picture_window.h"
#include "framework/kinds/record_window.h"
#include "trade/goods/own_barcodes.h"
#include "trade/goods/stock.h"

using namespace field;

namespace {
// Only the value '0' turns stock off; other values leave it on. The stock field and the button for
// stock by warehouse both depend on this.
bool keepsStock(const Shop &shop) { return !shop.settings.is(Setting::pur_enabled, '0'); }

// The settings in when() are bare names because of the using enum. The names listprice1 to
// listprice5 must keep their numbers, as nameLevels puts them together from a counter.
std::vector<FormField> fields() {
    using enum Setting;
    return {
        section("基本資料"),
        key("商品代號", "goodno").opens("seekgood"),
        text("條碼編號", "gbarcode").phrases(),
        text("商品名稱", "goodname").span(12).phrases(),
        text("商品規格", "spec").span(12).phrases(),
        text("類　　別", "kindno").opens("lookkind").keeping(),
        text("計量單位", "unit").opens("lookunit").keeping(),
        text("原廠貨號", "sgoodno").phrases(),
        date("建檔日期", "datadate"),

        section("價格與成本"),
        number("標準售價", "listprice").price(),
        number("標準成本", "scost").price().when(seesCost),
        number("平均成本", "cost").price().when(seesCost),
        number("折　　數", "discrate").note("％"),

        section("盤商價"),
        number("盤商價1", "listprice1").price(),
        number("盤商價2", "listprice2").price(),
        number("盤商價3", "listprice3").price(),
        number("盤商價4", "listprice4").price(),
        number("盤商價5", "listprice5").price(),

        section("稅別與狀態"),
        check("停售", "stopmark"),
        check("零稅率", "zmark"),
        check("不計稅額（免稅）", "notaxmk").span(6),
        check("特別稅捐", "staxmk"),
        check("特別稅捐計稅額", "shmark").span(4),
        number("內含特別稅捐", "stax").amount().span(5),

        section("點數與庫存"),
        options("點數設定", "pointtype", {"不計點數", "加贈點數", "扣抵點數"}, 1).span(12),
        number("單位點數", "pointqty"),
        lookup("庫存代號", "pgoodno", "seekgood", "goods", "goodno")
            .shows("goodname")
            .span(8)
            .when(goods_unit_conv),
        number("換算數值", "pqty").quantity().when(goods_unit_conv),
        number("目前庫存", "quantity").quantity().readOnly().when(keepsStock),
        check("計重", "weightmk").span(4).when(scale_enabled),
        number("載具重量", "gw").quantity().when(scale_enabled),

        section("佣金"),
        number("佣金(一)", "gdrate1").note("％").when(staff_comm_enabled),
        number("佣金(二)", "gdrate2").note("％").when(staff_comm_enabled),
        number("佣金(三)", "gdrate3").note("％").when(staff_comm_enabled),
        number("佣金(四)", "gdrate4").note("％").when(staff_comm_enabled),
        number("佣金(五)", "gdrate5").note("％").when(staff_comm_enabled),
        number("貨品佣金", "gdrate").note("％").when(staff_comm_show_rate),

        section("圖片"),
        picture("", "photopath").opens("goodspg"),
    };
}

/// A dealer price bears the name of its level, where that has one.
void nameLevels(RecordWindow &window) {
    using enum Setting;
    const Settings &settings = window.shop().settings;
    int level = 0;
    // The order ties each setting to its price column: the third name goes to listprice3.
    for (const Setting setting :
         {price_level1_name, price_level2_name, price_level3_name, price_level4_name, price_level5_name}) {
        // The level goes up before the name is tested, so a blank name keeps its default caption
        // and doesn't shift the later ones. A second level named VIP is shown as "2 VIP" with
        // price_dealer_levels on, and as "VIP" without.
        const QString number = QString::number(++level), name = settings.text(setting).trimmed();
        if (!name.isEmpty())
            window.form().setCaption("listprice" + number.toStdString(),
                                     settings.on(price_dealer_levels) ? number + ' ' + name : name);
    }
}

/// A double click on the caption of the barcode or of the maker's code fills in one of the shop's own.
void offerOwnBarcodes(RecordWindow &window) {
    Form &form = window.form();
    // The window is the context of the connection, so Qt drops it when the window is destroyed and
    // the captured references aren't used after that.
    QObject::connect(&form, &Form::captionDoubleClicked, &window, [&](const QString &name) {
        const std::string column = name.toStdString();
        if (column != "gbarcode" && column != "sgoodno") return;
        attempt(window.shop(),
                [&] { form.setValue(column, takeOwnBarcode(window.shop().store, form.typed(column))); });
    });
}

/// A barcode may stand for several goods, but seldom on purpose.
void warnOfBarcode(RecordWindow &window, const std::string &column) {
    if (column != "gbarcode") return;
    const Row goods = window.draft();
    // Without this, an empty barcode would be looked up like a real one.
    if (goods["gbarcode"].isBlank()) return;
    // The goods' own code is left out, so a stored record doesn't collide with itself. Where
    // several others share the barcode, the one with the lowest id is named.
    const Value other = window.shop().store.readValue(
        "SELECT goodno FROM goods WHERE gbarcode=? AND goodno<>? ORDER BY id LIMIT 1",
        {goods["gbarcode"], goods["goodno"]});
    if (!other.isBlank()) throw Refusal("S 有相同之條碼編號,貨品代號為 " + other.text());
}

// Fills the draft from other goods but keeps the draft's own code, which must be entered first.
// Fields outside the two lists, such as commissions, points and the picture, stay as they are.
void copyGoods(RecordWindow &window) {
    Row goods = window.draft();
    if (goods["goodno"].isBlank()) throw Refusal("S請先輸入商品代號");
    // A dialog that gives no code, a blank code and an unknown code all end in an empty row, and
    // the draft is then left alone.
    const auto code = window.desk().open("goodref");
    const Row other = code && !code->isBlank() ? window.shop().store.find("goods", "goodno", *code) : Row();
    if (!other) return;
    for (const char *name :
         {"datadate", "goodname", "spec", "kindno", "unit", "gw", "cost", "scost", "listprice", "listprice1",
          "listprice2", "listprice3", "listprice4", "listprice5", "discrate", "stax"})
        goods.set(name, other[name]);
    // Marks are only switched on here: one that is already set in the draft stays set when the
    // other goods lack it.
    for (const char *mark : {"stopmark", "weightmk", "notaxmk", "zmark", "staxmk", "shmark"})
        if (other[mark].on()) goods.set(mark, 1);
    // Has to come before the barcode is typed, because this row still holds the draft's former
    // barcode and would put it back.
    window.setDraft(goods);
    window.form().type("gbarcode", other["gbarcode"].text()); // as if typed, so that its warning comes
}

void editPromotion(RecordWindow &window) {
    // Built once, on the first call, and used again by later ones.
    static const FieldPopupSpec promotion{
        .name = "promo",
        .title = "促銷設定",
        .table = "goods",
        .fields = {date("促銷起日", "bpdate"), date("促銷止日", "epdate"),
                   number("促  銷  價", "promprice").price().span(12),
                   check("第二件折扣", "pairdis").span(6).when(Setting::price_second_item),
                   number("二件折扣", "promdis").price().span(6).note("％").when(Setting::price_second_item)},
    };
    const Row goods = showFields(window.desk(), promotion, window.draft(), window.state());
    // While browsing, the popup only shows the values, and what it returns is dropped.
    if (window.state() == Editing::Browsing) return;
    window.setDraft(goods);
    // The draft already has the new dates, so this only tells and doesn't undo. A start on 10 May
    // with an end on 1 May brings the message; equal dates don't, nor does a missing end date.
    const QDate last = goods["epdate"].date();
    if (last.isValid() && last < goods["bpdate"].date())
        window.shop().messages.msgbox("S 促銷止日早於促銷起日,促銷不會生效");
}
}

/// 商品: what the shop sells.
void addGoodsWindow(WindowTable &windows) {
    addRecordWindow(
        windows,
        {
            .name = "goods",
            .title = "商品基本資料管理系統",
            .table = "goods",
            .key = "goodno",
            .fields = fields(),
            .list = {{"商品代號", "goodno", 10}, {"商品名稱", "goodname", 12}},
            .query = "goodsfmt",
            .keyMissing = "S商品代號未輸入",
            .keypad = KeypadSpec{.target = KeypadSpec::Focus, .words = {"中班", "晚班", "夜班"}},
            .start = "kindno",
            .buttons = {{"copy", "複製&Q", copyGoods, RecordButton::Editing, {}, "按此鈕可拷貝已存在資料"},
                        {"promotion", "促銷設定&X", editPromotion},
                        {"stock", "分倉庫存&Y",
                         [](RecordWindow &window) {
                             // looksqty reads the goods code from its first argument, so it must
                             // be passed.
                             window.desk().open("looksqty", {window.form().value("goodno")});
                         },
                         RecordButton::Always, keepsStock, "查詢各個分倉庫存"}},
            .opened =
                [](RecordWindow &window) {
                    nameLevels(window);
                    offerOwnBarcodes(window);
                },
            .fresh = [](RecordWindow &window,
                        Row &goods) { goods.set("datadate", window.shop().clock.today()); },
            .filled = warnOfBarcode,
            .inSave =
                [](RecordWindow &window, const Row &stored, Row &goods, Rows &) {
                    // No stored row means a first save. Only then is the quantity taken from the
                    // warehouses; later saves don't touch it here.
                    if (!stored)
                        goods.set("quantity", stockInWarehouses(window.shop().store, goods["goodno"]));
                },
            .adjustment = {"商品資料建立系統調整劃面"},
        });
    // The width comes from the schema's photopath column. Both lookups are dereferenced directly,
    // so the table and the field must exist under these names when the windows are registered.
    addPictureWindow(windows, "goodspg", "圖片放大檢視視窗",
                     schema::table("goods")->field("photopath")->width);
}
