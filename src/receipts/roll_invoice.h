#pragma once
#include "receipts/papers.h"
#include <QStringList>

/// The pages of a sale's invoice for the roll printer, one for each number that the sale took.
std::vector<QStringList> rollPages(Shop &shop, const SalePaper &paper);

/// A caption on the left of the roll and a value on its right. Two lines where one can't hold both.
QStringList rollLine(const QString &left, const QString &right);
/// The three lines at the top of a page, which counts from 0: time, buyer and cashier, document and page.
QStringList rollHead(const Row &sale, int page, int pages);
