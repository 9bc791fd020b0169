#pragma once
#include "framework/paper/report.h"

struct Shop;

/// A report with made-up rows, to see how a layout looks: records of the shop where a table has the fields
/// that the layout names, else the names themselves.
std::shared_ptr<Report> sampleReport(const Shop &shop, ReportLayout layout, const QString &title);
