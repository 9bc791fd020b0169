#pragma once
#include "trade/sale/sale.h"
#include <QAbstractTableModel>

/// The lines of the open sale for its grid.
class SalesLines : public QAbstractTableModel {
public:
    enum Column { Number, Name, Quantity, Unit, Price, Kind, Amount, ColumnCount };

    SalesLines(const Settings &settings, Sale &sale, QObject *parent);

    int rowCount(const QModelIndex &parent = {}) const override { return parent.isValid() ? 0 : m_rows; }
    int columnCount(const QModelIndex &parent = {}) const override {
        return parent.isValid() ? 0 : int(ColumnCount);
    }
    QVariant data(const QModelIndex &index, int role) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override;
    /// Only the kind of a line can be typed into the grid.
    Qt::ItemFlags flags(const QModelIndex &index) const override;
    bool setData(const QModelIndex &index, const QVariant &value, int role) override;

private:
    void follow();

    const Settings &m_settings;
    Sale &m_sale;
    int m_rows = 0;
};
