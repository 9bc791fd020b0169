/*
 * Sets up the shop that the stock tests work in and gives them short ways to drive it. The
 * constructor stores the settings, warehouses, supplier and goods, and a test then opens a window
 * by name, works in it and has it closed again. Stored rows are turned into one line of text, so
 * that a test can compare a whole table with a single string.
 */
#pragma once
#include "framework/kinds/record_window.h"
#include "support/report_desk.h"

/// A shop with all windows, two warehouses, a supplier, and tea that also comes in boxes of 12.
struct StockDesk : testing::Test, ReportDesk {
    TestCare care; ///< gives the keys back to a window when its dialog closes

    StockDesk() {
        shop.settings.set(Setting::num_pur_prefix, "P");
        shop.settings.set(Setting::num_count_prefix, "C");
        shop.settings.set(Setting::pos_default_store, "W1");
        shop.settings.setNamed("title", "好味商行");
        shop.settings.setNamed("address", "台北市中山路1號");
        shop.add("stock", {{"stno", "W1"}, {"stname", "門市"}});
        shop.add("stock", {{"stno", "W2"}, {"stname", "倉庫"}});
        shop.add("sup", {{"supno", "S1"},
                         {"supname", "山茶行"},
                         {"tel1", "02-2700"},
                         {"paytype", 2},
                         {"payday", 30},
                         {"debtday", 10}});
        shop.add("goods", {{"goodno", "A"},
                           {"goodname", "烏龍茶"},
                           {"gbarcode", "471"},
                           {"unit", "罐"},
                           {"kindno", "T"},
                           {"cost", 100},
                           {"scost", 90}});
        // One BOX stands for 12 of A, through pgoodno and pqty.
        shop.add(
            "goods",
            {{"goodno", "BOX"}, {"goodname", "烏龍茶(箱)"}, {"unit", "箱"}, {"pgoodno", "A"}, {"pqty", 12}});
        shop.add("goods",
                 {{"goodno", "C"}, {"goodname", "花生"}, {"unit", "斤"}, {"kindno", "N"}, {"cost", 40}});
    }

    /// Opens a window by its name, works in it and closes it.
    template<class Window = RecordWindow>
    void in(const char *name, const std::function<void(std::type_identity_t<Window> &)> &steps,
            const Values &arguments = {}) {
        // The steps must be handed over before desk.open runs, as they work on the window which
        // that call opens.
        inDialog([&](QWidget &opened) {
            // Throws std::bad_cast if the name opens another type of window than the caller named.
            auto &window = dynamic_cast<Window &>(opened);
            if (std::is_same_v<Window, RecordWindow>)
                window.resize(theme::wide() ? QSize(1920, 1080) : QSize(1024, 768));
            steps(window);
            // Reached even when the steps return early, so a test need not close the window
            // itself.
            window.done(0);
        });
        desk.open(name, arguments);
    }
    static void choose(QWidget &window, const Row &values) { window.findChild<Form *>()->show(values); }

    /// The values of these rows: "1:A 2:C".
    static QString all(const Rows &rows, std::initializer_list<const char *> fields) {
        QStringList told;
        for (const Row &row : rows) {
            QStringList values;
            for (const char *field : fields) values << row[field].text();
            told << values.join(':');
        }
        return told.join(' ');
    }
    // Rows with quantity zero are left out, so a missing row and an emptied one compare as equal.
    // The fixed order makes two readings comparable.
    QString held() {
        return all(shop.store.read("SELECT * FROM dgoods WHERE quantity <> 0 ORDER BY stno, goodno"),
                   {"stno", "goodno", "quantity"});
    }
};
