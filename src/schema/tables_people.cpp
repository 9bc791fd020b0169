#include "schema/tables.h"
using namespace schema;

// clang-format off
std::vector<Table> schema::peopleTables() { return {

// Customers.
{"ST", "ctm", {
    C("ctmno", 10), C("ctmname", 50), C("tel1", 20), C("fax1", 20), C("mobtel", 20), C("email", 50),
    C("addressc", 60), C("attention", 30), C("idno", 10), M("rem"), N("discrate", 10, 4), D("datadate"),
    D("birthdate"), N("sex", 1, 0), C("hobby", 50), N("outside", 2, 0), N("tall", 4, 1), N("weight", 4, 2),
    C("tel2", 20), N("debtday", 2, 0), N("cmrate1", 10, 4), N("cmrate2", 10, 4), N("cmrate3", 10, 4),
    N("cmrate4", 10, 4), N("cmrate5", 10, 4), N("pointqty", 13, 3), N("prepay", 14, 4), C("membno", 20),
    C("ctmkname", 20), C("rctmno", 10), N("cmrate", 10, 4), C("ctmidno", 10), D("expdate")
}, {{"ctmm", "ctmname"}, {"ctmt", "tel1"}, {"ctmad", "addressc"}, {"ctmn", "ctmno"}, {"ctmid", "idno"}}},

// Suppliers.
{"ST", "sup", {
    C("supno", 10), C("supname", 50), C("tel1", 20), C("fax1", 20), C("mobtel", 20), C("addresss", 50),
    C("addressc", 50), C("addressr", 50), C("attention", 20), C("idno", 10), N("paytype", 1, 0),
    N("payday", 3, 0), N("debtday", 2, 0), D("datadate"), N("discrate", 10, 4), N("taxmark", 1, 0),
    C("email", 50)
}, {{"supn", "supno"}, {"supid", "idno"}}},

// Point adjustments.
{"ST", "adpoint", {
    C("tradeno", 15), D("tradedate"), C("ctmno", 10), C("cardno", 20), N("addpoint", 13, 3),
    N("usepoint", 13, 3), M("remark"), N("uniqty", 13, 3), N("pointchg", 13, 3)
}, {{"adpointn", "tradeno"}}},

// Prepayments.
{"ST", "preout", {
    C("cashino", 10), C("ctmno", 10), D("datadate"), N("cashpay", 14, 4), N("subpay", 14, 4),
    N("preamt", 14, 4), C("recpno", 10), M("remark"), C("schno", 10), I("outmark"), N("taxamount", 14, 4),
    C("ctmidno", 10), C("salesno", 10), C("tradetime", 5)
}, {{"preoutn", "cashino"}}},

// Staff.
{"ST", "sales", {
    C("salesno", 10), C("salesname", 10), C("address", 60), C("tel1", 20), C("mobtel", 20), C("email", 50),
    D("startdate"), D("datadate"), D("birthdate"), I("sex"), C("idno", 10), C("photopath", 40)
}, {{"salesn", "salesno"}}},

// Login accounts and their rights.
{"ST", "usermark", {
    C("logno", 10), C("logid", 100), I("smark"), I("ok1"), I("ok2"), I("ok3"), I("ok4"), I("ok5"), I("ok6"),
    I("funchk01"), I("funchk02"), I("funchk03"), I("funchk04"), I("funchk05"), I("funchk06"), I("funchk07"),
    I("funchk08"), I("funchk09"), I("funchk10"), I("funchk11"), I("funchk12"), I("funchk13"), I("funchk14"),
    I("funchk15"), I("funchk16"), I("funchk17"), I("funchk18"), I("funchk19"), I("funchk20"), I("funchk21"),
    I("funchk22"), I("funchk23"), I("funchk24"), I("funchk25"), I("funchk26"), I("funchk27"), I("funchk28"),
    I("funchk29"), I("funchk30"), I("costmk")
}, {{"usern", "logno"}}},

// Shifts.
{"ST", "possch", {
    C("schno", 10), C("schname", 20), C("scbdate", 5), C("scedate", 5)
}, {{"posschn", "schno"}}},

// Time clock.
{"ST", "tsclasslog", {
    C("salesno", 10), D("datadate"), C("mtime", 10), C("mltime", 10), C("ovmtime", 10), C("ovmltime", 10),
    N("mhour", 10, 0), N("ovmhour", 10, 1), D("datadate2"), D("datadate3"), C("schno", 10)
}, {{"tsclassd", "datadate"}}},

// Address tree (city, district, road) with postal area codes.
{"ST", "addr", {
    C("serno", 6), C("fatherno", 6), C("name", 16), C("areano", 5), C("type", 4), C("scoop", 100)
}},

// Phrase groups.
{"ST", "phmst", {
    C("phmstno", 40), I("imaxno"), D("datadate")
}, {{"phmstn", "phmstno", true}}},

// Phrases of a group.
{"ST", "phrase", {
    C("phraseno", 20), C("phrasename", 60), C("phmstno", 40), I("pkno")
}, {{"phrasen", "phmstno, pkno"}}},

}; }
