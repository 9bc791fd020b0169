#include "exchange/data_kinds.h"

std::span<const DataKind> dataKinds() {
    static constexpr DataKind all[] = {
        {1, "銷  貨  單", "outp", "opitem", "tradeno", "tradedate", "銷貨單", "銷貨檔", "outp", "outp"},
        {2, "進  貨  單", "inp", "ipitem", "tradeno", "tradedate", "進貨單", "進貨檔", "inp", "inp"},
        {3, "盤  點  單", "sgoods", "sgitem", "tradeno", "datadate", "盤點單", "盤點檔", "sgoods", "sgoods"},
        {4, "客  戶  檔", "ctm", nullptr, "ctmno", "datadate", "客戶", "客戶檔", "CTM", "CTM"},
        {5, "貨  品  檔", "goods", nullptr, "goodno", "datadate", "貨品", "貨品檔", "GOODS", "GOODS"},
        {6, "廠  商  檔", "sup", nullptr, "supno", "datadate", "廠商", "廠商檔", "SUP", "SUP"},
        {7, "班別檔", "possch", nullptr, "schno", nullptr, "班別", "班別檔", "possch", "st_possch"},
        {8, "庫別檔", "stock", nullptr, "stno", nullptr, "庫別", "庫別檔", "stock", "st_stock"},
        {9, "員工檔", "sales", nullptr, "salesno", nullptr, "員工", "員工檔", "Sales", "st_sales"}};
    return all;
}
