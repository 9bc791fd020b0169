#include "core/attempt.h"
#include "framework/forms/criteria.h"
#include "framework/forms/dialog.h"
#include "framework/forms/line_grid.h"
#include "framework/kinds/module_menu.h"
#include "framework/widgets/desktop.h"
#include "framework/widgets/finish_window.h"
#include "framework/widgets/progress.h"
#include "framework/widgets/row_list.h"
#include "store/rows.h"
#include "trade/invoice/einvoice_files.h"
#include "trade/invoice/invoice_use.h"
#include <QHeaderView>
#include <QPushButton>
#include <QTableView>
#include <QUrl>

using namespace field;

namespace {
std::vector<LineColumn> columns() {
    const auto shown = [](const FormField &field, int letters) {
        return LineColumn{field.readOnly(), letters};
    };
    return {{check("選取", "selmk"), 4},
            shown(date("發票日期", "tradedate"), 9),
            shown(text("客戶統編", "idno"), 9),
            shown(text("班別", "schno"), 4),
            shown(text("帳單編號", "tradeno"), 10),
            shown(text("發票號碼", "recpno"), 11),
            shown(number("外加稅金", "tax").amount(), 6),
            shown(number("未稅金額", "amount").amount(), 7),
            shown(number("發票金額", "tamount").amount(), 7),
            shown(check("已轉檔", "done"), 4),
            shown(check("已列", "prtmark"), 3),
            shown(text("未轉檔原因", "problem"), 17)};
}

/// Lists the invoices of some days and writes the messages of those that are ticked.
class TransferWindow : public Dialog {
public:
    explicit TransferWindow(const Desk &opener) : Dialog(opener, "erecpup1", "電子發票傳輸處理") {
        const Criteria choice{criterion::period("交易日期 從", nullptr),
                              options("發票狀態", "state", {"交易發票", "作廢發票"}, 1).startingWith(1)};
        form = add(new Form(desk, choice));
        form->setState(Editing::Changing);
        auto *listButtons = add(new ButtonRow);
        m_grid = add(new LineGrid(desk, {.columns = columns(), .fixed = true}), 1);
        m_grid->setState(Editing::Changing);
        m_view = m_grid->findChild<QTableView *>();
        connect(m_view->horizontalHeader(), &QHeaderView::sectionDoubleClicked, this, [this](int column) {
            if (column == 0) m_grid->tickAll("selmk");
        });

        const auto load = [this] { attempt(desk.shop, [this] { this->load(); }); };
        listButtons->add("資料代入(&L)", "&Load", load)->setObjectName("load");
        listButtons->add("全選(&A)", "&All", [this] { m_grid->tickAll("selmk"); })->setObjectName("all");
        listButtons->add("清除(&R)", "Clea&r", [this] { m_grid->setLines({}); })->setObjectName("clear");
        listButtons->stretch();
        addPagingButtons(*listButtons, m_view);
        buttons->stretch();
        buttons->addLeave("離開", "Close");
        QPushButton *main = buttons->addMain("傳輸轉檔(&T)", "&Transfer", [this] { transfer(); });
        main->setObjectName("transfer");
        main->setDefault(false); // Enter in a date must not hand anything to the tax authority
        makeFull(*this);
    }

    Form *form;

private:
    void load() {
        if (!form->check()) return;
        const bool voided = form->value("state").integer() == 2;
        const bool skipsVoided = desk.shop.settings.on(Setting::einv_skip_same_day_void);
        const InvoiceState state = voided        ? InvoiceState::Voided
                                   : skipsVoided ? InvoiceState::Valid
                                                 : InvoiceState::Any;
        Rows sales;
        const auto read = [&](const Going &going) {
            sales = salesWithInvoice(desk.shop.store, form->value("xbeginno").date(),
                                     form->value("xendno").date(), state, going);
            return going(1);
        };
        if (!withProgress(this, "資料整理中,請稍後!", read)) return;
        if (sales.empty()) throw Refusal("S查無資料");
        addFields(sales, {"selmk", "done", "problem"});
        for (Row &sale : sales) sale.set("done", sale[voided ? "btransmk" : "transmk"]);
        m_message = voided ? InvoiceMessage::Cancel : InvoiceMessage::Issue;
        m_grid->setLines(std::move(sales));
    }

    /// Preprinted forms and rolls take a number for each page, and the file tells the last one only.
    static void noteOtherPages(Row &sale, QStringList &refused) {
        QStringList pages = invoiceNumbersOf(sale);
        pages.removeLast();
        if (pages.isEmpty()) return;
        sale.set("problem", pages.join(u',') + " 沒有檔案");
        for (const QString &page : pages)
            refused << page + "  與 " + sale["recpno"].text() + " 同一筆銷貨,沒有檔案,請另行申報";
    }

    /// Asks once whether files that were written before are written again. Without them, the other ones are.
    void untickDone(Rows &sales) const {
        const auto again = [](const Row &sale) { return sale["selmk"].on() && sale["done"].on(); };
        const auto count = std::ranges::count_if(sales, again);
        if (count == 0 ||
            desk.shop.messages.ask(
                QString("N勾選的發票中有 %1 張已經轉檔過,是否重新轉檔?\n選「否」則只轉其餘的發票。")
                    .arg(count)))
            return;
        for (Row &sale : sales)
            if (again(sale)) sale.set("selmk", 0);
    }

    /// A sale that is refused is passed over. A folder that can't be written ends the run.
    bool writeTicked(Rows &sales, QStringList &refused, const Going &going) const {
        const QString status = m_message == InvoiceMessage::Issue ? "C交易發票(%1)轉檔C0401中...."
                                                                  : "C作廢發票(%1)轉檔C0501中....";
        for (size_t at = 0; at < sales.size(); ++at) {
            Row &sale = sales[at];
            if (!sale["selmk"].on()) continue;
            if (!going(double(at) / double(sales.size()))) return false;
            desk.shop.messages.msgbox(status.arg(sale["recpno"].text()));
            try {
                recptranxml(desk.shop, sale["tradeno"].text(), m_message);
                sale.set("done", 1);
                sale.set("problem", "");
                noteOtherPages(sale, refused);
            } catch (const Refusal &refusal) {
                sale.set("problem", inWords(refusal));
                refused << sale["recpno"].text() + "  " + inWords(refusal);
            }
        }
        return true;
    }

    void transfer() {
        constexpr int named = 8; // refused sales that the message names; the list has them all
        Rows sales = m_grid->lines();
        untickDone(sales);
        QStringList refused;
        const auto write = [&](const Going &going) { return writeTicked(sales, refused, going); };
        attempt(
            desk.shop, [&] { withProgress(this, "發票轉檔中,請稍後!", write); }, "W轉檔失敗!");
        desk.shop.messages.msgbox({}); // the status goes
        m_grid->setLines(std::move(sales));
        if (!refused.isEmpty())
            desk.shop.messages.msgbox(QString("W%1 張發票未轉檔:\n").arg(refused.size()) +
                                      refused.mid(0, named).join(u'\n') +
                                      (refused.size() > named ? "\n…" : ""));
    }

    LineGrid *m_grid;
    QTableView *m_view;
    InvoiceMessage m_message = InvoiceMessage::Issue; ///< as the list was loaded
};

/// A shop that reports through an outside platform does so in the desktop's browser.
std::optional<Value> openPlatform(const Desk &desk, const Values &) {
    const QString base = desk.shop.settings.text(Setting::einv_platform_url).trimmed();
    const QUrl page(base + "webrecpps.aspx");
    if (page.scheme() != "http" && page.scheme() != "https")
        throw Refusal("S 未設定第三方平台的網址(http:// 或 https://),請至電子發票傳輸參數設定");
    if (!openInBrowser(page)) throw Refusal("W無法開啟瀏覽器,請自行前往 " + page.toString());
    return std::nullopt;
}

bool reportsItself(const Settings &settings) { return settings.is(Setting::einv_upload_channel, '0'); }
}

/// The menu of the e-invoices, and the two ways in which they reach the tax authority.
void addTransferWindows(WindowTable &windows) {
    addModuleMenu(windows,
                  {
                      .name = "erecpmodule",
                      .title = "電子發票傳輸功能選擇視窗",
                      .entries = {settingsEntry("電子發票傳輸參數", "電子發票"),
                                  MenuEntry{"電子發票傳輸作業", "erecpup1"}.when(reportsItself),
                                  MenuEntry{"電子發票傳輸作業", "erecpup"}.when(std::not_fn(reportsItself)),
                                  MenuEntry{"空白發票匯出", "pblankrecp"}.needs(reportsItself,
                                                                                "S 請至第三方平台操作轉出"),
                                  {"發票配號資料", "recpseq"},
                                  {"愛心碼資料匯入", "loveimport"}},
                  });
    windows.add("erecpup1", [](const Desk &desk, const Values &) -> std::optional<Value> {
        TransferWindow window(desk);
        window.ask(window.form);
        return std::nullopt;
    });
    windows.add("erecpup", openPlatform);
}
