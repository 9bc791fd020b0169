#include "framework/forms/keypad.h"
#include "base/text.h"
#include "framework/forms/form.h"
#include "framework/forms/pending_input.h"
#include "framework/forms/text_rules.h"
#include "framework/widgets/key.h"
#include "framework/widgets/number_pad.h"
#include "framework/widgets/screen_keyboard.h"
#include "framework/widgets/theme.h"
#include <QApplication>
#include <QBoxLayout>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPlainTextEdit>

Keypad::Keypad(const Desk &desk, Form &form, const KeypadSpec &spec)
    : m_desk(desk)
    , m_form(form)
    , m_spec(spec) {
    setObjectName("keybtn");
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(theme::px(6));
    auto *pad = new NumberPad({"0", "."}, [this](const QString &sign) { press(sign[0].unicode(), sign); });
    addTextKeys(*pad);
    if (spec.target != KeypadSpec::Field) {
        m_entry = new QLineEdit;
        m_entry->setObjectName("stextbox1");
        m_entry->setProperty("touch", true);
        m_entry->setProperty("goesOn", true); // for the form
        m_entry->installEventFilter(this);
        connect(m_entry, &QLineEdit::textEdited, this, [this] {
            if (m_entry->property("figure").toBool()) dropSeparators(*m_entry);
        });
        column->addWidget(m_entry);
        addEntryKeys(*pad);
        form.installEventFilter(this);
    } else { // accounts and passwords have no phrases
        const auto toEnd = [this] {
            if (line()) line()->end(false);
        };
        pad->add(text("片語", "Phrases"), 5, 0, toEnd, Key::Plain, {4, 1});
    }
    for (Key *key : pad->findChildren<Key *>()) key->setFixedHeight(theme::px(62));
    column->addWidget(pad);
    column->addStretch(1);
    connect(&form, &Form::entered, this, &Keypad::serve);
    // What is typed into the field goes on in the line.
    connect(&form, &Form::edited, this, [this](const QString &column) {
        if (column.toStdString() == m_column) serve(column);
    });
}

void Keypad::addTextKeys(NumberPad &pad) {
    const bool atFocus = m_spec.target == KeypadSpec::Focus;
    pad.add("←", 0, 3, [=, this] { press(Qt::Key_Backspace, "\b", atFocus); })->setAutoRepeat(true);
    pad.add("－", 1, 3, [=, this] { press(Qt::Key_Minus, "-", atFocus); });
    pad.add(
        text("清除", "Clear"), 2, 3, [this] { write({}); }, Key::Danger);
    pad.add(":", 3, 2, [this] { append(":"); });
    pad.add("@", 3, 3, [this] { append("@"); });
    m_letter = pad.add("A", 4, 0, [this] { append(m_letter->text()); });
    m_letter->setObjectName("albtn");
    pad.add("A-", 4, 1, [this] { step(-1); });
    pad.add("A+", 4, 2, [this] { step(1); });
    Key *keyboard = pad.add({}, 4, 3, [this] {
        if (line()) line()->setFocus();
        showScreenKeyboard(m_desk.shop);
    });
    keyboard->setIcon(theme::icon("keyboard"));
    keyboard->setToolTip(text("螢幕鍵盤", "On-screen keyboard"));
}

void Keypad::addEntryKeys(NumberPad &pad) {
    for (int i = 0; i < m_spec.words.size(); ++i)
        pad.add(m_spec.words[i], 5, i, [word = m_spec.words[i], this] { write(word); });
    const auto phrases = [this] {
        m_group = m_caption;
        lookUpPhrase();
    };
    pad.add(text("片語", "Phrases"), 6, 0, phrases, Key::Plain, {2, 1});
    pad.add(text("取回", "Take"), 6, 2, [this] { takeBack(); }, Key::Second, {2, 1});
}

void Keypad::serve(const QString &column) {
    const QWidget *editor = m_form.editor(column.toStdString());
    const bool takesText =
        qobject_cast<const QLineEdit *>(editor) || qobject_cast<const QPlainTextEdit *>(editor);
    if (!takesText || editor->property("readOnly").toBool()) return;
    if (column.toStdString() != m_column) enterLine(); // or it would be lost
    m_column = column.toStdString();
    const auto field = std::ranges::find(m_form.fields(), m_column, &FormField::column);
    m_caption = field->caption.trimmed();
    if (!m_entry) return;
    const QString typed = m_form.typed(m_column);
    m_entry->setEchoMode(field->kind == FormField::Secret ? QLineEdit::Password : QLineEdit::Normal);
    m_entry->setInputMethodHints(editor->inputMethodHints());
    m_entry->setMaxLength(std::max(100, int(typed.size())));
    // A price that begins with a letter would be stored as 0, and a scanned code as a price.
    const bool isNumber = field->kind == FormField::Number;
    m_entry->setValidator(isNumber ? static_cast<const QLineEdit *>(editor)->validator() : nullptr);
    m_entry->setProperty("figure", isNumber);
    m_entry->setProperty("scanned", editor->property("scanned"));
    m_entry->setText(typed);
    m_served = m_entry->text();
}

QLineEdit *Keypad::line() const {
    return m_entry ? m_entry : qobject_cast<QLineEdit *>(m_form.editor(m_column));
}

/// Sends the key as a keyboard would, so that the field takes only what it can hold. A number that is
/// selected in its field is replaced in the line, too.
void Keypad::press(int key, const QString &text, bool atFocus) {
    const auto *field = qobject_cast<QLineEdit *>(m_form.editor(m_column));
    if (m_entry && m_entry->property("figure").toBool() && field && field->hasSelectedText())
        m_entry->selectAll();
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
    line()->end(false); // what the line refused has left its text selected
}

void Keypad::append(const QString &text) {
    const QLineEdit *field = line();
    if (!field) return;
    const bool replaces = field->selectedText() == field->text(); // as by a keyboard
    write(replaces ? text : field->text().trimmed() + text);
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
    if (auto *field = qobject_cast<QLineEdit *>(m_form.editor(m_column))) field->end(false);
}

/// Enters what was changed in the line, because the record is saved or another field is served. It goes into
/// its field as it is, to be refused there when it is wrong: taken back, a text that is no date becomes an
/// empty one.
void Keypad::enterLine() {
    if (!m_entry || m_entry->text() == m_served || m_column.empty()) return;
    m_served = m_entry->text();
    auto *field = qobject_cast<QLineEdit *>(m_form.editor(m_column));
    if (!field) return m_form.type(m_column, m_entry->text());
    if (field->isReadOnly()) return;
    field->selectAll();
    field->insert(m_entry->text());
    field->setModified(true);
}

void Keypad::lookUpPhrase() {
    m_entry->setFocus();
    if (const auto phrase = m_desk.open(phraseWindow(m_desk.shop.settings), {m_entry->text(), m_group}))
        append(phrase->text());
}

bool Keypad::eventFilter(QObject *watched, QEvent *event) {
    if (watched == &m_form) {
        if (event->type() == pendingInputEvent) enterLine();
    } else if (event->type() == QEvent::Hide && !event->spontaneous()) {
        m_entry->clearFocus(); // else the focus would go to the form's last field, and scroll to it
        m_entry->setText({});
        m_served.clear();
    } else if (event->type() == QEvent::MouseButtonDblClick) {
        lookUpPhrase();
        return true;
    }
    return QWidget::eventFilter(watched, event);
}
