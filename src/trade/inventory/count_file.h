#pragma once
#include "trade/inventory/count.h"

// Stock counts that come in a file from a counting device.

/// The layouts in which a counting device hands over its counts, as the settings number them.
enum class CountFormat { Fixed, Tabs, Commas };
CountFormat countFormat(const Settings &settings);

/// Throws a Refusal when the file's name or the settings don't go with the shop's layout.
void checkCountFile(const Settings &settings, const QString &file);

struct CountFile {
    Rows lines;                    ///< of a count, one for each goods and warehouse, in that order
    QStringList unknown;           ///< codes that no goods have, each once
    QStringList unknownWarehouses; ///< the same for the warehouses of the lines
    QStringList uncounted;         ///< lines whose quantity is no number, which counts as 0
};
/// A file with tabs names no warehouse: all of it is of `warehouse`. Throws a Refusal for a file that can't
/// be read or taken. Nothing when `going` stopped it.
std::optional<CountFile> readCountFile(const Shop &shop, const BookStock &book, const QString &file,
                                       const QString &warehouse, const Going &going = {});

/// Each of the `counts` replaces the quantity in the first line with the same goods and warehouse, or else is
/// appended.
void mergeCounts(Rows &lines, const Rows &counts);
