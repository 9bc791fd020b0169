/*
 * Opens each of the listed report windows on a shop loaded with sample data and expects its sample
 * to hold at least one row. The clock stands at five past midnight on 1 January 2027, so a
 * report's sample can't rest on what the new day or year has brought in.
 */
#include "framework/printing/report_window.h"
#include "support/report_desk.h"
#include "trade/sample/sample.h"

// The worst moment for reports: the day, the month, the invoice period and the year have only just begun.
TEST(SampleReports, NoneIsEmptyInTheFirstMinutesOfAYear) {
    ReportDesk at;
    at.shop.clock.time = QDateTime(QDate(2027, 1, 1), QTime(0, 5));
    at.shop.session.shift = "晚班";
    loadSampleWithHistory(at.shop);

    // Reports about one record have to be told which.
    const std::map<QString, Row> subjects{{"pgio", {{"lcgoodno", "A008"}}},
                                          {"pdctmcomm", {{"ctmno", "C0001"}}},
                                          {"ppointio", {{"lcctmno", "C0002"}}},
                                          {"ppreoutio", {{"lcctmno", "C0002"}}},
                                          {"pchkstock", {{"tradeno", "K00001"}, {"stno", "W01"}}}};
    // A name without an entry in `subjects` is opened with an empty Row.
    for (const char *name :
         {"pdateclass2", "pdateclass3", "pdaygoods",  "chkgoods",   "chkgoods2",  "chktran",   "pprofit",
          "pcprofit",    "pgio",        "pdctmcomm",  "ptotctmm",   "ptotgoodsm", "pctmde3",   "ppdsn",
          "pdsnqty",     "pdaysn",      "pdayia",     "pdaysis",    "psupde3",    "pgqty",     "pdgqty",
          "pchkstock",   "pctmpoint",   "ppointio",   "pdchgpoint", "pctmprepay", "ppreoutio", "pdpreout",
          "chkrecp",     "precplista",  "pblankrecp", "chkpunch"})
        at.in(name, subjects.contains(name) ? subjects.at(name) : Row(), [&](QWidget &window) {
            // Windows with a RowList are judged only after their "load" is clicked, the others as
            // they open. The cast is unchecked, so each name added above must open a ReportWindow.
            if (window.findChild<RowList *>()) click(window, "load");
            EXPECT_FALSE(static_cast<ReportWindow &>(window).sample().rows.empty()) << name;
        });
}
