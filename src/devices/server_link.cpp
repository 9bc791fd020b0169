#include "devices/server_link.h"
#include "core/shop.h"
#include "framework/widgets/background.h"

std::unique_ptr<Server> signOn(Shop &shop, const ServerLogin &login) try {
    std::unique_ptr<Server> server;
    inBackground([&] { server = shop.devices.openServer(login); });
    return server;
} catch (const DeviceError &error) {
    qWarning("no connection to %s: %s", qUtf8Printable(login.host), error.what());
    return nullptr;
}

void testConnection(Shop &shop, const ServerLogin &login) {
    shop.messages.msgbox("C連結登入SQL SERVER 中...........");
    shop.messages.msgbox(signOn(shop, login) ? "S通道測試成功" : "W通道無法建立,測試失敗");
}
