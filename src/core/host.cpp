#include "core/host.h"
#include <QNetworkInterface>
#include <QSysInfo>

QString host::name() { return QSysInfo::machineHostName(); }

QString host::address() {
    for (const QNetworkInterface &card : QNetworkInterface::allInterfaces()) {
        if (!(card.flags() & QNetworkInterface::IsRunning) || card.flags() & QNetworkInterface::IsLoopBack)
            continue;
        for (const QNetworkAddressEntry &entry : card.addressEntries())
            if (entry.ip().protocol() == QAbstractSocket::IPv4Protocol && !entry.ip().isLinkLocal())
                return entry.ip().toString();
    }
    return {};
}

bool host::isRemoteSession() {
    return qEnvironmentVariableIsSet("XRDP_SESSION") || qEnvironmentVariableIsSet("SSH_CONNECTION");
}
