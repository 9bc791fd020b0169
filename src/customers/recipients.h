#pragma once
#include "core/devices.h"
#include "framework/forms/form_field.h"
#include "framework/widgets/desk.h"

/// Sends the message to one address or number. Throws DeviceError.
using SendToOne = std::function<void(const QString &contact, const Waiting &waiting)>;

/// A way to reach many customers or suppliers with one message.
struct Channel {
    const char *contact, *contactCaption; ///< the field of their records that tells where to
    std::vector<FormField> message;       ///< what is typed
    const char *button;
    /// Looks at what was typed and at the settings before anything is sent. Throws what speaks against it.
    std::function<SendToOne(Shop &shop, const Row &typed)> prepare;
    const char *sending, *done;
    bool failsForAll = false; ///< any failure but a MailRefused ends the run
};

struct RecipientsSpec {
    enum Who { Customers, Suppliers };

    const char *name, *title;
    Who who;
    Channel channel;
    const char *tick = "通知"; ///< caption of the last column
};

/// A window in which recipients are listed by code, address and birthday, ticked, and sent one message.
void addRecipientsWindow(WindowTable &windows, const RecipientsSpec &spec);
