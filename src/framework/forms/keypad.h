#pragma once
#include "framework/widgets/desk.h"
#include <QStringList>
#include <QWidget>

class Form;
class Key;
class NumberPad;
class QLineEdit;

/// What differs between the windows that show the keys.
struct KeypadSpec {
    enum Target {
        EntryLine, ///< all keys work on a line of their own; "取回" gives its text to the field
        Focus,     ///< the same, but "←" and "－" go to whatever has the focus
        Field      ///< no such line: the keys work on the field itself
    };
    Target target = EntryLine;
    /// Up to four keys that replace the text by their caption.
    QStringList words = {};
};

/// The keys of a touch screen, for the texts, numbers and dates of a form. They serve the field that was
/// entered last, and take no focus.
class Keypad : public QWidget {
public:
    Keypad(const Desk &desk, Form &form, const KeypadSpec &spec = {});

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    void addTextKeys(NumberPad &pad);
    void addEntryKeys(NumberPad &pad);
    void serve(const QString &column);
    QLineEdit *line() const; ///< that the keys change; nullptr before a field was entered
    void press(int key, const QString &text, bool atFocus = false);
    void write(const QString &text);
    void append(const QString &text);
    void step(int letters);
    void takeBack();
    void enterLine();
    void lookUpPhrase();

    Desk m_desk;
    Form &m_form;
    const KeypadSpec m_spec;
    std::string m_column;         ///< the field that is served
    QString m_caption;            ///< that field's caption, which also names its phrases
    QString m_served;             ///< what the line got from the field, or has entered there
    QString m_group = "共用片語"; ///< phrases that the entry line offers
    QLineEdit *m_entry = nullptr;
    Key *m_letter = nullptr;
};
