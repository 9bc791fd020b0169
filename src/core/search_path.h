#pragma once
#include <QStringList>

struct Shop;

// Scripts, layouts, pictures, sounds and the help that are named without a folder are looked for in the
// installation's folder and then in those of the named setting "syspath".

QStringList foldersOfPath(const Shop &shop);
/// The first file of this name on the search path; empty when there is none, or when the name has a folder.
/// `home` is the folder where files of this kind belong. It is searched even when the path leaves it out, and
/// there the letter case doesn't count.
QString findOnPath(const Shop &shop, const QString &name, const QString &home = {});
/// The file that a typed path means, with or without a folder.
QString findTyped(const Shop &shop, const QString &typed);
