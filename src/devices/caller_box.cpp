/*
 * Talks to the caller box through its maker's library. A Connection starts the device and frees it
 * again, while takeCall reads and clears the call of one line, through a library that its caller
 * provides.
 */
#include "devices/caller_box.h"
#include "core/shop.h"
#include "devices/maker_library.h"

namespace caller_box {
std::unique_ptr<MakerLibrary> library(const Shop &shop) {
    return shop.settings.on(Setting::cid_enabled) ? installedLibrary(shop, "AD101Device.dll") : nullptr;
}

Connection::Connection(const Shop &shop, const std::function<int()> &windowHandle)
    : m_library(library(shop)) {
    if (!m_library) return;
    const QString notReady = "W來電顯示設備未正確連接,無法啟動來電精靈功能";
    try {
        if (m_library->call("AD101_InitDevice", {windowHandle()}) == 1)
            m_library->call("AD101_GetDevice");
        else
            shop.messages.msgbox(notReady);
    } catch (const DeviceError &error) {
        // m_library stays set after a failed start, so the destructor still calls
        // AD101_FreeDevice.
        shop.messages.msgbox(notReady + '\n' + error.text());
    }
}

Connection::~Connection() {
    try {
        if (m_library) m_library->call("AD101_FreeDevice");
    } catch (const DeviceError &error) {
        qWarning("%s", error.what()); // the program ends, and nobody is there to be told
    }
}

std::optional<QString> takeCall(MakerLibrary &library, int line) {
    QByteArray number(250, ' '), name(128, ' '), time(128, ' ');
    if (library.call("AD101_GetCallerID", {line, &number, &name, &time}) <= 0) return std::nullopt;
    // Cleared for a withheld number too, or the same call would be taken again.
    library.call("AD101_ClearCallerID", {line});
    QString telephone = QString::fromLatin1(number.constData()).trimmed();
    // One sign that is no digit is dropped: "0223456789D" becomes "0223456789".
    if (!telephone.isEmpty() && !telephone.back().isDigit()) telephone.chop(1); // the exchange's end mark
    return telephone;
}
}
