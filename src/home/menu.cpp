#include "home/menu.h"
#include "base/text.h"
#include "framework/kinds/menu_window.h"
#include "framework/widgets/finish_window.h"
#include "framework/widgets/theme.h"
#include <QBoxLayout>
#include <QFrame>
#include <QLabel>
#include <QPushButton>

using theme::px;

namespace {
struct Entry {
    const char *window, *chinese, *english;
    /// The window takes the place of the sign-in, and the program ends with it. It gives a value unless it
    /// was refused.
    bool endsProgram = false;
};
struct Group {
    int column;
    const char *chinese, *english;
    std::vector<Entry> entries;
};

const std::vector<Group> &groups() {
    static const std::vector<Group> all = {
        {0,
         "商品",
         "Goods",
         {{"goods", "商品資料", "Goods"},
          {"posgset", "商品目錄", "Catalogue"},
          {"plabelg2", "貨品條碼列印", "Barcode labels"},
          {"pdsnmodule", "序號精靈", "Serial numbers"}}},
        {0,
         "進貨與庫存",
         "Stock",
         {{"inpmodule", "進貨精靈", "Purchases"},
          {"chkstmodule", "盤點精靈", "Stocktaking"},
          {"sup", "廠商資料", "Suppliers"},
          {"stock", "庫別資料", "Warehouses"}}},
        {1,
         "客戶",
         "Customers",
         {{"ctm", "客戶資料", "Customers"},
          {"plabelc", "郵寄標籤列印", "Mailing labels"},
          {"pointmodule", "點數模組", "Points"},
          {"preoutmodule", "預收精靈", "Prepayments"},
          {"cashmodule", "應收沖帳", "Receivables"},
          {"mailmodule", "郵件精靈", "Mail"},
          {"smsgmodule", "簡訊精靈", "Text messages"}}},
        {2,
         "銷售查詢",
         "Sales",
         {{"chkgoods", "交易明細查詢", "Sales by line"},
          {"chkgoods2", "交易總表查詢", "Sales"},
          {"chktran", "商品統計查詢", "Goods sold"},
          {"outpadj", "銷貨調整", "Adjust a sale"}}},
        {2,
         "報表",
         "Reports",
         {{"pdaygoods", "日商品統計表", "Goods by day"},
          {"pdateclass2", "日銷貨統計表", "Sales by day"},
          {"rptmodule", "報表精靈", "More reports"}}},
        {3,
         "發票",
         "Invoices",
         {{"chkrecp", "發票明細查詢", "Invoices"},
          {"precplista", "二聯式發票明細", "Two-part"},
          {"badrecp", "發票作廢", "Void"},
          {"erecpmodule", "電子發票傳輸", "E-invoices"}}},
        {3,
         "資料傳輸",
         "Exchange",
         {{"updsys", "上傳資料", "Upload"},
          {"downsys", "下載資料", "Download"},
          {"updmodule", "資料夾傳輸", "Other folder"},
          {"ctminmodule", "資料匯入", "Import"}}},
        {4,
         "人員",
         "Staff",
         {{"sales", "員工資料", "Staff"},
          {"usermark", "帳號與權限", "Accounts"},
          {"possch", "班別資料", "Shifts"},
          {"chkpunch", "出勤明細查詢", "Attendance"},
          {"commmodule", "佣金分攤", "Commissions"}}},
        {5,
         "設定",
         "Settings",
         {{"setpsmark", "前檯參數", "Counter"},
          {"setpermark", "週邊參數", "Devices"},
          {"setmark", "一般參數", "General"},
          {"advmark", "進階參數", "Advanced"},
          {"settitle", "公司抬頭", "Company"},
          {"phrase", "片語資料", "Phrases"},
          {"addredit", "全省地址", "Addresses"}}},
        {4,
         "維護",
         "Maintenance",
         {{"autondx", "資料維護更新", "Data upgrade", true}, {"clstran", "資料結轉", "Carry-forward", true}}},
    };
    return all;
}

class Menu : public MenuWindow {
public:
    explicit Menu(const Desk &opener)
        : MenuWindow(opener, "funps", text("後檯功能選單", "Back office"),
                     (opener.shop.session.user + ' ' + opener.shop.session.userName).trimmed(),
                     text("離開", "Leave")) {
        auto *columns = new QHBoxLayout;
        columns->setSpacing(px(10));
        QVBoxLayout *column[6];
        for (QVBoxLayout *&each : column) {
            each = new QVBoxLayout;
            each->setSpacing(px(10));
            columns->addLayout(each, 1);
        }
        for (const Group &group : groups()) column[group.column]->addWidget(panelOf(group));
        for (QVBoxLayout *each : column) each->addStretch();
        rows->addLayout(columns, 1);
    }

    QString instead; ///< the window that takes the program's place

private:
    QWidget *panelOf(const Group &group) {
        QFrame *panel = theme::panel();
        auto *column = new QVBoxLayout(panel);
        column->setContentsMargins(px(10), px(8), px(10), px(10));
        column->setSpacing(px(6));
        column->addWidget(theme::label(text(group.chinese, group.english), "section"));
        for (const Entry &entry : group.entries)
            column->addWidget(
                button(entry.window, text(entry.chinese, entry.english), [this, entry] { start(entry); }));
        return panel;
    }

    void start(const Entry &entry) {
        if (entry.endsProgram) {
            instead = entry.window;
            return accept();
        }
        desk.open(entry.window);
    }
};
}

void addMenu(WindowTable &windows) {
    for (const Group &group : groups())
        for (const Entry &entry : group.entries) windows.mention(entry.window);
    windows.add("funps", [](const Desk &desk, const Values &) -> std::optional<Value> {
        Menu menu(desk);
        finishWindow(desk, menu, WindowSize::Full);
        return menu.exec() == QDialog::Accepted ? std::optional<Value>(menu.instead) : std::nullopt;
    });
}
