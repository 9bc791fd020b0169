#include "framework/kinds/import_window.h"
#include "base/paths.h"
#include "base/text.h"
#include "core/attempt.h"
#include "framework/forms/dialog.h"
#include "framework/forms/name_check.h"
#include "framework/widgets/file_dialog.h"
#include "framework/widgets/progress.h"
#include "framework/widgets/theme.h"
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QScopedValueRollback>

using namespace theme;

namespace {
class ImportWindow : public Dialog {
public:
    ImportWindow(const Desk &opener, const ImportSpec &spec)
        : Dialog(opener, spec.name, spec.title)
        , m_spec(spec) {
        std::vector<FormField> fields = spec.fields;
        fields.push_back(field::text(spec.fileCaption, "file").span(12));
        form = add(new Form(desk, fields));
        form->setState(Editing::Changing);
        addBrowseButton();
        for (const QString &note : spec.notes) add(label(note, "caption"));
        if (spec.below) m_below = add(spec.below(desk), 1);
        buttons->stretch();
        buttons->addLeave("離開", "Close")->setObjectName("close");
        buttons->addMain(spec.button, "Import", [this] { import(); })->setObjectName("import");
        setMinimumWidth(px(680));
        if (spec.opened) spec.opened(*form);
    }

    Form *form;
    bool imported = false;

private:
    /// Enter starts the import only when nothing is left to fill in.
    void keyPressEvent(QKeyEvent *event) override {
        const bool enter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
        if (enter && focusWidget() == m_browse) return m_browse->click();
        if (enter && m_below && form->isAncestorOf(focusWidget()))
            return m_below->setFocus(Qt::TabFocusReason);
        Dialog::keyPressEvent(event);
    }

    void addBrowseButton() {
        m_browse = new QPushButton(text("瀏覽", "Browse"));
        m_browse->setObjectName("browse");
        m_browse->setAutoDefault(false);
        form->editor("file")->parentWidget()->layout()->addWidget(m_browse);
        connect(m_browse, &QPushButton::clicked, this, [this] {
            const auto chosen =
                chooseFile(this, {.title = text("請選擇欲匯入之資料檔", "Choose the file to import"),
                                  .start = QFileInfo::exists(path()) ? path() : QDir::homePath(),
                                  .filter = m_spec.filter,
                                  .button = text("開啟", "Open")});
            if (!chosen) return;
            form->setValue("file", *chosen);
            form->focusOn("file");
        });
    }

    QString path() const {
        const QString typed = form->value("file").text().trimmed();
        return typed.isEmpty() ? typed : realPath(desk.shop.folder, typed);
    }

    void import() {
        if (!form->check() || m_running) return;
        const QScopedValueRollback running(m_running, true);
        bool wanted = true;
        const auto steps = [&] { wanted = run(); };
        if (!attempt(desk.shop, steps, "S存檔不成功,請重存!")) return;
        if (!wanted) return reject();
        imported = true;
        if (!m_spec.done.isEmpty()) desk.shop.messages.msgbox(m_spec.done);
        if (const QString note = m_spec.note ? m_spec.note() : QString(); !note.isEmpty())
            desk.shop.messages.msgbox(note);
        if (m_spec.closes) accept();
    }

    /// False when the user backed out at a question.
    bool run() {
        const QString file = path();
        const Row chosen = form->values();
        if (m_spec.check) m_spec.check(desk, chosen);
        if (m_spec.asks && !m_spec.asks(desk, file)) return false;
        if (!QFileInfo(file).isFile())
            throw Refusal(m_spec.missing.isEmpty() ? text("S找不到檔案 ", "SThere is no file ") + file
                                                   : m_spec.missing);
        QString question;
        try {
            if (m_spec.question)
                withProgress(this, text("檢查匯入檔案中,請稍候...", "Checking..."), [&](const Going &going) {
                    question = m_spec.question({desk, file, chosen, going});
                    return true;
                });
            if (!question.isEmpty() && !desk.shop.messages.ask(question))
                throw Refusal(text("S資料未匯入", "SNothing was imported"));
            withProgress(this, text("資料匯入中,請稍候...", "Importing..."), [&](const Going &going) {
                m_spec.run({desk, file, chosen, going});
                return true;
            });
        } catch (const ImportError &error) {
            throw Refusal("W" + error.text() + text("\n資料未匯入", "\nNothing was imported"));
        }
        return true;
    }

    const ImportSpec &m_spec;
    QPushButton *m_browse = nullptr;
    QWidget *m_below = nullptr;
    bool m_running = false; ///< guards against a second click before the progress bar shows
};
}

void ImportRun::read(const FileFormat &format, const std::function<void(const FileLine &)> &take) const {
    if (!readImportFile(file, format, take, going))
        throw Refusal(text("S已停止,資料未匯入", "SStopped: nothing was imported"));
}

bool showImport(const Desk &desk, const ImportSpec &spec) {
    ImportWindow window(desk, spec);
    window.ask(window.form);
    return window.imported;
}

void addImportWindow(WindowTable &windows, const ImportSpec &spec) {
    checkLookups(spec.name, spec.fields);
    mentionPickers(windows, spec.fields);
    windows.add(spec.name, [spec](const Desk &desk, const Values &) {
        return showImport(desk, spec) ? std::optional<Value>(1) : std::nullopt;
    });
}
