/*
 * Attaches extra behaviour to editors that already exist. The slider and the keyboard switch watch
 * their editor through an event filter that lets each event pass on, and they belong to a Qt
 * parent, so the caller keeps no pointer to them. offerToday() listens to a signal of the form
 * instead.
 */
#include "framework/forms/field_extras.h"
#include "core/devices.h"
#include "core/outside_program.h"
#include "framework/forms/form.h"
#include "framework/forms/picture_box.h"
#include <QBoxLayout>
#include <QEvent>
#include <QLineEdit>
#include <QSlider>

namespace {
/// Types its value into the field beside it, while that takes input.
class Slider : public QSlider {
public:
    Slider(QLineEdit *line, std::pair<int, int> limits) : QSlider(Qt::Horizontal), m_line(line) {
        setRange(limits.first, limits.second);
        setFocusPolicy(Qt::NoFocus);
        line->installEventFilter(this);
        connect(line, &QLineEdit::textChanged, this, [this](const QString &text) {
            // Without this a typed 12.5 would move the slider to 12, which would then overwrite
            // the entry. A number beyond the range stops the slider at its end and stays as typed.
            const QSignalBlocker quiet(this);
            setValue(int(Decimal::from(text).whole()));
        });
        connect(this, &QSlider::valueChanged, line, [line](int value) {
            // Read-only keeps out the user but not a call to insert(), so it has to be tested
            // here.
            if (line->isReadOnly()) return;
            line->selectAll();
            line->insert(QString::number(value));
        });
    }

private:
    bool eventFilter(QObject *, QEvent *event) override {
        if (event->type() == QEvent::ReadOnlyChange) setEnabled(!m_line->isReadOnly());
        return false;
    }
    QLineEdit *m_line;
};

/// Turns the desktop's input method on while a field is typed in, and back to plain letters after it.
class KeyboardSwitch : public QObject {
public:
    explicit KeyboardSwitch(QWidget *editor) : QObject(editor) { editor->installEventFilter(this); }

private:
    bool eventFilter(QObject *editor, QEvent *event) override {
        if (event->type() == QEvent::FocusIn && !editor->property("readOnly").toBool()) turn("-o");
        if (event->type() == QEvent::FocusOut) turn("-c");
        return false;
    }
    void turn(const char *option) try {
        if (m_works) runProgram("fcitx5-remote", {option}, 2000);
    } catch (const DeviceError &error) { // from now on the user switches by hand, without this wait
        // The flag belongs to the switch of one field; the others find out for themselves.
        m_works = false;
        qWarning("%s", error.what());
    }
    bool m_works = true;
};
}

void switchKeyboard(const Shop &shop, const FormField &field, QWidget *editor) {
    if (field.pimemode7 && shop.settings.on(Setting::kbd_ime_switch)) new KeyboardSwitch(editor);
}

void addExtras(const Shop &shop, const FormField &field, QWidget *editor, QBoxLayout *row) {
    switchKeyboard(shop, field, editor);
    // A field that slides must have limits, since value() throws without them.
    if (auto *line = qobject_cast<QLineEdit *>(editor); line && field.slides)
        row->addWidget(new Slider(line, field.limits.value()), 3);
    if (auto *picture = qobject_cast<PictureBox *>(editor); picture && field.embeds) picture->embed();
}

void offerToday(Form &form, const Clock &clock, const char *column) {
    // The clock is held by reference and the column name by pointer, so both must outlive the
    // form. A date that already stands in the field isn't replaced.
    QObject::connect(&form, &Form::entered, &form, [&form, &clock, column](const QString &entered) {
        if (entered == column && form.state() != Editing::Browsing && form.typed(column).isEmpty())
            form.setValue(column, clock.today());
    });
}

void offerServerPhrases(Form &form, const char *column, const QString &table, const char *reference) {
    form.editor(column)->setProperty("pphrasetable", table);
    form.editor(column)->setProperty("prefdata", reference);
}
