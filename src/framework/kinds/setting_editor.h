#pragma once
#include "framework/kinds/settings_page.h"
#include <QWidget>

class QLineEdit;

/// One control of a settings page on the screen. It writes only what its user changed, so a value that it
/// can't show, such as a digit beyond its options, stays as it is.
class SettingEditor : public QWidget {
    Q_OBJECT
public:
    /// `draft` is shared by all editors of the window.
    SettingEditor(const Desk &desk, const SettingControl &control, Settings &draft);

    QString name() const { return m_editor->objectName(); } ///< of its setting; empty when it has none
    /// Shows what the draft says now.
    void follow();
    /// Takes a changed entry into the draft, or stores it in its table. False when that failed, which the
    /// user was told.
    bool take();
    /// Sets its setting in `settings` if the draft no longer has it as `before` had.
    void carry(const Settings &before, Settings &settings) const;

signals:
    void changed(); ///< the draft has changed

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    QWidget *makeEditor();
    QLineEdit *makeBox();
    int bytes() const;
    const schema::Field *storedField() const; ///< nullptr for a setting
    QString exact(const Settings &settings) const;
    QString shownText() const;
    void set(Settings &settings, const QString &value) const;
    QString entry() const;
    void put(const QString &value);
    void edit();
    void choose();
    void store(const QString &value);

    const Desk m_desk;
    const SettingControl &m_control;
    Settings &m_draft;
    QWidget *m_editor;
    QString m_entry;                ///< as it was last shown or taken
    std::optional<QString> m_exact; ///< the value of the draft at that time
    qint64 m_row = 0;               ///< of a stored field; 0 while the table has none
    bool m_shown = true, m_storing = false;
};
