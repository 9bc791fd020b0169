/*
 * Opens the real folder chooser on a directory with one subfolder, presses Delete and F2 on that
 * entry, and expects the folder to survive under its name and to be the answer.
 */
#include "framework/widgets/file_dialog.h"
#include "support/test_desk.h"
#include <QAbstractButton>
#include <QListView>
#include <QMessageBox>
#include <QTreeView>

TEST(FileDialog, ChoosesButNeitherDeletesNorRenames) {
    TestDesk test;
    const QDir folder(test.shop.path + "/files");
    folder.mkpath("backups");
    QTimer agree; // whoever is asked whether to delete says yes
    QObject::connect(&agree, &QTimer::timeout, [] {
        if (auto *box = qobject_cast<QMessageBox *>(QApplication::activeModalWidget()))
            box->button(QMessageBox::Yes)->click();
    });
    agree.start(5);
    inDialog([](QWidget &dialog) {
        QAbstractItemView *view = dialog.findChild<QTreeView *>("treeView");
        // The dialog holds both views, but only the visible one can take the focus and the keys.
        if (!view->isVisible()) view = dialog.findChild<QListView *>("listView");
        // The file model fills in the background; before the row is there, index(0, 0) would be
        // invalid and the keys would reach no entry.
        ASSERT_TRUE(QTest::qWaitFor([view] { return view->model()->rowCount(view->rootIndex()) == 1; }));
        view->setFocus();
        view->setCurrentIndex(view->model()->index(0, 0, view->rootIndex()));
        press(dialog, Qt::Key_Delete);
        press(dialog, Qt::Key_F2);
        EXPECT_TRUE(view->hasFocus()) << "no name is being edited";
        static_cast<QDialog &>(dialog).accept();
    });
    EXPECT_EQ(chooseFile(nullptr, {.title = "備份", .start = folder.path(), .kind = FileQuestion::Folder}),
              folder.filePath("backups"));
    EXPECT_TRUE(folder.exists("backups"));
}
