#pragma once
#include "framework/forms/form_field.h"
#include "framework/widgets/desk.h"
#include "framework/widgets/row_list.h"

/// Checks the names of tables and fields in a window's description. A wrong name stops the program, and every
/// test, as soon as the window is added to the table of windows, not only when somebody opens it.
class NameCheck {
public:
    /// The constructor and all checks throw std::logic_error with the name of the window.
    NameCheck(const QString &window, std::string_view table);

    void field(std::string_view name) const; ///< an empty name and "id" pass
    void fields(const QString &list) const;  ///< "tradeno, line_no"
    void columns(const std::vector<ListColumn> &columns) const;
    /// A field that the table doesn't have must be one that is never typed, or have a width().
    void form(const std::vector<FormField> &fields) const;

private:
    [[noreturn]] void fail(const std::string &problem) const;

    const QString &m_window;
    const schema::Table *m_table;
};

/// The other tables that fields name: where a code must exist.
void checkLookups(const QString &window, const std::vector<FormField> &fields);
/// Tells the table which windows these fields open.
void mentionPickers(WindowTable &windows, const std::vector<FormField> &fields);
