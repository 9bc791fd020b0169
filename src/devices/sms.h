#pragma once
#include "core/devices.h"
#include "core/shop.h"

/// Throws DeviceError when the chosen gateway isn't served or its host isn't set up: the named setting
/// smshost, "name" for port 9600 or "name:port".
void checkSmsGateway(const Settings &settings);

/// Asks a page of the gateway, such as "SmQueryGet.asp", with the account, its password and `more` keys.
/// Throws DeviceError.
QByteArray askSmsGateway(const Settings &settings, Devices &devices, const QByteArray &page,
                         const QList<std::pair<QByteArray, QString>> &more = {}, const Waiting &waiting = {});

/// Returns when the gateway has the request; what it makes of it isn't read. Throws DeviceError.
void sendSms(Shop &shop, const QString &mobile, const QString &text, const Waiting &waiting = {});
