/*
 * Collects the names under which windows are opened, from the window table itself and from the
 * source text, and checks that each belongs to a known window. A misspelt name thus fails here and
 * not when a user reaches it.
 */
#include "all_windows.h"
#include "support/source_file.h"
#include <QDirIterator>
#include <QRegularExpression>
#include <gtest/gtest.h>

namespace {
QString textOf(const QString &path) {
    QFile file(path);
    EXPECT_TRUE(file.open(QFile::ReadOnly)) << path.toStdString();
    return QString::fromUtf8(file.readAll());
}

/// The names that stand in the sources as open("name") or opens("name").
QStringList openedByCode() {
    // The name must be a literal followed by a comma or a closing bracket, as in open("autondx",
    // {1}). Names put together at run time are not found.
    const QRegularExpression call(R"re((?:\bopen|\.opens)\("(\w+)"[,)])re");
    QStringList names;
    for (QDirIterator files(sourceFile("src"), {"*.cpp"}, QDir::Files, QDirIterator::Subdirectories);
         files.hasNext();)
        for (const auto &match : call.globalMatch(textOf(files.next()))) names << match.captured(1);
    return names;
}
}

TEST(WindowNames, WhatIsOpenedExists) {
    const WindowTable windows = allWindows();
    std::set<QString> opened = windows.mentioned();
    for (const QString &name : openedByCode()) opened.insert(name);
    for (const QString &name : opened) {
        // A name with the prefix Scr_ also passes if the rest of it is a window.
        const QString window = name.startsWith("Scr_") ? name.mid(4) : name;
        EXPECT_TRUE(windows.find(name) || windows.find(window))
            << name.toStdString() << " is opened, but is no window";
    }
}
