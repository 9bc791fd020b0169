/*
 * Rewrites the sheets inside an .xlsx archive so that their grid lines show or not. setGridLines()
 * goes through the entries, sheetAt() gives the XML of those that are sheets, and withGridLines()
 * returns it changed or the same. Changed sheets are queued in the archive; nothing reaches the
 * file before zip_close(), so leaving earlier keeps it as it was.
 */
#include "store/formats/sheet_grid.h"
#include <QFile>
#include <QRegularExpression>
#include <list>
#include <memory>
#include <zip.h>

namespace {
constexpr zip_uint64_t largestSheet = 256 << 20;

/// Empty when it is no sheet, or can't be read.
QByteArray sheetAt(zip_t *book, zip_uint64_t at) {
    static const QRegularExpression sheetName("\\Axl/worksheets/[^/]+\\.xml\\z");
    zip_stat_t about;
    if (zip_stat_index(book, at, 0, &about) != 0 || !sheetName.match(about.name).hasMatch() ||
        about.size > largestSheet)
        return {};
    const std::unique_ptr<zip_file_t, decltype(&zip_fclose)> part(zip_fopen_index(book, at, 0), &zip_fclose);
    QByteArray xml(qsizetype(about.size), '\0');
    return part && zip_fread(part.get(), xml.data(), about.size) == xml.size() ? xml : QByteArray();
}

/// A sheet that says nothing about them shows them.
QByteArray withGridLines(const QByteArray &sheet, bool shown) {
    static const QRegularExpression hidden(R"(<sheetView\s[^>]*showGridLines="[0f])"),
        said(R"((<sheetView)([^>]*?)\sshowGridLines="\w+")"), view(R"(<sheetView\s)"),
        behindViews(R"(<(?:sheetFormatPr|cols|sheetData)\b)");
    QString xml = QString::fromLatin1(sheet); // gives the same bytes back
    // Goes on only for a hidden sheet to show or a shown one to hide.
    if (xml.contains(hidden) != shown) return sheet;
    xml.replace(said, "\\1\\2");
    if (shown) return xml.toLatin1();
    if (const qsizetype at = xml.indexOf(behindViews); at >= 0 && !xml.contains(view))
        xml.insert(at, R"(<sheetViews><sheetView workbookViewId="0"/></sheetViews>)");
    return xml.replace(view, R"(<sheetView showGridLines="0" )").toLatin1();
}
}

bool setGridLines(const QString &file, bool shown) {
    std::list<QByteArray> changed; // the archive reads them when it closes
    std::unique_ptr<zip_t, decltype(&zip_discard)> book(zip_open(QFile::encodeName(file), 0, nullptr),
                                                        &zip_discard);
    for (zip_int64_t at = 0; book && at < zip_get_num_entries(book.get(), 0); ++at) {
        const QByteArray before = sheetAt(book.get(), at), after = withGridLines(before, shown);
        if (after == before) continue;
        // The source points into `changed` without copying, which is why the list is declared
        // before the archive and outlives it.
        zip_source_t *source =
            zip_source_buffer(book.get(), changed.emplace_back(after).constData(), after.size(), 0);
        if (source && zip_file_replace(book.get(), at, source, 0) == 0) continue;
        // Only a successful replacement takes over the source.
        zip_source_free(source);
        return false;
    }
    if (changed.empty() || zip_close(book.get()) != 0) return false;
    // zip_close() has freed the archive, so zip_discard must not run on it as well.
    return book.release() != nullptr;
}
