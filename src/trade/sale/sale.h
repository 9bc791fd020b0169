#pragma once
#include "trade/sale/sale_line.h"
#include "trade/sale/tenders.h"
#include <QObject>
#include <QStringList>
#include <functional>

/// How a sale is taxed, with the numbers of the header's field taxmark.
enum class TaxKind {
    Added = 1,    ///< 三聯: the tax comes on top
    Included = 2, ///< 二聯: the prices hold it
    Zero = 3      ///< 零稅
};

/// Of the header of a sale or a purchase.
inline TaxKind taxKindOf(const Row &header) { return TaxKind(header["taxmark"].integer()); }
QString taxKindName(TaxKind kind);

/// All that may be stored of a card's number: its last four digits.
QString keptOfCardNumber(QString number);
/// The kinds of credit card, which `cardtype` counts from 1.
inline const QStringList cardKinds{"VISA", "MASTER", "JCB", "大萊", "其它"};
/// As much of a shift's name as a sale has room for.
QString keptOfShift(const QString &name);

/// What the customer's displays show after a change of the lines.
struct SaleNews {
    enum Headline { Blank, Line, LineAndRemark };
    int line = -1;             ///< for the pole display; -1: no line, only the total
    Headline headline = Blank; ///< of the second screen
};

/// The open sale: a row of outp, its lines, and totals that are always right.
///
/// It stands in memory only, until the save stores its rows. Whoever shows something of it listens to its
/// signals. Several changes that belong together go into one change(): everybody hears of them once, and when
/// one of them throws, none has happened.
/// Lines whose numbers are too large to be stored are refused.
class Sale : public QObject {
    Q_OBJECT
public:
    /// `header` is a row of outp, `blankLine` an empty row of opitem.
    Sale(Row header, Row blankLine, SaleRules rules);

    /// The next sale, or a recalled one: this header, no lines yet.
    void start(Row header, SaleRules rules);

    const SaleRules &rules() const { return m_rules; }

    // Header
    const Row &header() const { return m_header; }
    const Value &operator[](std::string_view field) const { return m_header[field]; }
    void set(std::string_view field, Value value);

    QString customer() const { return m_header["ctmno"].text(); }
    TaxKind taxKind() const { return taxKindOf(m_header); }
    void setTaxKind(TaxKind kind) { set("taxmark", int(kind)); }
    /// The invoice of a tax-included sale lists net amount and tax.
    bool listsTax() const { return m_header["taxlist"].on(); }
    void setListsTax(bool on) { set("taxlist", on); }

    Decimal tender(Tender tender) const { return m_header[factsOf(tender).field].number(); }
    void setTender(Tender tender, Decimal amount) { set(factsOf(tender).field, amount); }
    Decimal tendered() const; ///< all tenders together, change not taken off

    // Totals
    int lineCount() const { return int(m_lines.size()); }
    Decimal quantity() const { return m_sums.quantity.rounded(m_rules.quantityDecimals); }
    Decimal amount() const { return m_header["amount"].number(); } ///< the lines, before added tax
    Decimal tax() const { return m_header["tax"].number(); }       ///< added tax
    Decimal total() const { return m_header["tamount"].number(); }
    const SaleSums &sums() const { return m_sums; }

    // Lines, in the order of entry
    const std::vector<SaleLine> &lines() const { return m_lines; }
    const SaleLine &line(int at) const { return m_lines.at(size_t(at)); }
    int lineWithNumber(int number) const; ///< its index; -1 when there is none
    int lineWithKey(int key) const;
    /// The line that the change, gift, delete and discount keys act on; -1 without lines.
    int current() const { return m_current; }
    void select(int at);

    /// One unit of these goods at price 0, to be filled and appended.
    SaleLine newLine(const QString &code, LineGoods goods) const;
    /// Adds the line at the end, gives it its key and number, and makes it the current one. Gives its index.
    int append(SaleLine line);
    /// Uses up a key for lines that are made elsewhere.
    int takeKey();
    void edit(int at, const std::function<void(SaleLine &)> &change);
    void remove(int at);
    void renumber(); ///< 1, 2, 3 ... in the present order

    /// Runs steps that belong together as one change. The signal changed() carries what the last show() among
    /// them asked for.
    void change(const std::function<void()> &steps);
    /// What the customer's displays show once the present change is through.
    void show(int line, SaleNews::Headline headline) { m_news = SaleNews{line, headline}; }

signals:
    /// Lines or totals are different. Lines are only ever added at the end.
    void changed(const SaleNews &news);
    void headerChanged();
    /// Another line is the current one, and nothing else has changed.
    void selected(int line);

private:
    SaleSums sumsWith(const SaleLine &line, const SaleSums &replaced = {}) const;
    void addUp();

    SaleRules m_rules;
    Row m_header, m_blankLine;
    std::vector<SaleLine> m_lines;
    SaleSums m_sums;
    int m_current = -1;
    /// What takes back the changes of lines in the running change(), the oldest first. A copy of all lines
    /// would make every scan slower as the sale grows.
    std::vector<std::function<void()>> m_undo;
    bool m_changing = false;
    bool m_dirty = false;
    std::optional<SaleNews> m_news;
};
