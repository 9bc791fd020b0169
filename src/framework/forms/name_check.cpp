#include "framework/forms/name_check.h"

NameCheck::NameCheck(const QString &window, std::string_view table)
    : m_window(window)
    , m_table(schema::table(table)) {
    if (!m_table) fail("no table " + std::string(table));
}

void NameCheck::fail(const std::string &problem) const {
    throw std::logic_error("window " + m_window.toStdString() + ": " + problem);
}

void NameCheck::field(std::string_view name) const {
    if (!name.empty() && name != "id" && !m_table->field(name))
        fail("no field " + std::string(name) + " in " + m_table->name);
}

void NameCheck::fields(const QString &list) const {
    for (const QString &each : list.split(u',')) field(each.trimmed().section(u' ', 0, 0).toStdString());
}

void NameCheck::columns(const std::vector<ListColumn> &columns) const {
    for (const ListColumn &column : columns)
        if (!column.text) field(column.field);
}

void NameCheck::form(const std::vector<FormField> &fields) const {
    for (const FormField &each : fields)
        if (!each.locked && !each.bytes && each.range == FormField::Single) field(each.column);
    checkLookups(m_window, fields);
}

void checkLookups(const QString &window, const std::vector<FormField> &fields) {
    for (const FormField &each : fields) {
        if (each.table.empty()) continue;
        const NameCheck names(window, each.table);
        names.field(each.tableKey);
        names.field(each.tableName);
    }
}

void mentionPickers(WindowTable &windows, const std::vector<FormField> &fields) {
    for (const FormField &each : fields) {
        windows.mention(each.picker);
        windows.mention(each.query);
    }
}
