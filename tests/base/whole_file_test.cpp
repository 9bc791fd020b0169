#include "base/whole_file.h"
#include "core/settings.h"
#include <QDir>
#include <QTemporaryDir>
#include <csignal>
#include <gtest/gtest.h>
#include <sys/resource.h>

namespace {
/// No file grows beyond 100 bytes meanwhile.
struct FullDisk {
    rlimit usual;
    FullDisk() {
        getrlimit(RLIMIT_FSIZE, &usual);
        const rlimit full{100, usual.rlim_max};
        signal(SIGXFSZ, SIG_IGN);
        setrlimit(RLIMIT_FSIZE, &full);
    }
    ~FullDisk() { setrlimit(RLIMIT_FSIZE, &usual); }
};

bool replace(const QString &path, int size) {
    const FullDisk disk;
    WholeFile file(path);
    if (file.open(QIODevice::WriteOnly)) file.write(QByteArray(size, 'x'));
    return file.commit();
}
}

TEST(WholeFileTest, AFullDiskLeavesTheOldFile) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("file");
    ASSERT_TRUE(replace(path, 7));
    for (int size : {1000, 100'000}) { // within the buffer, and past it
        EXPECT_FALSE(replace(path, size)) << size;
        EXPECT_EQ(QFileInfo(path).size(), 7) << size;
    }
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files | QDir::Hidden), QStringList{"file"});
}

TEST(WholeFileTest, AFullDiskLeavesTheSettings) {
    const QTemporaryDir folder;
    Settings settings(folder.path());
    settings.set(Setting::tax_rate, 5);
    settings.save();
    settings.set(Setting::tax_rate, 6);
    {
        const FullDisk disk;
        EXPECT_THROW(settings.save(), std::runtime_error);
    }
    EXPECT_EQ(Settings(folder.path()).number(Setting::tax_rate), 5);
}
