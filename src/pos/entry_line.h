#pragma once
#include <QString>
#include <functional>

/// What the input line of the till asks for.
enum class Asked {
    Goods,
    SaleDiscount, ///< this and those down to LineToRemove ask for a number
    SalePercent,
    LinePercent,
    Allowance,
    LineToChange,
    LineToRemove,
    Buyer,
    Customer,
    SaleNumber
};

/// What becomes of an entry that lacks its Enter when something else comes first.
enum class Then {
    Taken, ///< as by Enter
    Stays, ///< in the line, where typing replaces it
    Waits, ///< as if nothing had come: its Enter may still follow
    Goes
};

/// The same for each thing that can come.
struct Before {
    Then numberKey, ///< asks for a number: the discounts, F7, F8
        nameKey,    ///< asks for a name: 客修, 統編
        line,       ///< another one becomes the current line
        goods,      ///< a scan, a tile, a price of the quick input
        removal,    ///< 刪除本項, touched
        change,     ///< 修改本項, touched
        gift,
        payment,  ///< 現金, 結帳, 保留, 送單, 促銷計算
        otherKey; ///< but 更多 and 錢櫃, which may be pressed in the middle of a code
};

/// The input line of the till without its widget: what it asks for, what is typed there, and what becomes of
/// that when something else comes before Enter. The sales window shows it and does what it decides.
class EntryLine {
public:
    explicit EntryLine(std::function<bool(const QString &entry)> isGoods) : m_isGoods(std::move(isGoods)) {}

    const Before &before() const;
    Then beforeAsking(Asked next) const;
    Then beforeLine(bool touched) const; ///< or chosen with the arrow keys

    QString text() const { return m_text; }
    Asked asked() const { return m_asked; }
    bool asksNumber() const { return asksNumber(m_asked); }
    bool asksLine() const { return m_asked == Asked::LineToChange || m_asked == Asked::LineToRemove; }
    /// What Enter takes the entry for. Whoever types goods where a number is asked for has pressed that key
    /// by a slip.
    Asked meaning() const;
    /// Whether the entry is a discount on the whole sale, still without an answer.
    bool isSaleDiscount() const;
    /// Goods with a number for their code, over which another number was typed after a key had asked for one.
    /// Enter sells them first.
    QString goodsTypedOver() const;

    void type(const QString &text);
    void ask(Asked asked);
    /// The entry was refused, and is left over.
    void refuse();
    /// Other goods come. What still stands there isn't meant for them, and is left over.
    void leaveBehind();
    /// The entry was taken, or given up.
    void clear();

private:
    static bool asksNumber(Asked asked) {
        return asked >= Asked::SaleDiscount && asked <= Asked::LineToRemove;
    }

    std::function<bool(const QString &)> m_isGoods;
    Asked m_asked = Asked::Goods;
    QString m_text;
    enum {
        New,     ///< typed after the line asked for it
        First,   ///< a number, typed before the key that asks for one
        LeftOver ///< it can be corrected, but only Enter and the payment take it again
    } m_state = New;
    QString m_typedOver; ///< a number that came before its key, until another was typed
};
