#pragma once
#include <QString>

/// The functions of the till that an account can be barred from, in the order of `funchk01` to `funchk29`.
enum class Guarded {
    Goods,           ///< 貨品
    Stock,           ///< 庫存
    Return,          ///< 銷退
    DiscountPercent, ///< 折扣%
    Gift,            ///< 贈品
    DayReport,       ///< 日報
    Allowance,       ///< 折讓
    LineDiscount,    ///< 單折
    SaleDiscount,    ///< 折扣(全單)
    Customer,        ///< 客戶
    History,         ///< 歷史
    EditCustomer,    ///< 客修
    BusinessNumber,  ///< 統編
    SearchCustomer,  ///< 速查
    ChangeShift,     ///< 換班
    TimeClock,       ///< 出勤
    Receipts,        ///< 送單
    Checkout,        ///< 結帳
    Drawer,          ///< 錢櫃
    Cash,            ///< 現金
    Recall,          ///< 取回
    Hold,            ///< 保留
    Void,            ///< 作廢
    FindSale,        ///< 查單
    CallNumber,      ///< 序號
    RemoveLine,      ///< 刪除
    ChangeLine,      ///< 修改
    Cashier,         ///< 收銀人員
    PrintInvoice,    ///< 發票列印
};

/// Who is signed in and what they may do. It holds until the next one signs in.
struct Session {
    QString user; ///< the account, which is a staff code
    QString userName;
    QString shift;                 ///< name of the shift
    QString rights = "1111111111"; ///< indexed by Right; '0' = denied
    QString deniedFunctions;       ///< indexed by Guarded; '1' = denied
    bool manager = false;
    bool seesCost = true;

    enum Right { New = 1, Query, Edit, Delete, Print, Adjust };
    bool may(Right right) const { return rights.mid(right, 1) != "0"; }
    bool may(Guarded function) const { return deniedFunctions.mid(int(function), 1) != "1"; }
};
