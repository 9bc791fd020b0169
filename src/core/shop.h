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
