#include "framework/printing/report_output.h"
#include "base/text.h"
#include "core/accounts.h"
#include "core/attempt.h"
#include "core/enough_memory.h"
#include "core/format.h"
#include "core/hidden_fields.h"
#include "core/lookup.h"
#include "framework/paper/layout_fields.h"
#include "framework/paper/layout_file.h"
#include "framework/printing/preview.h"
#include "framework/printing/report_export.h"
#include "framework/printing/report_printer.h"
#include "framework/widgets/progress.h"
#include <QHash>
#include <algorithm>

Row usualValues(const Shop &shop) {
    const Settings &settings = shop.settings;
    const QDateTime now = shop.clock.now();
    const Row values{
        {"shop", settings.named("title")}, {"address", settings.named("address")},
        {"tel", settings.named("tel")},    {"fax", settings.named("fax")},
        {"user", shop.session.userName},   {"now", dateText(settings, now.date()) + now.toString(" HH:mm")}};
    return joined(values, decimalValues(settings));
}

namespace {
void writeDates(const Settings &settings, Row &row) {
    for (int i = 0; i < row.size(); ++i)
        if (row.at(i).kind() == Value::Kind::Date) row.set(i, dateText(settings, row.at(i).date()));
}

/// Leaves in the rows only what the layout names, which is a small part of a long report's memory. Dates are
/// written as the shop writes them. False when it was stopped.
bool prepareRows(const Settings &settings, const ReportLayout &layout, Rows &rows, const Going &going) {
    if (rows.empty()) return true;
    Names names;
    for (const auto &[name, use] : fieldsOf(layout))
        if (rows.front().has(name)) names.push_back(name);
    const Row blank = blankRow(names);
    QHash<QString, Value> dates; // a report has few, and many rows for each
    const auto shown = [&](const Value &value) {
        if (value.kind() != Value::Kind::Date) return value;
        const auto known = dates.constFind(value.text());
        return known != dates.cend() ? *known : *dates.insert(value.text(), dateText(settings, value.date()));
    };
    for (size_t at = 0; at < rows.size(); ++at) {
        if (at % 10000 == 0 && going && !going(double(at) / double(rows.size()))) return false;
        if (at % 10000 == 9999) refuseTooMuch();
        Row row = blank;
        for (int i = 0; i < row.size(); ++i)
            if (const int place = rows[at].find(names[i]); place >= 0) row.set(i, shown(rows[at].at(place)));
        rows[at] = std::move(row);
    }
    return true;
}

/// A misspelt column would print blank on every page.
void checkColumns(const ReportData &data, const Row &values) {
    if (data.rows.empty()) return;
    for (const auto *columns : {&data.columns, &data.groups}) {
        for (const ReportColumn &column : *columns) {
            const std::string field = column.field.toLower().toStdString();
            if (!data.rows.front().has(field) && !values.has(field) && field != "no")
                throw std::logic_error("report " + data.layout.toStdString() + ": no field " + field);
        }
    }
}

/// Looks up what the layout names as {goods.FIELD}, unless this user must not see it.
void linkGoods(const Shop &shop, const ReportLayout &layout, Rows &rows) {
    if (rows.empty() || !rows.front().has("goodno")) return;
    const auto named = fieldsOf(layout);
    Names fields;
    for (const schema::Field &field : schema::tableNamed("goods").fields) {
        const std::string name = linkedGoods + field.name;
        if (named.contains(name) && !rows.front().has(name) && !isHiddenField(shop, field.name))
            fields.push_back(field.name);
    }
    if (!fields.empty()) addGoodsFields(shop.store, rows, fields, linkedGoods);
}
}

void hideSecrets(const Shop &shop, ReportData &data) {
    Names hidden;
    if (!seesCost(shop)) hidden.assign(data.costs.begin(), data.costs.end());
    for (const QString &field : hiddenFields(shop)) hidden.push_back(field.toStdString());
    std::erase_if(data.columns, [&](const ReportColumn &column) {
        return std::ranges::count(hidden, column.field.toLower().toStdString()) > 0;
    });
    removeFields(data.rows, hidden);
    Rows values{data.values};
    removeFields(values, hidden);
    data.values = values.front();
}

/// Nothing when it was stopped.
static std::shared_ptr<Report> makeReport(const Shop &shop, ReportLayout layout, ReportData data,
                                          const Going &going) {
    Row values =
        joined(data.values, joined({{"title", data.title}, {"criteria", data.criteria}}, usualValues(shop)));
    checkColumns(data, values);
    linkGoods(shop, layout, data.rows);
    writeDates(shop.settings, values);
    if (!prepareRows(shop.settings, layout, data.rows, going)) return nullptr;
    return std::make_shared<Report>(std::move(layout), std::move(data.rows), std::move(values),
                                    shop.folder.path());
}

std::shared_ptr<Report> makeReport(const Shop &shop, ReportLayout layout, ReportData data) {
    return makeReport(shop, std::move(layout), std::move(data), {});
}

static ReportLayout layoutOf(const Shop &shop, const ReportData &data) {
    const bool own = data.columns.empty() || hasLayout(shop, data.layout);
    return own ? layoutNamed(shop, data.layout) : ReportLayout::list(data.columns, data.groups);
}

std::shared_ptr<Report> makeReport(const Shop &shop, ReportData data) {
    ReportLayout layout = layoutOf(shop, data);
    return makeReport(shop, std::move(layout), std::move(data));
}

QString outputFailed() { return text("W輸出不成功!", "WOutput failed!"); }

void xReport2(const Desk &desk, ReportData data, ReportOutput output, PageRange range,
              const QString &exportScript, bool mayPrint) {
    const auto make = [&] {
        hideSecrets(desk.shop, data);
        if (output == ReportOutput::Export) return exportRows(desk, data, exportScript);
        const bool printing = output == ReportOutput::Printer;
        std::shared_ptr<Report> report;
        const auto prepare = [&](const Going &going) {
            ReportLayout layout = layoutOf(desk.shop, data);
            report = makeReport(desk.shop, std::move(layout), std::move(data),
                                printing ? stretch(going, 0, 0.2) : going);
            if (!report || !printing) return report != nullptr;
            return printOnReportPrinter(desk.shop, *report, range, stretch(going, 0.2, 1));
        };
        const QString busy = text("報表資料整理中,請稍後!....", "Report data compilation, please wait!....");
        const bool whole = withProgress(desk.parent, busy, prepare);
        if (printing) return void(desk.shop.messages.msgbox({})); // takes the status line away
        if (!whole) return;
        PreviewWindow(desk, report, {mayPrint, output == ReportOutput::Convert}).exec();
    };
    attempt(desk.shop, make, outputFailed());
}
