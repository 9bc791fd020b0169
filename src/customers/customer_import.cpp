#include "framework/kinds/record_import_window.h"
#include "trade/customers/ledger.h"

namespace {
constexpr std::pair<const char *, Balance> balances[]{{"pointqty", Balance::Points},
                                                      {"prepay", Balance::Prepaid}};

/// A member list that was exported some time ago holds the balances of that day.
QString askAboutBalances(Shop &shop, const std::map<QString, Row> &imported, const Going &going) {
    const std::optional<int> moved = countMovedBalances(shop.store, imported, going);
    if (!moved) throw Refusal("S已停止,資料未匯入");
    if (*moved == 0) return {};
    return QString("N有 %1 位客戶已有交易或異動單據,匯入後其點數或預收款餘額將改為檔案內的數字。\n"
                   "檔案若是先前匯出的,之後的異動將會遺失。確定要匯入嗎?")
        .arg(*moved);
}

/// Makes opening entries for imported balances, which a recompute would otherwise lose.
void openBalances(Shop &shop, const QString &customer, const std::vector<std::string> &fields) {
    for (const auto &[field, balance] : balances)
        if (std::ranges::count(fields, field))
            openImportedBalance(shop.store, balance, customer, shop.clock.today());
}
}

/// 客戶基本資料匯入
void addCustomerImport(WindowTable &windows) {
    addRecordImport(windows, {.name = "ctmin",
                              .title = "客戶基本資料匯入",
                              .table = "ctm",
                              .key = "ctmno",
                              .unknownField = "S客戶基本資料無此欄位，請重新輸入",
                              .questioned = {"pointqty", "prepay"},
                              .question = askAboutBalances,
                              .stored = openBalances});
}
