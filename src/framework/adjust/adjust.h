#pragma once
#include "framework/widgets/desk.h"

/// Windows in which an installation changes its own scripts and layouts. Every window has one, under the name
/// "Scr_" and its own. A description says in its Adjustment how that differs from the rest.
void addAdjustmentWindows(WindowTable &windows);

/// Edits a script of the folder prg. When there is none, the message begins with `kind`.
/// Like editLayout() only for users with the right to adjust; others are told so.
void editScript(const Desk &desk, const QString &name, const QString &kind);
/// The same, but a missing script starts empty. Its file is made when it is saved.
void editOrBeginScript(const Desk &desk, const QString &name);
/// Edits a layout in a file of the folder rpt. It starts with the program's own layout, or else with `start`
/// or with the built-in list that the report window behind it prints in its place.
void editLayout(const Desk &desk, const QString &name, const QString &start = {});
