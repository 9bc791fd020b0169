#pragma once
#include "framework/widgets/desk.h"
#include "pos/sales_panel.h"
#include "trade/sale/sale.h"

class QLabel;
class QLineEdit;

/// Quantity, price and remark of one line. Enter goes from field to field and confirms after the last one; an
/// emptied field keeps its old value.
class LineEditor : public SalesPanel {
    Q_OBJECT
public:
    /// `calculates`: with the key 計算, which has a script work the quantity out of the remark.
    LineEditor(const Desk &desk, Sale &sale, int line, bool calculates);

    /// Changes the line. Says why not, and gives false, when the numbers make no sense.
    bool apply();
    void focusFirst() override;

signals:
    void entered(const QString &status); ///< what is being typed: 修改數量 or 修改單價

protected:
    void pressEnter() override;
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    QLineEdit *addField(const char *name, const QString &text);
    void confirm();
    void calculate();
    void showAmount();

    Desk m_desk;
    Sale &m_sale;
    const SaleLine m_line; ///< as it was
    QLineEdit *m_quantity, *m_price, *m_remark;
    QLabel *m_amount;
};

/// The same in a window of its own, with a number pad. Gives the code of the next goods when one is scanned
/// there, which confirms the change.
QString editLine(const Desk &desk, Sale &sale, int line, bool calculates);
