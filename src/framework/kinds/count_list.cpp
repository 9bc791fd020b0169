#include "framework/kinds/count_list.h"
#include "core/attempt.h"
#include "framework/forms/dialog.h"
#include "framework/widgets/theme.h"

std::optional<Rows> reviewCounts(const Desk &desk, const CountListSpec &spec, Rows rows) {
    Dialog dialog(desk, spec.name, spec.title);
    auto *grid = dialog.add(new LineGrid(dialog.desk, {.columns = spec.columns}), 1);
    grid->filled = spec.filled;
    grid->setLines(std::move(rows));
    grid->setState(Editing::Changing);
    if (!spec.copies) grid->findChild<QWidget *>("Scmdbtn3")->hide();

    Rows confirmed;
    const auto confirm = [&] {
        confirmed = grid->lines();
        std::erase_if(confirmed, [&](const Row &row) { return row[spec.code].text().trimmed().isEmpty(); });
        if (spec.confirmed) spec.confirmed(confirmed);
        dialog.accept();
    };
    dialog.addKeyboard();
    dialog.buttons->stretch();
    dialog.buttons->addLeave("取消", "Cancel");
    dialog.buttons->addMain("確定", "OK", [&] {
        if (grid->finish()) attempt(desk.shop, confirm);
    });
    dialog.resize(theme::px(980), theme::px(640));
    return dialog.ask() ? std::optional(std::move(confirmed)) : std::nullopt;
}

Rows repeatedRows(const Rows &rows, std::string_view count) {
    Rows labels;
    for (const Row &row : rows) {
        const size_t times = size_t(std::max<qint64>(0, row[count].integer()));
        if (labels.size() + times > 100'000) throw Refusal("S一次最多列印100,000張標籤,請減少列印數量");
        labels.insert(labels.end(), times, row);
    }
    return labels;
}
