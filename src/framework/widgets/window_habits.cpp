#include "framework/widgets/window_habits.h"
#include "core/format.h"
#include "core/shop.h"
#include "framework/widgets/help.h"
#include "framework/widgets/theme.h"
#include <QKeyEvent>
#include <QLabel>
#include <QRegularExpression>
#include <QScreen>
#include <QStatusBar>
#include <QTimer>

namespace {
class Habits : public QObject {
public:
    Habits(const Shop &shop, QWidget &window) : QObject(&window), m_shop(shop), m_window(window) {
        window.installEventFilter(this);
    }

private:
    bool eventFilter(QObject *window, QEvent *event) override {
        if (event->type() == QEvent::Show && !event->spontaneous()) place();
        if (event->type() != QEvent::KeyPress) return false;
        const int key = static_cast<QKeyEvent *>(event)->key();
        if (key >= Qt::Key_F5 && key <= Qt::Key_F12) return goToTarget(key - Qt::Key_F1 + 1);
        if (key != Qt::Key_F1) return false;
        window->event(event); // a window may have its own use for the key
        if (!event->isAccepted()) showHelp(m_shop, m_window);
        event->accept();
        return true;
    }

    void place() {
        const int anchor = m_window.property("pxytype").toInt();
        const auto named = [&](const char *side) {
            return m_shop.settings.named(side + QString::number(anchor)).toInt();
        };
        if (anchor >= 1 && anchor <= 4) m_window.move(named("left"), named("top"));
        if (anchor == 5) m_window.move(m_window.screen()->geometry().center() - m_window.rect().center());
    }

    bool goToTarget(int key) {
        const QString name =
            m_window.property("pfocus_f" + QByteArray::number(key)).toString().section(u'.', -1);
        if (name.isEmpty()) return false;
        for (QWidget *control : m_window.findChildren<QWidget *>())
            if (!control->objectName().compare(name, Qt::CaseInsensitive) && control->isVisible()) {
                control->setFocus(Qt::ShortcutFocusReason);
                break;
            }
        return true;
    }

    const Shop &m_shop;
    QWidget &m_window;
};

/// Lies in a margin below the window's own layout.
class StatusBar : public QStatusBar {
public:
    StatusBar(const Shop &shop, QWidget &window) : QStatusBar(&window), m_shop(shop) {
        setSizeGripEnabled(false);
        setContentsMargins(theme::px(10), 0, theme::px(10), 0);
        addWidget(theme::label(window.windowTitle(), "caption"), 1);
        addPermanentWidget(m_state);
        window.setContentsMargins(0, 0, 0, sizeHint().height());
        window.installEventFilter(this);
        startTimer(1000);
        timerEvent(nullptr);
    }

private:
    void timerEvent(QTimerEvent *) override {
        const QDateTime now = m_shop.clock.now();
        const Session &session = m_shop.session;
        m_state->setText(QStringList{session.userName, session.shift, dateText(m_shop.settings, now.date()),
                                     now.toString("HH:mm")}
                             .join("   ")
                             .trimmed());
    }
    bool eventFilter(QObject *, QEvent *event) override {
        if (event->type() == QEvent::Resize) {
            const QWidget *window = parentWidget();
            const int height = window->contentsMargins().bottom();
            setGeometry(0, window->height() - height, window->width(), height);
        }
        return false;
    }

    const Shop &m_shop;
    QLabel *m_state = theme::label({}, "caption");
};
}

void setHabits(QWidget &window, const WindowHabits &habits) {
    window.setProperty("pxytype", habits.pxytype);
    for (int i = 0; i < habits.pfocus.size(); ++i)
        window.setProperty("pfocus_f" + QByteArray::number(i + 5), habits.pfocus[i]);
    for (int i = 0; i < habits.pshortcut.size(); ++i)
        window.setProperty("pshortcut" + QByteArray::number(i + 1), habits.pshortcut[i]);
    window.setProperty("ptopic", habits.ptopic);
    window.setProperty("pdelask", habits.pdelask);
}

bool isHabit(const QString &name) {
    static const QRegularExpression names("^(pxytype|pfocus_f([5-9]|1[0-2])|pshortcut[1-5]|ptopic|pdelask)$");
    return names.match(name).hasMatch();
}

void followHabits(const Shop &shop, QWidget &window) { new Habits(shop, window); }

void addStatusBar(const Shop &shop, QWidget &window) {
    if (shop.settings.on(Setting::ui_status_bar)) new StatusBar(shop, window);
}
