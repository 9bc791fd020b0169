#include "core/change_log.h"
#include "base/csv.h"
#include "base/temporary_name.h"
#include "base/text_error.h"
#include "base/whole_file.h"
#include "core/attempt.h"
#include "core/host.h"
#include "core/session.h"
#include "core/settings.h"
#include "store/store.h"
#include <algorithm>

using namespace std::chrono_literals;

namespace {
const schema::Table logTable{"",
                             "sysnvlog",
                             {schema::D("datadate"), schema::C("sysname", 20), schema::C("tradeno", 20),
                              schema::C("starttime", 15), schema::C("cmdname", 15), schema::C("hostid", 20),
                              schema::C("osuser", 20), schema::C("dbuser", 20), schema::C("okmark", 15),
                              schema::M("rem"), schema::C("transnote", 20)},
                             {}};
constexpr int mostEntries = 10000;

QString controlInWords(const QString &control, bool english) {
    static constexpr struct {
        const char *control, *chinese, *english;
    } words[] = {{"newbtn", "新增", "New"},     {"seabtn", "查詢", "Inquiry"},
                 {"editbtn", "修改", "Modify"}, {"delbtn", "刪除", "Delete"},
                 {"savebtn", "存檔", "Save"},   {"abortbtn", "放棄", "Abort"},
                 {"prnbtn", "列印", "Print"},   {"showbtn", "調整", "Adjustment"}};
    for (const auto &word : words)
        if (control.trimmed().compare(QLatin1String(word.control), Qt::CaseInsensitive) == 0)
            return QString::fromUtf8(english ? word.english : word.chinese);
    return control;
}
}

ChangeLog::ChangeLog(const QDir &folder, const Settings &settings, const Session &session, const Clock &clock)
    : m_folder(folder)
    , m_settings(settings)
    , m_session(session)
    , m_clock(clock)
    , m_run(tempfile(clock.now()))
    , m_writer([this](std::stop_token stop) { run(stop); }) {}

ChangeLog::~ChangeLog() {
    m_writer.request_stop();
    m_writer.join();
    writeWaiting();
}

Row ChangeLog::entry(const QString &caption, const QString &document, const QString &control,
                     const QString &action) const {
    if (!m_settings.on(Setting::log_change_log)) return {};
    static const QString station = host::name();
    static const QString osUser = qEnvironmentVariable("USER");
    const QDateTime now = m_clock.now();
    Row entry{{"datadate", now.date()},
              {"sysname", caption},
              {"tradeno", document},
              {"starttime", now.toString("HH:mm:ss")},
              {"cmdname", controlInWords(control, m_settings.on(Setting::ui_english))},
              {"hostid", station},
              {"osuser", osUser},
              {"dbuser", m_session.user},
              {"okmark", action},
              {"rem", ""},
              {"transnote", now.toString("yyyyMMdd/") + m_run}};
    for (const schema::Field &field : logTable.fields)
        entry.set(field.name, Store::fitted(field, entry[field.name]));
    return entry;
}

void ChangeLog::insert(const QString &caption, const QString &document, const QString &control,
                       const QString &action, const QString &detail) {
    Row made = entry(caption, document, control, action);
    if (!made) return;
    made.set("rem", detail);
    {
        const std::lock_guard lock(m_mutex);
        m_waiting.push_back(std::move(made));
    }
    m_arrived.notify_one();
}

void ChangeLog::run(std::stop_token stop) {
    while (!stop.stop_requested()) {
        {
            std::unique_lock lock(m_mutex);
            m_arrived.wait(lock, stop, [&] { return !m_waiting.empty(); });
            // The entries of a sale follow each other closely. Waiting makes one write of them, after the
            // sale is stored.
            m_arrived.wait_for(lock, stop, 500ms, [] { return false; });
        }
        writeWaiting();
    }
}

void ChangeLog::writeWaiting() {
    const std::lock_guard fileLock(m_fileMutex);
    Rows entries;
    {
        const std::lock_guard lock(m_mutex);
        entries.swap(m_waiting);
    }
    if (entries.empty()) return;
    try {
        file().write([&] {
            for (const Row &entry : entries) file().insert(logTable, entry);
        });
    } catch (const std::exception &error) {
        qWarning("change log: %zu entries lost: %s", entries.size(), error.what());
    }
}

Store &ChangeLog::file() {
    if (!m_file) m_file = std::make_unique<Store>(m_folder.filePath("sysnvlog.db"), std::span(&logTable, 1));
    return *m_file;
}

Rows ChangeLog::entries() {
    writeWaiting();
    const std::lock_guard lock(m_fileMutex);
    return file().read("SELECT * FROM sysnvlog ORDER BY id");
}

void ChangeLog::archive(Messages &messages) try {
    if (!m_settings.on(Setting::log_change_log)) return;
    const std::lock_guard lock(m_fileMutex);
    if (file().readValue("SELECT count(*) FROM sysnvlog").integer() <= mostEntries) return;
    messages.msgbox("C封存異動記錄檔中,請稍後.........");

    file().write([&] {
        // Two archives of one hour stand side by side.
        const QString name = m_folder.filePath("upd/nvlog" + m_clock.now().toString("yyyyMMdd_HH"));
        QString path = name + ".csv";
        for (int i = 2; QFile::exists(path); ++i) path = QString("%1_%2.csv").arg(name).arg(i);
        m_folder.mkpath("upd");
        WholeFile archive(path);
        if (!archive.open(QIODevice::WriteOnly)) throw TextError(archive.errorString());

        QStringList names;
        for (const schema::Field &field : logTable.fields) names << field.name;
        archive.write("\uFEFF" + names.join(',').toUtf8() +
                      "\r\n"); // the byte order mark lets spreadsheets read Chinese
        file().readEach(QString("SELECT %1 FROM sysnvlog ORDER BY id").arg(names.join(',')), {},
                        [&](const Row &row) {
                            QStringList texts;
                            for (int i = 0; i < row.size(); ++i) texts << row.at(i).text();
                            archive.write(csv::line(texts).toUtf8() + "\r\n");
                            return true;
                        });
        if (!archive.commit()) throw TextError(archive.errorString());
        file().execute("DELETE FROM sysnvlog");
    });
} catch (const std::exception &error) {
    tellProblem(messages, nullptr, error, "W異動記錄檔無法封存，記錄仍保留：");
}
