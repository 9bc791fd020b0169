#pragma once
#include <QStringList>

struct Shop;

// Scripts, layouts, pictures, sounds and the help that are named without a folder are looked for in the
// installation's folder and then in those of the named value "syspath".

QStringList foldersOfPath(const Shop &shop);
/// The first file of this name; empty when there is none, or the name has a folder. In `home`, where files of
/// its kind belong, any letter case is found, and it is searched also when the path leaves it out.
QString findOnPath(const Shop &shop, const QString &name, const QString &home = {});
/// Where a path leads that somebody typed, with or without a folder.
QString findTyped(const Shop &shop, const QString &typed);
