#pragma once
#include <QFile>
#include <zip.h>

/// The beginning of one file in a workbook; empty when there is none.
inline QByteArray partOf(const QString &book, const char *name) {
    zip_t *archive = zip_open(QFile::encodeName(book), ZIP_RDONLY, nullptr);
    QByteArray part(1 << 16, '\0');
    zip_file_t *file = archive ? zip_fopen(archive, name, 0) : nullptr;
    part.resize(file ? zip_fread(file, part.data(), part.size()) : 0);
    if (file) zip_fclose(file);
    zip_discard(archive);
    return part;
}
