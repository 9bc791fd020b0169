#pragma once
#include "framework/forms/form.h"
#include "store/formats/import_file.h"

/// One press of an import window's button.
struct ImportRun {
    const Desk &desk;
    QString file; ///< it exists
    Row chosen;   ///< a value for each field
    Going going;  ///< moves the progress bar

    /// Reads the file below the progress bar. When the user stops it, it throws a Refusal, so that a
    /// transaction around it stores nothing.
    void read(const FileFormat &format, const std::function<void(const FileLine &)> &take) const;
};

/// A window that reads a file from outside, as data: a file name with its browse button, some fields, and the
/// button that imports.
struct ImportSpec {
    QString name;
    QString title;
    std::vector<FormField> fields = {}; ///< above the file name
    const char *fileCaption = "匯入檔案名稱";
    QString filter = {};    ///< of the file dialog; empty: all files
    QStringList notes = {}; ///< lines below the file name
    const char *button = "匯入";
    QString missing = {}; ///< message when there is no such file, instead of the usual one
    /// Checks, reads and stores. A Refusal is told, and the window stays. It asks the user nothing.
    std::function<void(const ImportRun &)> run;
    QString done = "S 更新完成";                       ///< told after a run; empty: nothing
    std::function<QString()> note = {};                ///< told after that; empty: nothing
    bool closes = false;                               ///< the window closes after a run
    std::function<void(Form &)> opened = {};           ///< start values, and what follows from a field
    std::function<QWidget *(const Desk &)> below = {}; ///< makes a further widget for the window
    /// Refuses a choice before the file is looked for. Its name, as typed, is the field "file".
    std::function<void(const Desk &, const Row &chosen)> check = {};
    /// The place for questions to the user, after `check`. False closes the window.
    std::function<bool(const Desk &, const QString &file)> asks = {};
    /// Reads ahead what `run` would do. What it gives is asked before that; nothing is asked when it is
    /// empty.
    std::function<QString(const ImportRun &)> question = {};
};

/// Shows the window until it closes. True when something was imported.
bool showImport(const Desk &desk, const ImportSpec &spec);
/// Opened by its name, it answers 1 when something was imported.
void addImportWindow(WindowTable &windows, const ImportSpec &spec);
