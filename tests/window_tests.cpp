#include <QApplication>
#include <QDialog>
#include <QTemporaryFile>
#include <QTimer>
#include <gtest/gtest.h>

/// What a window throws, for a wrong field name say, fails the test with its text and closes the dialogs.
class Application : public QApplication {
public:
    using QApplication::QApplication;
    bool notify(QObject *receiver, QEvent *event) override try {
        return QApplication::notify(receiver, event);
    } catch (const std::exception &problem) {
        ADD_FAILURE() << problem.what();
        while (auto *dialog = qobject_cast<QDialog *>(activeModalWidget())) dialog->done(0);
        return true;
    }
};

/// inDialog() waits on a timer of the application. One that still runs when its test ends has checked
/// nothing.
class ForgottenSteps : public testing::EmptyTestEventListener {
    void OnTestEnd(const testing::TestInfo &) override {
        for (QTimer *timer : qApp->findChildren<QTimer *>(Qt::FindDirectChildrenOnly)) {
            if (timer->isActive()) ADD_FAILURE() << "steps were left for a dialog that never opened";
            delete timer;
        }
    }
};

/// A till's small screen and a large one beside it. Windows open on the one whose name comes first.
constexpr char screens[] = R"({"screens": [{"name": "1", "width": 1024, "height": 768},
                                           {"name": "2", "x": 1024, "width": 1920, "height": 1080}]})";

int main(int argc, char **argv) {
    QTemporaryFile platform;
    if (qEnvironmentVariable("QT_QPA_PLATFORM", "offscreen") == "offscreen" && platform.open()) {
        platform.write(screens);
        platform.close();
        qputenv("QT_QPA_PLATFORM", "offscreen:configfile=" + platform.fileName().toLocal8Bit());
    }
    testing::InitGoogleTest(&argc, argv);
    Application app(argc, argv);
    testing::UnitTest::GetInstance()->listeners().Append(new ForgottenSteps);
    return RUN_ALL_TESTS();
}
