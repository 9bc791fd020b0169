#include "base/text.h"
#include "framework/widgets/number_pad.h"
#include "framework/widgets/theme.h"
#include "pos/catalogue.h"
#include "pos/missed_scans.h"
#include "pos/sale_head.h"
#include "pos/sales_functions.h"
#include "pos/sales_lines.h"
#include "pos/sales_window.h"
#include <QAbstractItemDelegate>
#include <QCheckBox>
#include <QGridLayout>
#include <QHeaderView>
#include <QLabel>
#include <QLineEdit>
#include <QScrollBar>
#include <QScroller>
#include <QShortcut>
#include <QStackedWidget>
#include <QTableView>
#include <set>

using namespace theme;

namespace {
QVBoxLayout *column(std::initializer_list<QWidget *> parts) {
    auto *result = new QVBoxLayout;
    result->setSpacing(px(8));
    for (QWidget *part : parts) result->addWidget(part);
    return result;
}
}

/// Two columns: the sale with its keypad, and goods with the function keys. A shop that hides the catalogue
/// has the sale in the whole width instead, and all of the head beside it.
void SalesWindow::arrange() {
    const Settings &settings = m_desk.shop.settings;
    const bool categories = settings.is(Setting::pos_plu_bar, '0'),
               wide = settings.on(Setting::pos_catalogue_24);
    m_head = new SaleHead(m_desk.shop, m_sale);
    m_lines = makeLines();
    m_totals = makeTotals();
    m_missed = new MissedScans(m_desk.shop.devices);
    m_saleColumn = column({m_totals, m_missed, makeEntry(), makeKeypad()});
    m_calculates = new QCheckBox(this);
    m_calculates->setObjectName("pcalcmark");
    m_calculates->hide();
    addHotKeys();
    m_keyColumn = column({makeFunctions(), makeFoot()});
    m_keyColumn->setStretchFactor(m_functions, 3);
    QWidget *callers = makeCallerPanels();
    if (callers) m_keyColumn->insertWidget(0, callers);

    auto *rows = new QVBoxLayout(this);
    rows->setContentsMargins(px(8), px(8), px(8), px(8));
    rows->setSpacing(px(8));
    auto *columns = new QHBoxLayout;
    columns->setSpacing(px(10));
    const SaleRules rules = SaleRules::from(settings);
    const int decimals = rules.quantityDecimals + rules.priceDecimals + rules.amountDecimals;
    columns->addLayout(m_saleColumn, 46 + decimals);
    columns->addLayout(m_keyColumn, 54 - decimals);
    if (categories || wide) {
        m_catalogue = new CataloguePanel(m_desk.shop, wide ? 24 : 18, categories);
        connect(m_catalogue, &CataloguePanel::chosen, this, &SalesWindow::sellTile);
        m_keyColumn->insertWidget(0, m_catalogue, callers ? 5 : 4); // tiles keep two lines for their names
        m_head->setMaximumHeight(px(126));                          // six lines
        m_saleColumn->insertWidget(0, m_head);
        m_saleColumn->insertWidget(1, m_lines, 1);
        rows->addLayout(columns);
    } else {
        m_head->setFixedWidth(px(220));
        auto *top = new QHBoxLayout;
        top->addWidget(m_head, 0, Qt::AlignTop);
        top->addWidget(m_lines, 1);
        rows->addLayout(top, 1);
        rows->addLayout(columns);
    }
}

QTableView *SalesWindow::makeLines() {
    auto *lines = new QTableView;
    lines->setObjectName("Xbrowse1");
    lines->setModel(new SalesLines(m_desk.shop.settings, m_sale, this));
    lines->setSelectionBehavior(QAbstractItemView::SelectRows);
    lines->setSelectionMode(QAbstractItemView::SingleSelection);
    lines->setEditTriggers(QAbstractItemView::DoubleClicked);
    lines->setAlternatingRowColors(true);
    lines->setShowGrid(false);
    lines->setWordWrap(false);
    lines->setMinimumHeight(1); // it gives way to the panels
    lines->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    lines->verticalHeader()->hide();
    lines->verticalHeader()->setDefaultSectionSize(px(34));
    lines->verticalHeader()->setSectionResizeMode(QHeaderView::Fixed);
    lines->horizontalHeader()->setHighlightSections(false);
    lines->horizontalHeader()->setMinimumSectionSize(px(24));
    const SaleRules rules = SaleRules::from(m_desk.shop.settings);
    const auto digits = [](int whole, int decimals) { return px(whole + (decimals ? 4 + 9 * decimals : 0)); };
    const std::array widths{px(40),
                            0,
                            digits(42, rules.quantityDecimals),
                            px(40),
                            digits(50, rules.priceDecimals),
                            px(30),
                            digits(56, rules.amountDecimals)};
    lines->horizontalHeader()->setResizeContentsPrecision(0); // the lines in sight
    // Numbers are never cut: the name gives way.
    const auto fit = [lines, widths] {
        const QAbstractItemView &view = *lines;
        for (int i = 0; i < SalesLines::ColumnCount; ++i)
            if (i != SalesLines::Name)
                lines->setColumnWidth(i, std::max(widths[size_t(i)], view.sizeHintForColumn(i)));
    };
    fit();
    connect(lines->model(), &QAbstractItemModel::dataChanged, lines, fit);
    connect(lines->verticalScrollBar(), &QScrollBar::valueChanged, lines, fit);
    // A panel or a longer head takes room from the grid; the current line stays in sight.
    connect(lines->verticalScrollBar(), &QScrollBar::rangeChanged, this, &SalesWindow::showCurrentLine,
            Qt::QueuedConnection);
    lines->horizontalHeader()->setSectionResizeMode(SalesLines::Name, QHeaderView::Stretch);
    connect(lines->itemDelegate(), &QAbstractItemDelegate::closeEditor, this, &SalesWindow::focusEntry,
            Qt::QueuedConnection);
    QScroller::grabGesture(lines->viewport(), QScroller::TouchGesture);
    connect(lines, &QTableView::clicked, this, [this](const QModelIndex &index) {
        const int line = index.row();
        closeEditor();
        chooseLine(line, entry().beforeLine(true));
    });
    return lines;
}

QWidget *SalesWindow::makeTotals() {
    auto *strip = panel();
    strip->setProperty("panel", "dark");
    strip->setFixedHeight(px(76));
    auto *sums = new QGridLayout(strip);
    sums->setContentsMargins(px(14), px(5), px(14), px(5));
    sums->setVerticalSpacing(0);
    const auto text = [&](const char *name, int size, const char *style) {
        auto *result = label({});
        result->setObjectName(name);
        result->setStyleSheet(QString("font-size: %1px; ").arg(px(size)) + style);
        return result;
    };
    m_current = text("Stextbox1", 15, "font-weight: bold");
    m_counts = text("Stextbox8", 15, "color: #C9D6DB");
    m_total = text("Stextbox3", 46, "font-weight: bold");
    m_total->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    m_current->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    sums->addWidget(m_current, 0, 0);
    sums->addWidget(m_counts, 1, 0);
    sums->addWidget(m_total, 0, 1, 2, 1);
    sums->setColumnStretch(0, 1);
    return strip;
}

QWidget *SalesWindow::makeEntry() {
    auto *part = new QWidget;
    auto *row = new QHBoxLayout(part);
    row->setContentsMargins(0, 0, 0, 0);
    row->setSpacing(px(8));
    m_statusLabel = label({}, "state");
    m_statusLabel->setObjectName("Stextbox5");
    m_statusLabel->setAlignment(Qt::AlignCenter);
    m_statusLabel->setFixedSize(px(112), px(44));
    m_input = new QLineEdit;
    m_input->setObjectName("Stextbox4");
    m_input->setMaxLength(40);
    m_input->setInputMethodHints(Qt::ImhLatinOnly); // a scanner types letters, not Chinese
    m_input->setStyleSheet(QString("font-size: %1px; min-height: %2px").arg(px(22)).arg(px(40)));
    connect(m_input, &QLineEdit::returnPressed, this, &SalesWindow::enter);
    connect(m_input, &QLineEdit::textChanged, this, [this](const QString &entry) {
        if (entry.isEmpty()) m_entry.type({});
    });
    row->addWidget(m_statusLabel);
    row->addWidget(m_input, 1);
    if (m_desk.shop.settings.on(Setting::pos_call_number)) {
        auto *number = label({}, "state");
        number->setObjectName("Stextbox11");
        number->setStyleSheet(QString("font-size: %1px").arg(px(26)));
        connect(&m_sale, &Sale::headerChanged, number,
                [this, number] { number->setText(m_sale["useno"].text()); });
        row->addWidget(label("序號", "caption"));
        row->addWidget(number);
    }
    return part;
}

QWidget *SalesWindow::makeKeypad() {
    auto *pad = new NumberPad({"0", "00", "."}, [this](const QString &signs) { typedField()->insert(signs); },
                              {0, px(50)});
    pad->add(text("退位", "Back"), 0, 3, [this] { typedField()->backspace(); });
    const int places[][2] = {{1, 3}, {0, 4}, {1, 4}};
    int at = 0;
    for (const SalesFunction &function : functions()) {
        if (function.place != SalesFunction::Keypad) continue;
        pad->place(makeKey(function), places[at][0], places[at][1]);
        ++at;
    }
    auto *enterKey = new Key(text("輸入", "Enter"), "Enter", Key::Second);
    enterKey->setObjectName("Shape26");
    connect(enterKey, &Key::clicked, this, &SalesWindow::pressEnter);
    pad->place(enterKey, 2, 3, {2, 2});
    return pad;
}

QWidget *SalesWindow::makeFunctions() {
    m_functions = new QStackedWidget;
    for (const int page : {SalesFunction::First, SalesFunction::Second}) {
        auto *keys = new QWidget;
        auto *grid = new QGridLayout(keys);
        grid->setContentsMargins(0, 0, 0, 0);
        grid->setSpacing(px(6));
        int at = 0;
        for (const SalesFunction &function : functions()) {
            if (function.place != page || (function.exists && !function.exists(m_desk.shop.settings)))
                continue;
            if (function.run == &SalesWindow::more) at = 23; // on both pages at the same place
            grid->addWidget(makeKey(function), at / 6, at % 6);
            ++at;
        }
        for (int i = 0; i < 4; ++i) grid->setRowStretch(i, 1);
        for (int i = 0; i < 6; ++i) grid->setColumnStretch(i, 1);
        m_functions->addWidget(keys);
    }
    return m_functions;
}

QWidget *SalesWindow::makeFoot() {
    auto *foot = new QWidget;
    auto *row = new QHBoxLayout(foot);
    row->setContentsMargins(0, 0, 0, 0);
    row->setSpacing(px(8));
    for (const SalesFunction &function : functions()) {
        if (function.place != SalesFunction::Foot) continue;
        Key *key = makeKey(function);
        key->setFixedHeight(px(68));
        row->addWidget(key, function.look == Key::Main ? 5 : function.look == Key::Second ? 3 : 2);
    }
    return foot;
}

Key *SalesWindow::makeKey(const SalesFunction &function) {
    const QString key = QString::fromLatin1(function.key);
    const Setting hidden =
        key == "F7" || key == "F8" ? Setting::pos_f7_f8_captions : Setting::pos_key_captions;
    QString hint = m_desk.shop.settings.on(hidden) ? QString() : QString(key).replace("Alt+", "Alt ");
    if (!hint.isEmpty() && function.asks && function.run) hint += " 選項次"; // a touch takes the current one
    auto *button = new Key(QString::fromUtf8(function.caption), hint, function.look);
    button->setObjectName(function.name);
    connect(button, &Key::clicked, this, [this, &function] { run(function, false); });
    return button;
}

/// A key of the second page works while the first one is shown, too. Panels use some whose function the shop
/// doesn't have.
void SalesWindow::addHotKeys() {
    std::set<QByteArray> added;
    for (const SalesFunction &function : functions())
        if (*function.key && added.insert(function.key).second)
            connect(new QShortcut(QKeySequence(function.key), this), &QShortcut::activated, this,
                    [this, &function] { pressHotKey(function); });
}
