#pragma once
#include "framework/printing/listing_sheet.h"
#include <QJSValue>
#include <QObject>

class QJSEngine;
struct ExportOutput;
struct Shop;

/// The spreadsheet listing of export scripts. It is steered by the script's variables, which
/// share/prg/README.md lists, and goes through the script's `rows`. Each listing adds a workbook to the
/// output.
class SheetListing : public QObject {
    Q_OBJECT
public:
    /// `dates` are the fields whose texts are dates.
    SheetListing(QJSEngine &engine, const Shop &shop, QStringList dates, ExportOutput &output);

    Q_INVOKABLE void eprint();
    Q_INVOKABLE void excelon();
    Q_INVOKABLE void exceloff();
    Q_INVOKABLE void listtitle();
    /// The row is a row text, or an array of its segments.
    Q_INVOKABLE void listdata(int cells, const QJSValue &row, int lineType = 1);
    Q_INVOKABLE void eprint_s();
    Q_INVOKABLE void eprint_e();
    Q_INVOKABLE void eprint_l();

private:
    /// A function of the script threw this.
    struct Thrown {
        QJSValue error;
    };
    void guard(const std::function<void()> &steps);
    QJSValue variable(const QString &name) const;
    QString textOf(const QString &name) const;
    void set(const QString &name, const QJSValue &value);
    QJSValue call(const QJSValue &function);
    bool hasHook(const char *name) const;
    QJSValue runHook(const char *name);
    Value valueOf(const QString &expression);

    std::vector<ListingColumn> readColumns() const;
    void showColumns();
    void showSums();
    void refuseInHook() const;
    void begin();
    void end();
    void forget();
    void listRecords();
    void listRecord(int groupColumns);
    void closeGroup();

    void writeTitle();
    void writeLine(int column, const QString &text, const CellLook &look);
    void writeRow(int cells, const QStringList &segments, int lineType);
    void writeSums(bool ofGroup);
    SheetCell cellOf(const QString &segment);
    SheetCell &cell(int column);
    void nextRow();

    QJSEngine &m_engine;
    const Shop &m_shop;
    const QStringList m_dates;
    ExportOutput &m_output;
    bool m_open = false; ///< the last workbook is being written
    std::vector<ListingColumn> m_columns;
    std::vector<Decimal> m_groupSums, m_sums;
    std::vector<Value> m_above; ///< in the group columns of the row above; empty at the start of a group
    int m_count = 0, m_groupCount = 0, m_groups = 0;
    QJSValue m_record;
    QJSValue m_caller;   ///< calls a function of the script and makes an Error of whatever that throws
    int m_callDepth = 0; ///< of hooks and functions of columns that are running
};
