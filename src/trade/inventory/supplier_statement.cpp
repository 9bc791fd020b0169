#include "trade/inventory/supplier_statement.h"
#include "base/dates.h"
#include "trade/sale/currency.h"
#include "trade/sale/sale.h"
#include "trade/sale/tax.h"
#include <set>

SupplierStatement supplierStatement(const Shop &shop, const QString &supplier, QDate month) {
    SupplierStatement statement;
    std::set<std::pair<QString, QString>> counted;
    for (const Row &purchase :
         shop.store.read("SELECT * FROM inp WHERE supno=? ORDER BY tradedate, tradeno", {supplier})) {
        const auto atHome = [&](Decimal amount) { return inHomeCurrency(shop.settings, purchase, amount); };
        const Decimal total = purchase["tamount"].number();
        const Decimal paid = purchase["moneypay"].number() + purchase["discount"].number();
        const QDate billed = monthOf(purchase["monthsec"].text());
        if (billed < month) statement.earlier += atHome(total - paid);
        if (billed != month) continue;

        statement.unpaid += atHome(total - paid);
        if (total != paid) statement.rows.push_back(purchase);
        if (!counted.emplace(purchase["tradeno"].text(), purchase["clsmark"].text()).second) continue;
        const bool included = taxKindOf(purchase) == TaxKind::Included;
        const Decimal net =
            included ? withoutTax(total, taxRateOf(purchase), 0) : purchase["amount"].number();
        const Decimal tax = included ? total - net : purchase["tax"].number();
        const bool returned = purchase["clsmark"].text() == "a";
        statement.amount += atHome(returned ? -net : net);
        statement.tax += atHome(returned ? -tax : tax);
        statement.paid += atHome(paid);
    }
    if (statement.rows.empty() && statement.earlier.isZero()) return statement;

    Row first = shop.store.blank("inp");
    for (Row &row : statement.rows) { // all rows of a report have the same fields
        Row fields = first;
        fields.take(row);
        row = fields;
    }
    first.set("tradeno", "上期未付");
    first.set("tamount", statement.earlier);
    first.set("clsmark", "u");
    statement.rows.insert(statement.rows.begin(), first);
    return statement;
}
