#pragma once
#include "store/formats/sheet.h"

// The texts in which scripts describe a spreadsheet listing, and the cells that come of them.

/// "S,2,0012,11,11,00,金額,gamount": type, decimals, width, font and style, size, spacing, caption, value.
struct ListingColumn {
    QChar type;
    int decimals;
    double width;
    QString style, size, space, caption, value;

    /// Throws Refusal for a definition with fewer than seven commas.
    static ListingColumn read(const QString &definition);
    bool summed() const { return type == u'S' || type == u'T'; }
    bool hidden() const { return type == u'X'; }
    /// The segment of a row text that writes this in the column's font.
    QString segment(const QString &content) const { return style + ',' + size + ',' + content; }
    SheetCell captionCell() const;
};

/// The segments of a row text, "#11,11,goodno#@#11,11,@text#", for a row of so many cells. A # that begins no
/// segment belongs to the text before it.
QStringList segmentsOf(const QString &rowText, int cells);

/// The look for a font digit and a style digit. It has the usual font unless both are 1 to 3.
CellLook lookOf(const QString &style, int size);
/// The edges that a line type gives one of the cells of a row, from 0.
int edgesOf(int lineType, int cell, int cells);
/// A to Z, AA, AB ... for a column from 1.
QString lettersOf(int column);
