#pragma once
class QJSEngine;
struct Shop;

/// The part of the library that works on texts, masks, rights and the machine. addLibrary() includes it.
void addRoutines(QJSEngine &engine, const Shop &shop);
