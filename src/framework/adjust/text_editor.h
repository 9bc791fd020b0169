#pragma once
#include "framework/widgets/desk.h"
#include <QDialog>
#include <QTimer>

class QLabel;
class QPlainTextEdit;

/// What a text editor works on. Both functions throw what is wrong with the text, in words for its writer.
struct EditedText {
    QString title;
    QString text;
    /// Called after every pause in typing. It checks the text and may show what comes of it in `preview`.
    std::function<void(const QString &text)> tryOut = {};
    std::function<void(const QString &text)> save = {};
    QWidget *preview = nullptr; ///< beside the text
    /// What can be put into the text with a touch: caption and text.
    std::vector<std::pair<QString, QString>> pieces = {};
};

/// Edits a script or a layout of the installation. It has no script itself, which could lock its writer out.
/// What is wrong is said while it is typed; only a text that save() takes ends the editing.
class TextEditor : public QDialog {
public:
    TextEditor(const Desk &desk, const EditedText &work);

protected:
    void reject() override; ///< asks before what was typed is lost

private:
    QWidget *makeSide();
    void tryOut();
    void save();
    void tell(const QString &problem);
    void goToLine(int line);

    Desk m_desk;
    const EditedText m_work;
    QPlainTextEdit *m_text;
    QLabel *m_told, *m_place;
    QTimer m_pause;
};
