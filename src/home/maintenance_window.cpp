#include "home/maintenance_window.h"
#include "base/paths.h"
#include "base/text.h"
#include "core/attempt.h"
#include "core/commands.h"
#include "core/maintenance.h"
#include "framework/forms/dialog.h"
#include "framework/widgets/desk.h"
#include "framework/widgets/theme.h"
#include "trade/sample.h"
#include <QLabel>
#include <QLineEdit>
#include <QProgressBar>
#include <QPushButton>
#include <QVBoxLayout>

namespace {
using theme::px;

class MaintenanceWindow : public Dialog {
public:
    explicit MaintenanceWindow(const Desk &desk);
    bool programEnds() const { return m_programEnds; }

private:
    QWidget *warning();
    QWidget *command();
    QString typed() const { return m_command->text().trimmed(); }

    void maintain();
    void runCommand(const QString &command);
    void upgrade();
    void loadSamples();
    void checkData();
    void endProgram(const QString &message);

    /// Does the work on all data; closes the window when it is done or somebody else is in the shop.
    void work(const std::function<void(const maintenance::Steps &)> &work, const char *success,
              const char *failure);
    Answer say(const QString &text) { return m_shop.messages.msgbox(text); }

    Shop &m_shop;
    QLineEdit *m_command = new QLineEdit;
    QProgressBar *m_progress = new QProgressBar;
    bool m_programEnds = false;
};

MaintenanceWindow::MaintenanceWindow(const Desk &desk)
    : Dialog(desk, "autondx", "系統資料索引管理系統")
    , m_shop(desk.shop) {
    add(warning());
    add(command());
    const auto named = [](QPushButton *button, const char *name) { button->setObjectName(name); };
    named(buttons->addMain("執行維護", "Maintain", [this] { maintain(); }), "Scmdbtn1");
    named(buttons->add("結構更新", "Data update", [this] { upgrade(); }), "Scmdbtn3");
    named(buttons->add("載入範例", "Load samples", [this] { loadSamples(); }), "samples");
    named(buttons->add("資料檢核", "Check data", [this] { checkData(); }), "Image1");
    buttons->stretch();
    named(buttons->add("離     開", "Quit", [this] { reject(); }), "Scmdbtn4");
    m_command->setFocus();
}

QWidget *MaintenanceWindow::warning() {
    auto *panel = theme::panel();
    auto *column = new QVBoxLayout(panel);
    column->addWidget(theme::label(text("注   意", "NOTE"), "section"));
    auto *words =
        theme::label(text("執行本功能，系統必需於專用狀況下。請確認無使用者進入本系統，否則會造成資料遺失，"
                          "產生系統程式錯誤。",
                          "This function needs the system for itself. Please check that no user is in "
                          "the system: it could cause loss of data and system errors."));
    words->setWordWrap(true);
    column->addWidget(words);
    return panel;
}

QWidget *MaintenanceWindow::command() {
    auto *panel = theme::panel();
    auto *column = new QVBoxLayout(panel);
    column->setSpacing(px(10));
    column->addWidget(theme::label(text("暫存目錄", "Temp path"), "caption"));
    m_command->setObjectName("Getkey1");
    m_command->setMaxLength(64);
    m_command->setText("BAK\\");
    column->addWidget(m_command);
    m_progress->setObjectName("Stextbox1");
    m_progress->setValue(0);
    column->addWidget(m_progress);
    return panel;
}

void MaintenanceWindow::work(const std::function<void(const maintenance::Steps &)> &work, const char *success,
                             const char *failure) {
    const maintenance::Steps steps{
        .say = [this](const QString &status) { say(status); },
        .advance =
            [this](int done, int all) {
                m_progress->setValue(done * 100 / all);
                m_progress->repaint(); // no events in the middle of the work
            },
    };
    setEnabled(false);
    try {
        work(steps);
        say(success);
        accept();
    } catch (const maintenance::InUse &refusal) {
        say(refusal.text());
        reject();
    } catch (const std::exception &error) {
        tellProblem(m_shop.messages, &m_shop.log, error, failure);
    }
    setEnabled(true);
    m_progress->setValue(0);
}

void MaintenanceWindow::maintain() {
    if (typed().startsWith('@')) return runCommand(typed().mid(1));
    work([this](const maintenance::Steps &steps) { maintenance::run(m_shop, typed(), steps); },
         "S資料索引完成", "W維護未完成:");
}

void MaintenanceWindow::runCommand(const QString &command) {
    m_command->setFocus();
    if (command.toUpper() == "QUIT") {
        say("S結束資料維護");
        return;
    }
    try {
        const Commands::Result result = Commands(m_shop.store.file()).run(command);
        say("S完成" + command + "指令,請繼續<@QUIT結束>\n" + result.text());
    } catch (const std::exception &error) {
        say("W" + QString::fromUtf8(error.what()));
    }
}

void MaintenanceWindow::upgrade() {
    const auto sample = [this] { loadSample(m_shop); };
    work([&](const maintenance::Steps &steps) { maintenance::upgrade(m_shop, typed(), sample, steps); },
         "S資料結構更新完成", "W更新未完成,資料未變更:");
}

void MaintenanceWindow::loadSamples() {
    if (!m_shop.messages.ask("Y載入範例將會覆蓋原有資料,無法回覆")) return;
    m_command->setText("SMP\\");
    upgrade();
}

void MaintenanceWindow::checkData() {
    const QString typedFolder = typed();
    if (!m_shop.messages.ask("Y確定檢核" + typedFolder + "資料")) return;
    const QString folder = typedFolder.toUpper() == "BAK\\" ? m_shop.folder.filePath("bak")
                                                            : realPath(m_shop.folder, typedFolder);
    if (!QDir(folder).exists()) return endProgram("W資料儲存位置錯誤!,請重新進入系統!");
    say("C惟一性重整中,請稍後!");
    attempt(m_shop, [&] {
        maintenance::removeDuplicateSales(folder);
        endProgram("S資料檢核完成!,請重新進入系統,執行匯入結構更新!");
    });
}

void MaintenanceWindow::endProgram(const QString &message) {
    say(message);
    m_programEnds = true;
    reject();
}
}

void addMaintenanceWindow(WindowTable &windows) {
    windows.add("autondx", [](const Desk &desk, const Values &) -> std::optional<Value> {
        MaintenanceWindow window(desk);
        window.ask();
        return window.programEnds() ? std::optional<Value>("end") : std::nullopt;
    });
}
