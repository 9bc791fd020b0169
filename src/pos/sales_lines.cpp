#include "pos/sales_lines.h"
#include "base/big5.h"
#include "core/format.h"
#include "schema/schema.h"

SalesLines::SalesLines(const Settings &settings, Sale &sale, QObject *parent)
    : QAbstractTableModel(parent)
    , m_settings(settings)
    , m_sale(sale) {
    connect(&sale, &Sale::changed, this, &SalesLines::follow);
    follow();
}

void SalesLines::follow() {
    const int now = m_sale.lineCount();
    if (now > m_rows) {
        beginInsertRows({}, m_rows, now - 1);
        m_rows = now;
        endInsertRows();
    } else if (now < m_rows) {
        beginRemoveRows({}, now, m_rows - 1);
        m_rows = now;
        endRemoveRows();
    }
    if (m_rows > 0) emit dataChanged(index(0, 0), index(m_rows - 1, ColumnCount - 1));
}

static QVariant alignment(int column) {
    const bool number =
        column == SalesLines::Quantity || column == SalesLines::Price || column == SalesLines::Amount;
    return int(Qt::AlignVCenter | (number ? Qt::AlignRight : Qt::AlignLeft));
}

QVariant SalesLines::headerData(int section, Qt::Orientation orientation, int role) const {
    if (role == Qt::TextAlignmentRole) return alignment(section);
    static const char *const captions[] = {"項次", "貨品名稱", "數量", "單位", "單價", "附", "總價"};
    if (orientation == Qt::Horizontal && role == Qt::DisplayRole) return QString::fromUtf8(captions[section]);
    return {};
}

QVariant SalesLines::data(const QModelIndex &index, int role) const {
    if (!index.isValid()) return {};
    const int column = index.column();
    if (role == Qt::TextAlignmentRole) return alignment(column);
    if (role != Qt::DisplayRole && role != Qt::EditRole) return {};
    if (index.row() >= m_sale.lineCount()) return {}; // the line is being removed
    const SaleLine &line = m_sale.line(index.row());
    switch (column) {
    case Number: return line.number();
    case Name: return line.goods.name + line.remark();
    case Quantity: return quantityText(m_settings, line.quantity());
    case Unit: return line.goods.unit;
    case Price: return priceText(m_settings, line.price());
    case Kind: return line.kindText();
    default: return amountText(m_settings, line.amount(m_sale.rules()));
    }
}

Qt::ItemFlags SalesLines::flags(const QModelIndex &index) const {
    const Qt::ItemFlags flags = QAbstractTableModel::flags(index);
    if (index.column() != Kind || index.row() >= m_sale.lineCount()) return flags;
    // The kind of a discount line can't be typed over, or the next 促銷計算 would give the discount once
    // more.
    return m_sale.line(index.row()).price() < 0 ? flags : flags | Qt::ItemIsEditable;
}

bool SalesLines::setData(const QModelIndex &index, const QVariant &value, int) {
    const int bytes = schema::tableNamed("opitem").field("okind")->width;
    m_sale.edit(index.row(), [&](SaleLine &line) { line.set("okind", big5::fit(value.toString(), bytes)); });
    return true;
}
