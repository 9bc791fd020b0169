/*
 * Walks through the bands of a layout and of its groups and notes for each name the most demanding
 * use, whatever the order in which the uses turn up.
 */
#include "framework/paper/layout_fields.h"
#include <algorithm>
#include <cctype>

std::map<std::string, FieldUse> fieldsOf(const ReportLayout &layout) {
    using Part = ReportText::Part;
    std::map<std::string, FieldUse> fields;
    const auto use = [&](const std::string &name, FieldUse how) {
        // A new name starts as Grouping, the lowest value, so max() is right for the first use
        // too.
        FieldUse &known = fields[name];
        known = std::max(known, how);
    };
    const auto add = [&](const ReportBand &band) {
        for (const ReportItem &item : band.items) {
            if (!item.where.empty()) use(item.where, FieldUse::Text);
            for (const Part &part : item.text.parts) {
                if (part.kind != Part::Field && part.kind != Part::Sum) continue;
                const bool plain = part.kind == Part::Field && part.decimals.empty();
                use(part.name, plain ? FieldUse::Text : FieldUse::Number);
                // Decimals are digits such as 2, or the name of a value that holds their number,
                // such as cpridec, which is then needed as well.
                if (!part.decimals.empty() && !std::isdigit(uchar(part.decimals.front())))
                    use(part.decimals, FieldUse::Number);
            }
        }
    };
    for (const ReportBand *band :
         {&layout.title, &layout.pageHeader, &layout.detail, &layout.summary, &layout.pageFooter})
        add(*band);
    for (const ReportGroup &group : layout.groups) {
        if (!group.by.empty()) use(group.by, FieldUse::Grouping);
        add(group.header);
        add(group.footer);
    }
    return fields;
}
