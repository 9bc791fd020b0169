/*
 * Sets the call number in its dialog and takes the next one from the store: 41 leads to 42,
 * leaving the dialog unchanged goes on to 43, and the reset key starts again at 1.
 */
#include "core/numbers.h"
#include "pos/call_number.h"
#include "support/test_desk.h"
#include <QPushButton>

TEST(CallNumberTest, GoesOnFromTheOneThatWasSet) {
    TestDesk test;
    const auto next = [&](const QString &keys, const char *button) {
        inDialog([&](QWidget &dialog) {
            picture(dialog, "snoset");
            type(dialog, keys);
            for (auto *each : dialog.findChildren<QPushButton *>())
                if (each->text() == button) QTest::mouseClick(each, Qt::LeftButton);
        });
        changeCallNumber(test.desk);
        return getusesno(test.shop.store);
    };
    EXPECT_EQ(next("41", "確定"), 42);
    EXPECT_EQ(next("", "確定"), 43);
    EXPECT_EQ(next("", "歸零"), 1);
}
