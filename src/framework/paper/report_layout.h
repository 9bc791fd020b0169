#pragma once
#include "base/text_error.h"
#include "framework/paper/barcode.h"
#include "store/row.h"
#include <QMarginsF>
#include <QRectF>
#include <QSizeF>

// Layouts: how a report stands on paper. share/rpt/README.md describes their files.

/// What is wrong with a layout file, in words for the one who writes it.
class LayoutError : public TextError {
public:
    explicit LayoutError(const QString &text, int line = 0) : TextError(text), line(line) {}
    int line; ///< from 1; 0 where it isn't known
};

/// Text with places for values: "第 {page} 頁，共 {pages} 頁", "NT$ {price|0}", "{sum.amount|camodec}".
/// A place names a field of the row or a named value; after the bar stand the decimals or the name of the
/// value that holds them. Besides there are {page}, {pages}, {no} (number of the row), and in totals
/// {sum.FIELD} and {count}. {getremb.FIELD} and {getremn.FIELD} are the two numbers in a remark.
struct ReportText {
    struct Part {
        enum Kind { Plain, Field, Sum, Count, Number, Page, Pages } kind = Plain;
        QString plain;
        std::string name;
        std::string decimals; ///< "": as the value has them
        /// Picks the number that is printed in place of the field's text.
        Decimal (*numberIn)(const QString &) = nullptr;
    };
    std::vector<Part> parts;
    bool optional = false; ///< nothing at all when its fields are blank or 0: no caption without a value

    explicit ReportText(const QString &text = {});
};

/// All lengths of a layout are millimetres, all font sizes points.
struct ReportItem {
    enum Kind { Text, Line, Box, Picture, Barcode } kind = Text;
    QRectF place; ///< from the upper left corner of the band
    ReportText text;
    double size = 0; ///< 0: the layout's
    bool bold = false;
    std::string where = {};  ///< printed only where this field isn't blank
    bool whereBlank = false; ///< only where it is, instead
    bool wrap = false;       ///< the band grows when the text takes more lines than fit
    Qt::Alignment align = Qt::AlignLeft;
    Code::Kind code = Code::Auto;
    int version = 0;   ///< of a QR code; 0: the smallest
    bool big5 = false; ///< a code holds UTF-8 or Big5
};

struct ReportBand {
    double height = 0;
    std::vector<ReportItem> items;
    bool isEmpty() const { return height <= 0; }
};

struct ReportGroup {
    std::string by; ///< a new group begins where this field changes
    bool newPage = false;
    ReportBand header, footer;
};

struct ReportColumn {
    /// Numbers stand on the right. Quantities, prices and amounts have the decimals of the shop.
    enum Show { Plain, Wrapped, Whole, Quantity, Price, Amount };

    QString caption;
    QString field;
    double width; ///< mm; a list wider than its page is pressed together
    Show show = Plain;
    bool sum = false; ///< in the footers of groups and at the end
    Qt::Alignment align = Qt::AlignLeft;
    QString decimals = {}; ///< of other numbers, as in ReportText
};

/// How a report looks. It is read from a file or made from a list of columns.
struct ReportLayout {
    QSizeF paper{210, 297}; ///< height 0: a roll, cut where the content ends
    QMarginsF margins{12, 10, 12, 10};
    int resolution = 0; ///< dots per inch of the printer it is made for; 0: any
    QString tray;       ///< that the paper is taken from, by the driver's name for it; empty: the usual one
    int copies = 1;     ///< unless the user asks for several
    QString font = "Noto Sans";
    double size = 10;
    int across = 1;   ///< labels side by side
    double pitch = 0; ///< from one label to the next

    ReportBand title;      ///< once, at the start
    ReportBand pageHeader; ///< ends with the column titles
    std::vector<ReportGroup> groups;
    ReportBand detail;
    ReportBand summary; ///< once, after the last row
    ReportBand pageFooter;

    QByteArray source; ///< the text it was read from

    /// Throws LayoutError.
    static ReportLayout read(const QByteArray &json);
    /// A good-looking list with the named values {title}, {shop}, {criteria} and {now} around it.
    static ReportLayout list(const std::vector<ReportColumn> &columns,
                             const std::vector<ReportColumn> &groups = {}) {
        return read(listSource(columns, groups));
    }
    /// The same as the text of a layout file, for an installation to change.
    static QByteArray listSource(const std::vector<ReportColumn> &columns,
                                 const std::vector<ReportColumn> &groups);

    /// Adds the columns below what page header, detail, group footers and summary already hold.
    void addColumns(const std::vector<ReportColumn> &columns);
};
