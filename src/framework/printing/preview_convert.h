#pragma once
#include "framework/paper/report_convert.h"
#include "framework/printing/preview_range.h"
#include <span>

/// A button of the preview that turns the report into a file.
struct Conversion {
    ReportFormat format;
    const char *button;  ///< object name
    const char *caption; ///< on the button
    const char *tip;
    const char *listed; ///< in the list of formats
    const char *hint, *englishHint;
};
std::span<const Conversion> conversions();

/// Asks for the pages and the file of a conversion.
class ConvertDialog : public PagesDialog {
    Q_OBJECT
public:
    ConvertDialog(const Shop &shop, const Conversion &conversion, QWidget *parent);

    QString file() const; ///< as typed, trimmed; empty is a cancel

private:
    QLineEdit *m_file;
};
