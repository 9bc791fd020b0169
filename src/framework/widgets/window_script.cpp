/*
 * Runs a JavaScript file on a window and lets it reach the window's controls and habits through
 * one global object, ooKey. run() wraps a ScriptWindow in a proxy, which asks it for a
 * ScriptControl when a name is first used; that moment records the control's state, and restore()
 * puts it back after a preview. For a window's own script the engine stays alive in a LivingScript
 * shared by the right-click actions. shareScript() must be called before runWindowScript() to have
 * an effect.
 */
#include "framework/widgets/window_script.h"
#include "base/text.h"
#include "core/attempt.h"
#include "core/shop.h"
#include "framework/scripts/script.h"
#include "framework/scripts/script_library.h"
#include "framework/widgets/window_habits.h"
#include <QAction>
#include <QComboBox>
#include <QJSEngine>
#include <QLabel>
#include <QLineEdit>
#include <QMetaProperty>
#include <QRegularExpression>

namespace {
/// What a script may touch of one control. Nothing else of the widget is within its reach.
/// A script shows and enables only what it has hidden or disabled itself: the rest may be a matter of rights.
/// A password reads as blank and can't be set.
class ScriptControl : public QObject {
    Q_OBJECT
    Q_PROPERTY(QString caption READ caption WRITE setCaption)
    Q_PROPERTY(QVariant value READ value WRITE setValue)
    Q_PROPERTY(bool visible READ visible WRITE setVisible)
    Q_PROPERTY(bool enabled READ enabled WRITE setEnabled)

public:
    // The order of the members matters: widget and m_label are declared before the recorded
    // values, whose initialisers call methods that read both pointers.
    ScriptControl(QWidget *widget, QObject *parent)
        : QObject(parent)
        , widget(widget)
        , m_label(widget->window()->findChild<QLabel *>(widget->objectName() + "_caption"))
        , m_caption(caption())
        , m_value(shown())
        , m_visible(visible())
        , m_enabled(enabled()) {}

    QString caption() const { return read(captioned(), "text").toString(); }
    void setCaption(const QString &text) { write(captioned(), "text", text); }
    /// A number comes without the separators of its thousands, so that the script can reckon with it.
    QVariant value() const {
        // A field marked as a figure that shows 1,234.50 gives the text "1234.50".
        return widget->property("figure").toBool() ? shown().toString().remove(u',') : shown();
    }
    void setValue(const QVariant &value) { write(widget, valueName(), value); }
    bool visible() const { return !whole()->isHidden(); }
    void setVisible(bool on) { whole()->setVisible(on && m_visible); }
    bool enabled() const { return widget->isEnabledTo(widget->parentWidget()); }
    void setEnabled(bool on) { widget->setEnabled(on && m_enabled); }

    void restore() {
        setCaption(m_caption);
        if (shown() != m_value) setValue(m_value); // a text set again counts as changed
        setVisible(m_visible);
        setEnabled(m_enabled);
    }
    QWidget *const widget;

private:
    static bool isSecret(const QWidget *control) {
        const auto *line = qobject_cast<const QLineEdit *>(control);
        return line && line->echoMode() != QLineEdit::Normal;
    }
    static QVariant read(const QWidget *control, const char *name) {
        return isSecret(control) ? QVariant(QString("")) : control->property(name);
    }
    static void write(QWidget *control, const char *name, const QVariant &value) {
        if (!isSecret(control)) control->setProperty(name, value);
    }
    QVariant shown() const { return read(widget, valueName()); }
    QWidget *captioned() const { return m_label ? m_label : widget; }
    /// The control with its caption and buttons.
    QWidget *whole() const { return m_label ? m_label->parentWidget() : widget; }
    // The property that Qt marks as the user's, such as text of a QLineEdit or currentText of a
    // QComboBox; a control without one, like a label, falls back to text.
    const char *valueName() const {
        const QMetaProperty value = widget->metaObject()->userProperty();
        return value.isValid() ? value.name() : "text";
    }

    QLabel *m_label;
    QString m_caption;
    QVariant m_value;
    bool m_visible, m_enabled;
};

/// The object that a script knows as ooKey. It finds the controls.
class ScriptWindow : public QObject {
    Q_OBJECT
public:
    explicit ScriptWindow(QWidget &window) : m_window(window) {}

    // Controls already handed out are searched first, so that one control keeps one recorded
    // state; a second ScriptControl would record what the script has changed meanwhile. The
    // nullptr arrives in the script as null, which the proxy turns into a ReferenceError.
    Q_INVOKABLE QObject *control(const QString &name) {
        for (ScriptControl *known : m_known)
            if (!known->widget->objectName().compare(name, Qt::CaseInsensitive)) return known;
        for (QWidget *widget : m_window.findChildren<QWidget *>())
            if (!widget->objectName().compare(name, Qt::CaseInsensitive)) return remember(widget);
        return nullptr;
    }
    void restore() {
        for (ScriptControl *control : m_known) control->restore();
        for (const auto &[name, value] : m_habits) m_window.setProperty(name, value);
    }

    Q_INVOKABLE bool isHabit(const QString &name) const { return ::isHabit(name.toLower()); }
    Q_INVOKABLE QVariant habit(const QString &name) const {
        return isHabit(name) ? m_window.property(name.toLower().toLatin1()) : QVariant();
    }
    Q_INVOKABLE void setHabit(const QString &name, const QVariant &value) {
        if (!isHabit(name)) return;
        // emplace() leaves an existing entry alone: when a script sets a habit from 1 to 2 and
        // then to 3, the map keeps the 1 for restore().
        m_habits.emplace(name.toLower().toLatin1(), habit(name));
        m_window.setProperty(name.toLower().toLatin1(), value);
    }

private:
    /// A script may outlive a control.
    ScriptControl *remember(QWidget *widget) {
        ScriptControl *control = m_known.emplace_back(new ScriptControl(widget, this));
        QJSEngine::setObjectOwnership(control, QJSEngine::CppOwnership); // or the script could destroy() it
        // The entry must go with its widget, since control() and restore() follow the widget
        // pointer. With this as context, the connection ends if the ScriptWindow goes first.
        connect(widget, &QObject::destroyed, this, [this, control] {
            std::erase(m_known, control);
            delete control;
        });
        return control;
    }

    QWidget &m_window;
    std::vector<ScriptControl *> m_known;
    std::map<QByteArray, QVariant> m_habits; ///< the window's habits before the script changed them
};

// Reading tries the habits before the controls, so a habit hides a control of the same name. An
// assignment such as ooKey.NAME.value = 5 only reads NAME here and then writes to the
// ScriptControl, while ooKey.NAME = 5 lands in set() and throws unless NAME is a habit. set() has
// to return true, because false is a TypeError in strict code.
constexpr const char *makeKey = R"((window, unknown, locked) => new Proxy({}, {
    get(target, name) {
        if (typeof name == 'string' && window.isHabit(name)) return window.habit(name);
        const control = typeof name == 'string' ? window.control(name) : undefined;
        if (control === null) throw new ReferenceError(unknown + name);
        return control;
    },
    set(target, name, value) {
        if (!window.isHabit(name)) throw new TypeError(locked + name);
        window.setHabit(name, value);
        return true;
    }
}))";

void run(QJSEngine &engine, ScriptWindow &controls, const Shop &shop, const QString &script,
         const QString &file, std::chrono::seconds limit) {
    addLibrary(engine, shop);
    // Must come before newQObject(): an object without a parent would otherwise belong to the
    // engine, whose garbage collector could delete a ScriptWindow that lives on the stack or
    // inside a LivingScript.
    QJSEngine::setObjectOwnership(&controls, QJSEngine::CppOwnership);
    const QJSValue key = engine.evaluate(makeKey).call(
        {engine.newQObject(&controls), text("沒有這個欄位:", "no control named "),
         text("只能改欄位的 caption、value、visible、enabled:",
              "only caption, value, visible, enabled can be set: ")});
    engine.globalObject().setProperty("ooKey", key);
    runScript(engine, script, file, limit);
}

void tried(Shop &shop, const QString &file, const std::function<void()> &steps) try {
    steps();
} catch (const std::exception &error) {
    shop.messages.msgbox(text("W調整程式%1有誤,請修正", "WAdjustment program %1 errors,please modify")
                             .arg(shownPath(shop, file)) +
                         '\n' + inWords(error));
}

/// A window's script while it runs, and afterwards for as long as entries of the right click need it.
struct LivingScript {
    explicit LivingScript(QWidget &window) : controls(window) {}
    // Declared before the engine so that it is destroyed after it: the engine's ooKey still points
    // to this object.
    ScriptWindow controls;
    QJSEngine engine;
};

/// The command of an entry is the name of a function, never a text to evaluate.
void addShortcuts(Shop &shop, QWidget &window, const std::shared_ptr<LivingScript> &script,
                  const QString &file) {
    static const QRegularExpression plainName("\\A[A-Za-z_$][\\w$]*\\z");
    for (int i = 1; i <= 5; ++i) {
        const QString entry = window.property("pshortcut" + QByteArray::number(i)).toString();
        // The first blank entry ends the list: with 1 and 3 filled and 2 blank, only 1 is offered.
        if (entry.trimmed().isEmpty()) break;
        // An entry "Print@printList" shows Print and calls printList(). The captured pointer keeps
        // engine and controls alive as long as the action, a child of the window. The name is
        // tested at the click, so a wrong one doesn't stop the other entries from appearing.
        const auto call = [script, file, command = entry.section(u'@', 1).trimmed()] {
            if (!plainName.match(command).hasMatch())
                throw ScriptError(text("這不是函式的名稱:", "this is no name of a function: ") + command);
            runScript(script->engine, command + "()", file);
        };
        auto *action = new QAction(entry.section(u'@', 0, 0), &window);
        action->setObjectName("pshortcut");
        QObject::connect(action, &QAction::triggered, action,
                         [&shop, file, call] { tried(shop, file, call); });
    }
}
}

void shareScript(QWidget &window, const QString &owner) { window.setProperty("script", owner); }

// Nothing is restored here, so the script's changes stay, but its engine ends with the call.
void runScriptOn(const Shop &shop, QWidget &window, const QString &file) {
    ScriptWindow controls(window);
    QJSEngine engine;
    run(engine, controls, shop, readScript(file), file, std::chrono::seconds(5));
}

void runWindowScript(Shop &shop, QWidget &window) {
    if (window.objectName().isEmpty()) return;
    const QString owner = window.property("script").toString();
    const QString file = findScript(shop, "Scr_" + (owner.isEmpty() ? window.objectName() : owner));
    if (file.isEmpty()) return;
    const auto script = std::make_shared<LivingScript>(window);
    tried(shop, file, [&] {
        run(script->engine, script->controls, shop, readScript(file), file, std::chrono::seconds(5));
    });
    addShortcuts(shop, window, script, file);
}

std::vector<ScriptName> scriptNames(const QWidget &window) {
    std::vector<ScriptName> fields, buttons;
    for (QWidget *widget : window.findChildren<QWidget *>()) {
        const QString name = widget->objectName();
        if (name.isEmpty() || name.contains(u'_')) continue; // parts of a field
        const bool button = widget->inherits("QAbstractButton");
        if (!button && !window.findChild<QLabel *>(name + "_caption")) continue;
        // Text from the first & on is left out: "Save&S" is listed as Save, while "&Save" gives an
        // empty caption and is skipped. A button needs at least two characters, another control
        // one.
        const QString caption = ScriptControl(widget, nullptr).caption().section(u'&', 0, 0);
        if (caption.size() > (button ? 1 : 0)) (button ? buttons : fields).push_back({name, caption});
    }
    fields.insert(fields.end(), buttons.begin(), buttons.end());
    return fields;
}

QPixmap previewScript(const Shop &shop, QWidget &window, const QString &script, const QString &file) {
    ScriptWindow controls(window);
    // Declared between controls and engine, so it runs after the engine is gone and while controls
    // still exists, on a throw as well. The picture is taken before that, as the return value is
    // made first.
    const auto restore = qScopeGuard([&] { controls.restore(); });
    QJSEngine engine;
    run(engine, controls, shop, script, file, std::chrono::seconds(1)); // it may be half typed
    return window.grab();
}

#include "window_script.moc"
