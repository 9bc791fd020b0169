#pragma once
#include "base/going.h"
#include "base/text_error.h"
#include "schema/schema.h"
#include "store/row.h"
#include <QStringList>
#include <map>
#include <vector>

// Reading the text files and spreadsheets that users import.

/// What is wrong with a file from outside, in words for the user.
class ImportError : public TextError {
public:
    using TextError::TextError;
};

/// How a file from outside is divided into cells.
struct FileFormat {
    enum Kind { Fixed, Tabs, Csv, Sheet };

    Kind kind = Csv;
    bool titles = false;          ///< the first line is skipped
    std::vector<int> widths = {}; ///< of Fixed columns, in bytes of Big5; none: the line is one cell
    /// A Csv line with fewer is refused, and so is one with more than these and the titles: an unquoted comma
    /// has moved its values. 0: any number is taken.
    int columns = 0;
};

/// One line of such a file.
struct FileLine {
    int number = 0; ///< as an editor or a spreadsheet program counts
    QStringList cells;
    std::map<int, QString> faults = {}; ///< as in a SheetRow

    /// Columns count from 0. One that the line doesn't have is empty; one without a value to rely on is
    /// refused.
    QString text(int column) const;
    /// The cell's value as this field holds it. A text is cut to the field's width; a bad number or date is
    /// refused.
    Value value(int column, const schema::Field &field) const;
    /// The same for a key, which is refused when it is blank or too wide.
    QString code(int column, const schema::Field &field) const;
    /// Throws an ImportError that names line, column and reason.
    [[noreturn]] void refuse(int column, const QString &reason) const;
};

/// Hands over the lines of a file in their order, except blank ones. Texts may be Big5 or UTF-8. Throws an
/// ImportError when the file can't be read or has no line to hand over. False when `going` stopped it.
bool readImportFile(const QString &file, const FileFormat &format,
                    const std::function<void(const FileLine &)> &take, const Going &going = {});
