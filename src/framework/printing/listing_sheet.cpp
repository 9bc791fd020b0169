/*
 * Translates the short texts of export scripts: a definition into a column, a row text into
 * segments, style digits into a font, and a line type into edges. The functions keep no state
 * between calls.
 */
#include "framework/printing/listing_sheet.h"
#include "base/text.h"
#include "core/messages.h"
#include <QRegularExpression>

namespace {
bool isChoice(const QString &digits, int at) {
    return at < digits.size() && digits[at] >= u'1' && digits[at] <= u'3';
}
}

ListingColumn ListingColumn::read(const QString &definition) {
    const QStringList parts = definition.split(u',');
    if (parts.size() < 8)
        throw Refusal(text("D欄位設定格式錯誤!", "DField is set to the malformed!") + definition);
    const double width = parts[2].toDouble();
    // Style and size become exactly two characters, as a segment is read at fixed places: style 1
    // turns into 10, and size 9 gets a blank in front. The last part keeps its own commas.
    ListingColumn column{parts[0].leftJustified(1)[0],
                         std::clamp(parts[1].toInt(), 0, Decimal::places),
                         width > 0 ? width : 8.38,
                         parts[3].leftJustified(2, u'0', true).replace(u' ', u'0'),
                         parts[4].rightJustified(2, u' ', true),
                         parts[5],
                         parts[6],
                         definition.section(u',', 7).trimmed()};
    if (column.hidden()) column.width = 0.01;
    return column;
}

SheetCell ListingColumn::captionCell() const {
    // lookOf drops the whole style for one unfit digit, so a caption takes 1 instead: 20 becomes
    // 21.
    const QString digits =
        QString(isChoice(style, 0) ? style[0] : u'1') + (isChoice(style, 1) ? style[1] : u'1');
    SheetCell cell{caption};
    cell.look = lookOf(digits, size.toInt());
    cell.look.edges = CellLook::Left | CellLook::Right | CellLook::Top | CellLook::Bottom;
    cell.look.heavy = true;
    return cell;
}

QStringList segmentsOf(const QString &rowText, int cells) {
    // A # splits only before the start of a segment, a lone @, another # or the end, so a text
    // such as No #5 stays whole.
    static const QRegularExpression between("#(?=\\d\\d,..,|@#|#|\\z)");
    QStringList segments = rowText.split(between).mid(1);
    if (rowText.endsWith(u'#')) segments.removeLast();
    // An empty segment ends the row, unless it is one too many: then a text ended with a #.
    for (qsizetype i = 1; i < segments.size() && segments.size() > cells; ++i) {
        // With 2 cells, #11,11,@No ##11,11,$3# first gives three segments. The empty one goes back
        // to the text before it as its final #.
        if (!segments[i].isEmpty() || segments[i - 1].mid(6, 1) != "@") continue;
        segments[i - 1] += u'#';
        segments.removeAt(i--);
    }
    return segments;
}

CellLook lookOf(const QString &style, int size) {
    static constexpr const char *fonts[] = {"標楷體", "新細明體", "GRAMAN"};
    if (!isChoice(style, 0) || !isChoice(style, 1)) return {};
    return {.font = fonts[style[0].digitValue() - 1],
            .size = size > 0 ? size : CellLook().size,
            .bold = style[1] == u'2',
            .italic = style[1] == u'3'};
}

int edgesOf(int lineType, int cell, int cells) {
    constexpr int sides = CellLook::Left | CellLook::Right, rules = CellLook::Top | CellLook::Bottom;
    switch (std::abs(lineType)) {
    case 1: return sides;
    // Frames the row as a whole: only the first cell gets a left edge and only the last a right
    // one.
    case 2:
        return rules | (cell == 0 ? int(CellLook::Left) : 0) | (cell == cells - 1 ? int(CellLook::Right) : 0);
    case 3: return sides | rules;
    case 4: return rules;
    case 7: return CellLook::Top;
    case 8: return CellLook::Bottom;
    default: return 0;
    }
}

QString lettersOf(int column) {
    // No letter stands for zero, hence the 1 taken off: 28 gives 27 / 26 = 1 and 27 % 26 = 1, so
    // AB, while 26 gives Z.
    return column > 0 ? lettersOf((column - 1) / 26) + QChar('A' + (column - 1) % 26) : QString();
}
