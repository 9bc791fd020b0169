#include "framework/kinds/record_import_window.h"
#include "trade/ledger.h"

/// Makes opening entries for imported balances, which a recompute would otherwise lose.
static void openBalances(Shop &shop, const QString &customer, const std::vector<std::string> &fields) {
    for (const auto &[field, balance] :
         {std::pair{"pointqty", Balance::Points}, {"prepay", Balance::Prepaid}})
        if (std::ranges::count(fields, field))
            openImportedBalance(shop.store, balance, customer, shop.clock.today());
}

/// 客戶基本資料匯入
void addCustomerImport(WindowTable &windows) {
    addRecordImport(windows, {.name = "ctmin",
                              .title = "客戶基本資料匯入",
                              .table = "ctm",
                              .key = "ctmno",
                              .unknownField = "S客戶基本資料無此欄位，請重新輸入",
                              .stored = openBalances});
}
