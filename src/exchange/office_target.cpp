#include "base/big5.h"
#include "core/messages.h"
#include "exchange/copies.h"
#include "exchange/office_side.h"
#include "schema/schema.h"
#include <algorithm>

std::optional<QString> numberInForm(Decimal number, const ValueForm &form) {
    for (int decimals = form.decimals; decimals >= 0; --decimals)
        if (QString text = number.rounded(decimals).text(decimals); text.size() <= form.width) return text;
    return std::nullopt;
}

namespace {
using Values = std::vector<Value>;

struct TooWide {
    const char *column;
};

QString chgstrtype(QString text) { return text.replace(u'\'', u'’').replace(u'"', u'”'); }

/// Turns rows of one of our tables into the values of its twin, whose first column is the key.
class Writing {
public:
    Writing(const char *table, int layout, const ShopCodes &codes, bool replacing) : m_codes(codes) {
        QStringList names;
        for (const OfficeColumn &column : officeColumns(table)) {
            ValueForm form = column.forms[layout];
            if (form.kind == ValueForm::None || (form.onlyWhenReplacing && !replacing)) continue;
            const schema::Field *field =
                schema::tableNamed(column.source == OfficeColumn::Header ? "outp" : table)
                    .field(column.field);
            if (form.width == 0 && field) form.width = field->width;
            m_columns.push_back({&column, form, inForm({}, form, column.name)});
            names << column.name;
        }
        const QString twin = QString("st_") + table, byKey = " WHERE " + names[0] + "=?";
        insert = insertInto(twin, names);
        update = "UPDATE " + twin + " SET " + names.mid(1).join("=?,") + "=?" + byKey;
        lookUp = "SELECT " + names[0] + " FROM " + twin + byKey;
        empty = "DELETE FROM " + twin;
        remove = empty + byKey;
    }

    Value key(const Row &row) const { return value(m_columns[0], row, row); }
    /// Throws TooWide.
    Values values(const Row &row, const Row &head) const {
        Values all;
        all.reserve(m_columns.size());
        for (const Column &column : m_columns) all.push_back(value(column, row, head));
        return all;
    }

    QString insert, update, lookUp, remove, empty;

private:
    struct Column {
        const OfficeColumn *column;
        ValueForm form;
        Value blank; ///< in that form, made once: most fields of a document are blank
    };

    Value value(const Column &described, const Row &row, const Row &head) const {
        const auto &[column, form, blank] = described;
        if (column->source == OfficeColumn::Company) return m_codes.company;
        if (column->source == OfficeColumn::TwoZeros) return "00";
        if (column->source == OfficeColumn::Department && !m_codes.department.trimmed().isEmpty())
            return m_codes.department;
        const Value &stored = (column->source == OfficeColumn::Header ? head : row)[column->field];
        return stored.isBlank() && form.width > 0 ? blank : inForm(stored, form, column->name);
    }

    static Value inForm(const Value &stored, const ValueForm &form, const char *column) {
        if (form.kind == ValueForm::Date) return stored;
        if (form.kind == ValueForm::Trimmed) return stored.text().trimmed();
        if (form.kind == ValueForm::Number) {
            if (auto text = numberInForm(stored.number(), form)) return *text;
            throw TooWide{column};
        }
        const QString text = form.width > 0 ? big5::padded(stored.text(), form.width) : stored.text();
        return form.kind == ValueForm::Quoted ? chgstrtype(text) : text;
    }

    const ShopCodes &m_codes;
    std::vector<Column> m_columns;
};

class OfficeTarget : public Target {
public:
    OfficeTarget(OfficeSide &office, const DataKind &kind, const ShopCodes &codes, bool replace)
        : m_office(office)
        , m_kind(kind)
        , m_replace(replace)
        , m_copies(kind, Side::There)
        , m_head(kind.table, office.layout, codes, true)
        , m_flags(kind.lines     ? 4
                  : kind.whole() ? 2
                                 : 0,
                  u'1') {
        if (!kind.lines) return;
        m_newLines.emplace(kind.lines, office.layout, codes, false);
        m_replacedLines.emplace(kind.lines, office.layout, codes, true);
    }
    ~OfficeTarget() override {
        if (m_server) m_server->endTransactions();
    }

    void take(Record record) override {
        if (m_kind.lines) return takeDocument(std::move(record));
        const bool found = holds(record.head);
        if (m_kind.whole())
            m_table.emplace_back(record.head, found);
        else if (!found || m_replace)
            commit(record.head[m_kind.key].text(), [&] { sendRow(record.head, found); });
    }

    QStringList finish(const Ask &ask) override {
        if (!m_table.empty()) commit({}, [&] { sendTable(); });
        if (m_copies.hasQuestions()) m_server->rollBack(); // nothing stays locked while the user thinks
        m_copies.settle(
            ask, [this](const Record &record, bool comingHolds) { takeDocument(record, comingHolds); });
        if (!m_troubles.isEmpty()) throw failure();
        return m_copies.remarks();
    }

private:
    /// The places of the steps among the flags of a failure's message.
    enum Step {
        HeadDelete = 0,
        LinesDelete,
        HeadInsert,
        LineInsert,
        Emptying = 0,
        Filling = 1,
        Unflagged = 4
    };

    bool holds(const Row &head) try {
        if (!m_server) {
            m_server = &m_office.server();
            m_server->setManualTransactions(true);
        }
        return !m_server->read(m_head.lookUp, {m_head.key(head)}).empty();
    } catch (const DeviceError &error) {
        throw OfficeSide::unreachable(m_kind.uploadChannel, error);
    }

    void send(Step step, const QString &sql, const Values &values) {
        m_step = step;
        m_server->execute(sql, values);
    }
    void insert(Step step, const Writing &table, const Row &row, const Row &head) {
        m_step = step;
        m_server->execute(table.insert, table.values(row, head));
    }

    void takeDocument(Record record, std::optional<bool> comingHolds = {}) {
        const QString number = record.head[m_kind.key].text();
        const bool found = holds(record.head);
        if (found && !m_replace) return;
        const Record held = found ? m_office.find(m_kind, m_head.key(record.head)) : Record();
        if (!held.head) return commit(number, [&] { sendDocument(record, false); });
        Row there = record.head; // with the fields that the head office lacks
        there.take(held.head);
        const Copies::Fate fate = m_copies.meet(held, record, comingHolds);
        if (fate == Copies::PaidOnly) {
            const Row paid = withWhatCameLater(record.head, there);
            if (paid != there) commit(number, [&] { sendPayment(paid); });
        }
        if (fate != Copies::Replaced) return;
        record.head = withWhatCameLater(there, record.head);
        commit(number, [&] { sendDocument(record, true); });
    }

    void sendPayment(const Row &head) {
        send(HeadInsert,
             QString("UPDATE st_%1 SET moneypay=?,discount=?,paydate=? WHERE %2=?")
                 .arg(m_kind.table, m_kind.key),
             {head["moneypay"], head["discount"], head["paydate"], m_head.key(head)});
    }

    void sendDocument(const Record &document, bool found) {
        const Writing &lines = found ? *m_replacedLines : *m_newLines;
        if (found) {
            send(HeadDelete, m_head.remove, {m_head.key(document.head)});
            send(LinesDelete, lines.remove, {m_head.key(document.head)});
        }
        insert(HeadInsert, m_head, document.head, document.head);
        for (const Row &line : document.lines) insert(LineInsert, lines, line, document.head);
    }

    void sendRow(const Row &row, bool found) {
        if (!found) return insert(Unflagged, m_head, row, row);
        Values values = m_head.values(row, row);
        std::ranges::rotate(values, values.begin() + 1); // the key comes last
        send(Unflagged, m_head.update, values);
    }

    /// A table at the head office that shares no key with ours is another shop's, so our rows are added to
    /// it.
    void sendTable() {
        const bool replacing =
            m_replace && std::ranges::any_of(m_table, [](const auto &row) { return row.second; });
        if (replacing) send(Emptying, m_head.empty, {});
        for (const auto &[row, found] : m_table)
            if (replacing || !found) insert(Filling, m_head, row, row);
    }

    /// Runs the statements in one transaction.
    void commit(const QString &name, const std::function<void()> &statements) try {
        try {
            statements();
            m_server->commit();
        } catch (const TooWide &wide) {
            note(name, QString("欄位 %1 的數字過大,未上傳").arg(wide.column));
            m_server->rollBack();
        }
    } catch (const DeviceError &error) {
        note(name, error.text().left(200));
        throw failure();
    }

    void note(const QString &name, const QString &trouble) {
        if (m_step < m_flags.size()) m_flags[m_step] = u'0';
        m_troubles << (name.isEmpty() ? trouble : name + ": " + trouble);
    }

    Refusal failure() const {
        constexpr int mostNamed = 10;
        QString text = QString("S %1上傳有問題,請再重新上傳").arg(m_kind.file);
        if (!m_flags.isEmpty()) text += '(' + m_flags + ')';
        text += '\n' + m_troubles.mid(std::max<qsizetype>(0, m_troubles.size() - mostNamed)).join('\n');
        if (m_troubles.size() > mostNamed) text += QString("\n共 %1 筆").arg(m_troubles.size());
        return Refusal(text);
    }

    OfficeSide &m_office;
    const DataKind &m_kind;
    const bool m_replace;
    Copies m_copies;
    const Writing m_head;
    std::optional<Writing> m_newLines, m_replacedLines;
    Server *m_server = nullptr;                ///< once it is in manual transactions
    std::vector<std::pair<Row, bool>> m_table; ///< of a whole table: each row, and whether its key was found
    Step m_step = Unflagged;
    QString m_flags; ///< '0' for each step that has failed
    QStringList m_troubles;
};
}

std::unique_ptr<Target> officeTarget(OfficeSide &office, const DataKind &kind, const ShopCodes &codes,
                                     bool replace) {
    return std::make_unique<OfficeTarget>(office, kind, codes, replace);
}
