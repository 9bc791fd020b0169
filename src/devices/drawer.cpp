/*
 * Opens the cash drawer by sending a pulse along the first way that the settings allow: the
 * printer for electronic invoices, the receipt printer, or a port, behind which the invoice
 * printer may stand. Errors of the devices become a DeviceResult, so a sale can go on without the
 * drawer.
 */
#include "devices/drawer.h"
#include "core/shop.h"
#include "devices/invoice_printer.h"

namespace {
// The length is given because the pulse contains a zero byte, at which a plain string would end.
const QByteArray standardPulse("\x1Bp\0\x32\xFA", 5);
const QByteArray ownPulse("\x1Bp0 \x32\xFA", 6);

DeviceResult throughPrinter(Shop &shop, Setting printer, const QByteArray &pulse) {
    const QString name = shop.settings.text(printer);
    if (name.isEmpty()) return DeviceResult::notWanted();
    shop.devices.printRaw(name, pulse);
    return {};
}

DeviceResult open(Shop &shop, DrawerFor caller) {
    const Settings &settings = shop.settings;
    if (!settings.on(Setting::drawer_enabled)) return DeviceResult::notWanted();
    if (settings.on(Setting::einv_print_format) && settings.on(Setting::drawer_on_einv_printer)) {
        const bool standard = settings.is(Setting::einv_printer_model, '0');
        return throughPrinter(shop, Setting::einv_printer, standard ? standardPulse : ownPulse);
    }
    if (settings.number(Setting::drawer_via_printer) != 0) {
        if (!settings.on(Setting::prt_receipt1_enabled)) return DeviceResult::notWanted();
        return throughPrinter(shop, Setting::prt_receipt1_name, ownPulse);
    }
    const int port = std::max(settings.number(Setting::drawer_port), 1);
    // A prepayment skips this branch and sends the pulse straight to the port.
    if (caller != DrawerFor::Prepayment && settings.is(Setting::inv_printer_model, '2')) {
        if (!settings.on(Setting::inv_printer_two_part)) return DeviceResult::notWanted();
        // False means that the library is missing. The result then carries no text, and
        // openDrawerByKey puts its general one in.
        return roll::openDrawer(shop, port) ? DeviceResult() : DeviceResult::failed({});
    }
    shop.devices.openPort(port, {})->write(ownPulse);
    return {};
}
}

DeviceResult openDrawer(Shop &shop, DrawerFor caller) {
    try {
        return open(shop, caller);
    } catch (const DeviceError &error) {
        return DeviceResult::failed(QStringLiteral("錢櫃無法開啟:") + error.text());
    }
}

void openDrawerByKey(Shop &shop) {
    const DeviceResult result = openDrawer(shop, DrawerFor::Sale);
    if (result.state == DeviceResult::NotWanted) shop.messages.msgbox("S 尚未啟用錢櫃");
    if (result.state == DeviceResult::Failed)
        shop.messages.msgbox("W" + (result.problem.isEmpty() ? "錢櫃無法開啟" : result.problem));
}
