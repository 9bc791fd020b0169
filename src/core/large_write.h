#pragma once
#include <QString>

struct Shop;

/// No other station can save while thousands of records are written. Gives a sentence that says so, to stand
/// in the question before it; empty when they are few, or when no other station is here.
QString othersWillWait(const Shop &shop, size_t records);
/// Puts such a sentence behind the kind letter of a question.
QString withNote(const QString &question, const QString &note);
