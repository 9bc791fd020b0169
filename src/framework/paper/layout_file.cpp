/*
 * Finds the layout for a name, reads it and prints rows with it. The installation's own file goes
 * before the built-in one, and fileOf() makes that choice for layoutSource() and hasLayout()
 * alike. Printing joins the layout with rows and values that have passed through
 * withoutHiddenFields(). Two helpers prepare what forms need: the decimals as named values, and
 * blank lines up to the end of the page.
 */
#include "framework/paper/layout_file.h"
#include "core/devices.h"
#include "core/hidden_fields.h"
#include "core/search_path.h"
#include "core/shop.h"
#include "framework/paper/report_print.h"
#include "store/rows.h"
#include <QFile>
#include <QPrinter>

static QString fileOf(const Shop &shop, const QString &name) {
    const QString own = ownLayout(shop, name);
    return QFile::exists(own) ? own : ":/rpt/" + name.toLower() + ".json";
}

/// A picture that the layout names without a folder may lie on the search path.
static ReportLayout withPicturesFound(const Shop &shop, ReportLayout layout) {
    // Pointers to the bands of the layout itself, not copies, so that the paths found below end up
    // in what is returned.
    std::vector<ReportBand *> bands{&layout.title, &layout.pageHeader, &layout.detail, &layout.summary,
                                    &layout.pageFooter};
    for (ReportGroup &group : layout.groups) bands.insert(bands.end(), {&group.header, &group.footer});
    for (ReportBand *band : bands)
        for (ReportItem &item : band->items)
            if (item.kind == ReportItem::Picture && item.text.parts.size() == 1)
                if (const QString found = findOnPath(shop, item.text.parts[0].plain); !found.isEmpty())
                    item.text.parts[0].plain = found;
    return layout;
}

// The result need not exist: where the search finds nothing, it is the path in the shop's folder
// at which an own layout would lie.
QString ownLayout(const Shop &shop, const QString &name) {
    const QString found = findOnPath(shop, name + ".json", "rpt");
    return found.isEmpty() ? shop.folder.filePath("rpt/" + name + ".json") : found;
}

ReportLayout layoutNamed(const Shop &shop, const QString &name) {
    const QByteArray source = layoutSource(shop, name);
    if (source.isEmpty()) throw LayoutError(QStringLiteral("沒有列印格式 %1").arg(name));
    try {
        return withPicturesFound(shop, ReportLayout::read(source));
    } catch (const LayoutError &error) {
        // The reader gets only the source, so the layout's name is put before its message here.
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
    Report report(layoutNamed(shop, layout), withoutHiddenFields(shop, std::move(rows)),
                  withoutHiddenFields(shop, {std::move(values)}).front(), shop.folder.path());
    printReport(report, *shop.devices.openPrinter(printer, title));
}

Row decimalValues(const Settings &settings) {
    return {{"cqtydec", settings.number(Setting::sys_qty_decimals)},
            {"cpridec", settings.number(Setting::sys_price_decimals)},
            {"camodec", settings.number(Setting::sys_amount_decimals)}};
}

void fillLastPage(Rows &lines) {
    constexpr size_t linesOnPage = 10;
    const size_t used = lines.size();
    // A full page needs nothing, and an empty list must leave here, before front().
    if (used % linesOnPage == 0) return;
    // 13 lines become 20, and the mark goes into lines[13], the first blank one.
    lines.resize(used + linesOnPage - used % linesOnPage, blankLike(lines.front()));
    lines[used].set("goodno", "***以下空白***");
}
