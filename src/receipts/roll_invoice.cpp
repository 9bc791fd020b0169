#include "receipts/roll_invoice.h"
#include "base/big5.h"
#include "devices/invoice_printer.h"
#include "trade/invoice/invoice_plan.h"
#include "trade/sale/sale_customer.h"
#include "trade/sale/tax.h"

QStringList rollLine(const QString &left, const QString &right) {
    const int room = roll::width - big5::width(right);
    if (big5::width(left) <= room) return {big5::padded(left, room) + right};
    return {left, QString(std::max(0, room), u' ') + right};
}

QStringList rollHead(const Row &sale, int page, int pages) {
    return {sale["tradedate"].date().toString("yyyyMMdd ") + sale["tradetime"].text() + (page ? " 機:" : ""),
            "統編:" + big5::padded(sale["idno"].text().trimmed(), 8) +
                " 人員:" + big5::fit(sale["salesno"].text(), 5),
            "序:" + big5::padded(sale["tradeno"].text(), 10) + QString(" 頁:%1/%2").arg(page + 1).arg(pages)};
}

namespace {
QString dollars(Decimal amount) { return '$' + amount.text(0); }

class RollPages {
public:
    RollPages(Shop &shop, const SalePaper &paper)
        : m_shop(shop)
        , m_settings(shop.settings)
        , m_paper(paper)
        , m_sale(paper.sale)
        , m_rules(SaleRules::from(shop.settings))
        , m_kind(taxKindOf(paper.sale))
        , m_plan(shop.settings, InvoiceOutput::Roll, m_kind, int(paper.lines.size())) {}

    std::vector<QStringList> make() {
        std::vector<QStringList> pages;
        for (int page = 0; page < m_plan.pages(); ++page) {
            QStringList lines = head(page);
            for (int at = m_plan.firstLine(page); at < m_plan.endLine(page); ++at)
                lines << (m_plan.summary ? summary() : item(m_paper.lines[size_t(at)]));
            lines << (page + 1 < m_plan.pages() ? rollLine({}, "*續下頁*") : totals());
            pages.push_back(lines);
        }
        return pages;
    }

private:
    Decimal stored(const char *field) const { return m_sale[field].number(); }

    QStringList head(int page) const {
        QStringList lines = rollHead(m_sale, page, m_plan.pages());
        if (page == 0 && m_settings.on(Setting::inv_two_part_ctm_name))
            lines.insert(2, buyersName(m_paper.customer, m_sale));
        if (const QString card = m_paper.cardDigits(); !card.isEmpty()) lines << "卡號末四碼:" + card;
        return lines;
    }

    /// The name, with the first character of the line's kind in front.
    static QString marked(const Row &line, const QString &name) {
        return line["okind"].isBlank() ? name : big5::padded(line["okind"].text(), 2) + name;
    }

    QString times(Decimal price, Decimal quantity) const {
        return '$' + price.text(m_rules.priceDecimals) + '*' + quantity.text(m_rules.quantityDecimals);
    }

    QString taxSign(const Row &line) const {
        LineGoods goods(m_shop.store.find("goods", "goodno", line["goodno"]));
        if (m_rules.eInvoice && m_kind != TaxKind::Zero && line["saleprice"].number() < 0) {
            goods.taxFree = line["dtype"].text() == taxClass::exempt;
            goods.zeroRated = line["dtype"].text() == taxClass::zeroRated;
        }
        if (!m_settings.on(Setting::inv_two_part_custom_suffix)) return goods.taxFree ? "*" : "T";
        return m_settings.text(goods.taxFree     ? Setting::inv_suffix_tax_free
                               : goods.zeroRated ? Setting::inv_suffix_zero_rated
                                                 : Setting::inv_suffix_taxable);
    }

    QStringList item(const Row &line) {
        const Decimal price = line["saleprice"].number() - line["stax"].number(),
                      quantity = line["tradeqty"].number(), amount = Decimal::ratio(price, quantity, 1, 0);
        m_sum += amount;
        return QStringList(marked(line, nameOnInvoice(line)))
               << rollLine(times(price, quantity), amount.text(0) + taxSign(line));
    }

    QStringList summary() {
        m_sum = stored("tamount") - stored("tax") - stored("staxamo");
        const QString name = summaryName(m_shop);
        return QStringList(m_paper.lines.empty() ? name : marked(m_paper.lines.front(), name))
               << rollLine(times(m_sum, 1), m_sum.text(m_rules.amountDecimals) + "TX");
    }

    QStringList taxes() const {
        const Decimal taxable = taxableOf(m_sale);
        QStringList lines;
        if (m_settings.on(Setting::inv_two_part_amount)) lines << rollLine("發票金額:", dollars(taxable));
        if (!m_settings.on(Setting::inv_two_part_print_tax_free)) return lines;
        const Decimal tax =
            m_kind == TaxKind::Included ? containedTax(taxable, stored("taxrate"), 0) : stored("tax");
        return lines << rollLine("應稅:" + dollars(taxable).rightJustified(8),
                                 "稅額:" + dollars(tax).rightJustified(6))
                     << "免稅:" + dollars(stored("tamount") - stored("tax") - taxable).rightJustified(8);
    }

    QStringList totals() const {
        QStringList lines = rollLine("合計:", dollars(m_sum));
        if (const Decimal levy = stored("staxamo"); levy > 0)
            lines << rollLine("健康捐:", dollars(levy)) << rollLine("總計:", dollars(m_sum + levy));
        if (m_rules.taxPerItem) lines << taxes();
        return lines << rollLine("其它收款:", dollars(m_paper.otherTenders()))
                     << rollLine("應收:", dollars(stored("muamt")))
                     << rollLine("收現:", dollars(stored("cashpay")))
                     << rollLine("找零:", dollars(stored("retcash")));
    }

    Shop &m_shop;
    const Settings &m_settings;
    const SalePaper &m_paper;
    const Row &m_sale;
    const SaleRules m_rules;
    const TaxKind m_kind;
    const InvoicePlan m_plan;
    Decimal m_sum; ///< of the lines so far
};
}

std::vector<QStringList> rollPages(Shop &shop, const SalePaper &paper) {
    return RollPages(shop, paper).make();
}
