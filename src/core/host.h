#pragma once
#include <QString>

/// The machine on which this station runs.
namespace host {
QString name();
/// The machine's IPv4 address in the shop's network; empty without a network.
QString address();
/// Whether the program is shown on another machine, through a remote desktop.
bool isRemoteSession();
}
