#include "framework/adjust/adjust.h"
#include "base/text.h"
#include "base/whole_file.h"
#include "core/accounts.h"
#include "core/attempt.h"
#include "framework/adjust/report_sample.h"
#include "framework/adjust/text_editor.h"
#include "framework/forms/dialog.h"
#include "framework/forms/form.h"
#include "framework/paper/layout_file.h"
#include "framework/printing/preview_pages.h"
#include "framework/printing/report_window.h"
#include "framework/scripts/script.h"
#include "framework/widgets/option_group.h"
#include "framework/widgets/theme.h"
#include "framework/widgets/window_script.h"
#include <QLabel>
#include <QVBoxLayout>

using namespace theme;

namespace {
/// Whether the user may adjust. One who may not is told so.
bool allowed(const Desk &desk) {
    return attempt(desk.shop, [&] { requireRight(desk.shop, Session::Adjust); });
}

/// The open window that this script changes, among the parents of `window`; nullptr when there is none.
QWidget *servedBy(const QWidget *window, const QString &script) {
    for (; window; window = window->parentWidget())
        if (!("Scr_" + window->objectName()).compare(script, Qt::CaseInsensitive))
            return const_cast<QWidget *>(window);
    return nullptr;
}

/// The report window that waits behind the adjustment; nullptr when there is none.
const ReportWindow *reportBehind(const QWidget *window) {
    for (; window; window = window->parentWidget())
        if (const auto *report = qobject_cast<const ReportWindow *>(window)) return report;
    return nullptr;
}

/// Its rows, if it prints them with this layout.
ReportData ownRows(const ReportWindow &report, const QString &layout) {
    ReportData data = report.sample();
    if (data.layout.compare(layout, Qt::CaseInsensitive) != 0) data.rows.clear();
    return data;
}

/// The choice of what to adjust. It stays open after each, for the next.
class AdjustWindow : public Dialog {
public:
    AdjustWindow(const Desk &opener, const QString &window, const Adjustment &about, const Values &report)
        : Dialog(opener, {}, about.title)
        , m_window(window)
        , m_about(about)
        , m_export("ex_" + (report.empty() ? window : report[0].text()))
        , m_layouts(about.layouts) {
        for (size_t at = 1; at < report.size(); ++at) m_layouts << report[at].text();
        std::vector<std::pair<QString, QString>> items{{"screen", "欄位名稱調整(Screen)"}};
        if (!m_layouts.isEmpty()) items.insert(items.begin(), {"report", about.report});
        if (!report.empty()) items.emplace_back("export", "匯出程式調整(Export)");
        m_items = new OptionGroup(items, Qt::Vertical);
        m_items->setValue(report.empty() ? "screen" : items.front().first);

        auto *rows = new QVBoxLayout(add(panel()));
        rows->setContentsMargins(px(14), px(10), px(14), px(12));
        rows->addWidget(label("調  整  項  目", "section"));
        rows->addWidget(m_items);
        if (!about.choices.empty()) add(makeChoice());
        buttons->stretch();
        buttons->addLeave("關閉", "Close");
        buttons->addMain("確定", "OK", [this] { adjust(); });
        int width = px(440);
        // Wide enough for the options, their caption and the margins.
        for (const LayoutChoice &choice : about.choices)
            width = std::max(width, m_choice->editor(choice.name)->sizeHint().width() + px(160));
        setMinimumWidth(width);
        m_items->setFocus();
    }

private:
    QWidget *makeChoice() {
        std::vector<FormField> fields;
        for (const auto &[caption, name, options] : m_about.choices)
            fields.push_back(options.isEmpty() ? field::check(caption, name).span(12)
                                               : field::options(caption, name, options));
        m_choice = new Form(desk, fields);
        m_choice->setState(Editing::Changing);
        const Settings &settings = desk.shop.settings;
        if (m_choice->editor("small")) m_choice->setValue("small", printsSmallReceipts(settings));
        return m_choice;
    }

    QString layout() const {
        int at = 0, step = 1;
        for (const LayoutChoice &choice : m_about.choices) {
            at += step * int(m_choice->value(choice.name).integer());
            step *= choice.options.isEmpty() ? 2 : int(choice.options.size());
        }
        return m_layouts[at];
    }

    void adjust() {
        const QString item = m_items->value();
        if (item == "report")
            editLayout(desk, layout());
        else if (item == "screen")
            editScript(desk, "Scr_" + m_window, "欄位名稱調整檔");
        else
            editScript(desk, m_export, "匯出檔");
    }

    const QString m_window;
    const Adjustment m_about;
    const QString m_export;
    QStringList m_layouts;
    OptionGroup *m_items;
    Form *m_choice = nullptr;
};
}

void editScript(const Desk &desk, const QString &name, const QString &kind) {
    if (!allowed(desk)) return;
    if (findScript(desk.shop, name).isEmpty())
        desk.shop.messages.msgbox("S" + kind + "(prg/" + name + ".js),不存在");
    else
        editOrBeginScript(desk, name);
}

void editOrBeginScript(const Desk &desk, const QString &name) {
    if (!allowed(desk)) return;
    Shop &shop = desk.shop;
    const QString found = findScript(shop, name);
    const QString file = found.isEmpty() ? shop.folder.filePath("prg/" + name + ".js") : found;
    const QString shown = shownPath(shop, file);
    EditedText work{.title = shown, .text = found.isEmpty() ? QString() : readScript(file)};
    QWidget *served = servedBy(desk.parent, name);
    auto *picture = served ? label({}) : nullptr;
    if (picture) {
        picture->setAlignment(Qt::AlignTop);
        picture->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored);
        work.preview = picture;
        for (const auto &[control, caption] : scriptNames(*served))
            work.pieces.emplace_back(control + "　" + caption,
                                     QString("ooKey.%1.caption = \"%2\";\n").arg(control, caption));
    }
    const auto showPicture = [&](const QPixmap &window) {
        picture->setPixmap(window.scaled(picture->size(), Qt::KeepAspectRatio, Qt::SmoothTransformation));
    };
    work.tryOut = [&](const QString &script) {
        if (picture && picture->pixmap(Qt::ReturnByValue).isNull()) showPicture(served->grab());
        checkScript(script, file);
        if (picture) showPicture(previewScript(shop, *served, script, file));
    };
    work.save = [&](const QString &script) {
        shop.messages.msgbox("S請按確定鈕開始編譯程式!");
        try {
            checkScript(script, file);
        } catch (const ScriptError &error) {
            shop.messages.msgbox("W程式" + shown + "編寫錯誤,請修正\n" + error.text());
            throw;
        }
        writeWholeFile(file, script.toUtf8());
    };
    TextEditor(desk, work).exec();
}

void editLayout(const Desk &desk, const QString &name, const QString &start) {
    if (!allowed(desk)) return;
    const Shop &shop = desk.shop;
    const ReportWindow *report = reportBehind(desk.parent);
    QString first = start;
    if (first.isEmpty() && report) first = report->listFor(name);
    if (first.isEmpty()) first = QString::fromUtf8(ReportLayout::listSource({{"欄位", "field", 60}}, {}));
    QString source = QString::fromUtf8(layoutSource(shop, name));
    if (source.isEmpty()) source = first;
    const ReportSample sample(shop, name, report ? ownRows(*report, name) : ReportData(), first);
    auto *pages = new PageView;
    EditedText work{.title = shownPath(shop, ownLayout(shop, name)), .text = source};
    work.preview = pages;
    work.tryOut = [&](const QString &text) {
        const auto report = sample.report(ReportLayout::read(text.toUtf8()));
        report->finish();
        pages->setReport(report);
        if (const QString problem = sample.problem(report->layout()); !problem.isEmpty())
            throw LayoutError(problem);
    };
    work.save = [&](const QString &text) {
        const QString problem = sample.problem(ReportLayout::read(text.toUtf8()));
        if (!problem.isEmpty() &&
            !shop.messages.ask("N" + problem + ::text("\n是否仍要存檔?", "\nSave all the same?")))
            throw LayoutError(problem);
        writeWholeFile(ownLayout(shop, name), text.toUtf8());
    };
    TextEditor(desk, work).exec();
}

void addAdjustmentWindows(WindowTable &windows) {
    windows.add("scr_stdadj", [](const Desk &desk, const Values &arguments) -> std::optional<Value> {
        if (arguments.empty() || !allowed(desk)) return std::nullopt;
        const QString window = arguments[0].text();
        const Values report(arguments.begin() + 1, arguments.end());
        Adjustment about = desk.windows.adjustmentOf(window);
        if (about.title.isEmpty()) about.title = report.empty() ? "調整視窗" : "調整處理視窗";
        if (about.scriptOnly)
            editScript(desk, "Scr_" + window, "欄位名稱及程式調整檔");
        else
            AdjustWindow(desk, window, about, report).ask();
        return std::nullopt;
    });
}
