/*
 * Asks which pages are wanted and turns the answer into numbers. PagesDialog offers all pages or a
 * typed range and leaves its grid and buttons to the dialogs derived from it, of which
 * PageRangeDialog is the one for printing. The choice leaves pages as text, typedRange reads two
 * numbers from it, with 0 for one that is missing, and orderedRange fills in and sorts them.
 */
#include "framework/printing/preview_range.h"
#include "framework/forms/dialog.h"
#include "framework/widgets/screen_keyboard.h"
#include "framework/widgets/theme.h"
#include <QCloseEvent>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QRegularExpressionValidator>
#include <QToolButton>

using namespace theme;

// "5-9" gives 5 and 9, "5" gives 5 and 0, and an empty text gives 0 and 0, because a missing part
// is empty and toInt makes 0 of it.
PageRange typedRange(const QString &text) {
    const auto number = [&](int part) { return text.section('-', part, part).trimmed().toInt(); };
    return {number(0), number(1)};
}

// A missing end becomes the start, and a start below 1 becomes 1. So 5 and 0 give 5 to 5, 0 and 7
// give 1 to 7, and 9 and 5 give 5 to 9.
PageRange orderedRange(PageRange range) {
    const int first = qMax(1, range.first);
    const int last = range.last > 0 ? range.last : first;
    return {qMin(first, last), qMax(first, last)};
}

PagesDialog::PagesDialog(const Shop &shop, const QString &somePages, QWidget *parent)
    : QDialog(parent)
    , m_grid(new QGridLayout(panel()))
    , m_buttons(new ButtonRow)
    , m_all(new QRadioButton("全部"))
    , m_some(new QRadioButton(somePages))
    , m_range(new QLineEdit) {
    m_all->setChecked(true);
    m_some->setObjectName("pages");
    m_range->setObjectName("Text1");
    m_range->setInputMethodHints(Qt::ImhLatinOnly);
    m_range->setValidator(
        new QRegularExpressionValidator(QRegularExpression("\\s*\\d{0,5}\\s*-?\\s*\\d{0,5}\\s*"), this));
    m_range->setEnabled(false);
    m_grid->setContentsMargins(px(16), px(14), px(16), px(16));
    m_grid->setSpacing(px(8));
    m_buttons->stretch();
    auto *whole = new QVBoxLayout(this);
    whole->setContentsMargins(px(12), px(12), px(12), px(12));
    whole->setSpacing(px(12));
    whole->addWidget(keyboardButton(shop), 0, Qt::AlignRight);
    // The parent of the grid is the panel it was created on, so this places the whole grid.
    whole->addWidget(m_grid->parentWidget());
    whole->addWidget(m_buttons);

    connect(m_some, &QRadioButton::toggled, this, [this](bool some) {
        m_range->setEnabled(some);
        // Queued, because an option that is chosen with the arrow keys takes the focus right after this
        // signal.
        if (some) QMetaObject::invokeMethod(m_range, qOverload<>(&QWidget::setFocus), Qt::QueuedConnection);
    });
}

// Fills three rows and two columns from the given cell, which the caller has to keep free.
void PagesDialog::placeChoice(int row, int column, const QString &hint) {
    m_grid->addWidget(m_all, row, column);
    m_grid->addWidget(m_some, row + 1, column);
    m_grid->addWidget(m_range, row + 1, column + 1);
    m_grid->addWidget(label(hint, "caption"), row + 2, column, 1, 2);
    m_grid->setColumnStretch(column + 1, 1);
}

QString PagesDialog::pages() const { return m_some->isChecked() ? m_range->text().trimmed() : QString(); }

PageRangeDialog::PageRangeDialog(const Shop &shop, const QString &title, QWidget *parent)
    : PagesDialog(shop, "頁數", parent) {
    setObjectName("getppage");
    setWindowTitle(title);
    placeChoice(0, 0, "請輸入頁數範圍   [例: 1-20]");
    m_buttons->addLeave("取消列印(&C)", "取消列印(&C)")->setObjectName("Command2");
    m_buttons->addMain("確定列印(&G)", "確定列印(&G)", [this] { accept(); })->setObjectName("Command1");
    layout()->setSizeConstraint(QLayout::SetFixedSize);
    // Runs after the base class's own connection, so the field is already enabled here. Choosing
    // the option again puts 1-100 back.
    connect(m_some, &QRadioButton::toggled, this, [this](bool some) {
        if (!some) return;
        m_range->setText("1-100");
        m_range->selectAll();
    });
}

PageRange PageRangeDialog::range() const { return m_closed ? PageRange() : typedRange(pages()); }

void PageRangeDialog::closeEvent(QCloseEvent *event) {
    // Closing the window counts as an answer, not as a cancel: ask returns the default range,
    // whatever was typed.
    m_closed = true;
    accept();
    event->accept();
}

std::optional<PageRange> PageRangeDialog::ask(const Shop &shop, const QString &title, QWidget *parent) {
    PageRangeDialog dialog(shop, title, parent);
    if (dialog.exec() != Accepted) return std::nullopt;
    return dialog.range();
}
