#include "framework/kinds/field_popup.h"
#include "framework/forms/dialog.h"
#include "framework/widgets/theme.h"

namespace {
/// The pop-up can't be cancelled: what was typed is taken however it is left. Only Esc drops what is wrong.
class FieldPopup : public Dialog {
public:
    FieldPopup(const Desk &opener, const FieldPopupSpec &spec)
        : Dialog(opener, spec.name, spec.title, spec.script)
        , form(add(new Form(desk, spec.fields, spec.table), 1)) {}
    void reject() override {
        form->dropWrong();
        if (form->check()) accept();
    }
    Form *const form;
};
}

Row showFields(const Desk &desk, const FieldPopupSpec &spec, Row record, Editing state) {
    FieldPopup popup(desk, spec);
    popup.form->show(record);
    popup.form->setState(state);
    popup.buttons->stretch();
    popup.buttons->addMain(spec.leave, "OK", [&] {
        if (popup.form->check()) popup.accept();
    });
    popup.setMinimumWidth(theme::px(640));
    popup.ask(popup.form);
    if (state != Editing::Browsing) popup.form->takeInto(record);
    return record;
}
