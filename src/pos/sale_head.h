#pragma once
#include "trade/sale/sale.h"
#include <QWidget>
#include <map>

class QLabel;
struct Shop;

/// What stands at the head of the open sale: the time, document, cashier, customer, the next invoice number.
/// It is as high as its fields need. Those without a value take no room; where a maximum height leaves none
/// for all, the last ones are left out.
class SaleHead : public QWidget {
public:
    SaleHead(Shop &shop, const Sale &sale);
    /// Call it after another window may have changed the customer's record or the invoice book.
    void readAgain();
    QSize sizeHint() const override { return {0, m_height}; }

protected:
    void resizeEvent(QResizeEvent *event) override;

private:
    void follow();
    void showCustomer();
    void showNextInvoice();
    void put(const char *control, const QString &value, const QString &ownCaption = {});
    void arrange();

    Shop &m_shop;
    const Sale &m_sale;
    std::optional<QString> m_customer; ///< whose fields are shown
    std::optional<TaxKind> m_taxKind;  ///< whose next invoice number is shown
    bool m_hasShifts = false;
    std::map<QString, QLabel *> m_labels;
    QLabel *m_clock;
    int m_height = 0;
};
