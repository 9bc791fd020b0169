#pragma once
#include "core/shop.h"
#include <QStringList>

/// The printer for two-part invoices on a roll, at a serial port.
namespace roll {
constexpr int width = 24; ///< of a line, in Big5 bytes

struct Invoice {
    Row seller;                     ///< of company; on top of every page where the shop wants it
    std::vector<QStringList> pages; ///< the lines of each; empty ones aren't printed
    bool feeds = true;              ///< the RPU-420 is fed to the foot of the form before it cuts
};

/// Why the printer that the settings name can't be driven here, as msgbox takes it. Ask before a number is
/// taken for it.
std::optional<QString> refusal(const Shop &shop);
/// Throws DeviceError.
void print(const Shop &shop, const Invoice &invoice);

int port(const Settings &settings);
/// The byte with which the printer tells its state; 0 when it is silent. Throws DeviceError.
int status(const Shop &shop, int port, bool handshake = false);
/// Whether the printer answers with the status byte that means ready, where the settings ask for this check.
/// An open drawer changes the byte.
bool isReady(const Shop &shop);

/// The library of the TP-7688, where that is the shop's printer; else empty.
QString libraryName(const Settings &settings);
/// Opens the drawer that hangs on a TP-7688. False when its library is missing. Throws DeviceError.
bool openDrawer(const Shop &shop, int port);
}

/// The text without the characters that a printer would take for commands.
QString printable(QString text);
void makePrintable(Row &row); ///< all texts in it
