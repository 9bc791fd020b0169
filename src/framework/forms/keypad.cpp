#include "framework/forms/keypad.h"
#include "base/text.h"
#include "framework/forms/form.h"
#include "framework/widgets/key.h"
#include "framework/widgets/screen_keyboard.h"
#include "framework/widgets/theme.h"
#include <QApplication>
#include <QGridLayout>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPlainTextEdit>

namespace {
template<typename Press>
Key *add(QGridLayout *grid, int row, int column, const QString &caption, Press press,
         Key::Look look = Key::Plain, int columns = 1) {
    auto *key = new Key(caption, {}, look);
    key->setObjectName("key" + caption);
    key->setFixedHeight(theme::px(62));
    grid->addWidget(key, row, column, 1, columns);
    QObject::connect(key, &Key::clicked, grid->parentWidget(), press);
    return key;
}
}

Keypad::Keypad(const Desk &desk, Form &form, const KeypadSpec &spec)
    : m_desk(desk)
    , m_form(form)
    , m_spec(spec) {
    setObjectName("keybtn");
    auto *grid = new QGridLayout(this);
    grid->setContentsMargins(0, 0, 0, 0);
    grid->setSpacing(theme::px(6));
    const bool ownLine = spec.target != KeypadSpec::Field;
    if (ownLine) {
        m_entry = new QLineEdit;
        m_entry->setObjectName("stextbox1");
        m_entry->setProperty("touch", true);
        m_entry->installEventFilter(this);
        grid->addWidget(m_entry, 0, 0, 1, 4);
    }
    addTextKeys(grid, 1);
    if (ownLine) addEntryKeys(grid, 6);
    grid->setRowStretch(8, 1);
    connect(&form, &Form::entered, this, &Keypad::serve);
}

void Keypad::addTextKeys(QGridLayout *grid, int row) {
    const QString digits[] = {"789", "456", "123", "0."};
    for (int line = 0; line < 4; ++line)
        for (int i = 0; i < digits[line].size(); ++i) {
            const QChar digit = digits[line][i];
            add(
                grid, row + line, i, digit, [=, this] { press(digit.unicode(), digit); }, Key::Digit);
        }
    const bool atFocus = m_spec.target == KeypadSpec::Focus;
    add(grid, row, 3, "←", [=, this] { press(Qt::Key_Backspace, "\b", atFocus); })->setAutoRepeat(true);
    add(grid, row + 1, 3, "－", [=, this] { press(Qt::Key_Minus, "-", atFocus); });
    add(
        grid, row + 2, 3, text("清除", "Clear"), [this] { write({}); }, Key::Danger);
    add(grid, row + 3, 2, ":", [this] { append(":"); });
    add(grid, row + 3, 3, "@", [this] { append("@"); });
    m_letter = add(grid, row + 4, 0, "A", [this] { append(m_letter->text()); });
    m_letter->setObjectName("albtn");
    add(grid, row + 4, 1, "A-", [this] { step(-1); });
    add(grid, row + 4, 2, "A+", [this] { step(1); });
    Key *keyboard = add(grid, row + 4, 3, {}, [this] {
        if (line()) line()->setFocus();
        showScreenKeyboard(m_desk.shop);
    });
    keyboard->setIcon(theme::icon("keyboard"));
    keyboard->setToolTip(text("螢幕鍵盤", "On-screen keyboard"));
}

void Keypad::addEntryKeys(QGridLayout *grid, int row) {
    for (int i = 0; i < m_spec.words.size(); ++i)
        add(grid, row, i, m_spec.words[i], [word = m_spec.words[i], this] { write(word); });
    add(
        grid, row + 1, 0, text("片語", "Phrases"),
        [this] {
            m_group = m_caption;
            lookUpPhrase();
        },
        Key::Plain, 2);
    add(
        grid, row + 1, 2, text("取回", "Take"), [this] { takeBack(); }, Key::Second, 2);
}

void Keypad::serve(const QString &column) {
    const QWidget *editor = m_form.editor(column.toStdString());
    const bool takesText =
        qobject_cast<const QLineEdit *>(editor) || qobject_cast<const QPlainTextEdit *>(editor);
    if (!takesText || editor->property("readOnly").toBool()) return;
    m_column = column.toStdString();
    const auto field = std::ranges::find(m_form.fields(), m_column, &FormField::column);
    m_caption = field->phrasesOf();
    if (!m_entry) return;
    const QString typed = m_form.typed(m_column);
    m_entry->setEchoMode(field->kind == FormField::Secret ? QLineEdit::Password : QLineEdit::Normal);
    m_entry->setMaxLength(std::max(100, int(typed.size())));
    m_entry->setText(typed);
}

QLineEdit *Keypad::line() const {
    return m_entry ? m_entry : qobject_cast<QLineEdit *>(m_form.editor(m_column));
}

/// As a keyboard would, so that the field takes only what it can hold.
void Keypad::press(int key, const QString &text, bool atFocus) {
    if (!atFocus && line()) line()->setFocus();
    QWidget *target = atFocus ? QApplication::focusWidget() : line();
    if (!target) return;
    QKeyEvent event(QEvent::KeyPress, key, Qt::NoModifier, text);
    QCoreApplication::sendEvent(target, &event);
}

void Keypad::write(const QString &text) {
    if (!line()) return;
    line()->setFocus();
    line()->selectAll();
    line()->insert(text);
}

void Keypad::append(const QString &text) {
    if (line()) write(line()->text().trimmed() + text);
}

/// Changes a capital letter at the end into its neighbour, which the letter key then writes.
void Keypad::step(int letters) {
    QString text = line() ? line()->text().trimmed() : QString();
    if (text.isEmpty() || text.back() < u'A' || text.back() > u'Z') return;
    const QChar next(text.back().unicode() + letters);
    if (next < u'A' || next > u'Z') return;
    text.chop(1);
    m_letter->setText(next);
    write(text.trimmed() + next);
}

void Keypad::takeBack() {
    if (m_column.empty()) return;
    m_form.type(m_column, m_entry->text());
    m_form.focusOn(m_column); // which shows the new text here
}

void Keypad::lookUpPhrase() {
    m_entry->setFocus();
    if (const auto phrase = m_desk.open("lookphrase", {m_entry->text(), m_group})) append(phrase->text());
}

bool Keypad::eventFilter(QObject *watched, QEvent *event) {
    if (event->type() != QEvent::MouseButtonDblClick) return QWidget::eventFilter(watched, event);
    lookUpPhrase();
    return true;
}
