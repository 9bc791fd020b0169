#include "framework/adjust/report_sample.h"
#include "core/shop.h"
#include "framework/printing/report_output.h"
#include <algorithm>
#include <map>

namespace {
/// The fields that a layout names, and whether it shows them as numbers.
std::map<std::string, bool> fieldsOf(const ReportLayout &layout) {
    using Part = ReportText::Part;
    std::map<std::string, bool> fields;
    const auto add = [&](const ReportBand &band) {
        for (const ReportItem &item : band.items)
            for (const Part &part : item.text.parts)
                if (part.kind == Part::Field || part.kind == Part::Sum)
                    fields[part.name] |= part.kind == Part::Sum || !part.decimals.empty();
    };
    for (const ReportBand *band :
         {&layout.title, &layout.pageHeader, &layout.detail, &layout.summary, &layout.pageFooter})
        add(*band);
    for (const ReportGroup &group : layout.groups) {
        fields.emplace(group.by, false);
        add(group.header);
        add(group.footer);
    }
    return fields;
}

/// The first records of the table that knows most of the fields.
Rows recordsWith(const Shop &shop, const std::map<std::string, bool> &fields) {
    const auto known = [&](const schema::Table &table) {
        return std::ranges::count_if(table.fields, [&](const auto &f) { return fields.contains(f.name); });
    };
    const schema::Table &best = *std::ranges::max_element(schema::tables(), {}, known);
    return shop.store.read(QString("SELECT * FROM %1 LIMIT 20").arg(best.name));
}
}

std::shared_ptr<Report> sampleReport(const Shop &shop, ReportLayout layout, const QString &title) {
    const std::map<std::string, bool> fields = fieldsOf(layout);
    const Row usual = usualValues(shop);
    Rows records = recordsWith(shop, fields);
    if (records.empty()) records.resize(8);

    std::vector<std::string> names;
    for (const auto &[name, number] : fields)
        if (!usual.has(name) && name != "title" && name != "criteria") names.push_back(name);
    const auto columns = std::make_shared<const Columns>(names);
    ReportData data;
    data.title = title;
    for (const Row &record : records) {
        Row row(columns);
        for (const std::string &name : names)
            row.set(name, record.has(name)  ? record[name]
                          : fields.at(name) ? Value(int(data.rows.size()) * 100 + 100)
                                            : Value(QString::fromStdString(name)));
        data.rows.push_back(row);
    }
    return makeReport(shop, std::move(layout), std::move(data));
}
