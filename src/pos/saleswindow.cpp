#include "pos/saleswindow.h"
#include "core/format.h"
#include "framework/finishwindow.h"
#include "framework/hotkey.h"
#include "framework/text.h"
#include "framework/theme.h"
#include "pos/catalogue.h"
#include "pos/salesfunctions.h"
#include "pos/saleslines.h"
#include "trade/add_goods.h"
#include <QEvent>
#include <QGridLayout>
#include <QHeaderView>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QScroller>
#include <QStackedWidget>
#include <QTableView>
#include <QTimer>

using namespace theme;

SalesWindow::SalesWindow(const Desk &desk)
    : QDialog(desk.parent)
    , m_desk(desk.under(this))
    , m_sale(desk.shop.store.blank("outp"), desk.shop.store.blank("opitem"),
             SaleRules::from(desk.shop.settings))
    , m_display(desk.shop) {
    setObjectName("output4");
    setWindowTitle("前台收銀管理系統");
    auto *row = new QHBoxLayout(this);
    row->setContentsMargins(px(8), px(8), px(8), px(8));
    row->setSpacing(px(10));
    row->addWidget(makeSalePart(), 46);
    row->addWidget(makeGoodsPart(), 54);
    // Every scan has to arrive, also after a touch.
    for (QWidget *widget : findChildren<QWidget *>())
        if (widget != m_input) widget->setFocusPolicy(Qt::NoFocus);

    connect(&m_sale, &Sale::headerChanged, this, &SalesWindow::showHead);
    connect(&m_sale, &Sale::selected, this, &SalesWindow::showCurrentLine);
    connect(&m_sale, &Sale::changed, this, [this](const SaleNews &news) {
        showTotals();
        showCurrentLine();
        m_display.show(m_sale, news);
    });
    auto *clock = new QTimer(this);
    connect(clock, &QTimer::timeout, this,
            [this] { m_clock->setText(m_desk.shop.clock.now().toString("HH:mm:ss")); });
    clock->start(1000);
    nextSale();
    finishWindow(m_desk, *this, WindowSize::Full);
}

QWidget *SalesWindow::makeSalePart() {
    auto *part = new QWidget;
    auto *column = new QVBoxLayout(part);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(px(8));

    auto *top = new QHBoxLayout;
    m_head = label({});
    m_head->setObjectName("head");
    m_head->setTextFormat(Qt::RichText);
    m_head->setStyleSheet(QString("font-size: %1px").arg(px(15)));
    m_clock = label({}, "caption");
    m_clock->setObjectName("Stextbox7");
    top->addWidget(m_head, 1);
    top->addWidget(m_clock, 0, Qt::AlignTop);
    column->addLayout(top);

    m_lines = new QTableView;
    m_lines->setObjectName("Xbrowse1");
    m_lines->setModel(new SalesLines(m_desk.shop.settings, m_sale, this));
    m_lines->setSelectionBehavior(QAbstractItemView::SelectRows);
    m_lines->setSelectionMode(QAbstractItemView::SingleSelection);
    m_lines->setEditTriggers(QAbstractItemView::DoubleClicked);
    m_lines->setAlternatingRowColors(true);
    m_lines->setShowGrid(false);
    m_lines->setWordWrap(false);
    m_lines->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    m_lines->verticalHeader()->hide();
    m_lines->verticalHeader()->setDefaultSectionSize(px(36));
    m_lines->verticalHeader()->setSectionResizeMode(QHeaderView::Fixed);
    m_lines->horizontalHeader()->setHighlightSections(false);
    m_lines->horizontalHeader()->setMinimumSectionSize(px(24));
    const int widths[SalesLines::ColumnCount] = {44, 0, 52, 42, 62, 44, 74};
    for (int i = 0; i < SalesLines::ColumnCount; ++i) m_lines->setColumnWidth(i, px(widths[i]));
    m_lines->horizontalHeader()->setSectionResizeMode(SalesLines::Name, QHeaderView::Stretch);
    QScroller::grabGesture(m_lines->viewport(), QScroller::TouchGesture);
    connect(m_lines, &QTableView::clicked, this,
            [this](const QModelIndex &index) { m_sale.select(index.row()); });
    column->addWidget(m_lines, 1);

    auto *strip = panel();
    strip->setProperty("panel", "dark");
    strip->setFixedHeight(px(76));
    auto *sums = new QHBoxLayout(strip);
    sums->setContentsMargins(px(14), px(4), px(14), px(4));
    m_counts = label({});
    m_counts->setObjectName("Stextbox8");
    m_counts->setStyleSheet(QString("font-size: %1px; color: #C9D6DB").arg(px(15)));
    m_total = label({});
    m_total->setObjectName("Stextbox3");
    m_total->setStyleSheet(QString("font-size: %1px; font-weight: bold").arg(px(46)));
    m_total->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    sums->addWidget(m_counts);
    sums->addWidget(m_total, 1);
    column->addWidget(strip);

    auto *entry = new QHBoxLayout;
    entry->setSpacing(px(8));
    m_statusLabel = label({}, "state");
    m_statusLabel->setObjectName("Stextbox5");
    m_statusLabel->setAlignment(Qt::AlignCenter);
    m_statusLabel->setFixedSize(px(112), px(44));
    m_input = new QLineEdit;
    m_input->setObjectName("Stextbox4");
    m_input->setMaxLength(40);
    m_input->setAttribute(Qt::WA_InputMethodEnabled, false); // a scanner types letters, not Chinese
    m_input->setStyleSheet(QString("font-size: %1px; min-height: %2px").arg(px(22)).arg(px(40)));
    connect(m_input, &QLineEdit::returnPressed, this, &SalesWindow::enter);
    entry->addWidget(m_statusLabel);
    entry->addWidget(m_input, 1);
    column->addLayout(entry);
    column->addWidget(makeKeypad());
    return part;
}

QWidget *SalesWindow::makeKeypad() {
    auto *pad = new QWidget;
    auto *grid = new QGridLayout(pad);
    grid->setContentsMargins(0, 0, 0, 0);
    grid->setSpacing(px(6));
    const char *const digits[] = {"7", "8", "9", "4", "5", "6", "1", "2", "3", "0", "00", "."};
    for (int i = 0; i < 12; ++i) {
        auto *key = new Key(digits[i], {}, Key::Digit);
        key->setObjectName(QString("key") + digits[i]);
        connect(key, &Key::clicked, this, [this, i, digits] { m_input->insert(digits[i]); });
        grid->addWidget(key, i / 3, i % 3);
    }
    auto *back = new Key(text("退位", "Back"));
    connect(back, &Key::clicked, m_input, &QLineEdit::backspace);
    grid->addWidget(back, 0, 3);
    int at = 0;
    for (const SalesFunction &function : functions())
        if (function.place == SalesFunction::Keypad) {
            const int places[][2] = {{1, 3}, {0, 4}, {1, 4}};
            grid->addWidget(makeKey(function), places[at][0], places[at][1]);
            ++at;
        }
    auto *enterKey = new Key(text("輸入", "Enter"), "Enter", Key::Second);
    enterKey->setObjectName("Shape26");
    connect(enterKey, &Key::clicked, this, &SalesWindow::enter);
    grid->addWidget(enterKey, 2, 3, 2, 2);
    for (int i = 0; i < 4; ++i) grid->setRowMinimumHeight(i, px(50));
    for (int i = 0; i < 5; ++i) grid->setColumnStretch(i, 1);
    return pad;
}

QWidget *SalesWindow::makeGoodsPart() {
    const Settings &settings = m_desk.shop.settings;
    auto *part = new QWidget;
    auto *column = new QVBoxLayout(part);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(px(8));
    if (settings.is(Setting::pos_plu_bar, '0') || settings.on(Setting::pos_catalogue_24)) {
        m_catalogue = new CataloguePanel(m_desk.shop, settings.on(Setting::pos_catalogue_24) ? 24 : 18);
        connect(m_catalogue, &CataloguePanel::chosen, this,
                [this](const QString &code) { sell(code, EntryRules::tile()); });
        column->addWidget(m_catalogue, 4);
    }
    m_functions = new QStackedWidget;
    m_functions->addWidget(makeFunctions(SalesFunction::First));
    m_functions->addWidget(makeFunctions(SalesFunction::Second));
    column->addWidget(m_functions, 3);

    auto *foot = new QHBoxLayout;
    foot->setSpacing(px(8));
    for (const SalesFunction &function : functions()) {
        if (function.place != SalesFunction::Foot) continue;
        Key *key = makeKey(function);
        key->setFixedHeight(px(68));
        foot->addWidget(key, function.look == Key::Main ? 5 : function.look == Key::Second ? 3 : 2);
    }
    column->addLayout(foot);
    return part;
}

QWidget *SalesWindow::makeFunctions(int page) {
    auto *keys = new QWidget;
    auto *grid = new QGridLayout(keys);
    grid->setContentsMargins(0, 0, 0, 0);
    grid->setSpacing(px(6));
    int at = 0;
    for (const SalesFunction &function : functions()) {
        if (function.place != page || (function.exists && !function.exists(m_desk.shop.settings))) continue;
        grid->addWidget(makeKey(function), at / 6, at % 6);
        ++at;
    }
    for (int i = 0; i < 4; ++i) grid->setRowStretch(i, 1);
    for (int i = 0; i < 6; ++i) grid->setColumnStretch(i, 1);
    return keys;
}

Key *SalesWindow::makeKey(const SalesFunction &function) {
    const QString key = QString::fromLatin1(function.key);
    const Setting shown =
        key == "F7" || key == "F8" ? Setting::pos_f7_f8_captions : Setting::pos_key_captions;
    const QString hint = m_desk.shop.settings.on(shown) ? QString() : QString(key).replace("Alt+", "Alt ");
    auto *button = new Key(QString::fromUtf8(function.caption), hint, function.look);
    button->setObjectName(function.name);
    connect(button, &Key::clicked, this, [this, &function] { run(function); });
    // A key of the second page works while the first one is shown, too.
    if (!key.isEmpty())
        connect(new QShortcut(QKeySequence(key), this), &QShortcut::activated, this,
                [this, &function] { run(function); });
    return button;
}

/// Document, cashier and customer. Fields without a value take no room.
void SalesWindow::showHead() {
    const Settings &settings = m_desk.shop.settings;
    const Row customer =
        m_sale.customer().isEmpty() ? Row() : m_desk.shop.store.find("ctm", "ctmno", m_sale.customer());
    const auto field = [&](const char *name) { return m_sale[name].text().toHtmlEscaped(); };
    const auto ofCustomer = [&](const char *name) {
        return customer ? customer[name].text().toHtmlEscaped() : QString();
    };
    const auto captioned = [](const QString &caption, const QString &value) {
        return value.isEmpty() ? QString() : "　" + caption + ' ' + value;
    };
    const auto amount = [&](const char *name) {
        return customer && !customer[name].isBlank() ? amountText(settings, customer[name].number())
                                                     : QString();
    };
    QString text = "<b>" + field("tradeno") + "</b>　" + dateText(settings, m_sale["tradedate"].date()) +
                   ' ' + field("tradetime") + "　" + field("salesno") + captioned("班別", field("schno")) +
                   captioned("庫別", field("stno"));
    if (settings.on(Setting::pos_call_number)) text += captioned("序號", field("useno"));
    text += "<br>客戶 <b>" + field("ctmno") + ' ' + ofCustomer("ctmname") + "</b>" +
            captioned("統編", field("idno")) + captioned("電話", ofCustomer("tel1")) +
            captioned("行動", ofCustomer("mobtel"));
    text += settings.on(Setting::pre_enabled) ? captioned("預收餘額", amount("prepay"))
                                              : captioned("聯絡人", ofCustomer("attention"));
    text += captioned("點數", amount("pointqty")) + captioned("送貨", field("addresss"));
    m_head->setText(text);
}

void SalesWindow::showTotals() {
    const Settings &settings = m_desk.shop.settings;
    if (m_last && m_sale.lineCount() == 0) {
        m_counts->setText("上筆應收 " + amountText(settings, m_last->due) + "\n已收 " +
                          amountText(settings, m_last->paid));
        m_total->setText("找零 " + amountText(settings, m_last->change));
        return;
    }
    m_counts->setText(QString("項目 %1　總數 %2\n稅額 %3%4")
                          .arg(m_sale.lineCount())
                          .arg(quantityText(settings, m_sale.quantity()), amountText(settings, m_sale.tax()),
                               m_sale.listsTax() ? "　V" : ""));
    m_total->setText(amountText(settings, m_sale.total()));
}

void SalesWindow::showCurrentLine() {
    const QModelIndex current = m_lines->model()->index(m_sale.current(), SalesLines::Name);
    m_lines->setCurrentIndex(current);
    if (current.isValid()) m_lines->scrollTo(current);
}

void SalesWindow::setStatus(const QString &word) {
    m_status = word;
    m_statusLabel->setText(word);
    mark(m_statusLabel, "busy", word != restStatus());
}

void SalesWindow::changeEvent(QEvent *event) {
    if (event->type() == QEvent::ActivationChange && isActiveWindow()) m_input->setFocus();
    QDialog::changeEvent(event);
}

void SalesWindow::keyPressEvent(QKeyEvent *event) {
    const bool up = event->key() == Qt::Key_PageUp;
    if (up || event->key() == Qt::Key_PageDown) {
        const int rows = std::max(1, m_lines->viewport()->height() / px(36) - 1);
        m_sale.select(
            std::clamp(m_sale.current() + (up ? -rows : rows), 0, std::max(0, m_sale.lineCount() - 1)));
    } else if (event->key() != Qt::Key_Enter && event->key() != Qt::Key_Return) {
        QDialog::keyPressEvent(event);
    }
}

void SalesWindow::reject() {}

void addSalesWindows(WindowTable &windows) {
    windows.add("output4", [](const Desk &desk, const Values &) -> std::optional<Value> {
        SalesWindow window(desk);
        window.exec();
        return std::nullopt;
    });
}
