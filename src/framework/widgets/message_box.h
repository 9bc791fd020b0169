#pragma once
#include "core/messages.h"
#include <QPointer>

/// Messages as boxes on the screen, above the window in use.
class MessageBoxes : public Messages {
public:
    ~MessageBoxes() override;
    Answer msgbox(const QString &text) override;

private:
    class StatusLine;
    QPointer<StatusLine> m_status;
};
