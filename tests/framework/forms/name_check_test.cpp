#include "framework/kinds/query_dialog.h"
#include "framework/kinds/record_window.h"
#include "framework/printing/report_window.h"
#include <gtest/gtest.h>

using namespace field;

/// Whoever describes a window hears of a misspelt name at once, with the name of the window.
TEST(NameCheck, AWrongNameInADescriptionStopsTheStart) {
    const RecordSpec good{.name = "w", .title = {}, .table = "sup", .key = "supno", .fields = {}, .list = {}};
    const auto record = [&](auto change) {
        return [=](WindowTable &windows) {
            RecordSpec spec = good;
            change(spec);
            addRecordWindow(windows, spec);
        };
    };
    const struct {
        std::string problem;
        std::function<void(WindowTable &)> add;
    } cases[] = {
        {"", record([](RecordSpec &s) {
             s.fields = {number("", "total").readOnly(), text("", "x").width(3)};
         })},
        {"no table supp", record([](RecordSpec &s) { s.table = "supp"; })},
        {"no field supna in sup", record([](RecordSpec &s) { s.fields = {text("", "supna")}; })},
        {"no field supna in sup", record([](RecordSpec &s) {
             s.list = {{"", "supna"}};
         })},
        {"no field stna in stock",
         record([](RecordSpec &s) { s.fields = {lookup("", "supno", "", "stock", "stno").shows("stna")}; })},
        {"no field goodna in ipitem", record([](RecordSpec &s) {
             s.lines = LinesSpec{
                 .table = "ipitem", .link = "tradeno", .order = "line_no", .columns = {{text("", "goodna")}}};
         })},
        {"no view sup_x",
         [](WindowTable &windows) {
             addPicker(windows, {.name = "w", .title = {}, .key = "supno", .columns = {}, .view = "sup_x"});
         }},
        {"no field tel in sup",
         [](WindowTable &windows) {
             addQueryDialog(
                 windows,
                 {.name = "w", .title = {}, .table = "sup", .key = "supno", .fields = {text("", "tel")}});
         }},
        {"no field no in sup",
         [](WindowTable &windows) {
             addReportWindow(windows, {.name = "w",
                                       .title = {},
                                       .fields = {from("", "seeksup", "sup", "no")},
                                       .layout = {},
                                       .rows = {}});
         }},
    };
    for (const auto &c : cases) {
        WindowTable windows;
        std::string told;
        try {
            c.add(windows);
        } catch (const std::logic_error &error) {
            told = error.what();
        }
        EXPECT_EQ(told, c.problem.empty() ? "" : "window w: " + c.problem);
    }
}
