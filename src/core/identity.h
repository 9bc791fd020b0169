#pragma once
#include <QStringView>

/// A business number (統一編號) of eight digits whose check digit is right.
bool isBusinessNumber(QStringView number);
/// A national identification number (身分證字號): a letter and nine digits, the last one right.
bool isNationalIdentity(QStringView number);
