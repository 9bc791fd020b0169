#pragma once
#include "base/text_error.h"
#include <QString>

/// A rule of the shop says no. The text is for the user and begins with a kind letter, see Messages.
class Refusal : public TextError {
public:
    using TextError::TextError;
};

/// The answer to a message.
enum class Answer { None = 0, Ok = 1, Cancel = 2, Abort = 3, Retry = 4, Ignore = 5, Yes = 6, No = 7 };

/// How the program speaks to its user. The first letter of a text, its kind letter, isn't shown and chooses
/// the kind of box: S information, W stop, X stop with OK/Cancel, Y Yes/No, N Yes/No for what can't be
/// undone: Enter says No, Z Yes/No/Cancel, R Retry/Cancel, I Abort/Retry/Ignore, D wait for a key, C status
/// without waiting. An empty text takes a status away.
class Messages {
public:
    virtual ~Messages() = default;
    virtual Answer msgbox(const QString &text) = 0;
    /// Hears of a mistake in the program itself before the user is told, so that a test can fail on it.
    virtual void ownFault(const QString & /*technical*/) {}
    bool ask(const QString &text) { return msgbox(text) == Answer::Yes; }
};
