#pragma once
#include "store/store.h"
#include <QFile>

/// What is wrong with a table file, in words for its user.
class TableFileError : public std::runtime_error {
public:
    explicit TableFileError(const QString &text) : std::runtime_error(text.toStdString()) {}
};

/// A table of another program: a .DBF file with its memo texts in the .FPT file beside it, in Big5.
/// Deleted records are skipped. Fields of kinds that the shop doesn't have (pictures, yes/no) are left out.
class TableFile {
public:
    explicit TableFile(const QString &path);

    QString path() const { return m_file.fileName(); }
    const std::vector<schema::Field> &fields() const { return m_fields; } ///< valid as long as this object
    const schema::Field *field(std::string_view name) const;              ///< nullptr when there is none
    qint64 recordCount() const { return m_count; }                        ///< deleted ones included

    /// Return false to stop.
    void readEach(const std::function<bool(const Row &)> &each);
    Rows read();

private:
    friend qint64 keepFirstOfEach(const QString &path, std::string_view field);
    struct Place {
        char kind;
        int at, width; ///< in the record
    };
    Value value(const Place &place, const char *record);
    QString memo(quint32 block);

    QFile m_file, m_memo;
    int m_start = 0, m_length = 0, m_memoBlock = 0;
    qint64 m_count = 0;
    QByteArray m_names;
    std::vector<schema::Field> m_fields;
    std::vector<Place> m_places;
    std::shared_ptr<const Columns> m_columns;
};

/// Writes a new table file, in place of any older one of that name.
void writeTableFile(const QString &path, const std::vector<schema::Field> &fields, const Rows &rows);

/// Makes the rows the whole content of a table that another program may have open: records are overwritten
/// where they stand and left over ones marked deleted. For tables without memo fields.
void refillTableFile(const QString &path, const Rows &rows);

/// Leaves the first record of each value of the field, in the order of the values, and takes deleted ones
/// out. Gives the number of living records that went.
qint64 keepFirstOfEach(const QString &path, std::string_view field);
