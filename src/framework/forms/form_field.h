#pragma once
#include "core/shop.h"
#include <QStringList>
#include <functional>
#include <optional>
#include <utility>
#include <vector>

class Form;

/// One field of a form, as data. Made with the functions of namespace field and refined by its own:
///     lookup("廠商代號", "supno", "seeksup", "sup").shows("supname").span(8)
/// Type, width and decimals come from the table's schema.
struct FormField {
    enum Kind { Section, Text, Memo, Number, Date, Check, Choice, Options, Picture, Secret };
    enum Decimals { BySchema, Quantity, Price, Amount };
    enum Range { Single, Begin, End };

    Kind kind = Text;
    QString caption;         ///< also the name of its phrase group
    std::string column;      ///< field of the record, and the editor's object name
    int twelfths = 6;        ///< of the section's width
    bool isKey = false;      ///< the record's key: typed only when adding, and must be unused
    bool locked = false;     ///< shown, never typed
    bool onlyPicked = false; ///< filled by its picker alone
    bool offersPhrases = false;
    bool acceptsUnknown = false; ///< the code needn't exist in the look-up's table
    bool keepsText = false;      ///< an empty answer of the picker changes nothing
    bool opensByTouch = false;   ///< a touch on the field opens the picker, as its button does
    bool appendsText = false;    ///< the picker's answer is appended to the text
    bool belowLines = false;     ///< a section of totals, always in sight below a document's lines
    bool pimemode7 = false;      ///< Chinese is typed here, see phonetic()
    bool slides = false;         ///< see field::slider()
    bool embeds = false;         ///< see field::photo()
    Decimals decimals = BySchema;
    Range range = Single;                           ///< Begin and End stand side by side, see field::from()
    int bytes = 0;                                  ///< width of a field that belongs to no table
    std::optional<std::pair<int, int>> limits = {}; ///< of a number
    QString picker;                                 ///< window that F2 and the button open
    std::string table, tableKey, tableName; ///< where the code must exist, and what is shown beside it
    std::vector<std::pair<QString, QString>> choices; ///< stored value, caption
    std::function<bool(const Shop &)> condition;      ///< the field exists only when this holds
    std::function<QString(const Settings &)> suffix;  ///< small text after the editor: a unit, a name
    std::function<Value(const Shop &)> start;         ///< what it holds when the window opens
    QString phraseGroup;                              ///< instead of the caption

    QString tip;   ///< of the picker's button
    QString query; ///< dialog that a second button and a right click open, to search for the code

    /// The group of phrases for this field.
    QString phrasesOf() const { return phraseGroup.isEmpty() ? caption.trimmed() : phraseGroup; }

    FormField span(int n) const {
        return with([n](FormField &f) { f.twelfths = n; });
    }
    FormField width(int n) const {
        return with([n](FormField &f) { f.bytes = n; });
    }
    FormField between(int least, int most) const {
        return with([&](FormField &f) { f.limits = {least, most}; });
    }
    FormField readOnly() const {
        return with([](FormField &f) { f.locked = true; });
    }
    /// A double click, or F2, appends a phrase of the shop.
    FormField phrases(QString group = {}) const {
        return with([&](FormField &f) {
            f.offersPhrases = true;
            if (!group.isEmpty()) f.phraseGroup = group;
        });
    }
    /// Where the settings let fields switch the keyboard, the input method is on while this one has the
    /// focus.
    FormField phonetic() const {
        return with([](FormField &f) { f.pimemode7 = true; });
    }
    FormField quantity() const {
        return with([](FormField &f) { f.decimals = Quantity; });
    }
    FormField price() const {
        return with([](FormField &f) { f.decimals = Price; });
    }
    FormField amount() const {
        return with([](FormField &f) { f.decimals = Amount; });
    }
    FormField anyCode() const {
        return with([](FormField &f) { f.acceptsUnknown = true; });
    }
    FormField keeping() const {
        return with([](FormField &f) { f.keepsText = true; });
    }
    FormField byTouch() const {
        return with([](FormField &f) { f.opensByTouch = true; });
    }
    FormField picked() const {
        return with([](FormField &f) { f.onlyPicked = true; });
    }
    FormField appending() const {
        return with([](FormField &f) { f.appendsText = true; });
    }
    FormField totals() const {
        return with([](FormField &f) { f.belowLines = true; });
    }
    FormField shows(const char *name) const {
        return with([&](FormField &f) { f.tableName = name; });
    }
    FormField opens(QString window) const {
        return with([&](FormField &f) { f.picker = window; });
    }
    FormField searches(QString dialog) const {
        return with([&](FormField &f) { f.query = dialog; });
    }
    FormField note(const char *text) const {
        return with([text = QString::fromUtf8(text)](FormField &f) {
            f.suffix = [text](const Settings &) { return text; };
        });
    }
    FormField note(Setting text) const {
        return with([text](FormField &f) {
            f.suffix = [text](const Settings &settings) { return settings.text(text); };
        });
    }
    FormField starting(std::function<Value(const Shop &)> value) const {
        return with([&](FormField &f) { f.start = std::move(value); });
    }
    FormField startingWith(const Value &value) const {
        return starting([value](const Shop &) { return value; });
    }
    FormField today() const {
        return starting([](const Shop &shop) { return shop.clock.today(); });
    }
    FormField when(Setting setting) const {
        return when([setting](const Shop &shop) { return shop.settings.on(setting); });
    }
    FormField when(std::function<bool(const Shop &)> test) const {
        return with([&](FormField &f) { f.condition = std::move(test); });
    }

private:
    FormField with(const std::function<void(FormField &)> &change) const {
        FormField copy = *this;
        change(copy);
        return copy;
    }
};

/// The window that offers phrases, opened with a field's text and its group.
inline QString phraseWindow(const Settings &settings) {
    return settings.is(Setting::ui_phrase_lookup_mode, '0') ? "seekphra" : "lookphrase";
}

namespace field {
inline FormField of(FormField::Kind kind, const char *caption, const char *column) {
    FormField f;
    f.kind = kind;
    f.caption = QString::fromUtf8(caption);
    f.column = column;
    return f;
}
inline FormField section(const char *caption) { return of(FormField::Section, caption, ""); }
inline FormField text(const char *caption, const char *column) {
    return of(FormField::Text, caption, column);
}
inline FormField memo(const char *caption, const char *column) {
    FormField f = of(FormField::Memo, caption, column).span(12);
    f.phraseGroup = "備註片語";
    return f;
}
inline FormField number(const char *caption, const char *column) {
    return of(FormField::Number, caption, column).span(4);
}
inline FormField date(const char *caption, const char *column) {
    return of(FormField::Date, caption, column);
}
inline FormField check(const char *caption, const char *column) {
    return of(FormField::Check, caption, column).span(3);
}
inline FormField secret(const char *caption, const char *column) {
    return of(FormField::Secret, caption, column);
}
/// An address, typed or put together in the address window.
inline FormField address(const char *caption, const char *column) {
    FormField f = text(caption, column).span(12).opens("getaddr").appending();
    f.tip = "按此鈕將出現地址輸入法";
    return f;
}
/// The path of a picture file, shown as the picture. opens() names the window that enlarges it.
inline FormField picture(const char *caption, const char *column) {
    return of(FormField::Picture, caption, column).span(12);
}
/// A picture that is kept in the record itself, in a memo field.
inline FormField photo(const char *caption, const char *column) {
    FormField f = picture(caption, column);
    f.embeds = true;
    return f;
}
/// A whole number with a slider beside it.
inline FormField slider(const char *caption, const char *column, int least, int most) {
    FormField f = number(caption, column).between(least, most).span(12);
    f.slides = true;
    return f;
}
/// The path of a spreadsheet, which a double click opens. While it is empty, a file is chosen first.
inline FormField spreadsheet(const char *caption, const char *column) {
    return text(caption, column).span(12).opens("getexcel");
}
/// The key of the record that the window maintains.
inline FormField key(const char *caption, const char *column) {
    FormField f = text(caption, column);
    f.isKey = true;
    return f;
}
/// A code that must exist in another table; `tableKey` when its name differs there.
inline FormField lookup(const char *caption, const char *column, const char *picker, const char *table,
                        const char *tableKey = nullptr) {
    FormField f = text(caption, column);
    f.picker = picker;
    f.table = table;
    f.tableKey = tableKey ? tableKey : column;
    return f;
}
/// The two boxes of a range. They start with the smallest and the largest value of a column; a right click on
/// the second one takes over the first. A second range of a form has names of its own.
inline FormField from(const char *caption, const char *picker, const char *table, const char *column,
                      const char *name = "xbeginno") {
    FormField f = lookup(caption, name, picker, table, column).keeping();
    f.range = FormField::Begin;
    return f;
}
inline FormField upTo(const char *caption, const char *picker, const char *table, const char *column,
                      const char *name = "xendno") {
    FormField f = from(caption, picker, table, column, name);
    f.range = FormField::End;
    return f;
}
/// Without a table, dates start blank.
inline FormField fromDate(const char *caption, const char *table = "", const char *column = "",
                          const char *name = "xbeginno") {
    FormField f = date(caption, name).anyCode().keeping();
    f.table = table;
    f.tableKey = column;
    f.range = FormField::Begin;
    return f;
}
inline FormField upToDate(const char *caption, const char *table = "", const char *column = "",
                          const char *name = "xendno") {
    FormField f = fromDate(caption, table, column, name);
    f.range = FormField::End;
    return f;
}
/// Stored as 0, 1, 2 ... in the order given.
inline FormField choice(const char *caption, const char *column, const QStringList &captions, int first = 0) {
    FormField f = of(FormField::Choice, caption, column);
    for (const QString &each : captions) f.choices.emplace_back(QString::number(first++), each);
    return f;
}
/// The same, with all choices in sight.
inline FormField options(const char *caption, const char *column, const QStringList &captions,
                         int first = 0) {
    FormField f = choice(caption, column, captions, first);
    f.kind = FormField::Options;
    return f.span(12);
}
}
