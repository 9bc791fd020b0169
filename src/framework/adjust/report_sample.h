#pragma once
#include "framework/printing/report_output.h"
#include <set>

/// What a layout is tried with while it is written: the first rows of its own report, or made-up ones where
/// those aren't at hand. It never shows what its writer couldn't print.
class ReportSample {
public:
    /// `own` has no rows when they aren't known. `start` is the text that a new layout begins with.
    ReportSample(const Shop &shop, const QString &name, ReportData own, const QString &start);

    std::shared_ptr<Report> report(ReportLayout layout) const;
    /// Names the fields that would print blank; empty when there is none.
    QString problem(const ReportLayout &layout) const;

private:
    void know(const QByteArray &layout);

    const Shop &m_shop;
    ReportData m_data;
    std::set<std::string> m_known;
};
