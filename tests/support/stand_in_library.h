#pragma once
#include "base/big5.h"
#include "devices/maker_library.h"
#include <QCoreApplication>

/// The library that is built beside the tests in place of the makers' own.
inline std::unique_ptr<MakerLibrary> standInLibrary() {
    return loadMakerLibrary("stand_in.dll", QCoreApplication::applicationDirPath());
}

/// What it was asked since the last look, a call on each line.
inline QString standInCalls() {
    QByteArray calls(10000, '\0');
    standInLibrary()->call("takeCalls", {&calls, int(calls.size())});
    return big5::decode(calls.constData());
}
