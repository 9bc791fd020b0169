#pragma once
#include <QString>
#include <optional>

class QWidget;

/// What a file dialog asks for.
struct FileQuestion {
    enum Kind { Existing, Folder, ToSave };

    QString title;
    QString start = {};  ///< folder or file that it opens at
    QString filter = {}; ///< "JPG (*.jpg *.jpeg)"; empty: all files
    Kind kind = Existing;
    QString button = {};  ///< caption of the button that chooses
    QString caption = {}; ///< of the line for the file's name
};

/// The only way to a file or folder dialog. It chooses and does nothing else: nobody deletes, renames, moves
/// or makes a file in it. Nothing when it was cancelled.
std::optional<QString> chooseFile(QWidget *parent, const FileQuestion &question);
