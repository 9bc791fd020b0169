#pragma once
#include <QMimeData>
#include <QPlainTextEdit>

/// A field for several lines. Use it in place of QPlainTextEdit, which some versions of Qt let crash when it
/// is to paste from an empty clipboard.
class MemoEdit : public QPlainTextEdit {
public:
    using QPlainTextEdit::QPlainTextEdit;

protected:
    void insertFromMimeData(const QMimeData *source) override {
        if (source && !source->formats().isEmpty()) QPlainTextEdit::insertFromMimeData(source);
    }
};
