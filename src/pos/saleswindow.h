#pragma once
#include "devices/customer_display.h"
#include "framework/desk.h"
#include "framework/key.h"
#include "pos/checkout.h"
#include "trade/sale.h"
#include <QDialog>
#include <span>

class CataloguePanel;
class QLabel;
class QLineEdit;
class QStackedWidget;
class QTableView;
struct EntryRules;
struct SalesFunction;

/// The screen at the counter. It always holds one open sale. Whatever is scanned or typed arrives in its
/// input line, the only widget that takes the focus; the status word beside it says what an entry means.
class SalesWindow : public QDialog {
    Q_OBJECT
public:
    explicit SalesWindow(const Desk &desk);

    Sale &sale() { return m_sale; }
    QString status() const { return m_status; }

protected:
    void changeEvent(QEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void reject() override; ///< only F9 leaves the screen

private:
    static std::span<const SalesFunction> functions();

    // Layout
    QWidget *makeSalePart();
    QWidget *makeKeypad();
    QWidget *makeGoodsPart();
    QWidget *makeFunctions(int page);
    Key *makeKey(const SalesFunction &function);
    void showHead();
    void showTotals();
    void showCurrentLine();

    // Entries
    void setStatus(const QString &word);
    static constexpr const char *quickPrice = "快速輸入"; ///< the next entry is a price
    QString restStatus() const;
    void enter();
    void say(const QString &message);
    /// Tells a Refusal that `steps` throw; false then.
    bool attempt(const std::function<void()> &steps);
    void takeWaitingEntry();
    bool sell(const QString &code, const EntryRules &rules);
    bool enterGoods(const QString &entry);
    bool enterQuickPrice(const QString &entry);
    bool enterSaleDiscount(const QString &entry);
    bool enterSalePercent(const QString &entry);
    bool enterLinePercent(const QString &entry);
    bool enterAllowance(const QString &entry);
    bool enterBuyer(const QString &entry);
    bool enterCustomer(const QString &entry);
    bool enterLineToChange(const QString &entry);
    bool enterLineToRemove(const QString &entry);

    // Functions
    void run(const SalesFunction &function);
    void pay();
    void payCash();
    void nextSale();
    void cancelSale();
    void hold();
    void recall();
    void changeLine();
    void removeLine();
    void gift();
    void clearEntry();
    void customerOrTax();
    void lookUpGoods();
    void lookUpStock();
    void changeCashier();
    void changeShift();
    void drawer();
    void printReceipts();
    void invoiceBooks();
    void voidInvoice();
    void returnGoods();
    bool managerAgrees();
    void secondItems();
    void quickInput();
    void switchTiles();
    void callNumber();
    void more();
    void leave();

    Desk m_desk;
    Sale m_sale;
    CustomerDisplay m_display;
    QString m_status;
    bool m_quickCash = false;
    std::optional<Checkout> m_last; ///< the sale before, whose change is still being handed over

    QLabel *m_head, *m_clock, *m_counts, *m_total, *m_statusLabel;
    QTableView *m_lines;
    QLineEdit *m_input;
    CataloguePanel *m_catalogue = nullptr;
    QStackedWidget *m_functions;
};

void addSalesWindows(WindowTable &windows);
