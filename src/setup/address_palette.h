#pragma once
#include "framework/widgets/desk.h"

/// Lets the user choose one row of the address tree among the children of `parent`; a county when that is
/// empty. Nothing when the list is cancelled or has no rows.
std::optional<Row> chooseAddress(const Desk &desk, const QString &parent);

/// `getaddr`, in which an address is put together by touch. It answers the text, nothing when cancelled.
void addAddressPalette(WindowTable &windows);
