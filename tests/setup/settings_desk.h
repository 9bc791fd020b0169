#pragma once
#include "framework/widgets/option_group.h"
#include "support/test_desk.h"
#include <QAbstractButton>
#include <QLineEdit>
#include <QStackedWidget>

/// Works in a settings window as its user does. Controls are named after their settings.
struct SettingsUser {
    QWidget &window;

    /// On the page in sight if it is there; else its page is turned to.
    template<class Widget = QWidget>
    Widget &control(const QString &name) const {
        const QList<Widget *> found = window.findChildren<Widget *>(name);
        if (found.isEmpty()) throw std::out_of_range("no control " + name.toStdString());
        for (Widget *each : found)
            if (each->isVisible()) return *each;
        if (const auto *pages = window.findChild<QStackedWidget *>())
            for (int page = 0; page < pages->count(); ++page)
                if (pages->widget(page)->isAncestorOf(found.front())) turnTo(page + 1);
        return *found.front();
    }
    void turnTo(int page) const { touch(*window.findChild<QWidget *>(QString("Page%1").arg(page))); }

    /// The visible button, tick or option with this caption; nullptr when there is none.
    QAbstractButton *button(const QString &caption, const QWidget *within = nullptr) const {
        for (QAbstractButton *each : (within ? within : &window)->findChildren<QAbstractButton *>())
            if (each->isVisible() && each->text() == caption) return each;
        return nullptr;
    }
    void push(const QString &caption, const QWidget *within = nullptr) const {
        QAbstractButton *found = button(caption, within);
        ASSERT_TRUE(found) << caption.toStdString();
        touch(*found);
    }
    void click(const QString &name) const { touch(control(name)); }
    void choose(const QString &name, const QString &option) const { push(option, &control(name)); }
    QString chosen(const QString &name) const { return control<OptionGroup>(name).value(); }

    /// In place of what stands there, character by character.
    void enter(const QString &name, const QString &text) const {
        QLineEdit &box = control<QLineEdit>(name);
        box.setFocus();
        box.selectAll();
        box.del();
        for (QChar sign : text) box.insert(sign);
    }
    QString shown(const QString &name) const { return control<QLineEdit>(name).text(); }

    void save() const { push("確定"); }
    void cancel() const { press(window, Qt::Key_Escape); }

private:
    static void touch(QWidget &widget) {
        QCoreApplication::processEvents(); // a page is laid out when it is first seen
        QTest::mouseClick(&widget, Qt::LeftButton, {}, {10, widget.height() / 2});
    }
};

/// In the window that the next step opens.
inline void asUser(const std::function<void(const SettingsUser &)> &steps) {
    inDialog([steps](QWidget &window) { steps({window}); });
}
