#include "framework/forms/scrolled_form.h"
#include "framework/forms/form.h"
#include <QScrollArea>
#include <QScroller>

QScrollArea *scrolled(Form *form) {
    auto *area = new QScrollArea;
    area->setFocusPolicy(Qt::NoFocus); // a touch beside a field leaves the focus where it is
    area->setWidgetResizable(true);
    area->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    area->setWidget(form);
    QScroller::grabGesture(area->viewport(), QScroller::TouchGesture);
    QObject::connect(form, &Form::entered, area, [form, area](const QString &column) {
        QWidget *editor = form->editor(column.toStdString());
        area->ensureWidgetVisible(editor, 0, editor->height());
    });
    return area;
}
