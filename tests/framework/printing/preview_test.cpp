/*
 * Opens previews on reports with many rows and uses them as a person would: paging, zooming,
 * searching, printing and converting. A button opens a modal dialog and doesn't return from its
 * click until that closes, so meet() sets a timer with the answer before the click. What follows
 * is then read from the PDF folder, the recorded messages or the files in the shop's folder. Pages
 * are made while events are handled, so tests that need the last page wait for finished() or call
 * finish() themselves.
 */
#include "devices/printers.h"
#include "framework/printing/preview.h"
#include "framework/printing/preview_pages.h"
#include "support/output_of.h"
#include "support/test_shop.h"
#include <QLineEdit>
#include <QPrinter>
#include <QPushButton>
#include <QRadioButton>
#include <QTest>
#include <QToolButton>

namespace {
struct Preview : testing::Test {
    TestShop shop;
    WindowTable windows;
    Desk desk{shop, windows};

    static std::shared_ptr<Report> report(int rows, const char *mark) {
        Rows all;
        for (int i = 0; i < rows; ++i) all.push_back({{"code", QString("%1%2").arg(mark).arg(i + 1)}});
        return std::make_shared<Report>(ReportLayout::list({{"號碼", "code", 40}}), all,
                                        Row{{"title", "清單"}});
    }
    /// Answers the next dialog as its user would.
    static void meet(const std::function<void(QWidget *)> &answer) {
        // The timer fires inside the dialog's own event loop. If no dialog is open by then, the
        // assertion ends only this lambda, and the test goes on with a recorded failure.
        QTimer::singleShot(20, [answer] {
            ASSERT_TRUE(QApplication::activeModalWidget());
            answer(QApplication::activeModalWidget());
        });
    }
    static void type(QWidget *dialog, const char *pages) {
        // The choice of pages has to be switched on before the field is filled, and is found by
        // the start of its caption.
        for (QRadioButton *choice : dialog->findChildren<QRadioButton *>())
            if (choice->text().startsWith("頁")) choice->click();
        dialog->findChild<QLineEdit *>("Text1")->setText(pages);
        dialog->findChild<QPushButton *>("Command1")->click();
    }
    /// Text of the newest PDF file.
    QString printed() {
        // The file is removed after reading, so each call sees only the job just printed. With no
        // file the result is empty, which is how a cancelled print is recognised.
        const QFileInfoList files =
            QDir(shop.folder.filePath("pdf")).entryInfoList({"*.pdf"}, QDir::Files, QDir::Time);
        if (files.isEmpty()) return {};
        const QString text = QString::fromUtf8(outputOf("pdftotext", {files.first().filePath(), "-"}));
        QFile::remove(files.first().filePath());
        return text;
    }
};
}

TEST_F(Preview, ShowsTheFirstPageBeforeTheLastIsMade) {
    const auto long_ = report(40000, "A");
    PreviewWindow window(desk, long_);
    window.show();
    // grab() paints at once, without waiting for the event loop, so hardly any of the pages for
    // 40000 rows can exist yet.
    const QImage seen = window.pages().grab().toImage();
    EXPECT_GT(seen.size().width(), 300);
    EXPECT_LT(long_->pages(), 10) << "the first page was to be seen before the others were made";
    ASSERT_TRUE(QTest::qWaitFor([&] { return long_->finished(); }, 20000));
    window.pages().goTo(long_->pages());
    EXPECT_EQ(window.pages().currentPage(), long_->pages());
}

TEST_F(Preview, ZoomingPaintsThePageAnewAndKeepsThePlace) {
    const auto some = report(400, "A");
    some->finish();
    // Both views get the same zoom, but only one has been painted at the old size. If their
    // pictures are equal, nothing of the old painting was reused.
    PageView zoomed, fresh;
    for (PageView *view : {&zoomed, &fresh}) {
        view->resize(900, 600);
        view->setReport(some);
        view->show();
    }
    const QImage before = zoomed.grab().toImage();
    for (PageView *view : {&zoomed, &fresh}) view->setZoom(0.5);
    EXPECT_TRUE(zoomed.grab().toImage() != before);
    EXPECT_TRUE(zoomed.grab().toImage() == fresh.grab().toImage());
    zoomed.goTo(5);
    zoomed.setZoom(2);
    EXPECT_EQ(zoomed.currentPage(), 5);
}

TEST_F(Preview, FindsTextOfTheHeadOnceAndNotOnEveryPage) {
    const auto some = report(200, "A");
    PreviewWindow window(desk, some);
    window.show();
    ASSERT_TRUE(QTest::qWaitFor([&] { return some->finished(); }));
    EXPECT_TRUE(window.pages().findNext("清單"));
    // The title stands in the head of the report, and a second search must not walk on to the next
    // page for the same words.
    EXPECT_TRUE(window.pages().findNext("清單"));
    EXPECT_EQ(window.pages().currentPage(), 1);
    // The row is A200, so the search also ignores case.
    EXPECT_TRUE(window.pages().findNext("a200"));
    EXPECT_GT(window.pages().currentPage(), 1);
}

TEST_F(Preview, PrintsTheChosenPages) {
    shop.devices.openPrinter = openPrinter;
    shop.devices.reportPrinter.name = "file:" + shop.folder.filePath("pdf");
    PreviewWindow window(desk, report(200, "A"));
    window.show();
    const auto print = [&](const std::function<void(QWidget *)> &answer) {
        meet(answer);
        window.findChild<QToolButton *>("prtbtn")->click();
        return printed();
    };
    const QString all = print([](QWidget *dialog) { dialog->findChild<QPushButton *>("Command1")->click(); });
    // The line break belongs to the search: A1 alone would also be found in A10 or A100.
    EXPECT_TRUE(all.contains("A1\n") && all.contains("A200\n"));
    // An open range runs to the last page, so only the first page with A1 is missing.
    EXPECT_FALSE(print([](QWidget *dialog) { type(dialog, "2-"); }).contains("A1\n"));
    // A backward range is turned round and blanks don't matter.
    EXPECT_EQ(print([](QWidget *dialog) { type(dialog, "9-3"); }),
              print([](QWidget *dialog) { type(dialog, "3 - 9"); }));
    const auto byKeyboard = [](QWidget *dialog) {
        // The keys go to the window and not to a field, so the focus decides who gets them. Down
        // moves to the page choice, and events are handled before typing so that the digits reach
        // its field.
        QTest::keyClick(dialog->windowHandle(), Qt::Key_Down);
        QCoreApplication::processEvents();
        for (const char key : {'3', '-', '9', '\r'}) QTest::keyClick(dialog->windowHandle(), key);
    };
    EXPECT_EQ(print(byKeyboard), print([](QWidget *dialog) { type(dialog, "3-9"); }));
    EXPECT_EQ(print([](QWidget *dialog) { QTest::keyClick(dialog, Qt::Key_Escape); }), QString());
    // Closing the window prints all pages, unlike Escape, which prints none.
    EXPECT_EQ(print([](QWidget *dialog) { dialog->close(); }), all);
}

TEST_F(Preview, AFailedConversionSaysSoAndPicturesAreCounted) {
    PreviewWindow window(desk, report(100, "A"));
    window.show();
    const auto convert = [&](const char *button, const QString &file) {
        meet([file](QWidget *dialog) {
            dialog->findChild<QLineEdit *>("Text2")->setText(file);
            dialog->findChild<QPushButton *>("Command1")->click();
        });
        window.findChild<QToolButton *>(button)->click();
    };
    // The missing folder makes the conversion fail, which has to end in a warning and not in
    // silence.
    convert("Command4", "no such folder/output.HTML");
    EXPECT_TRUE(shop.messages.last().startsWith("W輸出不成功!"));
    // 100 rows fill three pages, and each page becomes a numbered picture, output1.JPG to
    // output3.JPG.
    convert("Command6", "output.JPG");
    EXPECT_TRUE(shop.messages.last().startsWith("S轉檔完成,共轉    3張,主檔名為:"))
        << shop.messages.last().toStdString();
    EXPECT_EQ(shop.folder.entryList({"output?.JPG"}).size(), 3);
    const auto before = shop.messages.asked.size();
    convert("Command4", " ");
    EXPECT_EQ(shop.messages.asked.size(), before) << "an empty name is a cancel";
}

TEST_F(Preview, AConversionKeepsToItsEndingAndAwayFromTheProgramsFiles) {
    shop.settings.setNamed("bkdir", "Safe");
    for (const char *folder : {"data", "prg", "jpg", "D:/NV_BACK/1"}) ASSERT_TRUE(shop.folder.mkpath(folder));
    ASSERT_TRUE(QFile::link(shop.folder.filePath("data"), shop.folder.filePath("door")));
    PreviewWindow window(desk, report(3, "A"));
    window.show();
    const auto convert = [&](const char *button, const QString &file) {
        // Cleared first, so the result holds only the messages of this conversion.
        shop.messages.asked.clear();
        meet([file](QWidget *dialog) {
            dialog->findChild<QLineEdit *>("Text2")->setText(file);
            dialog->findChild<QPushButton *>("Command1")->click();
        });
        window.findChild<QToolButton *>(button)->click();
        return shop.messages.asked.join('|');
    };
    // The refusal has to see through other spellings of a place: a detour with .., capitals, the
    // link door that leads to data, and backslashes after a drive letter. The folder Safe is
    // protected through the bkdir setting, and some file names are refused by themselves, as
    // copy/zaradido.db shows.
    for (const char *name :
         {"data/zaradido.db", "sysinit.exe", "x/../PRG/a.js", "door/a", "d:\\NV_BACK\\1\\a",
          "e:\\safe\\DO_DER60\\1\\a", "helpnv.txt", "copy/zaradido.db"})
        EXPECT_TRUE(convert("txtbtn", name).startsWith("W此處為系統檔案")) << name;
    EXPECT_TRUE(convert("Command6", "jpg/A0").startsWith("W此處為系統檔案"));
    ASSERT_TRUE(QFile(shop.folder.filePath("jpg/logo1.JPG")).open(QIODevice::WriteOnly));
    EXPECT_TRUE(convert("Command6", "logo").startsWith("W此處為系統檔案")) << "it would be found first";

    // The ending of the format is added to run.sh, so no file with the ending of a shell script
    // arises. Below, run.sh.TXT has it already and doesn't get it twice.
    EXPECT_EQ(convert("txtbtn", "run.sh"), "");
    EXPECT_EQ(shop.folder.entryList({"run*"}), QStringList{"run.sh.TXT"});
    const QString file = shop.folder.filePath("run.sh.TXT");
    // Cut to one byte, the file shows by its size whether it was written again: No leaves 1 byte,
    // Yes makes it longer.
    QFile::resize(file, 1);
    for (const Answer answer : {Answer::No, Answer::Yes}) {
        shop.messages.answers = {answer};
        EXPECT_TRUE(convert("txtbtn", "run.sh.TXT").startsWith("N檔案已存在"));
        EXPECT_EQ(QFileInfo(file).size() > 1, answer == Answer::Yes);
    }
    // The typed ending is taken off before the page number is added, which gives page1.JPG. The
    // next conversion to page would write the same file, so the question must name page1.JPG and
    // not the name as typed.
    convert("Command6", "page.jpg");
    shop.messages.answers = {Answer::No};
    EXPECT_TRUE(convert("Command6", "page").endsWith("page1.JPG"));
}
