/*
 * Shows a modal console with one line of input, driven by a chain of questions. ask() puts the
 * question and stores in m_then what to do with the answer; Enter calls that step, which asks the
 * next question, saves, or returns to the menu. New values go into the shop's shared settings
 * first, and save() then stores them. Commands and the server test run from the same chain and
 * report on the screen or in a message.
 */
#include "home/console.h"
#include "base/text.h"
#include "core/accounts.h"
#include "core/attempt.h"
#include "core/typed_sql.h"
#include "devices/server_link.h"
#include "framework/widgets/desk.h"
#include "framework/widgets/screen_keyboard.h"
#include "framework/widgets/theme.h"
#include "home/library_commands.h"
#include "home/server_commands.h"
#include <QDialog>
#include <QLabel>
#include <QLineEdit>
#include <QToolButton>
#include <QVBoxLayout>

namespace {
using theme::px;

/// The named settings that the console offers.
constexpr const char *variables[] = {
    "title",     "address",  "tel",     "fax",      "mail",    "ip",      "etitle",    "eaddress1",
    "eaddress2", "temppath", "syspath", "bkdisk",   "bkdir",   "formrgb", "top1",      "top2",
    "top3",      "top4",     "left1",   "left2",    "left3",   "left4",   "touchmode", "program",
    "oldverno",  "log_head", "cpymk",   "smtphost", "smtpacc", "smtppwd", "cpyaeskey", "firstuser",
    "firstcred", "keyboard", "smshost", "stitleno", "dtgmark", "dtglist"};
// Named settings whose value is typed unseen. A name must stand in variables as well, or
// changeVariable() refuses it before it looks here.
constexpr const char *secretVariables[] = {"smtppwd", "cpyaeskey", "firstcred"};

bool contains(std::span<const char *const> names, const QString &name) {
    return std::ranges::any_of(names, [&](const char *known) { return name == QLatin1String(known); });
}

/// One question after the other, each answered with Enter. Escape leaves at once.
class Console : public QDialog {
public:
    explicit Console(const Desk &desk);

private:
    using Then = std::function<void(const QString &typed)>;
    enum Echo { Shown, Masked };
    void ask(const QString &question, const QString &start, int mostCharacters, Then then, Echo echo = Shown);
    /// Stores the settings, says so and goes back to the menu.
    void save(const QString &message);

    void showMenu();
    void act(char key);
    void changeCharacter(char string);
    void changeVariable();
    void changeVariable(const QString &name);
    void runCommands();
    void changeTemporaryFolder();
    void testServer(QStringList answers = {});

    Shop &m_shop;
    Settings &m_settings;
    QLabel *m_screen, *m_question, *m_foot;
    QLineEdit *m_line = new QLineEdit;
    Then m_then;
    QString m_command;
    std::unique_ptr<TypedSql> m_commands;
    LibraryCommands m_library;
};

Console::Console(const Desk &desk)
    : QDialog(desk.parent)
    , m_shop(desk.shop)
    , m_settings(desk.shop.settings)
    , m_library(desk.under(this)) {
    setObjectName("nvtool");
    setWindowTitle(text("參數設定管理系統", "Parameter settings management system"));
    const QString columns = "font-family: 'Noto Sans Mono CJK TC'"; // Chinese and Latin letters in one grid
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins(px(20), px(16), px(20), px(16));
    column->setSpacing(px(8));
    for (QLabel **label : {&m_screen, &m_question, &m_foot}) *label = theme::label({});
    m_screen->setStyleSheet(columns);
    m_screen->setAlignment(Qt::AlignTop);
    m_screen->setMinimumSize(px(700), px(440));
    m_screen->setWordWrap(true);
    m_line->setStyleSheet(columns);
    auto *panel = theme::panel();
    (new QVBoxLayout(panel))->addWidget(m_screen);
    column->addWidget(panel, 1);
    column->addWidget(m_question);
    auto *input = new QHBoxLayout;
    input->addWidget(m_line);
    input->addWidget(keyboardButton(m_shop));
    column->addLayout(input);
    column->addWidget(m_foot);
    connect(m_line, &QLineEdit::returnPressed, this, [this] {
        const Then then = m_then; // a copy, because it replaces m_then with the next question
        then(m_line->text());
    });
    showMenu();
}

void Console::ask(const QString &question, const QString &start, int mostCharacters, Then then, Echo echo) {
    m_then = std::move(then);
    m_question->setText(question);
    m_line->setEchoMode(echo == Masked ? QLineEdit::Password : QLineEdit::Normal);
    // The limit is set before the text, because QLineEdit cuts a text to the limit in force: after
    // the menu with its limit of 1, a longer start value would keep only its first character. The
    // text is then selected, so typing replaces it and Enter alone accepts it.
    m_line->setMaxLength(mostCharacters);
    m_line->setText(start);
    m_line->selectAll();
    m_line->setFocus();
}

void Console::save(const QString &message) {
    if (attempt(m_shop, [&] { m_settings.save(); })) m_shop.messages.msgbox("S" + message);
    showMenu();
}

void Console::showMenu() {
    m_screen->setText(text("[1].設定參數        [A].設定參數0\n[2].設定參數2       "
                           "[B].設定變數\n[3].設定參數3       [C].執行指令\n"
                           "[4].設定參數4       [D].管理端設定\n[5].設定參數5       "
                           "[E].工作站端設定\n[6].設定參數6       [G].暫存路徑\n"
                           "[7].設定參數7       [J ].Sql通道測試\n[8].設定參數8       "
                           "[K].選擇頁數\n[9].設定參數9       [0 ].結束作業",
                           "[1].set param       [A].set param0\n[2].set param2      [B].set var\n[3].set "
                           "param3      [C].run command\n"
                           "[4].set param4      [D].Manage set\n[5].set param5      [E].clinet set\n[6].set "
                           "param6      [G].temp path\n"
                           "[7].set param7      [J].Sql conn test\n[8].set param8      [K].Select "
                           "page\n[9].set param9      [0].quit"));
    // The time is that of drawing the menu and doesn't run on.
    const QDateTime now = m_shop.clock.now();
    m_foot->setText(text("系統日期:", "System date:") + now.toString("yyyyMMdd") + "   " +
                    text("時間:", "time:") + now.toString("HH:mm:ss"));
    // Enter on the offered 0 leaves the console. An emptied line becomes a space, which act()
    // answers with the menu; so does a character outside Latin-1, for which toLatin1() gives 0.
    // Letters are raised, so k works like K.
    ask(text("功能選擇<0->K>:", "function select<0->K>:"), "0", 1,
        [this](const QString &key) { act(key.isEmpty() ? ' ' : key[0].toUpper().toLatin1()); });
}

void Console::act(char key) {
    switch (key) {
    case '0': return accept();
    case '1': return changeCharacter('m');
    case 'A': return changeCharacter('0');
    case 'B': return changeVariable();
    case 'C': m_screen->setText(LibraryCommands::help()); return runCommands();
    case 'G': return changeTemporaryFolder();
    case 'J': return testServer();
    case 'K':
        m_settings.set(Setting::prt_ask_page_range, '1');
        return save(text("頁數選擇設定完成", "Pages to select settings to complete"));
    // The digits 2 to 9 name their string themselves, whereas 1 stands for string m and A for
    // string 0.
    default: return key >= '2' && key <= '9' ? changeCharacter(key) : showMenu();
    }
}

void Console::changeCharacter(char string) {
    ask(text("輸入參數<1-400>:", "Input parameters<1-400>:"), "1", 3, [this, string](const QString &typed) {
        const int position = typed.toInt();
        // toInt() gives 0 for what is no number, so letters and an empty line ask again, just as 0
        // or 401 do.
        if (position < 1 || position > 400) return changeCharacter(string);
        const auto change = [this, string, position](const QString &character) {
            // With 12 and then Y, character 12 of the string becomes Y; an emptied line writes a
            // space.
            m_settings.setMark(string, position, character.isEmpty() ? u' ' : character[0]);
            save("參數設定完成");
        };
        ask(text("改為:", "Replaced:"), m_settings.getNmark(string, position, 1), 1, change,
            Settings::isSecret(string, position) ? Masked : Shown);
    });
}

void Console::changeVariable() {
    ask(text("輸入變數名稱:", "Enter variable name:"), {}, 40, [this](const QString &typed) {
        const QString name = typed.trimmed().toLower();
        // A blank name closes the whole console, while a blank command in runCommands() goes back
        // to the menu.
        if (name.isEmpty()) return accept();
        changeVariable(name.startsWith("_x") ? name.mid(2) : name);
    });
}

// A name is either a setting with a fixed place, found by Settings::find(), or one of the names in
// variables; another name is refused. The first kind takes the text as typed, up to the width of
// its place; the second allows 250 characters.
void Console::changeVariable(const QString &name) {
    const SettingPlace *place = Settings::find(name.toStdString());
    if (!place && !contains(variables, name)) {
        m_shop.messages.msgbox(text("W沒有此變數: ", "WNo such variable: ") + name);
        return showMenu();
    }
    // The position in places() is the number of the Setting, so a pointer to the third entry gives
    // Setting(2), and both must keep the same order. Without a place the value is not used.
    const Setting setting = place ? Setting(place - Settings::places().data()) : Setting();
    const QString before = place ? m_settings.text(setting) : m_settings.named(name);
    const auto change = [=, this](const QString &typed) {
        // A changed firstcred goes through storedPassword(). Enter on the offered value must not,
        // or what is already stored would be converted again.
        if (place)
            m_settings.set(setting, typed);
        else if (name == "firstcred" && typed != before)
            m_settings.setNamed(name, storedPassword(typed));
        else
            m_settings.setNamed(name, typed.trimmed());
        save(text("變數設定完成", "Completion variable set"));
    };
    const bool secret =
        place ? Settings::isSecret(place->string, place->position) : contains(secretVariables, name);
    ask(name + ' ' + text("改為:", "Replaced:"), before, place ? place->width : 250, change,
        secret ? Masked : Shown);
}

void Console::runCommands() {
    ask(text("指令:", "Command:"), m_command, 250, [this](const QString &typed) {
        if (typed.trimmed().isEmpty()) return showMenu();
        // Kept before it runs, so that a command that fails is offered again for correction.
        m_command = typed;
        try {
            // Made with the first command and reused until the console closes. It stands inside
            // the try, so a failure here is shown on the screen like that of a command.
            if (!m_commands) m_commands = std::make_unique<TypedSql>(m_shop.store.file());
            // A reader gives no answer when the command isn't its own: server commands are tried
            // first, then library commands, and the rest is run as SQL.
            std::optional<QString> answer = runServerCommand(m_shop, typed);
            if (!answer) answer = m_library.run(typed);
            m_screen->setText(answer ? *answer : m_commands->run(typed).text());
        } catch (const std::exception &error) {
            m_screen->setText(inWords(error));
        }
        runCommands();
    });
}

void Console::changeTemporaryFolder() {
    ask(text("暫存檔案路徑改為:", "Temp file path to:"), m_settings.named("temppath"), 250,
        [this](const QString &typed) {
            // A blank answer empties the setting; it isn't taken as leaving.
            m_settings.setNamed("temppath", typed.trimmed());
            save(text("暫存檔路徑設定完成", "Temp file path set complete"));
        });
}

// Comes back through ask() with one more answer each time: with none it asks for the server, with
// three for the password, with four it signs on. An empty server is noticed only after the fourth
// answer and closes the console.
void Console::testServer(QStringList answers) {
    static constexpr const char *questions[] = {"Server:", "Dbc:", "Uid:", "Pwd:"};
    const qsizetype next = answers.size();
    if (next < 4)
        return ask(
            questions[next], next == 1 ? "REDIZ" : "", 40,
            [this, answers](const QString &typed) { testServer(answers + QStringList(typed.trimmed())); },
            next == 3 ? Masked : Shown);
    if (answers[0].isEmpty()) return accept();
    m_shop.messages.msgbox(text("C連結登入SQL SERVER 中...........", "CConnect SQL SERVER............"));
    // The questions come in another order than signOn() takes the answers: Dbc, asked second, is
    // passed last. The result stays in the shop's devices after the test and replaces what was
    // there.
    m_shop.devices.server = signOn(m_shop, {answers[0], answers[2], answers[3], answers[1]});
    m_shop.messages.msgbox(m_shop.devices.server ? text("S通道測試成功", "SConnection test is successful")
                                                 : text("S通道無法建立,測試失敗",
                                                        "Sconnection can not be established,Test fails"));
    showMenu();
}
}

void addConsole(WindowTable &windows) {
    windows.add("nvtool", [](const Desk &desk, const Values &) -> std::optional<Value> {
        Console(desk).exec();
        return std::nullopt;
    });
}
