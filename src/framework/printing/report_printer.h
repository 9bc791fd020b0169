#pragma once
#include "framework/paper/report_print.h"
#include "framework/widgets/desk.h"

/// Prints on the printer that was chosen for reports. Throws DeviceError.
bool printOnReportPrinter(Shop &shop, Report &report, PageRange range = {}, const Going &going = {});

/// Lets the user choose one of the system's printers, or files instead of paper. Nothing when it was
/// cancelled.
std::optional<QString> choosePrinter(const Desk &desk);
/// The same for later reports.
void chooseReportPrinter(const Desk &desk);
/// Asks for printer, copies, both sides and colour of later reports.
void setUpReportPrinter(const Desk &desk);

/// The platform's page-setup dialog, and then a list of what the printer is set to. It changes no later
/// output: the paper of a report is part of its layout.
void setprinter(const Desk &desk);
