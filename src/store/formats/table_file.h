#pragma once
#include "base/text_error.h"
#include "store/store.h"
#include <QFile>

// Table files: the .DBF files in which data come from, and go to, other programs.

/// What is wrong with a table file, in words for its user.
class TableFileError : public TextError {
public:
    using TextError::TextError;
};

/// Something wrong in a table file, and what was taken in its place.
struct Blemish {
    QString table;
    qint64 record; ///< from 1, deleted ones counted; 0 for the whole file
    QString field;
    QString problem, remedy;

    QString text() const;
};

/// A table of another program: a .DBF file with its memo texts in the .FPT file beside it, in Big5.
/// Deleted records are skipped. Fields of kinds that the shop doesn't have (pictures, yes/no) are left out.
class TableFile {
public:
    /// With a `mended` function, a damaged file gives whatever is readable, and the function hears of each
    /// blemish. Without one, a damaged file throws.
    explicit TableFile(const QString &path, std::function<void(const Blemish &)> mended = {});

    QString path() const { return m_file.fileName(); }
    const std::vector<schema::Field> &fields() const { return m_fields; } ///< valid as long as this object
    const schema::Field *field(std::string_view name) const;              ///< nullptr when there is none
    qint64 recordCount() const { return m_count; }                        ///< deleted ones included

    qint64 livingCount();

    /// Reports a blemish in the record that is being read. Throws TableFileError when there is no `mended`
    /// function.
    void mend(std::string_view field, const QString &problem, const QString &remedy);
    /// The same for a blemish that is no reason to refuse the file: it never throws.
    void remark(std::string_view field, const QString &problem, const QString &remedy);

    /// Return false to stop.
    void readEach(const std::function<bool(const Row &)> &each);
    Rows read();

private:
    friend qint64 keepFirstOfEach(const QString &path, std::string_view field);
    struct Place {
        char kind;
        int at, width; ///< in the record
    };
    bool readFields();
    void openMemos();
    void eachRecord(const std::function<bool(const char *)> &each);
    Value value(size_t field, const char *record);
    Value number(std::string_view field, QByteArrayView bytes);
    QString memo(std::string_view field, quint32 block);

    const std::function<void(const Blemish &)> m_mended;
    qint64 m_record = 0;  ///< that is being read
    bool m_zeros = false; ///< all its bytes are zero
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

/// Keeps only the first record for each value of the field, in the order of the values, and drops deleted
/// records. Gives the number of duplicates that were removed.
qint64 keepFirstOfEach(const QString &path, std::string_view field);
