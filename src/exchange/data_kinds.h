#pragma once
#include <QString>
#include <span>

namespace kinds {
enum { Sales = 1, Purchases, Counts, Customers, Goods, Suppliers, Shifts, Warehouses, Staff };
}

/// One of the nine kinds of data that shops exchange.
struct DataKind {
    int number;        ///< of its tick box and its range in the windows
    const char *label; ///< beside the tick box
    const char *table;
    const char *lines; ///< of a document; else nullptr
    const char *key;
    const char *date; ///< the field that its range goes by; nullptr for a table that travels whole
    const char *word; ///< in the change log: 銷貨單, 客戶
    const char *file; ///< in messages about the head office: 銷貨檔, 客戶檔
    const char *uploadChannel, *downloadChannel; ///< ends the message that the head office can't be reached

    bool whole() const { return !date; }
    /// A sale or a purchase. Its range also takes in older ones that were paid since its first day.
    bool canBePaidLater() const { return number == kinds::Sales || number == kinds::Purchases; }
    /// The kind's name in messages about another installation.
    QString name() const { return QString::fromUtf8(lines ? word : file); }
};

/// All kinds, in the order of their numbers, which begin with 1.
std::span<const DataKind> dataKinds();
inline const DataKind &dataKind(int number) { return dataKinds()[number - 1]; }
