#pragma once
#include "base/going.h"
#include "framework/forms/criteria.h"
#include "framework/forms/form.h"
#include "framework/printing/report_output.h"
#include "framework/widgets/row_list.h"
#include <QDialog>

struct ReportOrder;

/// The function that finds a report's rows. `chosen` has a value for each field. One that takes a Going as
/// its third argument runs below a progress bar; what it gives after it was stopped is thrown away.
struct ReportRows {
    ReportRows() = default;
    template<std::invocable<const Desk &, const Row &> Find>
    ReportRows(Find find) : atOnce(std::move(find)) {}
    template<std::invocable<const Desk &, const Row &, const Going &> Find>
    ReportRows(Find find) : slowly(std::move(find)) {}

    std::function<Rows(const Desk &desk, const Row &chosen)> atOnce;
    std::function<Rows(const Desk &desk, const Row &chosen, const Going &going)> slowly;
};

/// The rows, or a Refusal with this text where there are none.
inline Rows orRefuse(Rows rows, const char *nothing) {
    if (rows.empty()) throw Refusal(nothing);
    return rows;
}

/// Another layout of a report, and how its list differs from the usual one.
struct ReportFace {
    QString layout;
    std::function<void(ReportData &list)> change = {};

    void putOn(ReportData &data) const;
};

/// A button of a report window's own, which does something else with the choice. What it throws is told.
struct ReportButton {
    const char *name, *chinese, *english;
    std::function<void(const Desk &desk, const Row &chosen)> press;
};

/// How the list of a report window differs from the usual one.
struct Listing {
    std::function<Rows(const Desk &)> atStart = {}; ///< listed when the window opens
    /// A search that finds nothing empties the list without a word, instead of leaving it with 查無資料.
    bool takesNothing = false;
    const char *clear = "清除(&R)";
};

/// A window that prints, as data: what can be chosen, the rows for a choice, and how they look. See
/// src/customers/customer_list.cpp. The functions throw a Refusal, in words for the user, when there is
/// nothing to print.
struct ReportSpec {
    QString name; ///< of the window, its export script and its adjustment window
    QString title;
    std::vector<FormField> fields; ///< the choice
    QString layout;                ///< in rpt; where there is none, the columns make a list
    std::vector<ReportColumn> columns = {};
    /// A new group begins where this field changes, with its caption and value above and the sums below.
    /// `rows` come in that order. Only caption, field and show count.
    std::vector<ReportColumn> groups = {};
    /// With these columns the window shows its rows: "資料代入" lists them, and the reports hold what is
    /// listed.
    std::vector<ListColumn> list = {};
    ReportRows rows = {};
    /// The other layouts, in the order in which the answers of the adjustment window lead to them.
    std::vector<ReportFace> faces = {};
    /// Which one a choice prints with: 0 is `layout`, 1 the first of `faces`.
    std::function<qint64(const Row &chosen)> face = {};
    /// Changes what is about to be put out, such as by named values.
    std::function<void(const Desk &desk, const Row &chosen, ReportData &data)> complete = {};
    /// With this, each of the rows gets a report of its own, such as the statement of one supplier. The
    /// function fills in that report's rows; one without any is left out. F4 stops before the next.
    std::function<void(const Desk &desk, const Row &chosen, const Row &subject, ReportData &data)> each = {};
    /// Start values of the fields. `arguments` are those that the window was opened with.
    std::function<void(Form &, const Desk &, const Values &arguments)> opened = {};
    bool byRights = false; ///< the panel takes the user's rights, see ReportPanel
    Names costs = {};      ///< as in ReportData
    bool quiet = false;    ///< finding nothing empties the list, and neither that nor an empty list is told
    std::vector<ReportButton> buttons = {};
    Adjustment adjustment = {};
    /// Makes it a window for labels, which are printed or previewed whole. It gives a row for each label, and
    /// may ask the user for them; none: nothing is put out.
    std::function<Rows(const Desk &desk, const Row &chosen, Rows found)> labels = {};
    Listing listing = {};
    /// Changes the description each time the window opens, for what depends on the shop.
    std::function<void(const Shop &, ReportSpec &)> adapt = {};
    /// Options that only the window's script switches on, ooKey.NAME.value = true. They come with what was
    /// chosen.
    Names switches = {};
};

class ReportWindow : public QDialog {
    Q_OBJECT
public:
    ReportWindow(const Desk &desk, const ReportSpec &spec, const Values &arguments = {});
    Form &form() { return *m_form; }
    /// What the present choice would put out, to try a layout with. It has no rows when nothing is found.
    ReportData sample() const;
    /// The built-in list that is printed where this layout has no file, as the text of a layout to start
    /// from.
    QString listFor(const QString &layout) const;

private:
    /// What stands in the fields, also in words for the head of the report.
    struct Choice {
        Row values;
        QString criteria;
    };

    QWidget *makeList();
    QWidget *makeButtons();
    Row chosen() const;
    Choice choice() const;
    void showNextStep();
    void load();
    std::optional<Rows> search(const Row &chosen) const;
    QString criteria() const;
    ReportData dataFor(const Choice &choice) const;
    void put(const ReportOrder &order);
    void putEach(ReportData all, const ReportOrder &order);
    void adjust();

    Desk m_desk;
    const ReportSpec m_spec;
    Form *m_form;
    RowList *m_list = nullptr;
    std::optional<Choice> m_listed; ///< that the listed rows were found by, whatever was typed since
};

void addReportWindow(WindowTable &windows, const ReportSpec &spec);
