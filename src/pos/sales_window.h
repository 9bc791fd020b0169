#pragma once
#include "devices/customer_display.h"
#include "framework/widgets/desk.h"
#include "framework/widgets/key.h"
#include "pos/checkout.h"
#include "pos/entry_line.h"
#include "trade/sale/sale.h"
#include <QDialog>
#include <span>

class CataloguePanel;
class CustomerSearch;
class MissedScans;
class QCheckBox;
class QuickInput;
class SalesPanel;
struct Call;
class QLabel;
class QLineEdit;
class QStackedWidget;
class QTableView;
class QVBoxLayout;
class LineEditor;
class SaleHead;
struct EntryRules;
struct SalesFunction;

/// The screen of the till. It always holds one open sale. Whatever is scanned or typed arrives in its input
/// line, the only widget that takes the focus; the status word beside it says what an entry means.
class SalesWindow : public QDialog {
    Q_OBJECT
public:
    explicit SalesWindow(const Desk &desk);

    Sale &sale() { return m_sale; }
    QString status() const; ///< the word beside the input line
    static std::span<const SalesFunction> functions();

protected:
    void changeEvent(QEvent *event) override;
    void customEvent(QEvent *event) override;
    bool focusNextPrevChild(bool next) override; ///< Tab enters what is typed, as Enter does
    void keyPressEvent(QKeyEvent *event) override;
    void reject() override; ///< Esc only resets the status word; F9 leaves the screen

private:
    // Layout, in sales_layout.cpp
    void arrange();
    QTableView *makeLines();
    QWidget *makeTotals();
    QWidget *makeEntry();
    QWidget *makeKeypad();
    QWidget *makeFunctions();
    QWidget *makeFoot();
    Key *makeKey(const SalesFunction &function);
    void addHotKeys();

    // Panels, in sales_panels.cpp
    void showPanel(SalesPanel *panel);
    void placeBelowLines(SalesPanel *panel);
    void placeOverKeys(SalesPanel *panel);
    void closePanel();
    LineEditor *editor() const; ///< while a line is changed on the screen itself
    void editLine(int line);
    /// Takes the line editor away, with or without what was typed. False when that is refused.
    bool closeEditor(bool apply = false);
    CustomerSearch *openSearch();
    void searchCustomer();
    void quickInput();
    void closeQuickInput();
    QWidget *makeCallerPanels(); ///< nullptr without a box
    void takeCall(const Call &call);

    SaleDue due() const; ///< what the sale would be paid with now
    void showTotals();
    void showCurrentLine();
    void editKind(); ///< of the current line, in its cell

    // Entries, in sales_entry.cpp
    struct Question;
    static const Question &questionOf(Asked asked);
    EntryLine &entry(); ///< as it is typed now
    void ask(Asked asked);
    void showEntry();
    void showStatus(const QString &word, const QString &hint = {});
    void enter();
    void focusEntry();
    QLineEdit *typedField() const; ///< that the keys of the keypad type into
    void pressEnter();
    void say(const QString &message);
    /// Tells a Refusal that `steps` throw; false then.
    bool attempt(const std::function<void()> &steps);
    /// Before something else happens to the sale, does with the entry what the entry line says. False when
    /// there is something to see first.
    bool settleEntry(Then then);
    /// The same before goods. False when they can't be sold now.
    bool settleBeforeGoods();
    void chooseLine(int line, Then then); ///< that the next key is meant for
    bool isGoods(const QString &scan) const;
    bool joinsGoods(const QString &scan) const;
    bool sell(const QString &code, const EntryRules &rules);
    void sellTile(const QString &code);
    bool enterGoods(const QString &entry);
    bool enterSaleDiscount(const QString &entry);
    bool enterSalePercent(const QString &entry);
    bool enterLinePercent(const QString &entry);
    bool enterAllowance(const QString &entry);
    bool enterBuyer(const QString &entry);
    bool enterNumber(const QString &entry);
    bool wantsNumber() const;
    bool enterCustomer(const QString &entry);
    bool enterLineToChange(const QString &entry);
    bool enterLineToRemove(const QString &entry);

    // Functions
    void log(const char *control, const QString &action = {});
    void run(const SalesFunction &function, bool byKey);
    Then beforeKey(const SalesFunction &function, bool asks);
    void pressHotKey(const SalesFunction &function);
    void pay();
    void payCash();
    void nextSale();
    bool mayDropSale();
    void cancelSale();
    void hold();
    void recall();
    void changeLine();
    void removeLine();
    void gift();
    void clearEntry();
    void customers();
    void listTax();
    void lookUpGoods();
    void lookUpStock();
    void remark();
    void changeCashier();
    void changeShift();
    void drawer();
    void printReceipts();
    void invoiceBooks();
    void voidInvoice();
    void returnGoods();
    bool managerAgrees();
    void secondItems();
    void switchTiles();
    void callNumber();
    void more();
    void leave();

    Desk m_desk;
    Sale m_sale;
    CustomerDisplay m_display;
    EntryLine m_entry;
    int m_stops = 0; ///< counts what is to be seen before the sale goes on, such as messages
    Decimal m_told;  ///< what the guest was told to pay, before the last key took what waited
    PaymentChoices m_choices;
    bool m_recalled = false;        ///< the open sale was waiting before
    std::optional<Checkout> m_last; ///< the sale before, whose change is still being handed over

    SaleHead *m_head;
    QLabel *m_current, *m_counts, *m_total, *m_statusLabel;
    QTableView *m_lines;
    QLineEdit *m_input;
    QVBoxLayout *m_saleColumn, *m_keyColumn;
    CataloguePanel *m_catalogue = nullptr;
    QStackedWidget *m_functions;
    QWidget *m_totals;
    MissedScans *m_missed;
    QCheckBox *m_calculates;       ///< never seen: the window's script sets it as pcalcmark
    SalesPanel *m_panel = nullptr; ///< the line editor or the customer search
    QWidget *m_covered = nullptr;  ///< hidden while that panel stands in its place
    QuickInput *m_quickInput = nullptr;
};

void addSalesWindows(WindowTable &windows);
void addHeldList(WindowTable &windows);
