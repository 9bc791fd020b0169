/*
 * Passes spreadsheets and comma separated text through temporary files and checks that the cells
 * come back as the expected texts and that unreadable content throws.
 */
#include "base/big5.h"
#include "framework/sheet.h"
#include <QFile>
#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace {
struct SheetFile : testing::Test {
    QTemporaryDir folder;
    std::vector<QStringList> read(const QByteArray &content) {
        // The name has no extension, so the kind must be told from the content.
        QFile file(folder.filePath("in"));
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(content);
        file.close();
        return readSheet(file.fileName());
    }
};
}

TEST_F(SheetFile, KeepsCodesNumbersAndText) {
    const QString file = folder.filePath("a.xlsx");
    writeSheet(
        file, {.name = "商品", .rows = {{{"0012"}, {"鳳梨酥"}, {Decimal::from(u"35.1"), 2}}, {}, {{}, {3}}}});
    EXPECT_EQ(readSheet(file), (std::vector<QStringList>{{"0012", "鳳梨酥", "35.1"}, {}, {"", "3"}}));
}

TEST_F(SheetFile, ReadsCommaSeparatedTextInBothEncodings) {
    const std::vector<QStringList> expected{{"A1", "茶, 冷", "a\"b"}, {"", "許功蓋"}};
    // Covers a comma within quotes, a doubled quote, an empty line and an empty first cell. In
    // Big5 the second byte of 許, 功 and 蓋 is that of a backslash, which a careless reader would
    // take for an escape.
    const QString text = "A1,\"茶, 冷\",\"a\"\"b\"\r\n\r\n,許功蓋";
    EXPECT_EQ(read(text.toUtf8()), expected);
    EXPECT_EQ(read("\xEF\xBB\xBF" + text.toUtf8()), expected);
    EXPECT_EQ(read(big5::encode(text)), expected);
}

TEST_F(SheetFile, RefusesWhatIsNone) {
    EXPECT_THROW(read("PK\x03\x04 nothing"), std::runtime_error);
    EXPECT_THROW(read("\xD0\xCF\x11\xE0 nothing"), std::runtime_error);
    EXPECT_THROW(readSheet(folder.filePath("missing.xlsx")), std::runtime_error);
}
