#pragma once
#include "framework/paper/report.h"

class Settings;
struct Shop;

/// A layout by its name: the installation's own in rpt/NAME.json, else the one that comes with the program.
/// Throws LayoutError.
ReportLayout layoutNamed(const Shop &shop, const QString &name);
bool hasLayout(const Shop &shop, const QString &name);
/// The file in which the installation keeps its own layout of this name.
QString ownLayout(const Shop &shop, const QString &name);
/// The text of the layout, mistakes included; empty when there is none.
QByteArray layoutSource(const Shop &shop, const QString &name);

/// Prints the rows and named values with it. Throws when the layout, the printer or the disk refuses, in
/// words for the user.
void printLayout(Shop &shop, const QString &printer, const QString &title, const QString &layout, Rows rows,
                 Row values);

/// The named values {cQtydec}, {cPridec} and {cAmodec}: the decimals of quantities, prices and amounts.
Row decimalValues(const Settings &settings);
/// Fills up the last page of a form that has ten lines on each, and marks where nothing more follows.
void fillLastPage(Rows &lines);
