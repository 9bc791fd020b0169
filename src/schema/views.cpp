/*
 * Answers the program's named queries from one constant table. An entry gives, in this order, the
 * view's name, its table, a filter, a sort order, the columns and, for the `_v` edit views, a last
 * list of columns such as "tradeno, pkno". Trailing fields can be left off, as `tsclasslog_tv`
 * does with everything after its table. A filter with `:key` takes one value: compared with `>=`,
 * as in `goods_sv`, it is where the list begins; compared with `=`, as in `opitem_v`, it names the
 * one header whose lines are wanted.
 */
#include "schema/schema.h"

namespace {
using schema::View;

// Browse lists (_bv), pickers (_sv), whole tables (_tv), and edit views (_v) of headers and their lines.
const View all[] = {
    {"outp_v", "outp", "", "tradeno", "", "tradeno"},
    {"outp_sv", "outp", "tradeno >= :key AND outmark = 0", "tradeno"},
    {"opitem_v", "opitem", "tradeno = :key", "tradeno, line_no", "", "tradeno, pkno"},
    {"toutp_v", "toutp", "", "tradeno", "", "tradeno"},
    {"topitem_v", "topitem", "tradeno = :key", "tradeno, line_no", "", "tradeno, pkno"},

    {"goods_bv", "goods", "", "goodno", "goodno, goodname"},
    {"goods_sv", "goods", "goodno >= :key", "goodno",
     "goodno, goodname, spec, quantity, stocks, listprice, cost, unit, kindno, photopath, discrate, "
     "listprice1, "
     "listprice2, listprice3, listprice4, listprice5, gbarcode, stopmark, notaxmk, staxmk, stax, shmark, "
     "datadate, zmark, sgoodno"},
    {"posgset_bv", "posgset", "", "thno", "thno, thname"},
    {"posgset_sv", "posgset", "thno >= :key", "thno", "thno, thname, tindex"},
    {"stock_bv", "stock", "", "", "stno, stname"},
    {"stock_sv", "stock", "stno >= :key", "", "stno, stname"},
    {"pdsn_sv", "pdsn", "sno >= :key", "sno"},

    {"inp_v", "inp", "", "tradeno", "", "tradeno"},
    {"inp_sv", "inp", "tradeno >= :key", "tradeno"},
    {"ipitem_v", "ipitem", "tradeno = :key", "tradeno, line_no", "", "tradeno, line_no"},
    {"sgoods_v", "sgoods", "", "tradeno", "", "tradeno"},
    {"sgoods_sv", "sgoods", "tradeno >= :key", "tradeno"},
    {"sgitem_v", "sgitem", "tradeno = :key", "tradeno, pkno", "", "goodno, stno, lotno, pkno, tradeno"},
    {"svevent_sv", "svevent", "tradeno >= :key", "tradeno"},

    {"ctm_bv", "ctm", "", "ctmno"},
    {"ctm_sv", "ctm", "ctmno >= :key", "ctmno", "ctmno, ctmname, datadate, birthdate"},
    {"sup_bv", "sup", "", "", "supno, supname"},
    {"sup_sv", "sup", "supno >= :key", "",
     "supno, supname, tel1, fax1, mobtel, addresss, addressc, addressr, attention, idno, paytype, payday, "
     "debtday, "
     "datadate, discrate, taxmark"},
    {"adpoint_sv", "adpoint", "tradeno >= :key AND tradeno <> '期初'", "tradeno"},
    {"preout_sv", "preout", "cashino >= :key AND cashino <> '期初'", "cashino"},
    {"sales_bv", "sales", "", "salesno"},
    {"sales_sv", "sales", "salesno >= :key", "salesno"},
    {"usermark_bv", "usermark", "", "logno"},
    {"usermark_sv", "usermark", "logno >= :key", "logno"},
    {"possch_bv", "possch", "", "schno"},
    {"possch_sv", "possch", "schname >= :key", "schname"},
    {"tsclasslog_tv", "tsclasslog"},
    {"addr_sv", "addr", "serno >= :key", "serno"},
    {"phmst_v", "phmst", "", "phmstno", "", "phmstno"},
    {"phrase_v", "phrase", "phmstno = :key", "phrasename", "", "phmstno, pkno"},
    // A beginning of the group's name is enough.
    {"phrase_sv", "phrase", "substr(phmstno, 1, length(:key)) = :key", "phrasename"},

    {"recpseq_sv", "recpseq", "tradeno >= :key", "tradeno"},
    {"chkrecp_tv", "chkrecp"},
};
}

// The span points into the constant array, which lives as long as the program, so it can be kept
// and nothing is copied. Its length follows from the array, and a new entry needs no count changed
// here. As an example of a filter by beginning, the key AB makes `phrase_sv` compare the first 2
// characters of phmstno, so AB1 is found and BA1 is not.
std::span<const View> schema::views() { return all; }
