/*
 * Registers a dialog that shows one picture large and answers its path.
 */
#include "framework/kinds/picture_window.h"
#include "framework/forms/dialog.h"
#include "framework/forms/form.h"
#include "framework/forms/picture_box.h"

void addPictureWindow(WindowTable &windows, const QString &name, const QString &title, int bytes,
                      bool stretches) {
    windows.add(name, [=](const Desk &desk, const Values &arguments) -> std::optional<Value> {
        Dialog dialog(desk, name, title);
        auto *picture = dialog.add(new PictureBox(desk.shop, bytes), 1);
        // Stretching needs both the caller's wish and a setting other than '0'.
        picture->setStretched(stretches && !desk.shop.settings.is(Setting::ui_photo_stretch, '0'));
        // Both arguments are required: at() throws when one is missing.
        picture->setPath(arguments.at(0).text());
        picture->setReadOnly(Editing(arguments.at(1).integer()) == Editing::Browsing);
        dialog.buttons->stretch();
        dialog.buttons->addMain("離開", "Quit", [&] { dialog.accept(); });
        dialog.resize(desk.parent ? desk.parent->window()->size() * 0.85 : QSize(860, 640));
        dialog.ask();
        // The result of ask() isn't looked at, so the path is answered however the dialog was
        // closed.
        return picture->path();
    });
}
