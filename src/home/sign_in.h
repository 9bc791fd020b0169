#pragma once
#include "core/session.h"
#include "devices/caller_box.h"
#include "framework/widgets/desk.h"
#include <QWidget>

class QLabel;
class QLineEdit;

/// The home screen of the whole run: who works, in which shift, at the till or in the back office.
class SignInWindow : public QWidget {
    Q_OBJECT
public:
    explicit SignInWindow(const Desk &desk);

signals:
    void finished(); ///< the program ends

protected:
    void keyPressEvent(QKeyEvent *event) override;
    void closeEvent(QCloseEvent *event) override;
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    QWidget *entries();
    QWidget *keypad();
    void askForShift();
    void chooseShift();

    std::optional<Session> check();
    void refuse(QLineEdit *field, const QString &message);
    void signIn(const Session &session);
    void openCounter();
    void openBackOffice();
    void backUp();
    void quit(const QString &control);

    Desk m_desk;
    std::optional<caller_box::Connection> m_callerBox;
    QLineEdit *m_shift, *m_account, *m_password;
    QLineEdit *m_target; ///< of the keypad
};
