#pragma once
#include "framework/kinds/settings_window.h"

// Controls and rows that several settings windows have.

/// The serial ports 1 to 12, or none.
SettingControl serialPort(Setting port);
/// A printer's name, typed or chosen. Choosing one clears the `port` that would be used in its place.
SettingControl printerName(Setting name, std::optional<Setting> port = {});
/// A folder, typed or chosen.
SettingControl folderName(SettingControl::Place place);
/// Edits these layouts, one after the other.
SettingControl layoutButton(const QStringList &layouts);

/// The row below the choice of how documents are numbered: the series' first character and last number.
SettingRow seriesRow(Setting prefix, SettingControl::Stored counter);

/// Says so where the shop's tax kind would report all its e-invoices as exports.
void tellZeroRated(const Desk &desk, const Settings &settings);

/// Whether e-invoices are to be printed on an invoice printer while the shop has none.
bool lacksInvoicePrinter(const Settings &settings);
