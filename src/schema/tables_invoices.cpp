#include "schema/tables.h"
using namespace schema;

// clang-format off
std::vector<Table> schema::invoicesTables() { return {

// Books of invoice numbers: a track of two letters and a range of eight digits, for one period.
{"ST", "recpseq", {
    C("tradeno", 10), D("datadate"), C("titleno", 10),
    C("brecpmoth", 6),           // first and last month, ROC year and month: 11501
    C("erecpmoth", 6),
    C("rphead3", 2),             // tracks for three-part (3) and two-part (2) invoices
    C("rphead2", 2),
    C("init3", 8),               // first numbers
    C("init2", 8),
    C("final3", 8),              // last numbers
    C("final2", 8),
    C("nowcount3", 8),           // last issued; first minus one when new
    C("nowcount2", 8), C("monthno", 10), D("rpdate3"), D("rpdate2"),
    I("rfixmark"),               // 1: all invoices take the numbers for three parts
    I("clsmark"),                // 1: used up
    C("machno", 10)
}, {{"recpseqd", "datadate"}, {"recpseqn", "tradeno"}}},

// Invoice filing periods.
{"ST", "rphead", {
    C("monthno", 10),            // last month of the period, ROC year and month
    D("rpbdate"), D("rpedate")
}, {{"rpheadn", "monthno"}}},

// Invoice tracks of a filing period.
{"ST", "rphitem", {
    C("monthno", 10), D("rpbdate"), D("rpedate"), N("line_no", 5, 1),
    C("taxtype", 1),             // 2 two-part, 3 three-part
    C("recphead", 2),            // track
    C("rem", 20)
}, {{"rphitemn", "monthno"}}},

// Columns of the invoice query's list; holds no rows.
{"ST", "chkrecp", {
    D("tradedate"), C("schno", 10), C("recpno", 10), N("taxamount", 14, 4), I("outmark"), C("tradeno", 10),
    N("tax", 10, 4), N("tamount", 14, 4), N("amount", 14, 4), C("idno", 10)
}},

// E-invoice donation codes.
{"ST", "lovecode", {
    C("loveid", 10),
    C("vat", 10),                // business number
    C("lovenamec", 100), C("shortname", 60), C("cityname", 30)
}, {{"lovecoden", "loveid"}}},

// Company titles.
{"GA", "company", {
    C("titleno", 10), D("datadate"),
    C("titlename", 60),          // the seller on invoices
    C("titlepath", 20), N("prntype", 2, 0), C("addresss", 60), C("tel1", 20), C("fax1", 20), C("indo", 8),
    C("president", 20), C("taxno", 10),
    C("idno", 14),               // business number
    C("areano", 10), D("clsdate"), D("clsdate1"),
    C("busitypeno", 1),          // 1: files invoices every two months
    C("tpayno", 1), N("chkrpno", 2, 0), N("recpform", 2, 0), C("ap401no", 8),
    N("pettycash", 10, 0)        // kept in the drawer, in whole dollars
}, {{"titlen", "titleno"}, {"companyn", "titleno"}}},

}; }
