/*
 * Maintains the address tree, and brings it in from a file. The edit window picks a county and
 * perhaps a district, loads the rows directly below the lower of the two, and stores the ticked
 * ones under that same parent. Two import windows share one setup: `addrtran2` converts a post
 * code file into the interchange file, and `addrtran` reads such a file into the store. They
 * therefore run in that order, and the edit window can open both.
 */
#include "core/accounts.h"
#include "core/attempt.h"
#include "framework/forms/dialog.h"
#include "framework/forms/line_grid.h"
#include "framework/kinds/import_window.h"
#include "framework/widgets/finish_window.h"
#include "framework/widgets/theme.h"
#include "setup/address_palette.h"
#include "setup/window_list.h"
#include "store/rows.h"
#include "trade/customers/addresses.h"
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QToolButton>

using namespace theme;

namespace {
// `addrtran2` writes this name in the shop's folder and `addrtran` starts with it, so one constant
// keeps the two steps together.
constexpr char interchangeFile[] = "oaddr.dbf";

LinesSpec addressLines() {
    // The entry width comes from the schema, so a field that is widened there is widened here too.
    // The column must exist in `addr`, since the result of the lookup is used unchecked.
    const auto typed = [](const char *caption, const char *column) {
        return field::text(caption, column).width(schema::tableNamed("addr").field(column)->width);
    };
    // Serial numbers tie the tree together and are not typed by hand. The tick `tranmk` is added
    // to the rows by `load` and read by `save`.
    return {.columns = {{typed("序號", "serno").readOnly(), 7},
                        {typed("上層代號", "fatherno").readOnly(), 8},
                        {typed("名稱", "name"), 24},
                        {typed("區域號碼", "areano"), 8},
                        {field::check("更新", "tranmk"), 4},
                        {typed("備註", "scoop"), 30}}};
}

/// Corrects and extends one level of the address tree at a time.
class AddressTable : public Dialog {
public:
    explicit AddressTable(const Desk &opener) : Dialog(opener, "addredit", "全省地址維護處理") {
        add(makeChoice());
        m_grid = add(new LineGrid(desk, addressLines()), 1);
        m_grid->setState(Editing::Changing);
        connect(m_grid, &LineGrid::edited, this, &AddressTable::makeCopiesNew);

        addKeyboard();
        buttons->add("地址轉檔", "Convert", [this] { desk.open("addrtran2"); })->setObjectName("Scmdbtn5");
        buttons->add("匯入地址", "Import", [this] { importTable(); })->setObjectName("Scmdbtn3");
        buttons->stretch();
        buttons->addLeave("離開", "Leave")->setObjectName("Scmdbtn4");
        m_save = buttons->addMain("存檔", "Save", [this] { save(); });
        m_save->setObjectName("Scmdbtn2");
        m_save->setDefault(false);
        // Off until `load` has found rows, and off again after a successful save.
        m_save->setEnabled(false);
        add(buttons);
        m_county.box->setFocus();
    }

protected:
    // Double click and F2 in either box open the same picker as the button beside it. Answering
    // true keeps the event from the box, which would otherwise go on to handle the double click
    // itself; other events take the usual way.
    bool eventFilter(QObject *watched, QEvent *event) override {
        const bool asks =
            event->type() == QEvent::MouseButtonDblClick ||
            (event->type() == QEvent::KeyPress && static_cast<QKeyEvent *>(event)->key() == Qt::Key_F2);
        if (!asks || (watched != m_county.box && watched != m_district.box))
            return Dialog::eventFilter(watched, event);
        choose(watched == m_county.box ? m_county : m_district);
        return true;
    }

private:
    // What is loaded and saved depends on the serial, while the box only shows the name.
    struct Level {
        QLineEdit *box = nullptr;
        QString serial = {}; ///< of the row that was chosen
    };

    QWidget *makeChoice() {
        QFrame *frame = panel();
        auto *rows = new QVBoxLayout(frame);
        rows->setContentsMargins(px(14), px(12), px(14), px(10));
        auto *row = new QHBoxLayout;
        rows->addLayout(row);
        addLevel(row, m_county, "縣  市", "Stextbox2");
        addLevel(row, m_district, "鄉鎮市區", "Stextbox3");
        auto *loading = new QPushButton("代入資料");
        loading->setObjectName("Scmdbtn1");
        loading->setProperty("touch", true);
        connect(loading, &QPushButton::clicked, this, &AddressTable::load);
        row->addWidget(loading);
        rows->addWidget(label("代入資料說明：1.當[縣市][鄉鎮市區]空白,則代入[縣市]。\n"
                              "2.當[縣市]有輸入,而[鄉鎮市區]空白,則代入此[縣市]項下的[鄉鎮市區]。\n"
                              "3.當[縣市]及[鄉鎮市區]皆有輸入,則代入此[縣市]及[鄉鎮市區]項下的[路村街]。",
                              "caption"));
        return frame;
    }

    // The connected handlers keep a reference to `level`, so it has to be a member of the window
    // and not a local value.
    void addLevel(QHBoxLayout *row, Level &level, const QString &caption, const QString &name) {
        level.box = new QLineEdit;
        level.box->setObjectName(name);
        level.box->setToolTip("按滑鼠二下可瀏覽資料");
        level.box->installEventFilter(this);
        // An emptied box leads back to the level above, as the help says.
        connect(level.box, &QLineEdit::textEdited, this, [this, &level](const QString &text) {
            // `textEdited` comes from typing only, so the `setText` inside `set` does not lead
            // back here.
            if (text.trimmed().isEmpty()) set(level, {}, {});
        });
        auto *button = new QToolButton;
        button->setObjectName(name + "_pick");
        button->setProperty("kind", "picker");
        button->setIcon(icon("find"));
        // A click on the button leaves the focus where it was.
        button->setFocusPolicy(Qt::NoFocus);
        connect(button, &QToolButton::clicked, this, [this, &level] { choose(level); });
        row->addWidget(label(caption, "caption"));
        row->addWidget(level.box, 1);
        row->addWidget(button);
        row->addSpacing(px(12));
    }

    void set(Level &level, const QString &name, const QString &serial) {
        level.box->setText(name);
        level.serial = serial;
        // A district belongs to its county, so a new or emptied county empties the district as
        // well. The inner call is for the district and goes no deeper.
        if (&level == &m_county) set(m_district, {}, {});
    }

    void choose(Level &level) {
        // Counties have no parent; districts are listed below the chosen county. A cancelled
        // picker leaves both levels as they were.
        const auto chosen = chooseAddress(desk, &level == &m_county ? QString() : m_county.serial);
        if (!chosen) return;
        set(level, (*chosen)["name"].text(), (*chosen)["serno"].text());
        m_district.box->setFocus();
    }

    // The deepest level chosen is the parent. With county 5 alone its districts are meant; with
    // county 5 and district 12, the streets of 12; with neither, the counties.
    QString parentSerial() const { return m_district.serial.isEmpty() ? m_county.serial : m_district.serial; }

    void load() {
        Rows rows = addressesBelow(desk.shop.store, parentSerial());
        // The rows need the tick field before the grid gets them, as its 更新 column shows it.
        addFields(rows, {"tranmk"});
        m_grid->setLines(rows);
        if (rows.empty()) {
            desk.shop.messages.msgbox("W無此期間資料");
            m_county.box->setFocus();
        } else {
            m_save->setEnabled(true);
        }
    }

    /// A copied line loses its serial number, or it would be saved over the line that it was copied from.
    void makeCopiesNew() {
        for (int at = 0; at < std::ssize(m_grid->lines()); ++at) {
            Row line = m_grid->lines()[at];
            // A line with an `id` came from the store and keeps its number. A copy has the `serno`
            // but no `id`; once its number is blank, later passes skip it, so calling this after
            // each edit is harmless.
            if (line.has("id") || line["serno"].isBlank()) continue;
            line.set("serno", "");
            m_grid->setLine(at, line);
        }
    }

    void save() {
        // An entry that the grid can't finish stops the save before anything is read from the
        // lines.
        if (!m_grid->finish()) return;
        Shop &shop = desk.shop;
        Rows ticked = m_grid->lines();
        // Only ticked lines are stored. The others are dropped from this copy, and an edit without
        // its tick stays in the grid alone.
        std::erase_if(ticked, [](const Row &line) { return !line["tranmk"].on(); });
        shop.messages.msgbox("C存檔中,請稍候!!!!");
        const auto store = [&] { saveAddresses(shop.store, parentSerial(), ticked); };
        // After a failure the lines and the button stay as they are, so that the save can be
        // repeated.
        if (!attempt(shop, store, "S存檔不成功,請重存!")) return;
        m_save->setEnabled(false);
        if (!shop.messages.ask("Y存檔完成,是否繼續")) return accept();
        m_county.box->setFocus();
        m_grid->setLines({});
    }

    /// The window closes after an import, which replaces the table that it shows.
    void importTable() {
        // `addrtran` answers 1 when the import was done and nothing when it was left, in which
        // case this window stays open.
        if (const auto imported = desk.open("addrtran"); imported && imported->on()) accept();
    }

    Level m_county, m_district;
    LineGrid *m_grid;
    QPushButton *m_save;
};

/// The window starts with its usual file in the folder of the installation.
void addTableImport(WindowTable &windows, ImportSpec spec, const char *usualFile) {
    // These parts are the same for both windows and overwrite what the caller put in them.
    // `usualFile` is kept as a pointer by the registered handler, so it must be a literal or a
    // constant that lasts as long as the program.
    spec.fileCaption = "全省地址資料檔";
    spec.filter = "DBF (*.dbf *.DBF)";
    spec.missing = "W找不到檔案";
    spec.closes = true;
    windows.add(spec.name, [spec, usualFile](const Desk &desk, const Values &) {
        // `opened` refers to the `desk` of this one call, so it is set on a copy and not on the
        // spec that is kept for later calls.
        ImportSpec here = spec;
        here.opened = [&](Form &form) { form.setValue("file", desk.shop.folder.filePath(usualFile)); };
        return showImport(desk, here) ? std::optional<Value>(1) : std::nullopt;
    });
}

void importTree(const ImportRun &run) { importAddresses(run.desk.shop.store, run.file, run.going); }

// Whatever file is read, the result goes to the interchange file in the shop's folder, where
// `addrtran` looks first.
void convertTree(const ImportRun &run) {
    convertPostCodes(run.file, run.desk.shop.folder.filePath(interchangeFile), run.going);
}
}

void addAddressWindows(WindowTable &windows) {
    windows.add("addredit", [](const Desk &desk, const Values &) -> std::optional<Value> {
        AddressTable table(desk);
        finishWindow(desk, table, WindowSize::Full);
        table.exec();
        // The table window has no answer for its opener; its work is in the store by then.
        return std::nullopt;
    });
    addTableImport(windows,
                   {.name = "addrtran",
                    .title = "全省地址匯入系統",
                    .button = "匯入資料",
                    .run = importTree,
                    .done = "S 匯入資料成功。",
                    .check =
                        [](const Desk &desk, const Row &) {
                            // Both rights are asked for, one after the other, because an import
                            // stands for adding as well as changing addresses.
                            for (const Session::Right right : {Session::New, Session::Edit})
                                requireRight(desk.shop, right);
                        }},
                   interchangeFile);
    // No rights are checked here: the conversion is handed two file names and not the store.
    addTableImport(windows,
                   {.name = "addrtran2",
                    .title = "全省地址轉檔處理",
                    .notes = {"*此處理可產生全省地址匯入所需的檔案"},
                    .button = "地址轉檔",
                    .run = convertTree,
                    .done = "S 地址轉檔處理完成。"},
                   "rall1.dbf");
}
