#include "framework/printing/export_routines.h"
#include "base/text.h"
#include "framework/forms/dialog.h"
#include "framework/forms/form.h"
#include "framework/paper/report_convert.h"
#include "framework/printing/listing.h"
#include "framework/printing/preview.h"
#include "framework/printing/report_pdf.h"
#include "framework/printing/report_printer.h"
#include "framework/scripts/script.h"
#include "framework/widgets/desktop.h"
#include "framework/widgets/progress.h"
#include "framework/widgets/theme.h"
#include <QJSEngine>
#include <QJSValueIterator>
#include <QLabel>
#include <QRegularExpression>

namespace {
QStringList dateFieldsOf(const Rows &rows) {
    QStringList names;
    for (int i = 0; !rows.empty() && i < rows.front().size(); ++i)
        if (std::ranges::any_of(rows, [i](const Row &row) {
                return i < row.size() && row.at(i).kind() == Value::Kind::Date;
            }))
            names << QString::fromStdString(rows.front().name(i));
    return names;
}

/// The first object tells the fields.
Rows rowsOf(const QJSValue &array, const QStringList &dates, const ExportOutput &output) {
    QStringList fields;
    Names names;
    for (QJSValueIterator field(array.property(0)); field.next();) {
        fields << field.name();
        names.push_back(field.name().toLower().toStdString());
    }
    Rows rows(fields.isEmpty() ? 0 : array.property("length").toUInt(), blankRow(names));
    for (quint32 y = 0; y < rows.size(); ++y) {
        for (int x = 0; x < fields.size(); ++x)
            rows[y].set(x, fromScript(array.property(y).property(fields[x]), dates.contains(fields[x])));
        output.goOnAfter(y);
    }
    return rows;
}

/// Blanks are no password, nor is anything but a text.
QString passwordOf(const QJSValue &given) {
    return given.isString() && !given.toString().trimmed().isEmpty() ? given.toString() : QString();
}

/// A record for each kind of the chart, with the figures as lines of tab-separated text.
Rows chartTable(const SheetChart &chart) {
    QString figures = " \t" + chart.caption + "\r\n";
    for (qsizetype at = 0; at < chart.categories.size(); ++at) {
        figures += chart.categories[at];
        for (const auto &series : chart.series) figures += '\t' + series.second[at].text(0);
        figures += "\r\n";
    }
    Rows records;
    for (int kind = SheetChart::Columns; kind <= SheetChart::Area; ++kind)
        if (chart.kind == SheetChart::All || chart.kind == kind)
            records.push_back({{"kind", kind}, {"olegraph", figures}});
    return records;
}

class ExportRoutines : public QObject {
    Q_OBJECT
public:
    ExportRoutines(QJSEngine &engine, const Desk &desk, const ReportData &data, ExportOutput &output)
        : QObject(&engine)
        , m_engine(engine)
        , m_desk(desk)
        , m_data(data)
        , m_output(output)
        , m_dates(dateFieldsOf(data.rows))
        , m_listing(new SheetListing(engine, desk.shop, m_dates, output)) {
        addFunctions(engine, m_listing);
    }

    Q_INVOKABLE void xReport(int kind, const QString &layout, int fileType = 0) {
        enum { ToPrinter = 1, ToScreen, ToFile };
        enum { AsListing = 1, AsText = 3 };
        m_output.any = true;
        if (fileType == 0) fileType = m_desk.shop.settings.number(Setting::rpt_export_type);
        if (fileType == 0) fileType = AsText;
        if (kind == ToFile && fileType == AsListing) return m_listing->eprint();
        outside([&] {
            if (kind == ToPrinter) print(*reportOf(layout));
            if (kind == ToScreen) PreviewWindow(m_desk, reportOf(layout), {.convert = false}).exec();
            if (kind == ToFile && fileType == AsText) writeText(*reportOf(layout));
        });
    }

    Q_INVOKABLE void getpageno() {
        m_output.any = true;
        outside([this] {
            QJSValue variables = m_engine.globalObject();
            const QJSValue total = variables.property("nTotpage");
            const PageRange range = ::getpageno(m_desk, total.isNumber() ? total.toInt() : 100);
            variables.setProperty("lnbegpageno", range.first);
            variables.setProperty("lnendpageno", range.last);
        });
    }

    /// The printer of all later reports.
    Q_INVOKABLE void getPrn() {
        m_output.any = true;
        const bool dialog = m_desk.shop.settings.is(Setting::prt_select_by_list, '0');
        outside([&] { dialog ? setUpReportPrinter(m_desk) : chooseReportPrinter(m_desk); });
    }

    /// The program writes the PDF itself, so the printer means nothing, and it always asks before it replaces
    /// a file.
    Q_INVOKABLE void bz_rpt2pdf(const QString & /*printer*/, const QString &layout, const QString &file = {},
                                const QJSValue &userPassword = {}, const QJSValue &ownerPassword = {},
                                const QString & /*overwrite*/ = {}, const QString &saveAs = {},
                                const QString &settings = {}, const QString &show = {},
                                const QString &progress = {}, const QString &finished = {}) {
        m_output.any = true;
        const auto asks = [&](const QString &when) {
            return when == "always" || (when == "nofile" && file.trimmed().isEmpty());
        };
        outside([&] {
            const PdfOrder order{.proposedName = file,
                                 .userPassword = passwordOf(userPassword),
                                 .ownerPassword = passwordOf(ownerPassword),
                                 .asksName = asks(saveAs),
                                 .asksPasswords = asks(settings),
                                 .showsProgress = progress == "yes",
                                 .going = m_going};
            const auto written =
                exportPdf(m_desk, *reportOf(layout), order, [this] { return m_output.newFile(".pdf"); });
            if (!written) return;
            const bool opens =
                show == "yes" ||
                (show == "ask" && m_desk.shop.messages.ask(text("Y是否開啟PDF檔?", "YOpen the PDF file?")));
            const bool found = (opens && openOnDesktop(*written)) || order.asksName;
            if (finished == "yes" || !found) tellWritten(*written);
        });
    }

    /// The chart becomes a further sheet, called `name`, of the last workbook. With an `output` table the
    /// script also finds the chart's records in a variable of that name.
    Q_INVOKABLE void Gengraph(const QJSValue &table, int count, const QString &caption,
                              const QString &category, const QString &fields, const QString &output,
                              const QString &name, int kind) {
        guarded(m_engine, [&] {
            if (kind < 0 || kind > SheetChart::Area)
                throw ScriptError(text("圖表種類是 0 至 5", "Kinds of chart are 0 to 5"));
            const Rows rows = rowsOf(table, m_dates, m_output);
            const auto field = [&](const QString &typed) {
                const std::string known = typed.trimmed().toLower().toStdString();
                if (!rows.front().has(known)) throw noSuchField("rows", typed);
                return known;
            };
            SheetChart chart{name, caption, SheetChart::Kind(kind)};
            for (const Row &row : rows) chart.categories << row[field(category)].text();
            for (const QString &series : fields.split(u',').mid(0, std::max(1, count))) {
                auto &numbers = chart.series.emplace_back(series.trimmed(), std::vector<Decimal>()).second;
                for (const Row &row : rows) numbers.push_back(row[field(series)].number().rounded(0));
            }
            m_desk.shop.messages.msgbox(text("C圖表整理中,請稍後", "CChart finishing, please wait.."));
            if (m_output.books.empty()) m_output.books.emplace_back();
            m_output.books.back().charts.push_back(chart);
            if (!output.isEmpty())
                m_engine.globalObject().setProperty(name, toScript(m_engine, chartTable(chart)));
            m_desk.shop.messages.msgbox(text("C圖表整理完成         ", "CChart finishing is completed     "));
        });
    }

private:
    void outside(const std::function<void()> &work) {
        guarded(m_engine, [&] { offTheClock(m_engine, work); });
    }

    /// The report of the script's `rows` as they are now.
    std::shared_ptr<Report> reportOf(QString layout) const {
        static const QRegularExpression plainName("\\A\\w+\\z"), ending("\\.\\w+\\z");
        layout = layout.trimmed().remove(ending);
        if (!plainName.match(layout).hasMatch())
            throw ScriptError(text("沒有列印格式 ", "There is no layout ") + layout);
        ReportData data = m_data;
        if (layout.compare(data.layout, Qt::CaseInsensitive) != 0) data.columns = data.groups = {};
        data.layout = layout;
        data.rows = rowsOf(m_engine.globalObject().property("rows"), m_dates, m_output);
        return makeReport(m_desk.shop, std::move(data));
    }

    void print(Report &report) {
        PageRange range;
        if (m_desk.shop.settings.on(Setting::prt_ask_page_range)) {
            report.finish();
            range = ::getpageno(m_desk, report.pages());
        }
        withProgress(
            m_desk.parent, text("報表資料整理中,請稍後!....", "Report data compilation, please wait!...."),
            [&](const Going &going) { return printOnReportPrinter(m_desk.shop, report, range, going); });
    }

    void writeText(Report &report) {
        const QString file = m_output.newFile(".txt");
        m_desk.shop.messages.msgbox(text("C檔案名稱:", "CFilename:") + file);
        if (convertReport(report, ReportFormat::Text, file, {}, m_going))
            tellWritten(file);
        else
            QFile::remove(file);
    }

    void tellWritten(const QString &file) {
        m_desk.shop.messages.msgbox(text("S檔案名稱:", "SFilename:") + file +
                                    text("  轉檔完成", "  Conversion to complete"));
    }

    QJSEngine &m_engine;
    const Desk &m_desk;
    const ReportData &m_data;
    ExportOutput &m_output;
    const Going m_going = [this](double) { return m_output.goesOn(); };
    const QStringList m_dates;
    SheetListing *m_listing;
};
}

void ExportOutput::goOnAfter(size_t record) const {
    if (record % 1000 == 999 && !goesOn()) throw std::runtime_error("stopped");
}

void addExportRoutines(QJSEngine &engine, const Desk &desk, const ReportData &data, ExportOutput &output) {
    addFunctions(engine, new ExportRoutines(engine, desk, data, output));
}

PageRange getpageno(const Desk &desk, int total) {
    Dialog dialog(desk, "getpageno", text("列印頁數選擇視窗", "Print pages to select"));
    const auto page = [](const char *chinese, const char *english, const char *name, int start) {
        return field::number(usesEnglish() ? english : chinese, name)
            .width(4)
            .between(1, 9999)
            .span(6)
            .startingWith(start);
    };
    dialog.add(theme::label(text("總頁數:", "Total pages:") + QString::number(total)));
    auto *form =
        dialog.add(new Form(dialog.desk, {page("列印頁數:從", "Print page:From", "lnbegpageno", 1),
                                          page(" 至", " to", "lnendpageno", std::clamp(total, 1, 9999))}));
    form->setState(Editing::Changing);
    dialog.setMinimumWidth(theme::px(480));
    dialog.buttons->stretch();
    dialog.buttons->addMain("確定", "OK", [&] {
        if (form->check()) dialog.accept();
    });
    dialog.ask(form);
    PageRange range{int(form->value("lnbegpageno").integer()), int(form->value("lnendpageno").integer())};
    if (range.last >= range.first) return range;
    std::swap(range.first, range.last);
    desk.shop.messages.msgbox(text("S頁數起迄輸入錯誤,電腦自動調整為從%1 至 %2",
                                   "Spage number input error,computer automatically replace from%1 to %2")
                                  .arg(range.first, 5)
                                  .arg(range.last, 5));
    return range;
}

#include "export_routines.moc"
