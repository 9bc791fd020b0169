#include "home/unattended.h"
#include "core/accounts.h"
#include "home/installation.h"
#include "trade/sample.h"
#include <QCommandLineParser>
#include <algorithm>

namespace {
/// Messages go to the terminal; a question gets the careful answer.
class TerminalMessages : public Messages {
public:
    Answer msgbox(const QString &text) override {
        QTextStream(stderr) << text.mid(1).trimmed() << Qt::endl;
        return text.startsWith('Y') ? Answer::No : Answer::Cancel;
    }
};

int setUp(const QString &folder, const QString &account, bool withSample) try {
    TerminalMessages messages;
    Installation installation(folder, messages);
    Shop &shop = installation.shop;
    if (!needsFirstAccount(shop.store, shop.settings)) throw Refusal("S已有帳號,不再設定");
    QTextStream input(stdin), output(stdout);
    const int code = createFirstAccount(shop.settings, account, input, output);
    if (code == 0 && withSample) loadSampleWithHistory(shop);
    return code;
} catch (const Refusal &refusal) {
    QTextStream(stderr) << refusal.text().mid(1) << Qt::endl;
    return 1;
} catch (const std::exception &problem) {
    QTextStream(stderr) << QString::fromUtf8(problem.what()) << Qt::endl;
    return 1;
}
}

bool isUnattended(int argc, char **argv) {
    return std::any_of(argv + 1, argv + argc,
                       [](const char *word) { return word[0] == '-' && word[1] == '-'; });
}

int runUnattended(int argc, char **argv) {
    QCoreApplication app(argc, argv);
    QCommandLineParser parser;
    parser.setApplicationDescription("A till and its back office.");
    parser.addPositionalArgument("folder", "The shop's folder; made when there is none.", "[folder]");
    const QCommandLineOption account(
        "first-account",
        "Sets up the first account without a window. Its password is the first line of standard input.",
        "account");
    const QCommandLineOption sample("sample", "With --first-account: loads the sample shop too.");
    parser.addOptions({account, sample});
    parser.addHelpOption();
    parser.process(app);
    if (!parser.isSet(account)) parser.showHelp(2);
    return setUp(parser.positionalArguments().value(0, usualFolder()), parser.value(account),
                 parser.isSet(sample));
}
