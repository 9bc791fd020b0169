#include "schema/tables.h"
using namespace schema;

// clang-format off
std::vector<Table> schema::peopleTables() { return {

// Customers.
{"ST", "ctm", {
    C("ctmno", 10), C("ctmname", 50), C("tel1", 20), C("fax1", 20), C("mobtel", 20), C("email", 50),
    C("addressc", 60), C("attention", 30),
    C("idno", 10),               // identity card
    M("rem"),
    N("discrate", 10, 4),        // percent of the price; 0 counts as 100
    D("datadate"), D("birthdate"),
    N("sex", 1, 0),              // 0 not said, 1 male, 2 female
    C("hobby", 50),              // free text
    N("outside", 2, 0),          // 1 to 5: goods.listprice1 to 5; else the standard price
    N("tall", 5, 1), N("weight", 6, 2), C("tel2", 20),
    N("debtday", 2, 0),          // closing day of the month; 0 and 31: its end
    N("cmrate1", 10, 4),         // commission rates in percent
    N("cmrate2", 10, 4), N("cmrate3", 10, 4), N("cmrate4", 10, 4), N("cmrate5", 10, 4),
    N("pointqty", 13, 3),        // balance of points
    N("prepay", 14, 4),          // balance of prepayments
    C("membno", 20),             // member card
    C("ctmkname", 20),           // category, free text
    C("rctmno", 10),             // referring customer
    N("cmrate", 10, 4),
    C("ctmidno", 10),            // business number
    D("expdate")                 // end of the membership; empty: never
}, {{"ctmm", "ctmname"}, {"ctmt", "tel1"}, {"ctmad", "addressc"}, {"ctmn", "ctmno"}, {"ctmid", "idno"}, {"ctmk", "ctmkname"},
    {"ctmmb", "membno"}}},

// Suppliers.
{"ST", "sup", {
    C("supno", 10), C("supname", 50), C("tel1", 20), C("fax1", 20), C("mobtel", 20),
    C("addresss", 50),           // factory; addressc company, addressr invoices
    C("addressc", 50), C("addressr", 50), C("attention", 20),
    C("idno", 10),               // business number
    N("paytype", 1, 0),          // 1 on delivery (貨到), 2 monthly (月結)
    N("payday", 3, 0),           // days of post-dated cheques
    N("debtday", 2, 0),          // closing day of the month; 0 and 31: its end
    D("datadate"), N("discrate", 10, 4),
    N("taxmark", 1, 0),          // 1 added, 2 included, 3 exempt
    C("email", 50)
}, {{"supn", "supno"}, {"supid", "idno"}}},

// Point adjustments.
{"ST", "adpoint", {
    C("tradeno", 15), D("tradedate"), C("ctmno", 10), C("cardno", 20), N("addpoint", 13, 3),
    N("usepoint", 13, 3), M("remark"), N("uniqty", 13, 3),
    N("pointchg", 13, 3)         // addpoint - usepoint
}, {{"adpointn", "tradeno"}, {"adpointc", "ctmno"}}},

// Prepayments.
{"ST", "preout", {
    C("cashino", 10), C("ctmno", 10), D("datadate"), N("cashpay", 14, 4),
    N("subpay", 14, 4),          // bonus on top of cashpay
    N("preamt", 14, 4),          // cashpay + subpay
    C("recpno", 10), M("remark"), C("schno", 10),
    I("outmark"),                // 1: voided
    N("taxamount", 14, 4),
    C("ctmidno", 10),            // buyer's business number
    C("salesno", 10), C("tradetime", 5)
}, {{"preoutn", "cashino"}, {"preoutr", "recpno"}, {"preoutc", "ctmno"}}},

// Staff.
{"ST", "sales", {
    C("salesno", 10), C("salesname", 10), C("address", 60), C("tel1", 20), C("mobtel", 20), C("email", 50),
    D("startdate"), D("datadate"), D("birthdate"),
    I("sex"),                    // 0 not said, 1 male, 2 female
    C("idno", 10),               // identity card
    C("photopath", 40)
}, {{"salesn", "salesno"}}},

// Accounts of staff and what they may not do.
{"ST", "usermark", {
    C("logno", 10),              // code of the staff member
    C("logid", 100),             // hash of the password
    I("smark"),                  // 1: manager, may enter the back office
    I("ok1"),                    // 1: may not add, query, edit, delete, print, adjust
    I("ok2"), I("ok3"), I("ok4"), I("ok5"), I("ok6"),
    I("funchk01"),               // 1: this function of the sales screen is barred
    I("funchk02"), I("funchk03"), I("funchk04"), I("funchk05"), I("funchk06"), I("funchk07"), I("funchk08"),
    I("funchk09"), I("funchk10"), I("funchk11"), I("funchk12"), I("funchk13"), I("funchk14"), I("funchk15"),
    I("funchk16"), I("funchk17"), I("funchk18"), I("funchk19"), I("funchk20"), I("funchk21"), I("funchk22"),
    I("funchk23"), I("funchk24"), I("funchk25"), I("funchk26"), I("funchk27"), I("funchk28"), I("funchk29"),
    I("funchk30"),
    I("costmk")                  // 1: may see costs
}, {{"usern", "logno"}}},

// Shifts.
{"ST", "possch", {
    C("schno", 10), C("schname", 20),
    C("scbdate", 5),             // start and end, HH:MM
    C("scedate", 5)
}, {{"posschn", "schno"}}},

// Time clock.
{"ST", "tsclasslog", {
    C("salesno", 10), D("datadate"),
    C("mtime", 10),              // in, out, overtime from and to
    C("mltime", 10), C("ovmtime", 10), C("ovmltime", 10),
    N("mhour", 10, 0),           // whole hours
    N("ovmhour", 10, 1),
    D("datadate2"),              // day of clocking out
    D("datadate3"),              // day on which overtime ended
    C("schno", 10)
}, {{"tsclassd", "datadate"}}},

// Address tree (county, district, street) with postal area codes.
{"ST", "addr", {
    C("serno", 6),
    C("fatherno", 6),            // serno of the county of a district, or the district of a street
    C("name", 30),
    C("areano", 6),              // postal code
    C("type", 4),                // 0 county or district, 1 street
    C("scoop", 100)              // the house numbers that the postal code covers
}, {{"addrn", "serno"}, {"addrf", "fatherno"}}},

// Phrase groups.
{"ST", "phmst", {
    C("phmstno", 40),            // caption of the fields that offer the phrases
    I("imaxno"),                 // highest pkno of its phrases
    D("datadate")
}, {{"phmstn", "phmstno", true}}},

// Phrases of a group.
{"ST", "phrase", {
    C("phraseno", 20), C("phrasename", 60), C("phmstno", 40), I("pkno")
}, {{"phrasen", "phmstno, pkno"}}},

}; }
