#pragma once
#include "core/shop.h"
#include "framework/forms/form_field.h"

class QWidget;

/// How the value of a field is typed, shown and tested: the same in a form and in a cell of a grid.
///
/// A new kind of editor is told apart from the others here, in Form::applyState() and in Form::watch().
class FieldEditor {
public:
    FieldEditor(Shop &shop, const FormField &field, const schema::Table *table);

    QWidget *make() const;
    Value value(const QWidget *editor) const;
    void put(QWidget *editor, const Value &value) const;
    /// Enters what this field can take of a text, as if the user had typed it.
    void type(QWidget *editor, const QString &text) const;
    /// The value as it is shown where it can't be edited.
    QString text(const Value &value) const;
    /// Why this entry can't be taken; empty when it can.
    QString problem(const QWidget *editor, bool newRecord) const;
    int bytes() const; ///< the most that a text may have; 0: no limit

private:
    int decimals() const;
    int digits() const; ///< before the point

    Shop &m_shop;
    const FormField &m_field;
    const schema::Table *m_table;
    const schema::Field *m_stored; ///< nullptr for a field that belongs to no table
};

/// What fits into a field of a text that another window gave. The user is told when that isn't all of it.
QString fitAndTell(Messages &messages, const QString &text, int bytes);
