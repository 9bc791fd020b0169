/*
 * Compares the time until a preview can show its first page with the time to make all pages of a
 * 30,000-row report. The limit of 0.1 demands that the first page take no more than a tenth of the
 * whole.
 */
#include "bench.h"
#include "framework/printing/preview_pages.h"

namespace {
/// What a preview does until its first page is seen.
std::unique_ptr<Report> look(const Rows &rows) {
    auto report = std::make_unique<Report>(
        ReportLayout::list({{"代號", "goodno", 30}, {"名稱", "goodname", 60, ReportColumn::Wrapped}}), rows);
    report->makePage();
    report->image(1, 96);
    return report;
}

void previewing(Bench &bench) {
    Rows rows;
    for (int i = 0; i < 30000; ++i)
        rows.push_back({{"goodno", QString::number(i)},
                        {"goodname", "阿里山高山金萱茶，春摘，半斤裝，附提袋與沖泡說明"}});
    bench.compare(
        "A 1,000-page report: its first page / all its pages", 0.1, [&] { look(rows); },
        [&] { look(rows)->finish(); });
}

const Benchmark benchmark("preview", previewing);
}
