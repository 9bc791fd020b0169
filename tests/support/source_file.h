#pragma once
#include <QString>

/// Where a file of the checkout lies: sourceFile("tests/store/formats/files/old.dbf").
QString sourceFile(const QString &path);
