#pragma once
#include <QJsonObject>

/// A report document in its XML form, as the object that an RPD file holds: <report> with an element for each
/// of its members, and an <item> for each entry of a list. Empty when the text is no such document.
QJsonObject documentFromXml(const QByteArray &xml);
