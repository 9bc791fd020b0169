#pragma once
#include "devices/label_rows.h"

struct Shop;

/// The maker's library of a method, as Devices::openLibrary names it, and its functions.
struct LabelLibrary {
    struct Function {
        QString name;
        QString parameters; ///< a letter for each: 'n' a whole number, 't' a text
    };

    QString name; ///< empty: the method has none
    std::vector<Function> functions;
};
LabelLibrary labelLibrary(LabelMethod method);

/// Hands rows made by labelRow() to a maker's library, or writes them into a data file for a maker's program.
/// Layouts are not its business. Throws a Refusal or a DeviceError that names what is missing.
void sendLabels(Shop &shop, const LabelSettings &settings, const Rows &labels);
