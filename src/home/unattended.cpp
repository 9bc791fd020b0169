#include "home/unattended.h"
#include "core/accounts.h"
#include "core/attempt.h"
#include "home/installation.h"
#include "trade/sample/sample.h"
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
    createFirstAccount(shop.settings, account, QTextStream(stdin).readLine());
    QTextStream(stdout) << QString("首次使用帳號已建立：") << account.trimmed() << Qt::endl;
    if (withSample) loadSampleWithHistory(shop);
    return 0;
} catch (const std::exception &problem) {
    QTextStream(stderr) << inWords(problem) << Qt::endl;
    return 1;
}

const QString usage = R"(用法: zaradido [商店資料夾]
      zaradido --first-account 帳號 [--sample] [商店資料夾]

  商店資料夾       不存在時會自動建立
  --first-account  不開視窗,設定第一個帳號;密碼取自標準輸入的第一行
  --sample         同時載入範例
)";
}

bool isUnattended(int argc, char **argv) {
    return std::any_of(argv + 1, argv + argc,
                       [](const char *word) { return word[0] == '-' && word[1] == '-'; });
}

int runUnattended(int argc, char **argv) {
    QCoreApplication app(argc, argv);
    QCommandLineParser parser;
    const QCommandLineOption account("first-account", {}, "account"), sample("sample"), help("help");
    parser.addOptions({account, sample, help});
    if (!parser.parse(app.arguments()) || !parser.isSet(account) || parser.isSet(help)) {
        QTextStream(parser.isSet(help) ? stdout : stderr) << usage;
        return parser.isSet(help) ? 0 : 2;
    }
    return setUp(parser.positionalArguments().value(0, usualFolder()), parser.value(account),
                 parser.isSet(sample));
}
