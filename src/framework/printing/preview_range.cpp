#include "framework/printing/preview_range.h"
#include "framework/forms/dialog.h"
#include "framework/widgets/theme.h"
#include <QCloseEvent>
#include <QHBoxLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QRegularExpressionValidator>

using namespace theme;

PageRange typedRange(const QString &text) {
    const auto number = [&](int part) { return text.section('-', part, part).trimmed().toInt(); };
    return {number(0), number(1)};
}

void focusLater(QWidget *widget) {
    QMetaObject::invokeMethod(widget, qOverload<>(&QWidget::setFocus), Qt::QueuedConnection);
}

PageRange orderedRange(PageRange range) {
    const int first = qMax(1, range.first);
    const int last = range.last > 0 ? range.last : first;
    return {qMin(first, last), qMax(first, last)};
}

PageRangeDialog::PageRangeDialog(const QString &title, QWidget *parent) : QDialog(parent) {
    setObjectName("getppage");
    setWindowTitle(title);
    auto *all = new QRadioButton("全部");
    m_some = new QRadioButton("頁數");
    m_some->setObjectName("pages");
    all->setChecked(true);
    m_range = new QLineEdit;
    m_range->setObjectName("Text1");
    m_range->setInputMethodHints(Qt::ImhLatinOnly);
    m_range->setValidator(
        new QRegularExpressionValidator(QRegularExpression("\\s*\\d{0,5}\\s*-?\\s*\\d{0,5}\\s*"), this));
    m_range->setEnabled(false);
    auto *buttons = new ButtonRow;
    buttons->stretch();
    buttons->add("取消列印(&C)", "取消列印(&C)", [this] { reject(); })->setObjectName("Command2");
    buttons->addMain("確定列印(&G)", "確定列印(&G)", [this] { accept(); })->setObjectName("Command1");

    QFrame *choice = panel();
    auto *column = new QVBoxLayout(choice);
    column->setContentsMargins(px(16), px(12), px(16), px(14));
    auto *pages = new QHBoxLayout;
    pages->addWidget(m_some);
    pages->addWidget(m_range, 1);
    column->addWidget(all);
    column->addLayout(pages);
    column->addWidget(label("請輸入頁數範圍   [例: 1-20]", "caption"));
    auto *whole = new QVBoxLayout(this);
    whole->setContentsMargins(px(12), px(12), px(12), px(12));
    whole->setSpacing(px(12));
    whole->addWidget(choice);
    whole->addWidget(buttons);
    whole->setSizeConstraint(QLayout::SetFixedSize);

    connect(m_some, &QRadioButton::toggled, this, [this](bool some) {
        m_range->setEnabled(some);
        if (!some) return;
        m_range->setText("1-100");
        m_range->selectAll();
        focusLater(m_range);
    });
}

PageRange PageRangeDialog::range() const {
    return m_closed || !m_some->isChecked() ? PageRange() : typedRange(m_range->text());
}

void PageRangeDialog::closeEvent(QCloseEvent *event) {
    m_closed = true;
    accept();
    event->accept();
}

std::optional<PageRange> PageRangeDialog::ask(const QString &title, QWidget *parent) {
    PageRangeDialog dialog(title, parent);
    if (dialog.exec() != Accepted) return std::nullopt;
    return dialog.range();
}
