#pragma once
#include "core/change_log.h"
#include "core/devices.h"
#include "core/shop.h"
#include "store/presence.h"

/// Shown at the sign-in. The first start after it has changed asks for the structure upgrade.
inline constexpr const char *programVersion = "06.00.0229";

/// An installation open for work: all that a Shop refers to, in the order in which it comes into being.
class Installation {
    QDir m_folder;
    Presence m_presence;
    Settings m_settings;
    Store m_store;
    Session m_session;
    Clock m_clock;
    ChangeLog m_log;
    Devices m_devices;

public:
    /// Makes the folder and what it lacks. Throws std::runtime_error in words for the user.
    /// For `waiting` see StoreHooks. `tables` may add to those of the schema.
    Installation(const QString &folder, Messages &messages, std::function<void(bool)> waiting = {},
                 std::span<const schema::Table> tables = schema::tables());
    Installation(const Installation &) = delete;

    Shop shop;
};

/// The shop's folder when the command line names none.
QString usualFolder();
