#include "pos/sales_window.h"
#include "core/format.h"
#include "devices/invoice_printer.h"
#include "devices/maker_library.h"
#include "framework/widgets/finish_window.h"
#include "framework/widgets/theme.h"
#include "pos/printer_check.h"
#include "pos/sale_dialogs.h"
#include "pos/sale_head.h"
#include "pos/sales_functions.h"
#include "pos/sales_lines.h"
#include <QEvent>
#include <QHeaderView>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QTableView>

using namespace theme;

SalesWindow::SalesWindow(const Desk &desk)
    : QDialog(desk.parent)
    , m_desk(desk.under(this))
    , m_sale(desk.shop.store.blank("outp"), desk.shop.store.blank("opitem"),
             SaleRules::from(desk.shop.settings))
    , m_display(desk.shop)
    , m_entry([this](const QString &entry) { return isGoods(entry); }) {
    setObjectName("output4");
    setWindowTitle("前台收銀管理系統");
    setProperty("till", true); // it counts the scans that the windows over it miss
    arrange();
    // Every scan has to arrive, also after a touch.
    for (QWidget *widget : findChildren<QWidget *>())
        if (widget != m_input) widget->setFocusPolicy(Qt::NoFocus);

    connect(&m_sale, &Sale::selected, this, &SalesWindow::showCurrentLine);
    connect(&m_sale, &Sale::changed, this, [this](const SaleNews &news) {
        showTotals();
        showCurrentLine();
        m_display.show(m_sale, news, due());
    });
    nextSale();
    finishWindow(m_desk, *this, WindowSize::Full);
    const Settings &settings = desk.shop.settings;
    if (settings.is(Setting::pos_quick_input, '2')) quickInput();
    if (const QString library = roll::libraryName(settings); !library.isEmpty())
        installedLibrary(desk.shop, library); // a missing library is told now, not while a customer waits
}

SaleDue SalesWindow::due() const {
    return dueOf(m_desk.shop, m_sale, m_choices.taxKind.value_or(m_sale.taxKind()));
}

void SalesWindow::showTotals() {
    const Settings &settings = m_desk.shop.settings;
    if (m_sale.lineCount() > 0) m_last.reset();
    if (m_last) {
        m_current->setText("上筆" + m_last->document);
        m_counts->setText("應收 " + amountText(settings, m_last->due) + "　已收 " +
                          amountText(settings, m_last->paid) +
                          (m_last->folder.isEmpty() ? "\n" : "\n存於 " + m_last->folder));
        m_total->setText("找零 " + amountText(settings, m_last->change));
        return;
    }
    const SaleDue due = this->due();
    const QString charge = due.charge.isZero() ? QString() : "　服務費 " + amountText(settings, due.charge);
    m_counts->setText(QString("項目 %1　總數 %2\n小計 %3%4　稅額 %5%6")
                          .arg(m_sale.lineCount())
                          .arg(quantityText(settings, m_sale.quantity()), amountText(settings, due.amount),
                               charge, amountText(settings, due.tax), m_sale.listsTax() ? "　V" : ""));
    m_total->setText(amountText(settings, due.total));
}

void SalesWindow::showCurrentLine() {
    const QModelIndex current = m_lines->model()->index(m_sale.current(), SalesLines::Name);
    m_lines->setCurrentIndex(current);
    if (!current.isValid()) return m_current->clear();
    m_lines->scrollTo(current);
    const SaleLine &line = m_sale.line(m_sale.current());
    m_current->setText(QString("%1 %2 X %3")
                           .arg(line.number())
                           .arg(line.name(), quantityText(m_desk.shop.settings, line.quantity())));
}

/// What a double click on the cell does.
void SalesWindow::editKind() {
    const QModelIndex cell = m_lines->model()->index(m_sale.current(), SalesLines::Kind);
    if (cell.flags() & Qt::ItemIsEditable) m_lines->edit(cell);
}

void SalesWindow::changeEvent(QEvent *event) {
    if (event->type() == QEvent::ActivationChange && isActiveWindow()) typedField()->setFocus();
    QDialog::changeEvent(event);
}

bool SalesWindow::focusNextPrevChild(bool next) {
    if (!next || typedField() != m_input || m_input->text().isEmpty())
        return QDialog::focusNextPrevChild(next);
    enter();
    return true;
}

void SalesWindow::keyPressEvent(QKeyEvent *event) {
    const int page = m_lines->viewport()->height() / m_lines->verticalHeader()->defaultSectionSize() - 1;
    int step = 0;
    switch (event->key()) {
    case Qt::Key_Up: step = -1; break;
    case Qt::Key_Down: step = 1; break;
    case Qt::Key_PageUp: step = -std::max(1, page); break;
    case Qt::Key_PageDown: step = std::max(1, page); break;
    case Qt::Key_F2:
        if (m_input->hasFocus()) editKind();
        return;
    case Qt::Key_Return:
    case Qt::Key_Enter: return;
    default: return QDialog::keyPressEvent(event);
    }
    if (!editor() && m_sale.lineCount() > 0)
        chooseLine(std::clamp(m_sale.current() + step, 0, m_sale.lineCount() - 1), entry().beforeLine(false));
}

void SalesWindow::reject() {
    entry().clear();
    showEntry();
}

void addSalesWindows(WindowTable &windows) {
    const auto show = [](const Desk &desk, const Values &) -> std::optional<Value> {
        SalesWindow window(desk);
        window.exec();
        return std::nullopt;
    };
    windows.add("output4", show, {.scriptOnly = true});
    for (const SalesFunction &function : SalesWindow::functions()) windows.mention(function.window);
    addHeldList(windows);
    addSaleDialogs(windows);
    addStockLookUp(windows);
    addPrinterCheckWindows(windows);
}
