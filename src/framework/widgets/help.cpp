/*
 * Reads the installation's help file into topics and shows them in a dialog, a list of titles
 * beside the text of the marked one. showHelp() finds the file, topicsOf() reads it anew at each
 * call, and showTopics() picks the topic to open. A file that can't be opened ends in a Refusal,
 * thrown inside attempt() before any dialog exists.
 */
#include "framework/widgets/help.h"
#include "base/big5.h"
#include "base/text.h"
#include "core/attempt.h"
#include "core/search_path.h"
#include "framework/widgets/button_row.h"
#include "framework/widgets/theme.h"
#include <QDialog>
#include <QGridLayout>
#include <QListWidget>
#include <QPlainTextEdit>
#include <QStringDecoder>

using theme::px;

namespace {
struct Topic {
    QString name, title, text;
};

QString helpFile(const Shop &shop) { return findOnPath(shop, "helpnv.txt"); }

std::vector<Topic> topicsOf(const QString &path) {
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly | QIODevice::Text))
        throw Refusal(text("W說明檔無法開啟", "WThe help file can't be opened"));
    const QByteArray bytes = file.readAll();
    QStringDecoder utf8(QStringDecoder::Utf8);
    QString all = utf8.decode(bytes);
    // One malformed byte sequence makes the whole file count as Big5, so a file can't mix the two
    // encodings.
    if (utf8.hasError()) all = big5::decode(bytes);
    std::vector<Topic> topics;
    for (const QString &line : all.split(u'\n')) {
        if (line.startsWith("# ")) {
            const QString head = line.mid(2).simplified(), name = head.section(u' ', 0, 0);
            // "# SALE Selling goods" gives the name SALE and the title "Selling goods"; "# SALE"
            // alone uses SALE for both.
            topics.push_back({name, head == name ? name : head.section(u' ', 1), {}});
        } else if (!topics.empty()) {
            topics.back().text += line + '\n';
        } else if (!line.trimmed().isEmpty()) {
            // Text before the first heading becomes a topic without a name; blank lines there are
            // dropped.
            topics.push_back({{}, text("操作說明", "Help"), line + '\n'});
        }
    }
    return topics;
}

void showTopics(QWidget &window, const std::vector<Topic> &topics, const QString &wanted) {
    QDialog dialog(&window);
    dialog.setObjectName("helpnv");
    dialog.setWindowTitle(text("操作說明", "Help"));
    auto *list = new QListWidget;
    auto *page = new QPlainTextEdit;
    page->setReadOnly(true);
    auto *buttons = new ButtonRow;
    buttons->stretch();
    buttons->addMain("關閉", "Close", [&] { dialog.accept(); });
    auto *grid = new QGridLayout(&dialog);
    grid->setContentsMargins(px(16), px(14), px(16), px(16));
    grid->setSpacing(px(12));
    grid->addWidget(list, 0, 0);
    grid->addWidget(page, 0, 1);
    grid->addWidget(buttons, 1, 0, 1, 2);
    list->setFixedWidth(px(200));
    // Connected before the list is filled, so that setCurrentRow() below already fills the page.
    // The row is -1 when no item is current.
    QObject::connect(list, &QListWidget::currentRowChanged, page, [&](int row) {
        if (row >= 0) page->setPlainText(topics[row].text.trimmed());
    });
    for (const Topic &topic : topics) {
        list->addItem(topic.title);
        list->item(list->count() - 1)->setSizeHint({0, px(40)});
        // The first topic is marked at once, in case none matches; of several that match, the last
        // stays marked.
        if (list->count() == 1 || !topic.name.compare(wanted, Qt::CaseInsensitive))
            list->setCurrentRow(list->count() - 1);
    }
    dialog.resize(px(780), px(520));
    dialog.exec();
}
}

bool hasHelp(const Shop &shop) { return !helpFile(shop).isEmpty(); }

void showHelp(const Shop &shop, QWidget &window) {
    const QString file = helpFile(shop), topic = window.property("ptopic").toString();
    if (file.isEmpty()) return;
    attempt(shop, [&] { showTopics(window, topicsOf(file), topic.isEmpty() ? window.objectName() : topic); });
}
