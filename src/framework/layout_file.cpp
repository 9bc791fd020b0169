#include "framework/layout_file.h"
#include "core/devices.h"
#include "core/shop.h"
#include "framework/report_print.h"
#include <QFile>
#include <QPrinter>

namespace {
QString fileOf(const Shop &shop, const QString &name) {
    const QString own = shop.folder.filePath("rpt/" + name + ".json");
    return QFile::exists(own) ? own : ":/rpt/" + name + ".json";
}
}

ReportLayout layoutNamed(const Shop &shop, const QString &name) {
    QFile file(fileOf(shop, name));
    if (!file.open(QFile::ReadOnly)) throw LayoutError(QStringLiteral("沒有列印格式 %1").arg(name));
    try {
        return ReportLayout::read(file.readAll());
    } catch (const LayoutError &error) {
        throw LayoutError(QStringLiteral("列印格式 %1：%2").arg(name, error.text()));
    }
}

bool hasLayout(const Shop &shop, const QString &name) { return QFile::exists(fileOf(shop, name)); }

void printLayout(Shop &shop, const QString &printer, const QString &title, const QString &layout, Rows rows,
                 Row values) {
    Report report(layoutNamed(shop, layout), std::move(rows), std::move(values), shop.folder.path());
    printReport(report, *shop.devices.openPrinter(printer, title));
}
