/*
 * Makes the widget for a field and carries values between it and the record: make() picks the
 * widget by the field's kind, put() fills it, value() reads it back and problem() tells whether
 * the entry can be taken. Where the field has a stored column, that decides the width of texts and
 * numbers; otherwise the field's own description does. value() turns an unreadable date into an
 * empty one without complaint, so a caller that has to refuse bad input must ask problem(), which
 * looks at the typed text itself.
 */
#include "framework/forms/field_editor.h"
#include "base/big5.h"
#include "base/text.h"
#include "core/format.h"
#include "framework/forms/picture_box.h"
#include "framework/forms/text_rules.h"
#include "framework/widgets/memo_edit.h"
#include "framework/widgets/option_group.h"
#include "framework/widgets/theme.h"
#include "schema/codes.h"
#include <QCheckBox>
#include <QComboBox>
#include <QLineEdit>
#include <QRegularExpression>
#include <QValidator>

namespace {
/// Whether the field holds only letters and digits, in whatever table or window it stands. Categories, units
/// and shifts are keys too, but have Chinese names.
bool holdsCodes(const FormField &field) {
    static const QRegularExpression codes(
        "^([ps]?goodno\\d?|gbarcode|(r|lc)?ctmno|membno|supno|stno|salesno|logno|schno|thno|titleno|sno|"
        "[cimo]?tradeno|recpno|(c|ctm)?idno|crdno|carryid|loveid|(lc)?cashino|track|rphead\\d?|[be]recpmoth|"
        "monthno|(lc)?monthsec|(mob|ctm|sup)?tel\\d?|fax\\d?|email|tradetime|btime|"
        "lc(goodno|salesno)|account|(init|final|nowcount)\\d|first|last|count|sc[be]date|tindex)$");
    // Either name is enough: xbgoodno isn't in the list, but such a field counts when its table
    // key is goodno.
    return codes.match(QString::fromStdString(field.column)).hasMatch() ||
           codes.match(QString::fromStdString(field.tableKey)).hasMatch();
}

bool isLookedUp(const FormField &field) {
    return field.isKey || !field.table.empty() || (!field.picker.isEmpty() && holdsCodes(field));
}

/// Whether the code exists. A setting lets the ends of a range be the mere beginning of a code.
bool isKnown(const Shop &shop, const FormField &field, const Value &code) {
    if (shop.store.find(field.table, field.tableKey, code)) return true;
    if (field.range == FormField::Single || !shop.settings.on(Setting::ui_range_exact_minmax)) return false;
    const QString next =
        QString("SELECT %1 FROM %2 WHERE %1>=? ORDER BY %1 LIMIT 1")
            .arg(QString::fromStdString(field.tableKey), QString::fromStdString(field.table));
    // One row is enough, since the codes with this beginning sort directly from the beginning
    // onward. "A1" is taken when the next code is "A12" and refused when it is "B01".
    return shop.store.readValue(next, {code}).text().startsWith(code.text());
}

/// Lets a number of any length be typed; one that is too long is refused when the field is left. Cutting it
/// would hide mistakes: half a barcode would look like a price, and 12.5 without its point like 125.
class Digits : public QValidator {
public:
    using QValidator::QValidator;
    State validate(QString &text, int &) const override {
        if (text.contains(u'\n') || text.contains(u'\r')) text = text.trimmed(); // pasted from a spreadsheet
        // These must pass as Intermediate, or the first key of -5 or .5 would be refused and the
        // field could not be emptied.
        if (text.isEmpty() || text == "-" || text == "." || text == "-.") return Intermediate;
        static const QRegularExpression separatorFirst("^(-?),(?=\\d{3})"); // 1,234 has lost its 1
        // Only a copy loses the comma: ,234 is tested as 234, while the text itself is left to
        // dropSeparators() in make().
        return Decimal::parse(QString(text).replace(separatorFirst, "\\1")) ? Acceptable : Invalid;
    }
};
}

// Field and shop are held by reference, so both must live as long as this object.
FieldEditor::FieldEditor(Shop &shop, const FormField &field, const schema::Table *table)
    : m_shop(shop)
    , m_field(field)
    , m_table(table)
    , m_stored(table ? table->field(field.column) : nullptr) {}

// The shop's settings come before the schema here, whereas digits() goes by the stored decimals
// first.
int FieldEditor::decimals() const {
    const Settings &settings = m_shop.settings;
    switch (m_field.decimals) {
    case FormField::Quantity: return settings.number(Setting::sys_qty_decimals);
    case FormField::Price: return settings.number(Setting::sys_price_decimals);
    case FormField::Amount: return settings.number(Setting::sys_amount_decimals);
    default: return m_stored ? m_stored->decimals : 0;
    }
}

int FieldEditor::digits() const {
    const int width = m_stored && m_stored->type == schema::Type::Number ? m_stored->width
                      : m_field.bytes                                    ? m_field.bytes
                                                                         : 10;
    const int kept = m_stored ? m_stored->decimals : decimals();
    // The width includes the point and the decimals: 10 with 2 decimals leaves 7 digits before the
    // point, and without decimals all 10.
    return width - (kept ? kept + 1 : 0);
}

int FieldEditor::bytes() const {
    return m_stored && m_stored->type == schema::Type::Text ? m_stored->width : m_field.bytes;
}

QWidget *FieldEditor::make() const {
    switch (m_field.kind) {
    case FormField::Check: return new QCheckBox(m_field.caption);
    case FormField::Choice: {
        auto *box = new QComboBox;
        for (const auto &[value, caption] : m_field.choices) box->addItem(caption, value);
        return box;
    }
    case FormField::Options: return new OptionGroup(m_field.choices);
    case FormField::Memo: {
        auto *text = new MemoEdit;
        text->setTabChangesFocus(true);
        text->setFixedHeight(theme::px(84));
        return text;
    }
    case FormField::Picture: return new PictureBox(m_shop, m_stored ? m_stored->width : m_field.bytes);
    default: break;
    }
    auto *line = new QLineEdit;
    if (m_field.kind == FormField::Number) {
        line->setAlignment(Qt::AlignRight);
        line->setValidator(new Digits(line));
        line->setProperty("figure", true);
        line->setProperty("sum", m_field.locked && m_field.decimals == FormField::Amount);
        QObject::connect(line, &QLineEdit::textEdited, [line] {
            dropSeparators(*line);
            // Has to come last: should dropping the separators set the text anew, QLineEdit would
            // clear this flag and the user's change would look like none.
            line->setModified(true);
        });
    } else if (m_field.kind != FormField::Secret) {
        limitText(*line, m_shop.messages, bytes(),
                  isLookedUp(m_field) && m_shop.settings.on(Setting::ui_upper_case_codes));
    }
    // Nobody types a date behind another, nor scans a code there.
    if (m_field.kind == FormField::Date) line->setProperty("figure", true);
    line->setProperty("scanned", schema::isScanned(m_field.column));
    if (m_field.kind != FormField::Text || holdsCodes(m_field)) line->setInputMethodHints(Qt::ImhLatinOnly);
    if (m_field.kind == FormField::Secret) {
        line->setEchoMode(QLineEdit::Password);
        // This counts characters, while limitText() above is given bytes. With 0 the limit of
        // QLineEdit itself stays.
        if (m_field.bytes) line->setMaxLength(m_field.bytes);
    }
    return line;
}

// After the casts that are tested comes one that isn't, so pass only widgets from make(): anything
// unknown would be taken for a QLineEdit. The same holds for put() and type().
Value FieldEditor::value(const QWidget *editor) const {
    if (auto *box = qobject_cast<const QCheckBox *>(editor)) return box->isChecked();
    if (auto *list = qobject_cast<const QComboBox *>(editor)) return list->currentData().toString();
    if (auto *group = qobject_cast<const OptionGroup *>(editor)) return group->value();
    if (auto *text = qobject_cast<const QPlainTextEdit *>(editor)) return text->toPlainText();
    if (auto *picture = qobject_cast<const PictureBox *>(editor)) return picture->path();
    const QString typed = static_cast<const QLineEdit *>(editor)->text();
    switch (m_field.kind) {
    case FormField::Number: return Decimal::from(typed);
    case FormField::Date: return dateFrom(m_shop.settings, typed).value_or(QDate());
    case FormField::Secret: return typed;
    default: break;
    }
    // Nobody looks for a code that begins with a blank.
    const bool isCode = m_field.isKey || schema::isScanned(m_field.column);
    // The limit is the greatest int, so the width of the field isn't applied here; make() hands
    // that to limitText() for the time of typing.
    return big5::fit(isCode ? typed.trimmed() : typed, std::numeric_limits<int>::max());
}

QString FieldEditor::text(const Value &value) const {
    if (m_field.kind == FormField::Number && m_field.decimals == FormField::Amount)
        return amountText(m_shop.settings, value.number());
    // BySchema leaves the number the decimals it has; the other kinds are written with as many as
    // decimals() gives.
    if (m_field.kind == FormField::Number)
        return m_field.decimals == FormField::BySchema ? value.number().text()
                                                       : value.number().text(decimals());
    if (m_field.kind == FormField::Date) return dateText(m_shop.settings, value.date());
    // A stored choice appears under its caption, and a value that matches none of them appears as
    // it is.
    for (const auto &[stored, caption] : m_field.choices)
        if (stored == value.text()) return caption;
    return value.text();
}

void FieldEditor::put(QWidget *editor, const Value &value) const {
    if (auto *box = qobject_cast<QCheckBox *>(editor)) {
        box->setChecked(value.on());
    } else if (auto *list = qobject_cast<QComboBox *>(editor)) {
        const int at = list->findData(value.text());
        // A blank value selects the entry "0" if there is one. An unknown value that isn't blank
        // leaves -1, so the box shows no choice instead of a wrong one.
        list->setCurrentIndex(at < 0 && value.isBlank() ? list->findData("0") : at);
    } else if (auto *group = qobject_cast<OptionGroup *>(editor)) {
        group->setValue(value.isBlank() ? "0" : value.text());
    } else if (auto *memo = qobject_cast<QPlainTextEdit *>(editor)) {
        // Keeps the memo's signals back, so that filling it from a record isn't taken for typing.
        const QSignalBlocker quiet(memo);
        memo->setPlainText(value.text());
    } else if (auto *picture = qobject_cast<PictureBox *>(editor)) {
        picture->setPath(value.text());
    } else {
        auto *line = static_cast<QLineEdit *>(editor);
        // What was just typed stays; a stored secret never comes to the screen.
        if (m_field.kind == FormField::Secret) return line->text() == value.text() ? void() : line->clear();
        const bool cut = m_stored && m_stored->type == schema::Type::Text;
        const QString shown = cut ? big5::fit(text(value), m_stored->width) : text(value);
        // Where the user is typing, caret and selection stay.
        if (line->hasFocus() && line->text() == shown) return line->setModified(false);
        // setText() clears the modified flag too, and doesn't emit textEdited, so the handler from
        // make() stays out of it.
        line->setText(shown);
        // Brings the beginning into view when the text is longer than the box.
        line->setCursorPosition(0);
    }
}

void FieldEditor::type(QWidget *editor, const QString &text) const {
    if (auto *memo = qobject_cast<QPlainTextEdit *>(editor)) {
        memo->selectAll();
        memo->insertPlainText(text);
        return;
    }
    auto *line = static_cast<QLineEdit *>(editor);
    QString entry = text;
    if (m_field.kind == FormField::Number) entry = Decimal::leading(text).text();
    if (m_field.kind == FormField::Date)
        entry = this->text(dateFrom(m_shop.settings, text).value_or(QDate()));
    // Replacing the selection goes through the validator and can be undone; setText() would skip
    // the one and clear the history of the other.
    line->selectAll();
    line->insert(entry);
}

QString FieldEditor::problem(const QWidget *editor, bool newRecord) const {
    if (const auto *line = qobject_cast<const QLineEdit *>(editor)) {
        const QString typed = line->text().trimmed();
        if (m_field.kind == FormField::Date && !typed.isEmpty() && !dateFrom(m_shop.settings, typed))
            return ::text("S日期有誤,請重新輸入", "SThis is not a date");
        if (m_field.kind == FormField::Number && !typed.isEmpty()) {
            const auto number = Decimal::parse(typed);
            if (!number) return ::text("S數字有誤,請重新輸入", "SThis is not a number");
            // Measures the parsed number and not the text, so leading zeros take no room: 0012 has
            // two digits.
            if (QString::number(number->whole()).size() > digits())
                return ::text("S數字超過欄位長度", "SThe number is too long for this field");
            // Compares values instead of counting what was typed: with 2 decimals 12.5 passes,
            // while 12.505 changes when rounded and is refused.
            if (number->rounded(decimals()) != *number)
                return decimals() ? ::text("S小數位數太多,最多 %1 位", "SAt most %1 decimals").arg(decimals())
                                  : ::text("S此欄位只能輸入整數", "SThis field takes whole numbers only");
            if (m_field.limits && (*number < m_field.limits->first || *number > m_field.limits->second))
                return ::text("S請輸入 %1 至 %2 的數字", "SEnter a number from %1 to %2")
                    .arg(m_field.limits->first)
                    .arg(m_field.limits->second);
        }
    }
    const Value typed = value(editor);
    // An empty entry passes before anything is looked up; whether the field must be filled isn't
    // decided here.
    if (typed.isBlank()) return {};
    // Asked only for a new record, because a stored one would find its own key.
    if (m_field.isKey && newRecord && m_table && m_shop.store.find(m_table->name, m_field.column, typed))
        return ::text("W此編號已存在檔內", "WThis number already exists within the file");
    if (!m_field.table.empty() && !m_field.acceptsUnknown && !isKnown(m_shop, m_field, typed))
        return ::text("W此資料不在檔內", "WNumbers are not file");
    return {};
}

QString fitAndTell(Messages &messages, const QString &text, int bytes) {
    // `rest` is cut off by length, which relies on the fitting part being the beginning of the
    // text. If only blanks were lost, nothing is reported.
    const QString fitting = big5::fit(text, bytes), rest = text.mid(fitting.size()).trimmed();
    if (!rest.isEmpty()) messages.msgbox(noRoomFor(rest, bytes));
    return fitting;
}
