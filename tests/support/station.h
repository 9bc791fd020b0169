#pragma once
#include <QCoreApplication>
#include <QProcess>
#include <gtest/gtest.h>

/// Another station of the shop: the current test once more, in a process of its own.
///
///     if (Station::isThis()) { work on the data in Station::folder(); return; }
///     Station second(folder);
///     EXPECT_TRUE(second.finishedWell());
class Station : public QProcess {
public:
    explicit Station(const QString &folder) {
        const testing::TestInfo *test = testing::UnitTest::GetInstance()->current_test_info();
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert("STATION_FOLDER", folder);
        // With a GTEST_ variable, the station's only test could fall to another shard, or run many times.
        for (const QString &name : environment.keys())
            if (name.startsWith("GTEST_")) environment.remove(name);
        setProcessEnvironment(environment);
        setProcessChannelMode(MergedChannels);
        start(
            QCoreApplication::applicationFilePath(),
            {QString("--gtest_filter=%1.%2").arg(test->test_suite_name(), test->name()), "--gtest_brief=1"});
    }
    ~Station() override {
        kill();
        waitForFinished();
    }
    bool finishedWell() {
        const bool well = (state() == NotRunning || waitForFinished(60000)) && exitStatus() == NormalExit &&
                          exitCode() == 0;
        if (!well) ADD_FAILURE() << readAll().toStdString();
        return well;
    }

    static bool isThis() { return !folder().isEmpty(); }
    static QString folder() { return qEnvironmentVariable("STATION_FOLDER"); }
};
