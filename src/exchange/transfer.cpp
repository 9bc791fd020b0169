#include "exchange/transfer.h"
#include "base/big5.h"
#include "base/paths.h"
#include "core/attempt.h"
#include "exchange/office_side.h"
#include "exchange/store_side.h"
#include "store/presence.h"
#include <filesystem>

QString Transfer::move(const DataKind &kind, const Days &days, const Progress &progress, const Ask &ask) {
    const std::unique_ptr<Target> to = target(kind);
    // The stock of those days lies in one purchase, which must not travel beside what it stands for.
    QDate carried = kind.lines ? to->carriedUntil() : QDate();
    if (kind.number == kinds::Purchases) carried = std::max(carried, source().carriedUntil());
    int passed = 0, leftBehind = 0, tooOld = 0;
    source().read(kind, days, [&](Record record, double part) {
        if (progress && !progress(record.head[kind.key].text(), part))
            throw RunEnded("S 已停止,已完成的部份仍保留");
        const bool passes = pass(kind, record);
        if (passes && carried.isValid() && record.head.has(kind.date) &&
            record.head[kind.date].date() <= carried) {
            ++tooOld;
            return;
        }
        ++(passes ? passed : leftBehind);
        if (passes) to->take(std::move(record));
    });
    QStringList told = to->finish(ask);
    told.prepend(outcome(kind, passed, leftBehind));
    if (tooOld > 0) told << QString("有 %1 張%2屬於已結轉的期間,未傳輸").arg(tooOld).arg(kind.word);
    told.removeAll({});
    return told.join('\n');
}

namespace {
int layoutOf(const Settings &settings, Setting layout) { return settings.number(layout) == 0 ? 0 : 1; }

class Upload : public Transfer {
public:
    explicit Upload(const Shop &shop)
        : m_here(shop.store.file(), shop.clock.today())
        , m_office(shop.devices, uploadLogin(shop.settings), layoutOf(shop.settings, Setting::xfer_up_target))
        , m_codes{shop.settings.raw(Setting::xfer_company_code), shop.settings.raw(Setting::xfer_dept_code)}
        , m_replace(shop.settings.is(Setting::xfer_up_mode, '0')) {}

private:
    Source &source() override { return m_here; }
    std::unique_ptr<Target> target(const DataKind &kind) override {
        return officeTarget(m_office, kind, m_codes, m_replace);
    }

    StoreSide m_here;
    OfficeSide m_office;
    const ShopCodes m_codes;
    const bool m_replace;
};

class Download : public Transfer {
public:
    explicit Download(const Shop &shop)
        : m_here(shop.store.file(), shop.clock.today())
        , m_office(shop.devices, downloadLogin(shop.settings),
                   layoutOf(shop.settings, Setting::xfer_down_source))
        , m_replace(shop.settings.is(Setting::xfer_down_mode, '0')) {}

private:
    Source &source() override { return m_office; }
    std::unique_ptr<Target> target(const DataKind &kind) override {
        return m_here.target(kind, m_replace, Side::Here, Partner::HeadOffice);
    }

    StoreSide m_here;
    OfficeSide m_office;
    const bool m_replace;
};

/// What both directions between two installations share.
class BetweenFolders : public Transfer {
protected:
    BetweenFolders(const Shop &shop, Setting mode)
        : m_here(shop.store.file(), shop.clock.today())
        , m_department(shop.settings.raw(Setting::xfer_folder_dept).trimmed())
        , m_replace(!shop.settings.is(mode, '1'))
        , m_ourFile(shop.store.file())
        , m_today(shop.clock.today()) {
        const QString typed = shop.settings.text(Setting::xfer_folder_path);
        if (!typed.isEmpty()) m_folder = realPath(shop.folder, typed);
    }

    /// The other installation, in which this station is present like one of its own.
    StoreSide &there() {
        if (m_there) return *m_there;
        const QFileInfo file = theirFile();
        try {
            if (m_presence.emplace(file.path()).enter()) return m_there.emplace(file.filePath(), m_today);
        } catch (const std::runtime_error &error) {
            throw RunEnded("S 無法開啟拋轉資料夾: " + m_folder + '\n' + inWords(error));
        }
        throw RunEnded("S 對方正在維護資料,請待其完成後再拋轉");
    }

    StoreSide m_here;
    const QString m_department;
    const bool m_replace;

private:
    /// The setting may name the data folder or the installation around it.
    QFileInfo theirFile() const {
        if (m_folder.isEmpty()) throw RunEnded("S 尚未設定拋轉資料夾,請至進階設定的拋轉精靈設定");
        const QFileInfo ours(m_ourFile);
        QFileInfo file(QDir(m_folder), ours.fileName());
        if (!file.isFile()) file.setFile(QDir(m_folder), "data/" + ours.fileName());
        if (!file.isFile() || file.size() == 0) throw RunEnded("S 拋轉資料夾內沒有本系統的資料: " + m_folder);
        if (std::filesystem::equivalent(file.filesystemFilePath(), ours.filesystemFilePath()))
            throw RunEnded("S 拋轉資料夾就是本店的資料夾: " + m_folder);
        return file;
    }

    const QString m_ourFile;
    const QDate m_today;
    QString m_folder;
    std::optional<Presence> m_presence;
    std::optional<StoreSide> m_there;
};

class Sending : public BetweenFolders {
public:
    explicit Sending(const Shop &shop) : BetweenFolders(shop, Setting::xfer_folder_up_mode) {
        if (!shop.settings.is(Setting::xfer_skip_commission, '1')) return;
        for (const char *suffix : {"", "1", "2", "3", "4", "5"}) {
            m_here.withhold("ctm", std::string("cmrate") + suffix);
            m_here.withhold("goods", std::string("gdrate") + suffix);
        }
    }

private:
    Source &source() override { return m_here; }
    std::unique_ptr<Target> target(const DataKind &kind) override {
        return there().target(kind, m_replace, Side::There, Partner::Shop);
    }
    bool pass(const DataKind &kind, Record &record) override {
        if (kind.number == kinds::Sales) record.head.set("deptno", big5::fit(m_department, 2));
        return true;
    }
    QString outcome(const DataKind &kind, int, int) const override { return kind.name() + "傳輸成功"; }
};

class Fetching : public BetweenFolders {
public:
    explicit Fetching(const Shop &shop) : BetweenFolders(shop, Setting::xfer_folder_down_mode) {}

private:
    Source &source() override { return there(); }
    std::unique_ptr<Target> target(const DataKind &kind) override {
        return m_here.target(kind, m_replace, Side::Here, Partner::Shop);
    }

    /// Only documents of this shop's department pass. A sale holds the first two characters of its
    /// department; a purchase has none, which counts as a blank one.
    bool pass(const DataKind &kind, Record &record) override {
        if (kind.number == kinds::Purchases) return m_department.isEmpty();
        if (kind.number != kinds::Sales) return true;
        int number = 0;
        for (Row &line : record.lines) line.set("pkno", ++number);
        return record.head["deptno"].text() == big5::fit(m_department, 2);
    }
    QString outcome(const DataKind &kind, int passed, int leftBehind) const override {
        if (kind.number == kinds::Purchases && leftBehind > 0)
            return QString("有 %1 張進貨單未下載:進貨單沒有部門代號,拋轉精靈的部門代號空白時才會下載")
                .arg(leftBehind);
        const QString done = kind.name() + "下載成功!";
        if (leftBehind == 0) return done;
        return (passed > 0 ? done + "\n另有" : QString("有")) +
               QString(" %1 張銷貨單未下載:其部門代號不是拋轉精靈的部門代號「%2」")
                   .arg(leftBehind)
                   .arg(big5::fit(m_department, 2));
    }
};
}

std::unique_ptr<Transfer> uploadToOffice(const Shop &shop) { return std::make_unique<Upload>(shop); }
std::unique_ptr<Transfer> downloadFromOffice(const Shop &shop) { return std::make_unique<Download>(shop); }
std::unique_ptr<Transfer> sendToFolder(const Shop &shop) { return std::make_unique<Sending>(shop); }
std::unique_ptr<Transfer> fetchFromFolder(const Shop &shop) { return std::make_unique<Fetching>(shop); }
