/*
 * Sends reports and raw bytes to a queue that refuses its jobs and to one that takes them, then
 * counts what arrived in each and reads the options that a job carried.
 */
#include "devices/printers.h"
#include "framework/paper/report_print.h"
#include "support/print_queue.h"
#include <QPrinter>

TEST_F(PrintQueue, ARefusedJobIsNotPrintedAndDoesNotSpoilTheNext) {
    Report report(ReportLayout::list({{"代號", "goodno", 30}}, {}), Rows{Row{{"goodno", "A01"}}}, Row(),
                  QString());
    const auto refusing = openPrinter("shut", "list");
    EXPECT_THROW(printReport(report, *refusing, {}, {}), DeviceError);
    EXPECT_TRUE(printReport(report, *openPrinter("open", "list"), {}, {}));
    EXPECT_THROW(printRaw("shut", "bytes"), DeviceError);
    printRaw("open", "bytes");
    EXPECT_EQ(jobsOf("shut"), 0);
    EXPECT_EQ(jobsOf("open"), 2);
}

TEST_F(PrintQueue, ALayoutNamesItsTrayAndItsCopies) {
    const char *layout =
        R"({"paper": {"source": "Upper", "copies": 2}, "title": {"height": 9, "items": []}})";
    Report report(ReportLayout::read(layout), Rows{Row{{"goodno", "A01"}}}, Row(), QString());
    // The layout asks for 2 copies: a printer set to 1 leaves those 2 standing, while a printer
    // set to 3 wins over the layout.
    for (const auto &[asked, printed] : {std::pair(1, "2"), {3, "3"}}) {
        const auto printer = openPrinter("laser", "list");
        printer->setCopyCount(asked);
        printReport(report, *printer);
        EXPECT_EQ(lastJobs("copies"), printed);
        EXPECT_EQ(lastJobs("InputSlot"), "Upper");
    }
}
