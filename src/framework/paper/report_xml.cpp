#include "framework/paper/report_xml.h"
#include <QJsonArray>
#include <QXmlStreamReader>

/// Reads to the end of the element that was just begun.
static QJsonValue contentOf(QXmlStreamReader &reader, int depth) {
    constexpr int deepest = 8;
    if (depth > deepest) reader.raiseError("too deep");
    QString text;
    QJsonArray items;
    QJsonObject members;
    while (!reader.atEnd() && reader.readNext() != QXmlStreamReader::EndElement) {
        if (reader.isCharacters()) text += reader.text();
        if (!reader.isStartElement()) continue;
        const QString name = reader.name().toString();
        const QJsonValue content = contentOf(reader, depth + 1);
        if (name == "item")
            items.append(content);
        else
            members[name] = content;
    }
    return !items.isEmpty() ? QJsonValue(items) : !members.isEmpty() ? QJsonValue(members) : QJsonValue(text);
}

QJsonObject documentFromXml(const QByteArray &xml) {
    QXmlStreamReader reader(xml);
    if (!reader.readNextStartElement() || reader.name() != u"report") return {};
    const int version = reader.attributes().value("version").toInt();
    QJsonObject document = contentOf(reader, 0).toObject();
    document["report"] = version;
    return reader.hasError() ? QJsonObject() : document;
}
