#include "exchange/office_side.h"
#include "schema/schema.h"
#include "store/formats/append.h"
#include "store/formats/table_file.h"
#include "store/rows.h"
#include <QStringList>
#include <algorithm>
#include <map>

namespace {
/// Of goods only these fields come down: shelf, picture and size are each shop's own.
constexpr std::string_view goodsFields[] = {
    "goodno",     "datadate", "goodname", "spec",      "gbarcode",   "kindno",     "unit",       "stopmark",
    "cost",       "scost",    "gw",       "listprice", "listprice1", "listprice2", "listprice3", "listprice4",
    "listprice5", "discrate", "notaxmk",  "zmark",     "staxmk",     "stax",       "shmark",     "sgoodno",
    "quantity",   "bpdate",   "epdate",   "promprice", "pairdis",    "promdis"};

/// The column into which the upload of this layout writes a field; its own name where it writes none.
const char *uploadedAs(std::string_view table, const char *field, int layout) {
    for (const OfficeColumn &column : officeColumns(table))
        if (column.forms[layout].kind != ValueForm::None && std::string_view(column.field) == field)
            return column.name;
    return field;
}

/// The columns that may hold a field, the best one first.
std::vector<const char *> columnsOf(std::string_view table, const char *field, int layout) {
    const std::string_view name = field;
    if (table == "goods" && std::ranges::find(goodsFields, name) == std::end(goodsFields)) return {};
    if (table == "ctm" && name == "ctmidno") return {field, "idno2"};
    if (table == "possch" && layout == 0 && name == "scbdate") return {"btime", field};
    if (table == "possch" && layout == 0 && name == "scedate") return {"etime", field};
    return {field, uploadedAs(table, field, layout)};
}

/// Not every upload sends these, so a NULL says nothing about them: the field counts as not having come. Any
/// other NULL empties its field.
bool mayBeUnsent(std::string_view field) {
    return field == "wtradeqty" || field == "prepay" || field == "pointqty";
}

/// Makes rows of one of our tables from the answers of its twin.
class Reading {
public:
    Reading(const char *table, int layout, const Row &sample) {
        for (const schema::Field &field : schema::tableNamed(table).fields) {
            std::vector<int> places;
            for (const char *column : columnsOf(table, field.name, layout))
                if (sample.has(column)) places.push_back(sample.find(column));
            if (!places.empty()) m_fields.push_back({&field, std::move(places), mayBeUnsent(field.name)});
        }
    }

    /// Throws std::runtime_error with the record's key when a value doesn't fit its field.
    Row row(const Row &answer, const char *key) try {
        Row row = blankFor(answer);
        int at = 0;
        for (const Field &each : m_fields) {
            if (each.isUnsent(answer)) continue;
            const auto &[field, places, _] = each;
            const auto filled =
                std::ranges::find_if(places, [&](int place) { return !answer.at(place).isBlank(); });
            const Value value = filled == places.end() ? Value() : answer.at(*filled);
            row.set(at++,
                    valueFor(*field, field->type == schema::Type::Date ? Value(serverDate(value)) : value));
        }
        return row;
    } catch (const TableFileError &error) {
        throw TextError(answer[key].text() + ": " + error.text());
    }

private:
    struct Field {
        const schema::Field *field;
        std::vector<int> places; ///< of the columns in the answer
        bool mayBeUnsent;

        bool isUnsent(const Row &answer) const {
            return mayBeUnsent && std::ranges::all_of(places, [&](int place) {
                       return answer.at(place).kind() == Value::Kind::Blank;
                   });
        }
    };

    /// A row with the fields that came. Rows with the same fields share their names.
    const Row &blankFor(const Row &answer) {
        Names unsent;
        for (const Field &each : m_fields)
            if (each.isUnsent(answer)) unsent.push_back(each.field->name);
        const auto [found, isNew] = m_blanks.try_emplace(unsent);
        if (!isNew) return found->second;
        Names names;
        for (const Field &each : m_fields)
            if (!std::ranges::count(unsent, each.field->name)) names.push_back(each.field->name);
        return found->second = blankRow(std::move(names));
    }

    std::vector<Field> m_fields;
    std::map<Names, Row> m_blanks; ///< by the fields that they lack
};
}

Server &OfficeSide::server() {
    if (!m_server) m_server = m_open(m_login);
    return *m_server;
}

RunEnded OfficeSide::unreachable(const char *word, const DeviceError &error) {
    return RunEnded(QString("S 無法建立通道,請重新進入系統") + word, error.text());
}

Rows OfficeSide::ask(const char *word, const QString &sql, const std::vector<Value> &values) try {
    return server().read(sql, values);
} catch (const DeviceError &error) {
    throw unreachable(word, error);
}

/// The range ends before the day after its last one: a column of dates may hold times as well.
Rows OfficeSide::readHeads(const DataKind &kind, const Days &days) {
    const QString all = QString("SELECT * FROM st_") + kind.table, order = QString(" ORDER BY ") + kind.key;
    if (kind.whole()) return ask(kind.downloadChannel, all, {});
    const QString date = uploadedAs(kind.table, kind.date, layout);
    const QDate end = days.last.isValid() ? days.last.addDays(1) : QDate(9999, 12, 31);
    if (!days.first.isValid())
        return ask(kind.downloadChannel, all + QString(" WHERE %1 IS NULL OR %1 < ?").arg(date) + order,
                   {end});
    const QString inRange = all + QString(" WHERE %1 >= ? AND %1 < ?").arg(date);
    if (kind.canBePaidLater()) try {
            return ask(kind.downloadChannel,
                       inRange + QString(" OR paydate >= ? AND %1 < ?").arg(date) + order,
                       {days.first, end, days.first, days.first});
        } catch (const RunEnded &) {
            if (!m_server) throw; // else it may only lack that column
        }
    return ask(kind.downloadChannel, inRange + order, {days.first, end});
}

/// The lines are sorted here, because not every table of lines has a line number.
Rows OfficeSide::readLines(const DataKind &kind, std::span<const Row> heads) {
    std::vector<Value> numbers;
    for (const Row &head : heads) numbers.push_back(head[kind.key]);
    const QString places = QStringList(qsizetype(numbers.size()), "?").join(',');
    Rows lines = ask(kind.lines, QString("SELECT * FROM st_%1 WHERE tradeno IN (%2)").arg(kind.lines, places),
                     numbers);
    for (const char *order : {"pkno", "line_no"})
        if (!lines.empty() && lines[0].has(order))
            std::ranges::stable_sort(lines, {}, [order](const Row &line) { return line[order].number(); });
    return lines;
}

Record OfficeSide::find(const DataKind &kind, const Value &number) {
    const Rows heads = ask(kind.uploadChannel,
                           QString("SELECT * FROM st_%1 WHERE %2=?").arg(kind.table, kind.key), {number});
    if (heads.empty()) return {};
    Record document{Reading(kind.table, layout, heads[0]).row(heads[0], kind.key)};
    const Rows lines = readLines(kind, std::span(heads).first(1));
    if (lines.empty()) return document;
    Reading reading(kind.lines, layout, lines[0]);
    for (const Row &line : lines) document.lines.push_back(reading.row(line, kind.key));
    return document;
}

void OfficeSide::read(const DataKind &kind, const Days &days, const Each &each) {
    constexpr size_t documentsAtOnce = 100;
    const Rows heads = readHeads(kind, days);
    if (heads.empty()) return;
    if (!heads[0].has(kind.key))
        throw unreachable(kind.downloadChannel, DeviceError(QString("缺少欄位 ") + kind.key));
    Reading headReading(kind.table, layout, heads[0]);
    for (size_t first = 0; first < heads.size(); first += documentsAtOnce) {
        const auto some = std::span(heads).subspan(first, std::min(documentsAtOnce, heads.size() - first));
        std::map<QString, Rows> lines;
        if (const Rows answer = kind.lines ? readLines(kind, some) : Rows(); !answer.empty()) {
            Reading lineReading(kind.lines, layout, answer[0]);
            for (const Row &line : answer)
                lines[line[kind.key].text()].push_back(lineReading.row(line, kind.key));
        }
        for (const Row &head : some)
            each({headReading.row(head, kind.key), lines[head[kind.key].text()]},
                 double(first) / double(heads.size()));
    }
}
