/*
 * Prepares the data that a layout under edit is printed with, and checks the field names it uses.
 * The constructor trims the report's own data and gathers the known names once; report() and
 * problem() then only read them, so both can be called again for each new state of the layout.
 * Without rows of its own, report() makes some up and problem() accepts far more names.
 */
#include "framework/adjust/report_sample.h"
#include "base/text.h"
#include "framework/paper/layout_fields.h"
#include <QFile>

static QByteArray builtIn(const QString &file) {
    QFile layout(":/rpt/" + file);
    return layout.open(QFile::ReadOnly) ? layout.readAll() : QByteArray();
}

ReportSample::ReportSample(const Shop &shop, const QString &name, ReportData own, const QString &start)
    : m_shop(shop)
    , m_data(std::move(own)) {
    constexpr size_t enough = 100;
    if (m_data.rows.size() > enough) m_data.rows.resize(enough);
    if (m_data.title.isEmpty()) m_data.title = name;
    m_data.columns.clear();
    m_data.groups.clear();

    m_known = {"title", "criteria"};
    // Only the first row is asked for its names, so the rows are taken to share their columns.
    for (const Row &row :
         {usualValues(shop), m_data.values, m_data.rows.empty() ? Row() : m_data.rows.front()})
        for (int i = 0; i < row.size(); ++i) m_known.insert(row.name(i));
    know(builtIn(name.toLower() + ".json"));
    know(start.toUtf8());
    if (m_data.rows.empty()) { // then only a name that occurs nowhere is sure to be wrong
        for (const QString &file : QDir(":/rpt").entryList()) know(builtIn(file));
        for (const schema::Table &table : schema::tables())
            for (const schema::Field &field : table.fields) m_known.insert(field.name);
    }
    if (m_known.contains("goodno"))
        for (const schema::Field &field : schema::tableNamed("goods").fields)
            m_known.insert(linkedGoods + field.name);
    // The names gathered above stay in m_known, whatever happens to the data here.
    hideSecrets(shop, m_data);
}

void ReportSample::know(const QByteArray &layout) try {
    for (const auto &[name, use] : fieldsOf(ReportLayout::read(layout))) m_known.insert(name);
} catch (const LayoutError &) { // a missing or faulty layout adds no names
}

std::shared_ptr<Report> ReportSample::report(ReportLayout layout) const {
    ReportData data = m_data;
    if (data.rows.empty()) {
        // Fields that the title, the criteria or the values already supply are left out, so that
        // the made-up rows hold only the others. A number field becomes 100 in the first row and
        // 800 in the eighth; any other shows its own name.
        const Row given = joined(joined({{"title", ""}, {"criteria", ""}}, data.values), usualValues(m_shop));
        auto fields = fieldsOf(layout);
        std::erase_if(fields, [&](const auto &field) { return given.has(field.first); });
        Names names;
        for (const auto &[name, use] : fields) names.push_back(name);
        Row row = blankRow(names);
        for (int i = 1; i <= 8; ++i) {
            for (const auto &[name, use] : fields)
                row.set(name, use == FieldUse::Number ? Value(i * 100) : Value(QString::fromStdString(name)));
            data.rows.push_back(row);
        }
    }
    return makeReport(m_shop, std::move(layout), std::move(data));
}

QString ReportSample::problem(const ReportLayout &layout) const {
    QStringList unknown;
    for (const auto &[name, use] : fieldsOf(layout))
        if (!m_known.contains(name)) unknown << QString::fromStdString(name);
    return unknown.isEmpty()
               ? QString()
               : text("報表沒有這個欄位:", "The report has no such field: ") + unknown.join(", ");
}
