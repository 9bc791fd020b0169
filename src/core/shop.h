#pragma once
#include "core/clock.h"
#include "core/messages.h"
#include "core/session.h"
#include "core/settings.h"
#include "store/store.h"
#include <QDir>

class ChangeLog;
class Presence;
struct Devices;

/// All that the parts of the program share, made once in main and handed down.
///
/// An installation is a folder with settings, scripts, layouts and `data`. A station is one running program;
/// several may share the same data. A till is a station that sells.
struct Shop {
    QDir folder; ///< the installation: data, jpg, prg, rpt, upd, bak
    Store &store;
    Settings &settings;
    Session &session;
    Messages &messages;
    Clock &clock;
    ChangeLog &log;
    Devices &devices;
    Presence &presence; ///< this station among the others in the data folder
};
