#include "schema/tables.h"
using namespace schema;

// clang-format off
std::vector<Table> schema::goodsTables() { return {

// Goods with total stock.
{"ST", "goods", {
    C("goodno", 20), C("goodname", 98), C("spec", 98), N("quantity", 13, 3), C("stocks", 15),
    N("listprice", 14, 4), N("cost", 14, 4), C("unit", 4), C("kindno", 25), C("photopath", 50),
    N("discrate", 10, 4), N("listprice1", 14, 4), N("listprice2", 14, 4), N("listprice3", 14, 4),
    N("listprice4", 14, 4), N("listprice5", 14, 4), C("gbarcode", 25), N("stopmark", 1, 0), I("notaxmk"),
    I("staxmk"), N("stax", 14, 4), I("shmark"), D("datadate"), I("zmark"), N("scost", 14, 4),
    C("size1", 20), I("weightmk"), N("gw", 8, 3), I("pointtype"), N("pointqty", 13, 3), N("gdrate1", 10, 4),
    N("gdrate2", 10, 4), N("gdrate3", 10, 4), N("gdrate4", 10, 4), N("gdrate5", 10, 4), C("wunit", 4),
    N("wgprice", 14, 4), I("bommark"), C("goodno1", 20), C("goodno2", 20), C("goodno3", 20),
    C("sgoodno", 40), N("gdrate", 10, 4), C("pgoodno", 20), N("pqty", 14, 4), D("bpdate"), D("epdate"),
    N("promprice", 14, 4), I("pairdis"), N("promdis", 14, 4)
}, {{"goodn", "goodno"}, {"goodbc", "gbarcode"}, {"goodna", "goodname"}}},

// Sales-screen catalogue pages.
{"ST", "posgset", {
    C("thno", 10), C("thname", 20), C("goodno1", 20), C("goodno2", 20), C("goodno3", 20), C("goodno4", 20),
    C("goodno5", 20), C("goodno6", 20), C("goodno7", 20), C("goodno8", 20), C("goodno9", 20),
    C("goodno10", 20), C("goodno11", 20), C("goodno12", 20), C("goodno13", 20), C("goodno14", 20),
    C("goodno15", 20), C("goodno16", 20), C("goodno17", 20), C("goodno18", 20), C("goodno19", 20),
    C("goodno20", 20), C("goodno21", 20), C("goodno22", 20), C("goodno23", 20), C("goodno24", 20),
    C("goodno25", 20), C("goodno26", 20), C("goodno27", 20), C("goodno28", 20), C("goodno29", 20),
    C("goodno30", 20), C("tindex", 4)
}, {{"posgsetn", "thno"}}},

// Warehouses.
{"ST", "stock", {
    C("stno", 10), C("stname", 20)
}, {{"stockn", "stno"}}},

// Stock per warehouse and goods.
{"ST", "dgoods", {
    C("stno", 10), C("goodno", 20), N("quantity", 13, 3)
}, {{"dgoodsg", "stno, goodno"}, {"dgoodsn", "goodno"}}},

// Per-goods label texts.
{"ST", "gcomp", {
    C("goodno", 20), C("rem", 100), C("remark", 100), C("ftnote1", 60), C("ftnote2", 60), C("ftnote3", 60),
    C("ftnote4", 60), C("ftnote5", 60), C("ftnote6", 60), C("ftnote7", 60), C("ftnote8", 60),
    C("ftnote9", 60), C("ftnote10", 60), N("effdays", 5, 0), N("ftqty2", 14, 0), N("ftqty", 14, 0),
    C("ftunit1", 10), C("ftunit2", 10), C("ftnqty1", 60), C("ftnqty2", 60), C("ftnqty3", 60),
    C("ftnqty4", 60), C("ftnqty5", 60), C("ftnqty6", 60), C("ftnqty7", 60), C("ftnqty8", 60),
    C("ftnqty9", 60), C("ftnqty10", 60), C("ftnqty21", 60), C("ftnqty22", 60), C("ftnqty23", 60),
    C("ftnqty24", 60), C("ftnqty25", 60), C("ftnqty26", 60), C("ftnqty27", 60), C("ftnqty28", 60),
    C("ftnqty29", 60), C("ftnqty30", 60)
}, {{"gcompn", "goodno"}}},

// Product serial numbers.
{"ST", "pdsn", {
    C("sno", 40), D("datadate"), C("ctmno", 10), D("wddate"), C("goodno", 20), M("rem"), C("supno", 10),
    C("otradeno", 10), C("itradeno", 10), M("chgmemo"), D("indate"), D("outdate")
}, {{"pdsnn", "sno"}}},

}; }
