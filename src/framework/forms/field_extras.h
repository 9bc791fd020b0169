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
