#include "base/big5.h"
#include "base/csv.h"
#include <gtest/gtest.h>

TEST(Csv, ReadsWhatItAndSpreadsheetsWrite) {
    const QList<QStringList> rows{{"A01", "鳳梨酥, \"大\"", ""}, {"", "兩\n行", "3"}};
    QString text;
    for (const QStringList &row : rows) text += csv::line(row) + "\r\n";
    EXPECT_EQ(csv::rows("\uFEFF" + text.toUtf8()), rows);
    EXPECT_EQ(csv::rows(big5::encode(text)), rows);
    EXPECT_EQ(csv::rows("a\tb\n\n\nc"), (QList<QStringList>{{"a\tb"}, {"c"}}));
    EXPECT_EQ(csv::rows("a\tb\r\n", u'\t'), (QList<QStringList>{{"a", "b"}}));
    EXPECT_THROW(csv::rows("a,\"b\n"), std::runtime_error);
}
