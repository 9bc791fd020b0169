#include "framework/paper/layout_file.h"
#include "base/paths.h"
#include "core/devices.h"
#include "core/shop.h"
#include "framework/paper/report_print.h"
#include <QFile>
#include <QPrinter>

static QString fileOf(const Shop &shop, const QString &name) {
    const QString own = ownLayout(shop, name);
    return QFile::exists(own) ? own : ":/rpt/" + name.toLower() + ".json";
}

QString ownLayout(const Shop &shop, const QString &name) {
    const QString found = findFile(shop.folder.filePath("rpt"), name + ".json");
    return found.isEmpty() ? shop.folder.filePath("rpt/" + name + ".json") : found;
}

ReportLayout layoutNamed(const Shop &shop, const QString &name) {
    const QByteArray source = layoutSource(shop, name);
    if (source.isEmpty()) throw LayoutError(QStringLiteral("沒有列印格式 %1").arg(name));
    try {
        return ReportLayout::read(source);
    } catch (const LayoutError &error) {
        throw LayoutError(QStringLiteral("列印格式 %1：%2").arg(name, error.text()));
    }
}

QByteArray layoutSource(const Shop &shop, const QString &name) {
    QFile file(fileOf(shop, name));
    return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
}

bool hasLayout(const Shop &shop, const QString &name) { return QFile::exists(fileOf(shop, name)); }

void printLayout(Shop &shop, const QString &printer, const QString &title, const QString &layout, Rows rows,
                 Row values) {
    Report report(layoutNamed(shop, layout), std::move(rows), std::move(values), shop.folder.path());
    printReport(report, *shop.devices.openPrinter(printer, title));
}
