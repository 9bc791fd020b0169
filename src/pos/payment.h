#pragma once
#include "devices/customer_display.h"
#include "framework/widgets/desk.h"
#include "framework/widgets/key.h"
#include "trade/sale/sale.h"
#include <QDialog>
#include <QTimer>

class QLabel;
class QLineEdit;
class QButtonGroup;

/// Takes the money for the open sale. What is typed stands in the sale at once, so a window that opens again
/// shows it; cancelling takes it out.
class PaymentWindow : public QDialog {
    Q_OBJECT
public:
    /// `proposes`: prepaid money stands in the sale at first, where the shop wants it so.
    PaymentWindow(const Desk &desk, Sale &sale, CustomerDisplay &display, Decimal serviceCharge,
                  bool printsInvoice, bool proposes);

    bool printsInvoice() const { return m_printsInvoice; }
    /// Who gives a carrier or donates wants an invoice, also where most sales get none.
    void invoiceForCarrier();
    /// What is still due in cash, confirmed at once.
    void payCash();

protected:
    void reject() override; ///< F10 and the cancel key
    void done(int result) override;
    void customEvent(QEvent *event) override;

private:
    struct TenderRow;
    QWidget *makeAmounts();
    QWidget *makeTenders();
    QWidget *makeCard();
    QWidget *makePad();
    Key *makeCarrierKey();
    Key *makeKey(const char *name, const QString &caption, const char *key, Key::Look look,
                 const std::function<void()> &press);
    void enterAnew(QLineEdit *field);
    void take(Tender tender, const QString &typed);
    void clear();
    void count();
    void showCustomer();
    void offsetPrepayment();
    void enterCarrier();
    void redeemPoints(QLineEdit *field);
    void confirm();
    QString problem() const;
    void togglePrinting();
    void openDrawer();
    void log(const char *control, const QString &action, const QString &detail = {});

    Desk m_desk;
    Sale &m_sale;
    CustomerDisplay &m_display;
    std::pair<Decimal, Decimal> m_shown; ///< due and paid, as the customer reads them
    QTimer m_pause; ///< waits for a pause in typing, so that the customer sees no half-typed amount
    const Decimal m_serviceCharge;
    bool m_printsInvoice;
    const bool m_printedAtFirst; ///< the choice for which the sale was checked before the window opened
    int m_missedScans = 0;
    bool m_entersAnew = false; ///< the amount in front, so that a banknote key replaces it
    std::vector<std::pair<Tender, QLineEdit *>> m_fields;
    QLineEdit *m_cardNumber = nullptr;
    QButtonGroup *m_cardKind = nullptr;
    QLabel *m_sums = nullptr, *m_due = nullptr, *m_paid = nullptr, *m_change = nullptr,
           *m_changeCaption = nullptr;
    QLabel *m_missed = nullptr;
    Key *m_printKey = nullptr;
};
