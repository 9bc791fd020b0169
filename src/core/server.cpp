#include "core/server.h"
#include "core/settings.h"

ServerLogin uploadLogin(const Settings &settings) {
    return {settings.text(Setting::xfer_up_server), settings.text(Setting::xfer_up_user),
            settings.text(Setting::xfer_up_password), settings.text(Setting::xfer_up_database)};
}

ServerLogin downloadLogin(const Settings &settings) {
    return {settings.text(Setting::xfer_down_server), settings.text(Setting::xfer_down_user),
            settings.text(Setting::xfer_down_password), settings.text(Setting::xfer_down_database)};
}

bool receivesDocuments(const Settings &settings) {
    return !settings.is(Setting::xfer_download_enabled, '0') ||
           !settings.is(Setting::xfer_folder_enabled, '0');
}

static void tryUpTo(int attempts, const std::function<void()> &step) {
    for (; attempts > 1; --attempts) {
        try {
            return step();
        } catch (const DeviceError &) {
            // The last attempt tells what is wrong.
        }
    }
    step();
}

void Server::write(const std::function<void()> &change, int attempts) {
    tryUpTo(attempts, [this] { setManualTransactions(true); });
    try {
        change();
        tryUpTo(attempts, [this] { commit(); });
    } catch (...) {
        endTransactions();
        throw;
    }
    endTransactions();
}

void Server::endTransactions() noexcept {
    try {
        rollBack();
        setManualTransactions(false);
    } catch (const DeviceError &) {
        // The server undoes the transaction of a lost connection itself, and the next call tells of the loss.
    }
}

QString serverText(const Value &value) {
    if (value.kind() != Value::Kind::Date) return value.text();
    return value.isBlank() ? QString(8, u' ') : value.text().remove(u'-');
}

QDate serverDate(const Value &value) {
    const QString digits = value.text().trimmed().remove(u'-').remove(u'/').left(8);
    if (digits.size() < 8) return {};
    const QStringView all(digits);
    const QDate day(all.left(4).toInt(), all.mid(4, 2).toInt(), all.mid(6).toInt());
    return day == QDate(1900, 1, 1) ? QDate() : day;
}

QString insertInto(const QString &table, const QStringList &columns) {
    return QString("INSERT INTO %1 (%2) VALUES (%3)")
        .arg(table, columns.join(','), QStringList(columns.size(), "?").join(','));
}
