#pragma once
#include "base/going.h"
#include "framework/paper/report.h"
#include "framework/widgets/desk.h"

/// How an export script wants its PDF.
struct PdfOrder {
    QString proposedName;                ///< for the user to take or change; its folder doesn't count
    QString userPassword, ownerPassword; ///< with neither, the file isn't locked
    bool asksName, asksPasswords, showsProgress;
    Going going = {}; ///< of the work that the writing is part of, when it shows no progress of its own
};

/// Gives the file that was written: the one that the user has named, or else the one that `newFile` makes.
/// Nothing when the user has cancelled. Throws std::runtime_error, and then leaves no file.
std::optional<QString> exportPdf(const Desk &desk, Report &report, PdfOrder order,
                                 const std::function<QString()> &newFile);
