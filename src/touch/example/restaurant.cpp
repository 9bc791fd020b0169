/*
 * Fills an empty store with a small restaurant and switches on the settings its examples need.
 * fillRestaurant writes the common goods and promotions first, then the menu and tables for one
 * button set. The data are text lines read by addRows, and rows refer to each other by code or by
 * menu and position, so renumbering one row means following its number through the other tables.
 */
#include "touch/example/restaurant.h"

// The first line names the fields and each further line is one row. A row may have fewer values
// than there are fields, but not more.
void addRows(Store &store, const char *table, const QStringList &lines) {
    const QStringList fields = lines.front().split('|');
    store.write([&] {
        for (const QString &line : lines.mid(1)) {
            // Starts from a blank row, so fields left off at the end keep their blank value. Two
            // bars in a row set an empty text for the field between them.
            Row row = store.blank(table);
            const QStringList values = line.split('|');
            for (int at = 0; at < values.size(); ++at) row.set(fields.at(at).toStdString(), values[at]);
            store.insert(table, row);
        }
    });
}

namespace {
// clang-format off
void addGoods(Store &store) {
    // C1 is the customer that PlainHost::lend writes into the goods record.
    addRows(store, "ctm", {"ctmno|ctmname|outside|discrate|vipno", "C1|王小明|2|90|V001"});
    addRows(store, "goods", {"goodno|goodname|listprice|listprice2|cost|unit|quantity|gbarcode",
        "TEA|珍珠奶茶|50|45|15|杯|100|4710001", "COFFEE|拿鐵咖啡|80||25|杯|100", "NOODLE|牛肉麵|150|130|60|碗|100",
        "RICE|滷肉飯|45||15|碗|100", "MEAL|超值套餐|180||70|份|100", "SOUP|貢丸湯|35||10|碗|100",
        "CAKE|鳳梨酥|40||12|個|100", "BIKE|腳踏車|200|150||台|1"});
    // One box stands for 12 pieces of CAKE and costs 420, where 12 single ones cost 480.
    addRows(store, "goods", {"goodno|goodname|listprice|unit|pgoodno|pqty", "CAKE12|鳳梨酥一盒|420|盒|CAKE|12"});
    addRows(store, "goods", {"goodno|goodname|listprice|weightmk|gw|wunit|wgprice", "FRUIT|現切水果|120|1|0.05|kg|120"});
    // The bars place each value under its field: CUP gets pointtype 3 and pointqty 50, ROOM gets
    // tunitqty 90.
    addRows(store, "goods", {"goodno|goodname|listprice|cobmk|prmark|pointtype|pointqty|tunitqty",
        "GIFT|伴手禮盒|300|1", "SHIRT|襯衫洗燙|80||1", "CUP|紀念杯|100|||3|50", "ROOM|包廂90分鐘|600|||||90"});
    addRows(store, "bom", {"prodno", "GIFT"});
    // The parts of GIFT: six CAKE and one TEA.
    addRows(store, "bitem", {"prodno|line_no|goodno|bomqty", "GIFT|1|CAKE|6", "GIFT|2|TEA|1"});
    addRows(store, "prbitem", {"goodno|mkno|pkno", "SHIRT|W|1", "SHIRT|S|2", "SHIRT|I|3"});
    addRows(store, "makei", {"mkno|mkname", "W|水洗", "S|上漿", "I|整燙"});
    addRows(store, "taste", {"tasteno|taname|taprice", "A1|加蛋|10", "A10|加麵|20", "B2|少冰", "B3|不要蔥", "C1|自備杯|-5"});
    // M1 with position 2 is COFFEE in the tsmmg rows of addFullMenu. The promotion after this one
    // names RICE at 4 and SOUP at 6 in the same way.
    addRows(store, "promotion1", {"goodno|tsmno|gpkno|enddate|begdate|beghour|endhour|promdis",
        "COFFEE|M1|2|2099-12-31|2020-01-01|14|17|80"});
    addRows(store, "promotion2", {"goodno|goodno2|tsmno|gpkno|tsmno2|gpkno2|enddate|endhour|endmin|tradeqty|tradeqty2|promprice",
        "RICE|SOUP|M1|4|M1|6|2099-12-31|23|59|2|1|10"});
    // These positions follow tsmenui in addCompactMenu, where COFFEE is 2 and CAKE is 3 in M2.
    addRows(store, "promo", {"promono|promtype|goodno|goodno2|tsmno|pkno|mtsmno|mpkno|pedate|pbtime|petime|mdis|forhere",
        "P1|2|COFFEE|CAKE|M2|2|M2|3|2099-12-31|00:00|23:59|10|1"});
}

void addFullMenu(Store &store) {
    addRows(store, "tsmenu", {"tsmno|tsmname", "M1|全日菜單", "M2|外帶點心"});
    addRows(store, "tsmmk", {"tsmno|pkno|line_no|mkdname|tstqty|tskcolor|tskbcolor|tskfont",
        "M1|1|1|飲料|1|8388608|16769464|,14,", "M1|2|2|主食", "M2|1|1|點心"});
    // kpkno points to the pkno of a kind in tsmmk. pkno counts on through the whole menu, and
    // sizes, set meals and promotions refer to it as gpkno.
    addRows(store, "tsmmg", {"tsmno|kpkno|pkno|line_no|goodno|goodname2|listprice|sizeqty|pakmark|pakqty|kbmark|stopmark",
        "M1|1|1|1|TEA|珍珠奶茶|50|2", "M1|1|2|2|COFFEE|拿鐵咖啡|80", "M1|2|3|1|NOODLE|牛肉麵|150",
        "M1|2|4|2|RICE|滷肉飯|45", "M1|2|5|3|MEAL|超值套餐|180||1|2", "M1|2|6|4|SOUP|貢丸湯|35",
        "M2|1|1|1|CAKE|鳳梨酥|40||||1", "M2|1|2|2|GIFT|伴手禮盒|300|||||1"});
    // Two sizes for TEA, as its sizeqty of 2 says.
    addRows(store, "tsmmgs", {"tsmno|kpkno|gpkno|pkno|line_no|sizename|listprice", "M1|1|1|1|1|中杯|50", "M1|1|1|2|2|大杯|65"});
    // Gives the first kind of M1 the flavour groups ICE and TOP, whose choices are in tststm.
    addRows(store, "tsmmkt", {"tsmno|kpkno|line_no|gtstno", "M1|1|1|ICE", "M1|1|2|TOP"});
    addRows(store, "tstst", {"gtstno|gtstname", "ICE|冰塊", "TOP|加料"});
    addRows(store, "tststm", {"gtstno|pkno|line_no|tstname|addprice|oneflag|maxflag", "ICE|1|1|正常冰||1", "ICE|2|2|少冰||1",
        "ICE|3|3|去冰||1", "TOP|1|1|布丁|10||2", "TOP|2|2|椰果|5||2", "TOP|3|3|仙草|5||2"});
    // MEAL is position 5. Its pakqty of 2 matches these two groups, MAIN and SIDE, and tststgi
    // lists what each offers.
    addRows(store, "tsmmgp", {"tsmno|kpkno|gpkno|line_no|gtstno|pkname", "M1|2|5|1|MAIN|主餐", "M1|2|5|2|SIDE|附餐"});
    addRows(store, "tststg", {"gtstno|addmark", "MAIN", "SIDE|1"});
    addRows(store, "tststgi", {"gtstno|pkno|line_no|pkgoodname|goodno|addprice|oneflag|qtyflag", "MAIN|1|1|滷肉飯|RICE||1",
        "MAIN|2|2|牛肉麵|NOODLE|60|1", "SIDE|1|1|貢丸湯|SOUP", "SIDE|2|2|鳳梨酥|CAKE|20||1"});
    // NOODLE at 3 is the first goods in both lines, joined with SOUP at 6 or COFFEE at 2.
    addRows(store, "promotion5", {"promno|line_no|tsmno|gpkno|tsmno2|gpkno2|enddate|endhour|endmin|tradeqty|tradeqty2|promdis",
        "N1|1|M1|3|M1|6|2099-12-31|23|59|2|1|50", "N1|2|M1|3|M1|2|2099-12-31|23|59|2|1|75"});

    // imaxno equals the number of tables listed for the area below, so a new table raises it.
    addRows(store, "tsarea", {"areano|imaxno", "A|6", "B|2"});
    addRows(store, "tstable", {"areano|pkno|line_no|tableno|tbleft|tbtop|tbwidth|tbheight|usetime|tbtype|tablename",
        "A|1|1|A1|10|10|140|110|90", "A|2|2|A2|170|10|140|110|90", "A|3|3|A3|330|10|140|110|90",
        "A|4|4|A4|10|150|140|140|90|99", "A|5|5|A5|170|150|140|140|90|99", "A|6|6|A6|10|320|460|120|120|10|長桌",
        "B|1|1|B1|10|10|220|160|120||包廂", "B|2|2|B2|250|10|220|160|120||包廂"});
}

void addCompactMenu(Store &store) {
    // tsmenu, tststg and tstable have other fields here than in addFullMenu, so a store can hold
    // the rows of just one button set.
    addRows(store, "tsmenu", {"tsmno|tsmname|showmk|tindex|tsmbcolor", "M1|主食|1|1|11854079", "M2|飲料點心|1|2", "M3|員工餐"});
    addRows(store, "tsmenui", {"tsmno|pkno|tiindex|goodno|goodname|saleprice|goodtype|weightmk|mebprice",
        "M1|1|1|NOODLE|牛肉麵|150|1||135", "M1|2|2|RICE|滷肉飯|45", "M1|3|3|MEAL|超值套餐|180|2", "M1|4|4|SOUP|貢丸湯|35",
        "M2|1|1|TEA|珍珠奶茶|50", "M2|2|2|COFFEE|拿鐵咖啡|80", "M2|3|3|CAKE|鳳梨酥|40", "M2|4|4|FRUIT|現切水果|120||1"});
    addRows(store, "tsfset", {"tsmno|pkno|fsetno", "M1|1|1"});
    // Set items of MEAL, position 3 of M1. The first points to RICE at position 2; 小菜 points to no
    // goods and has only a name and a price.
    addRows(store, "tststg", {"tsmno|pkno|goodname|saleprice|gtsmno|igpkno", "M1|3|滷肉飯|45|M1|2", "M1|3|小菜|30"});
    // One row for a whole area with its tables side by side, where the full set has one row for
    // each table.
    addRows(store, "tstable", {"areano|usetime|tabno1|tabno2|tabno3|tabno4|tabno5|tabno6|tabno7|btrem7",
        "A|90|A1|A2|A3|A4|A5|A6|A7|A6", "B|120|B1|B2"});
}
// clang-format on
}

void fillRestaurant(Store &store, touch::ButtonSet set) {
    // One write surrounds those that addRows opens for its tables.
    store.write([&] {
        addGoods(store);
        set == touch::ButtonSet::Full ? addFullMenu(store) : addCompactMenu(store);
    });
}

// Has to run before the first sale begins, because nextSale reads its rules from these settings.
void setUpRestaurant(Settings &settings) {
    using S = Setting;
    for (const Setting on : {S::pos_accumulate_same, S::pos_tile_accumulate, S::goods_unit_conv,
                             S::goods_assembly_check, S::price_tile_combo_promo, S::price_tile_timed_promo,
                             S::price_tile_qty_promo, S::price_touch_timed_promo, S::price_touch_qty_promo,
                             S::price_touch_combo_promo, S::price_touch_pairing_promo,
                             S::pos_qty_window_touch, S::goods_flavour_check_a, S::price_currency_tile,
                             S::price_currency_convert_tile, S::pos_table_show_amount, S::pos_table_layout})
        settings.set(on, true);
    for (const Setting on : {S::ui_touch_styles, S::ui_touch_back_color}) settings.set(on, true);
    settings.set(S::tax_default_kind, '1');
    settings.set(S::tax_rate, 5);
}
