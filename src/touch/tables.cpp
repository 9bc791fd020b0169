#include "touch/tables.h"
#include <algorithm>
#include <set>
#include <string>

using namespace schema;

namespace {
using Fields = std::vector<Field>;

Fields operator+(Fields first, const Fields &second) {
    first.insert(first.end(), second.begin(), second.end());
    return first;
}

/// Each of the fields with the numbers from `first` to `last` after its name.
Fields numbered(const Fields &fields, int first, int last) {
    static std::set<std::string> names;
    Fields all;
    for (int number = first; number <= last; ++number)
        for (Field field : fields) {
            field.name = names.insert(field.name + std::to_string(number)).first->c_str();
            all.push_back(field);
        }
    return all;
}

constexpr Field money(const char *name) { return N(name, 14, 4); }
constexpr Field quantity(const char *name) { return N(name, 13, 3); }
constexpr Field place = N("line_no", 7, 1);
constexpr Field tableNumber = C("deskno", 20); // as wide as that of tstable

Fields tiers() { return numbered({quantity("maxqty"), money("mprice")}, 1, touch::tierCount); }

// clang-format off
/// What tables of the shop get in addition. A field that they have already is replaced.
std::vector<Table> additions() {
    const Fields sale{I("recptype"), tableNumber};
    const Fields line{
    M("smemo"), M("omemo"), M("pmemo"), // keys of the chosen size, flavours or tastes, and set items
    I("addonmk"),                       // 1: brought in by a promotion, so that nothing joins it
    I("codemk"),                        // 1: its price came in its barcode
    I("notdis"), quantity("tradeqty2"), money("listprice"), C("mkdname", 60), I("datakind"), C("discname", 20),
    money("amount"), money("oprice"), money("oamount"), quantity("pointqty"), quantity("tunitqty"), I("peopleqty"),
    C("pklist1", 250), C("pklist2", 250), C("pklist3", 250), quantity("rentqty"), C("unitp", 10)};
    return {
{"ST", "goods", numbered({money("listprice")}, 6, 9) + tiers() + Fields{
    quantity("safeqty"), money("limitprice"), C("unitp", 10), quantity("tunitqty"),
    I("cobmk"),    // 1: assembled of the goods in bitem
    I("pgmark"),   // 1: a touch calls the host's line action
    I("prmark"),   // not 0: made of the steps in prbitem
    I("repeat"),   // 1: once a day for each customer
    I("peoplemk"), // 1: needs a number of people
    C("ctmno", 10), C("btradeno", 20), D("bedate")}}, // lent: to whom, by which document, until when
{"ST", "ctm", {C("vipno", 20), D("enddate"), C("photo01", 100)}},
{"ST", "outp", sale}, {"ST", "toutp", sale},
{"ST", "opitem", line}, {"ST", "topitem", line},
    };
}

std::vector<Table> menuTables() {
    const Fields ofKind{C("tsmno", 10), I("kpkno"), place}, ofGoods = ofKind + Fields{I("gpkno")};
    const Fields item{C("gtstno", 20), I("pkno"), place, money("addprice"), I("dflag"), I("oneflag"), I("maxflag"),
                      I("bbackcolor"), C("gfontname", 60), I("gfontcolor")};
    const Fields goodsLook{I("tsgcolor"), I("tsgbcolor"), C("tsgfont", 60)};
    return {
{"ST", "tsmenu", {C("tsmno", 10), C("tsmname", 60), I("showmk"), I("tindex"), I("tsmcolor"), I("tsmbcolor"),
    C("tsmfont", 60)}},
// The full set: kinds of a menu, goods of a kind, and their sizes, flavour groups and set groups.
{"ST", "tsmmk", {C("tsmno", 10), I("pkno"), place, C("mkdname", 60), I("tstqty"), I("tskcolor"), I("tskbcolor"),
    C("tskfont", 60)}},
{"ST", "tsmmg", ofKind + goodsLook + Fields{I("pkno"), C("goodno", 20), C("goodname2", 100), C("mkdname", 60),
    money("listprice"), money("cost"), I("stopmark"), I("kbmark"), I("nosmark"), I("notdis"), I("pakmark"),
    I("tstqty"), I("sizeqty"), I("pakqty")}, {{"tsmmgk", "tsmno, kpkno"}}},
{"ST", "tsmmgs", ofGoods + Fields{I("pkno"), C("sizename", 60), money("listprice")}},
{"ST", "tsmmgt", ofGoods + Fields{C("gtstno", 20)}},
{"ST", "tsmmkt", ofKind + Fields{C("gtstno", 20)}},
{"ST", "tsmmgp", ofGoods + Fields{C("gtstno", 20), C("pkname", 60)}},
{"ST", "tstst", {C("gtstno", 20), C("gtstname", 60)}},
{"ST", "tststm", item + Fields{C("tstname", 60)}},
{"ST", "tststgi", item + Fields{C("pkgoodname", 60), C("goodno", 20), I("minflag"), I("qtyflag"), I("pkqty")}},
// The compact set: items of a menu, their flavour sets, and tastes for any line.
{"ST", "tsmenui", goodsLook + Fields{C("tsmno", 10), I("pkno"), C("goodname", 100), I("tiindex"), money("saleprice"),
    I("goodtype"), // 1 may have flavour sets, 2 set meal
    money("cost"), D("probdate"), D("proedate"), money("proprice"), I("nodismk"), C("goodno", 20), I("weightmk"),
    money("mebprice")}, {{"tsmenuik", "tsmno, pkno"}}},
{"ST", "tsfset", {C("tsmno", 10), I("pkno"), I("fsetno")}},
{"ST", "taste", {C("tasteno", 10), C("taname", 60), money("taprice"), I("tstcolor"), I("tstbcolor"),
    C("tstfont", 60)}},
    };
}

std::vector<Table> tradeTables() {
    // A tile finds a promotion by the goods code, a menu's button by menu and goods number.
    const Fields timed{C("goodno", 20), C("tsmno", 10), I("gpkno"), D("begdate"), D("enddate"), I("beghour"),
                       I("begmin"), I("endhour"), I("endmin"), money("promprice"), money("promdis")};
    // Monday to Sunday; 8 not on holidays, 9 on holidays, 10 not sold on other days.
    const Fields daily = timed + numbered({I("day")}, 1, 10);
    const Fields addOn{C("goodno2", 20), C("tsmno2", 10), I("gpkno2"), quantity("tradeqty"), quantity("tradeqty2")};
    return {
{"ST", "promotion1", daily + Fields{C("gsize", 60)}},       // a price for certain hours
{"ST", "promotion2", daily + addOn},                        // an add-on for a quantity
{"ST", "promotion3", timed + Fields{C("gsize", 60)}},       // sold in certain hours only
{"ST", "promotion4", daily + Fields{I("dstype"), money("setamo")}}, // a price once the order has an amount
{"ST", "promotion5", daily + addOn + Fields{C("promno", 10), place, C("goodname2", 100), C("mkdname", 60),
    money("saleprice")}},                                   // companions for a quantity
{"ST", "promo", {C("promono", 10), I("promtype"), C("goodno", 20), C("goodno2", 20), C("tsmno", 10), I("pkno"),
    C("mtsmno", 10), I("mpkno"), D("pbdate"), D("pedate"), C("pbtime", 5), C("petime", 5), I("forhere"), I("togo"),
    I("delivery"), I("promt2"), money("mprice"), money("mdis")}}, // a partner at mprice (promt2 1), or mdis off
{"ST", "holitem", {D("holdate")}},
{"ST", "endsales", {C("goodno", 20), I("gmark"), D("besdate"), D("eesdate")}, {{"endsalesg", "goodno"}}},
{"ST", "cgitem", {C("goodno", 20), C("ctmno", 10), money("saleprice"), D("edate")}, {{"cgitemg", "goodno, ctmno"}}},
{"ST", "bom", {C("prodno", 20)}, {{"bomn", "prodno"}}},
{"ST", "bitem", {C("prodno", 20), place, C("goodno", 20), quantity("bomqty")}, {{"bitemn", "prodno"}}},
{"ST", "prbitem", {C("goodno", 20), C("mkno", 20), I("pkno"), C("mkspec", 250)}},
{"ST", "makei", {C("mkno", 20), C("mkname", 60)}},
{"ST", "psusermark", {C("logno", 10), C("salesno", 10)}},
// Only their twins on the server are read.
{"ST", "goods2", Fields{C("goodno", 20)} + tiers()},
{"ST", "meb", {C("ctmno", 10), C("ctmname", 50)}},
    };
}

std::vector<Table> fullTables() {
    return {
{"ST", "tststg", {C("gtstno", 20), I("addmark"), money("taddpri")}},
{"ST", "tsarea", {C("areano", 10), I("imaxno")}},
{"ST", "tstable", {C("areano", 10), I("pkno"), place, C("tableno", 20), C("tablename", 40), I("tbtype"), I("tbpamt"),
    I("tbcolor"), C("tbfont", 60), money("tbtop"), money("tbleft"), money("tbwidth"), money("tbheight"),
    money("acttop"), money("actleft"), money("actwidth"), money("actheight"), // its place while it is split
    I("mpkno"), C("mtableno", 20), I("sonmark"), I("nvmark"), I("tablebind"), C("btableno", 20), I("usetime"),
    C("nowcond", 10), C("intime", 5), I("inpeople"), money("tamount"), I("prncond"), I("savemark"), I("opmark"),
    C("opuser", 80), I("paylock")}},
    };
}

std::vector<Table> compactTables() {
    return {
{"ST", "tststg", {C("tsmno", 10), I("pkno"), C("goodname", 100), money("saleprice"), C("gtsmno", 10), I("igpkno")}},
{"ST", "tstable", Fields{C("areano", 1), I("usetime")} + numbered({C("tabno", 10), C("ttime", 5), I("tmqty"),
    money("tamo"), C("btrem", 10), I("tabcolor"), C("opuser", 80)}, 1, touch::slotsInArea)},
    };
}
// clang-format on

std::vector<Table> gather(const std::vector<Table> &ofSet) {
    std::vector<Table> all(schema::tables().begin(), schema::tables().end());
    for (const Table &addition : additions()) {
        Table &table = *std::ranges::find(all, std::string_view(addition.name), &Table::name);
        for (const Field &field : addition.fields)
            if (const auto at = table.places.find(field.name); at != table.places.end())
                table.fields[at->second] = field;
            else
                table.fields.push_back(field);
    }
    for (const auto &part : {menuTables(), tradeTables(), ofSet})
        all.insert(all.end(), part.begin(), part.end());
    for (Table &table : all)
        for (int at = 0; at < int(table.fields.size()); ++at) table.places.emplace(table.fields[at].name, at);
    return all;
}
}

std::span<const Table> touch::tables(ButtonSet set) {
    static const std::vector<Table> full = gather(fullTables()), compact = gather(compactTables());
    return set == ButtonSet::Full ? full : compact;
}
