/*
 * Asks for one file or folder in Qt's own dialog, set up from the question and with its means of
 * editing taken away.
 */
#include "framework/widgets/file_dialog.h"
#include "base/text.h"
#include <QAbstractItemView>
#include <QFileDialog>

/// Even a read-only QFileDialog deletes files, by its Delete key and its menu. This takes both away.
static void removeChanges(QFileDialog &dialog) {
    // chooseFile() calls this after setting DontUseNativeDialog, since only Qt's own dialog has
    // these views to find.
    for (QAbstractItemView *view : dialog.findChildren<QAbstractItemView *>()) {
        view->setContextMenuPolicy(Qt::NoContextMenu);
        view->setEditTriggers(QAbstractItemView::NoEditTriggers);
        view->setDragDropMode(QAbstractItemView::NoDragDrop);
        // The Delete key works through a QShortcut that is a child of the view, so the menu policy
        // alone wouldn't stop it.
        for (QObject *child : view->children())
            if (child->inherits("QShortcut")) child->setProperty("enabled", false);
    }
    if (auto *newFolder = dialog.findChild<QWidget *>("newFolderButton")) newFolder->hide();
}

std::optional<QString> chooseFile(QWidget *parent, const FileQuestion &question) {
    QFileDialog dialog(parent, question.title, question.start, question.filter);
    // The desktop's own dialog would be a whole file manager.
    dialog.setOption(QFileDialog::DontUseNativeDialog);
    dialog.setOption(QFileDialog::ReadOnly);
    dialog.setOption(QFileDialog::DontConfirmOverwrite); // the caller asks, once the name has its ending
    dialog.setOption(QFileDialog::ShowDirsOnly, question.kind == FileQuestion::Folder);
    // ExistingFile accepts only a name that is there, while AnyFile also takes a new one, as
    // saving needs.
    dialog.setFileMode(question.kind == FileQuestion::Folder   ? QFileDialog::Directory
                       : question.kind == FileQuestion::ToSave ? QFileDialog::AnyFile
                                                               : QFileDialog::ExistingFile);
    if (question.kind == FileQuestion::ToSave) dialog.setAcceptMode(QFileDialog::AcceptSave);
    if (!question.button.isEmpty()) dialog.setLabelText(QFileDialog::Accept, question.button);
    if (!question.caption.isEmpty()) dialog.setLabelText(QFileDialog::FileName, question.caption);
    dialog.setLabelText(QFileDialog::Reject, text("取消", "Cancel"));
    removeChanges(dialog);
    // Cancelling, Esc and closing the dialog all end here with nothing. The modes above allow one
    // choice, so the first is the only one.
    if (dialog.exec() != QDialog::Accepted || dialog.selectedFiles().isEmpty()) return std::nullopt;
    return dialog.selectedFiles().front();
}
