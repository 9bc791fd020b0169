#pragma once
#include "devices/fax.h"
#include "framework/widgets/desk.h"

/// The console's commands for number series, .DBF files, faxes, layouts and the desktop. What takes a file or
/// starts a program belongs here and never to scripts.
class LibraryCommands {
public:
    explicit LibraryCommands(const Desk &desk) : desk(desk), fax(desk.shop.messages) {}

    /// Gives the answer to show; nothing when the line is none of them. An argument with blanks stands in
    /// double quotes. Throws std::runtime_error.
    std::optional<QString> run(const QString &line);
    /// All that the console takes, with the arguments.
    static QString help();

    const Desk desk;
    Fax fax;
};
