#include "schema/tables.h"
using namespace schema;

// clang-format off
std::vector<Table> schema::invoicesTables() { return {

// Invoice number books.
{"ST", "recpseq", {
    C("tradeno", 10), D("datadate"), C("titleno", 10), C("brecpmoth", 6), C("erecpmoth", 6),
    C("rphead3", 2), C("rphead2", 2), C("init3", 8), C("init2", 8), C("final3", 8), C("final2", 8),
    C("nowcount3", 8), C("nowcount2", 8), C("monthno", 10), D("rpdate3"), D("rpdate2"), I("rfixmark"),
    I("clsmark"), C("machno", 10)
}, {{"recpseqd", "datadate"}, {"recpseqn", "tradeno"}}},

// Invoice filing periods.
{"ST", "rphead", {
    C("monthno", 10), D("rpbdate"), D("rpedate")
}, {{"rpheadn", "monthno"}}},

// Invoice tracks of a filing period.
{"ST", "rphitem", {
    C("monthno", 10), D("rpbdate"), D("rpedate"), N("line_no", 5, 1), C("taxtype", 1), C("recphead", 2),
    C("rem", 20)
}, {{"rphitemn", "monthno"}}},

// Layout of the invoice query list.
{"ST", "chkrecp", {
    D("tradedate"), C("schno", 10), C("recpno", 10), N("taxamount", 14, 4), I("outmark"), C("tradeno", 10),
    N("tax", 10, 4), N("tamount", 14, 4), N("amount", 14, 4), C("idno", 10)
}},

// E-invoice donation codes.
{"ST", "lovecode", {
    C("loveid", 10), C("vat", 10), C("lovenamec", 100), C("shortname", 60), C("cityname", 30)
}, {{"lovecoden", "loveid"}}},

// Company titles.
{"GA", "company", {
    C("titleno", 10), D("datadate"), C("titlename", 60), C("titlepath", 20), N("prntype", 2, 0),
    C("addresss", 60), C("tel1", 20), C("fax1", 20), C("indo", 8), C("president", 20), C("taxno", 10),
    C("idno", 14), C("areano", 10), D("clsdate"), D("clsdate1"), C("busitypeno", 1), C("tpayno", 1),
    N("chkrpno", 2, 0), N("recpform", 2, 0), C("ap401no", 8), N("pettycash", 10, 0)
}, {{"titlen", "titleno"}, {"companyn", "titleno"}}},

}; }
