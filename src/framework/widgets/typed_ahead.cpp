#include "framework/widgets/typed_ahead.h"
#include "framework/widgets/window_care.h"
#include <QAbstractButton>
#include <QAbstractEventDispatcher>
#include <QAbstractItemView>
#include <QApplication>
#include <QDeadlineTimer>
#include <QKeyEvent>
#include <QPointer>
#include <QThread>

/// Offers a key to the shortcuts, as Qt does before it types the key. QtTest declares it in the same way.
Q_GUI_EXPORT bool qt_sendShortcutOverrideEvent(QObject *, ulong time, int key, Qt::KeyboardModifiers,
                                               const QString &text, bool repeats, ushort count);

bool endsCode(const QKeyEvent *key) {
    return key->key() == Qt::Key_Return || key->key() == Qt::Key_Enter || key->key() == Qt::Key_Tab;
}

bool isPrinted(const QKeyEvent *key) { return !key->text().isEmpty() && key->text()[0].isPrint(); }

bool isAtTill(const QWidget *window) {
    while (window->parentWidget() && !window->property("till").toBool())
        window = window->parentWidget()->window();
    return window->property("till").toBool();
}

TypedAhead::TypedAhead() = default;
TypedAhead::~TypedAhead() = default;

void TypedAhead::keep(const QKeyEvent &key) { m_keys.emplace_back(key.clone()); }

void TypedAhead::dropLast(qsizetype characters) {
    for (; characters > 0 && !m_keys.empty(); m_keys.pop_back())
        characters -= m_keys.back()->text().size(); // the Shift key has none
}

void TypedAhead::giveSoon(QObject *context, const std::function<void(QWidget *)> &collect) {
    const auto giveNow = [=, this] {
        give(collect);
        // A key has closed the dialog, and the others are meant for the window behind it.
        if (!m_keys.empty()) return giveSoon(context, [](QWidget *) {});
        missed = false;
    };
    QObject::connect(QAbstractEventDispatcher::instance(), &QAbstractEventDispatcher::aboutToBlock, context,
                     giveNow, Qt::SingleShotConnection);
}

/// A message must be read before it is answered, and so must a list that an entry has brought up.
bool TypedAhead::wantsReading(const QWidget &front) const {
    const QWidget *focus = front.focusWidget();
    return qobject_cast<const QAbstractButton *>(focus) ||
           (afterEntry && qobject_cast<const QAbstractItemView *>(focus));
}

/// Drops the keys. The codes among them were meant for the till, and count as missed, however slowly they
/// came.
void TypedAhead::missCodes(QWidget *front) {
    QString code;
    for (const auto &key : std::exchange(m_keys, {})) {
        if (isPrinted(key.get())) code += key->text();
        if (!endsCode(key.get())) continue;
        if (code.size() >= shortestCode) tellMissedScan(front, code);
        code.clear();
    }
}

void TypedAhead::give(const std::function<void(QWidget *)> &collect) {
    const QPointer<QWidget> front = QApplication::activeModalWidget();
    const auto isFront = [&] { return front && front == QApplication::activeModalWidget(); };
    // Its shortcuts are dead until it has the keyboard, and Qt would drop the keys that arrive.
    for (const QDeadlineTimer longest(300); isFront() && !front->isActiveWindow() && !longest.hasExpired();) {
        QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
        QThread::msleep(1);
    }
    if (isFront()) collect(front);
    if (!front || !isAtTill(front)) m_keys.clear();
    // A key that pays must not store a sale without the goods that were missed before it.
    const bool lacksGoods = missed && front && front->property("till").toBool();
    if (lacksGoods || (front && wantsReading(*front))) missCodes(front);
    while (isFront() && !m_keys.empty()) {
        const std::unique_ptr<QKeyEvent> key = std::move(m_keys.front());
        m_keys.erase(m_keys.begin());
        QWidget *focus = front->focusWidget() ? front->focusWidget() : front.get();
        if (!qt_sendShortcutOverrideEvent(focus, key->timestamp(), key->key(), key->modifiers(), key->text(),
                                          key->isAutoRepeat(), 1))
            QCoreApplication::sendEvent(focus, key.get());
    }
}
