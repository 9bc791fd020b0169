#include "schema/tables.h"
using namespace schema;

// clang-format off
std::vector<Table> schema::goodsTables() { return {

// Goods, and goods sold by another unit.
{"ST", "goods", {
    C("goodno", 20), C("goodname", 98), C("spec", 98),
    N("quantity", 13, 3),        // stock in all warehouses, in stock units
    C("stocks", 15),
    N("listprice", 14, 4),       // standard selling price
    N("cost", 14, 4),            // moving average
    C("unit", 4),
    C("kindno", 25),             // category, free text
    C("photopath", 50),
    N("discrate", 10, 4),        // percent of the price; 0 counts as 100
    N("listprice1", 14, 4),      // dealer prices by ctm.outside
    N("listprice2", 14, 4), N("listprice3", 14, 4), N("listprice4", 14, 4), N("listprice5", 14, 4),
    C("gbarcode", 25),
    N("stopmark", 1, 0),         // 1: no longer sold
    I("notaxmk"),                // 1: tax-exempt
    I("staxmk"),                 // 1: the price includes the special levy stax
    N("stax", 14, 4),
    I("shmark"),                 // 1: the levy stays in the taxable amount
    D("datadate"),
    I("zmark"),                  // 1: zero-rated
    N("scost", 14, 4),           // standard cost
    C("size1", 20),
    I("weightmk"),               // 1: quantity comes from the scale
    N("gw", 8, 3),               // tare, in the scale's unit
    I("pointtype"),              // 1 no points, 2 earns pointqty, 3 uses pointqty
    N("pointqty", 13, 3),
    N("gdrate1", 10, 4),         // commission rates in percent
    N("gdrate2", 10, 4), N("gdrate3", 10, 4), N("gdrate4", 10, 4), N("gdrate5", 10, 4), C("wunit", 4),
    N("wgprice", 14, 4),
    I("bommark"),                // 1: combination goods
    C("goodno1", 20), C("goodno2", 20), C("goodno3", 20),
    C("sgoodno", 40),            // manufacturer's code
    N("gdrate", 10, 4),
    C("pgoodno", 20),            // goods that hold the stock of this sales unit; blank: itself
    N("pqty", 14, 4),            // stock units in one of this; 0 counts as 1
    D("bpdate"),                 // promotion: first day, last day, price
    D("epdate"), N("promprice", 14, 4),
    I("pairdis"),                // 1: the second item costs promdis percent less
    N("promdis", 14, 4)
}, {{"goodn", "goodno"}, {"goodbc", "gbarcode"}, {"goodna", "goodname"}, {"goodsg", "sgoodno"}, {"goodpg", "pgoodno"}, {"goodk", "kindno"}, {"goodu", "unit"}}},

// One row with the last of the shop's own EAN-13 codes, without its check digit.
{"ST", "gean13", {
    C("eanno", 12)
}},

// Sales-screen catalogue pages.
{"ST", "posgset", {
    C("thno", 10), C("thname", 20),
    C("goodno1", 20),            // the page's tiles
    C("goodno2", 20), C("goodno3", 20), C("goodno4", 20), C("goodno5", 20), C("goodno6", 20),
    C("goodno7", 20), C("goodno8", 20), C("goodno9", 20), C("goodno10", 20), C("goodno11", 20),
    C("goodno12", 20), C("goodno13", 20), C("goodno14", 20), C("goodno15", 20), C("goodno16", 20),
    C("goodno17", 20), C("goodno18", 20), C("goodno19", 20), C("goodno20", 20), C("goodno21", 20),
    C("goodno22", 20), C("goodno23", 20), C("goodno24", 20), C("goodno25", 20), C("goodno26", 20),
    C("goodno27", 20), C("goodno28", 20), C("goodno29", 20), C("goodno30", 20),
    C("tindex", 4)               // sort key
}, {{"posgsetn", "thno"}}},

// Warehouses.
{"ST", "stock", {
    C("stno", 10), C("stname", 20)
}, {{"stockn", "stno"}}},

// Stock per warehouse and goods.
{"ST", "dgoods", {
    C("stno", 10), C("goodno", 20),
    N("quantity", 13, 3)         // in stock units
}, {{"dgoodsg", "stno, goodno"}, {"dgoodsn", "goodno"}}},

// Texts for labels of single goods.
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
    C("sno", 40), D("datadate"), C("ctmno", 10),
    D("wddate"),                 // last day of the warranty
    C("goodno", 20), M("rem"), C("supno", 10),
    C("otradeno", 10),           // sale that took it out
    C("itradeno", 10),           // purchase that brought it in
    M("chgmemo"),                // note on its going out
    D("indate"), D("outdate")
}, {{"pdsnn", "sno"}}},

}; }
