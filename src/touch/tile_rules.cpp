/*
 * Translates the shop's settings and the host's options into the rules that steer each class of
 * tile. rulesOf() picks one builder per class. Some builders refine a shared result, as coloured()
 * and menu() do with warningOfStock(), which itself starts from standard(); others name only the
 * fields that differ from the defaults of TileRules. A few store a function in `complete` that
 * fills extra fields of a sale line later. saleRules() is a separate choice by the same class and
 * changes only how tax is counted.
 */
#include "touch/tile_rules.h"

namespace touch {
namespace {
using S = Setting;

/// Any mode that the class doesn't know is the list price.
TileRules::Price priceMode(const Host &host, S mode, TileRules::Price highest = TileRules::CustomerRate) {
    // The setting holds the enum's own number, so reordering the enum would change what stored
    // settings mean. Only full() and server() raise the limit to Last; for the others a number
    // above CustomerRate falls back to the list price.
    const int number = host.shop.settings.number(mode);
    return number >= 0 && number <= highest ? TileRules::Price(number) : TileRules::List;
}

// Which way a setting points is up to the caller: standard() passes true when its setting is on,
// full() when its setting is '0'.
const char *costField(bool standard) { return standard ? "scost" : "cost"; }

/// These displays have no LED: every model but the first gets the 20 characters.
PoleLayout withoutLed(const Host &host, S on, S model) {
    return host.is(on) ? PoleLayout::usual(host.shop.settings.is(model, '0')) : PoleLayout();
}

// Commission depends on where the goods come from: the server has its own pair of settings, and in
// either case both of the pair must be on. The number of people is asked only on the server, and
// combinations exist only off it.
TileRules standard(const Host &host) {
    const Settings &settings = host.shop.settings;
    const bool server = host.options.onServer;
    const bool screen = host.is(S::scr2_enabled) && settings.is(S::scr2_in_use, '0');
    // Designated fields must stand in the order in which TileRules declares them, here and in the
    // builders below. Those left out keep their defaults.
    return {
        .onServer = server,
        .speaksEnglish = true,
        .price = priceMode(host, S::price_default_mode),
        .cost = costField(host.is(S::pos_cost_basis)),
        .weighs = usesScale(host) && settings.is(S::scale_skip_on_tiles, '0') && !host.options.neverWeighs,
        .joins = host.is(S::pos_accumulate_same),
        .commission = server ? host.is(S::staff_comm_tileps_sql) && host.is(S::staff_comm_tileps_sql2)
                             : host.is(S::staff_comm_enabled) && host.is(S::staff_comm_basis),
        .amount = TileRules::Exact,
        .asksPeople = server && host.is(S::pos_tileps_people),
        .combinations = !server && host.is(S::sys_custom_feature),
        .closing = {.pole = PoleLayout::ofModel(settings, S::disp_enabled, S::disp_model),
                    .screen = {.head = screen, .lines = screen},
                    .opensChange = host.is(S::pos_qty_window) || host.is(S::pos_qty_window_standard_tile)}};
}

/// What the coloured tile and the menu tile share.
TileRules warningOfStock(const Host &host) {
    // Changes to standard() reach both of these tiles, except for the fields that are overwritten
    // here.
    TileRules rules = standard(host);
    // Drops two exceptions of standard(): neither scale_skip_on_tiles nor the host's neverWeighs
    // keeps these tiles from weighing.
    rules.weighs = usesScale(host);
    // The shop's own pair of settings decides here even when the goods are on the server.
    rules.commission = host.is(S::staff_comm_enabled) && host.is(S::staff_comm_basis);
    rules.amount = TileRules::NoAmount;
    rules.warnsOfStock = host.is(S::stock_safe_warning_tile);
    rules.closing.opensChange = host.is(S::pos_qty_window);
    return rules;
}

TileRules coloured(const Host &host) {
    TileRules rules = warningOfStock(host);
    rules.choosesUnit = host.is(S::goods_unit_conv);
    // Pairings need the shop's own tables; on the server they stay off whatever the setting says.
    rules.pairings = !rules.onServer && host.is(S::price_tile_combo_promo);
    return rules;
}

TileRules menu(const Host &host) {
    TileRules rules = warningOfStock(host);
    // On the server findGoods() then returns at once with an empty goods row, which is not the
    // same as a cancelled choice.
    rules.findsGoods = !rules.onServer;
    // byTerms() then reads no ctm row and works with terms made from an empty one.
    rules.knowsCustomer = false;
    // Replaces the choice that standard() made by pos_cost_basis.
    rules.cost = "cost";
    return rules;
}

PoleLayout runningOn(const Host &host, S mode, S rows, S width) {
    PoleLayout layout = PoleLayout::ofWidth(host.shop.settings, mode, rows, width);
    layout.runsOn = true;
    return layout;
}

TileRules full(const Host &host) {
    const Settings &settings = host.shop.settings;
    const bool screen = !settings.is(S::scr2_tile_detail, '0');
    // The second screen comes first: the pole display gets text only while scr2_tile_detail is '0'
    // and its own mode is at least 1.
    const bool pole = !screen && settings.number(S::disp_mode_touch) >= 1;
    // Components follow only if the host can assemble and the shop has the check turned on; either
    // one alone gives none.
    const bool assembles = host.options.assembles && host.is(S::goods_assembly_check);
    // With price_dealer_levels at '0' the highest level is 0, so no customer passes the dealer
    // test in byTerms() and the base price is the plain listprice. The screen's lines need a
    // second setting beyond the one for its head.
    return {
        .cutsBarcode = host.is(S::goods_combo_barcode),
        .stop = TileRules::ByList,
        .price = priceMode(host, S::price_mode_tile, TileRules::Last),
        .highestLevel = settings.is(S::price_dealer_levels, '0') ? 0 : 9,
        .hasDiscountGoods = true,
        .tiers = host.is(S::price_tile_batch) ? TileRules::OfGoods : TileRules::NoTiers,
        .cost = costField(settings.is(S::pos_cost_standard_tile, '0')),
        .weighs = usesScale(host),
        .joins = host.is(S::pos_tile_accumulate),
        .warnsOfStock = host.is(S::stock_tile_safe_warning),
        .showsPicture = true,
        .lineAction = true,
        .components = assembles ? TileRules::Following : TileRules::NoComponents,
        .timed = host.is(S::price_tile_timed_promo),
        .addOns = host.is(S::price_tile_qty_promo),
        .keepsPreset = !settings.is(S::price_tile_priority, '0'),
        .hasMinimum = true,
        .closing = {.pole = pole ? runningOn(host, S::disp_tile_mode, S::disp_tile_model, S::disp_tile_chars)
                                 : PoleLayout(),
                    .screen = {.head = screen,
                               .lines = host.is(S::scr2_tile_detail) && host.is(S::scr2_tile_detail2)},
                    .opensChange = host.is(S::pos_tile_qty_window)}};
}

TileRules server(const Host &host) {
    const Settings &settings = host.shop.settings;
    // onServer is fixed here and doesn't follow the host's options. Dealer levels end at 5: a
    // customer of level 7 is priced from the plain listprice, while full() would read listprice7.
    return {.onServer = true,
            .stop = TileRules::ByList,
            .price = priceMode(host, S::price_mode_sql_tile, TileRules::Last),
            .highestLevel = settings.is(S::price_dealer_levels, '0') ? 0 : 5,
            .tiers = host.is(S::price_stile_batch) ? TileRules::OfTierTable : TileRules::NoTiers,
            .cost = costField(settings.is(S::pos_cost_standard_tile, '0')),
            .amount = TileRules::Rounded,
            .showsPicture = true,
            .components = TileRules::Fixed,
            .timed = host.is(S::price_stile_timed_promo),
            .addOns = host.is(S::price_stile_qty_promo),
            .keepsPreset = !settings.is(S::price_stile_priority, '0'),
            .bySaleDate = true,
            .selectsNoneOnFailure = true,
            .closing = {
                .pole = host.is(S::disp_enabled_sql_tile)
                            ? runningOn(host, S::disp_stile_mode, S::disp_stile_model, S::disp_stile_chars)
                            : PoleLayout(),
                .opensChange = host.is(S::pos_qty_window_sql_tile)}};
}

TileRules process(const Host &host) {
    // The price mode keeps the usual limit of priceMode(), so a setting for Last gives the list
    // price here.
    return {.onServer = host.options.onServer,
            .speaksEnglish = true,
            .price = priceMode(host, S::price_prtile_mode),
            .cost = costField(host.is(S::pos_cost_standard_tile)),
            .joins = host.is(S::pos_prtile_accumulate),
            .grouped = true,
            .processes = true,
            .closing = {.count = Closing::WithoutAttached,
                        .pole = withoutLed(host, S::disp_prtile_on, S::disp_prtile_format),
                        .opensChange = host.is(S::pos_prtile_qty_window)}};
}

TileRules rental(const Host &host) {
    const Settings &settings = host.shop.settings;
    // Copies the quantity as it stands at the call, so it must run after the line has its final
    // quantity.
    const auto rent = [](SaleLine &line, const Row &goods) {
        line.set("rentqty", line.quantity());
        line.set("unitp", goods["unitp"]);
    };
    // A dealer price of 0 stays 0 here, whereas priceGoods() would otherwise put the list price in
    // its place.
    return {.price = settings.is(S::price_dealer_price_tile, '0') ? TileRules::List : TileRules::Dealer,
            .keepsPriceZero = true,
            .levy = false,
            .complete = rent,
            .closing = {.pole = PoleLayout::ofModel(settings, S::disp_rent_on, S::disp_rent_model),
                        .opensChange = host.is(S::pos_rent_qty_window)}};
}

TileRules currency(const Host &host) {
    const bool foreign = host.is(S::price_currency_tile);
    // Holds the host by reference, so these rules must not outlive it. The exchange rate is read
    // when a line is completed, not when the rules are built, and so follows a later change in the
    // sale.
    const auto convert = [&host, foreign](SaleLine &line, const Row &) {
        // Set before the test for foreign currency, because lines need it in both cases.
        line.set("amount", line.price());
        if (!foreign) return;
        // A sale with a blank rate counts as 1. The rate is used only when
        // price_currency_convert_tile is on; otherwise the foreign fields take the line's price
        // unchanged.
        const Decimal rate = host.sale["exrate"].isBlank() ? Decimal(1) : host.sale["exrate"].number();
        const Decimal price = host.is(S::price_currency_convert_tile)
                                  ? Decimal::ratio(line.price(), 1, rate, host.options.foreignPriceDecimals)
                                  : line.price();
        line.set("oprice", price);
        line.set("oamount", price);
    };
    // Without a known customer byTerms() looks up no ctm row.
    return {.onServer = host.options.onServer,
            .knowsCustomer = false,
            .complete = convert,
            .taxByWord = true,
            .closing = {.foreign = foreign,
                        .pole = PoleLayout::ofModel(host.shop.settings, S::disp_enabled_tile,
                                                    S::disp_model_currency_tile,
                                                    S::disp_disp8_content_currency_tile)}};
}

/// What the tiles for points and for time share.
TileRules counting(const Host &host) {
    // With byBarcode off, findGoods() searches by goods code alone and patiently. ByMark refuses
    // goods whose stopmark is 1 and leaves the endsales list unread.
    return {.onServer = host.options.onServer,
            .byBarcode = false,
            .stop = TileRules::ByMark,
            .cost = costField(host.is(S::pos_cost_standard_point_tile)),
            .levy = false};
}

TileRules points(const Host &host) {
    TileRules rules = counting(host);
    rules.knowsCustomer = false;
    // The warning is given only when the goods come from the shop's own tables.
    rules.warnsOfRepeat = !rules.onServer;
    rules.complete = [](SaleLine &line, const Row &goods) {
        const qint64 type = goods["pointtype"].integer();
        const Decimal each = goods["pointqty"].number();
        // The points are those of one piece and are not multiplied by the quantity here. With
        // pointqty 5, type 3 stores -5, type 1 a default Decimal, and other types 5.
        line.set("pointqty", type == 1 ? Decimal() : type == 3 ? -each : each);
    };
    // Assigning the whole of `closing` resets the fields that are not named, so anything
    // counting() might set there would be lost.
    rules.closing = {.count = Closing::Points,
                     .pole = PoleLayout::ofModel(host.shop.settings, S::disp_enabled_point_tile,
                                                 S::disp_model_point_tile, S::disp_disp8_content_point_tile)};
    // Must follow the assignment above, which is where the layout gets its LED content. Only Price
    // is exchanged; other contents stay.
    if (rules.closing.pole.led == PoleLayout::Price) rules.closing.pole.led = PoleLayout::Amount;
    return rules;
}

TileRules timeUnits(const Host &host) {
    // Both settings are needed, and the one result turns the head and the lines of the screen on
    // together.
    const bool screen = host.is(S::scr2_tilemt_on) && host.shop.settings.is(S::scr2_tilemt_use, '0');
    TileRules rules = counting(host);
    // Unlike points(), which leaves the price mode at its default, this tile has a setting for it.
    rules.price = priceMode(host, S::price_mode_time_tile);
    rules.complete = [](SaleLine &line, const Row &goods) { line.set("tunitqty", goods["tunitqty"]); };
    rules.closing = {.count = Closing::TimeUnits,
                     .pole = withoutLed(host, S::disp_enabled_point_tile, S::disp_model_point_tile),
                     .screen = {.head = screen, .lines = screen, .countsLines = true, .member = true}};
    return rules;
}
}

TileRules rulesOf(TileClass tile, const Host &host) {
    switch (tile) {
    // Standard leaves the switch and shares the return at the end with any value that has no case.
    // A new class without its own case would thus silently behave as the standard tile.
    case TileClass::Standard: break;
    case TileClass::Coloured: return coloured(host);
    case TileClass::Menu: return menu(host);
    case TileClass::Full: return full(host);
    case TileClass::Server: return server(host);
    case TileClass::Process: return process(host);
    case TileClass::Rental: return rental(host);
    case TileClass::Currency: return currency(host);
    case TileClass::Points: return points(host);
    case TileClass::Time: return timeUnits(host);
    }
    return standard(host);
}

SaleRules saleRules(TileClass tile, const Settings &settings) {
    // The shop's general rules are the base, and the standard, coloured and menu tiles keep them
    // whole. Other classes replace taxPerItem, most of them by a setting of their own. A new class
    // needs a case here as well as in rulesOf(), or it keeps the general tax rule.
    SaleRules rules = SaleRules::from(settings);
    switch (tile) {
    case TileClass::Standard:
    case TileClass::Coloured:
    case TileClass::Menu: break;
    case TileClass::Full: rules.taxPerItem = settings.on(S::tax_tile_per_item); break;
    case TileClass::Server: rules.taxPerItem = settings.on(S::tax_by_goods_sql_tile); break;
    case TileClass::Process: rules.taxPerItem = settings.on(S::tax_prtile_per_item); break;
    case TileClass::Currency: rules.taxPerItem = settings.on(S::tax_by_goods_tile); break;
    // No setting can turn tax per item on for these three, the same classes whose TileRules have
    // `levy` off.
    case TileClass::Rental:
    case TileClass::Points:
    case TileClass::Time: rules.taxPerItem = false; break;
    }
    return rules;
}
}
