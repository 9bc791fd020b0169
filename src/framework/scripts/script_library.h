#pragma once
class QJSEngine;
struct Shop;

/// Gives scripts the functions that share/prg/README.md lists: settings, numbers and dates as papers show
/// them, and single fields of the tables. Passwords read as blanks.
void addLibrary(QJSEngine &engine, const Shop &shop);
