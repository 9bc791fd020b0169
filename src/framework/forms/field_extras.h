#pragma once
#include "framework/forms/form_field.h"

class QBoxLayout;
class QWidget;

/// The keyboard changes to Chinese while the editor has the focus, where the field and the shop want that.
void switchKeyboard(const Shop &shop, const FormField &field, QWidget *editor);

/// What only few fields of a form have: a slider, the switch of the keyboard, an embedded photo. `row` holds
/// the editor.
void addExtras(const Shop &shop, const FormField &field, QWidget *editor, QBoxLayout *row);

/// Makes an empty date field take today's date when the user enters it.
void offerToday(Form &form, const Clock &clock, const char *column);

/// The phrases of this field come from a table of the SQL Server, "pub_phrase" unless one is named. While the
/// field `reference` of the form is filled, only the phrases with that value in `phrefdata` are offered.
void offerServerPhrases(Form &form, const char *column, const QString &table = {},
                        const char *reference = "");
