#pragma once
#include "framework/widgets/desk.h"
#include "pos/sales_panel.h"

class Form;
class Sale;

/// Finds a customer by what the caller says, or stores a new one, and puts them on the sale with the address
/// to deliver to.
class CustomerSearch : public SalesPanel {
public:
    CustomerSearch(const Desk &desk, Sale &sale);

    void focusFirst() override;
    /// A caller whom nobody knows yet.
    void startWith(const QString &telephone);

private:
    void pressEnter() override;
    void reset();
    Row find(bool bySecondTelephone);
    void fillIn();
    void confirm();
    void add();
    void openRecords();
    void attach(const Row &customer);

    Desk m_desk;
    Sale &m_sale;
    Form *m_form;
};
