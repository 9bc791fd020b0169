#include "support/stand_in_library.h"
#include <gtest/gtest.h>

TEST(MakerLibrary, handsOverNumbersAndBig5Texts) {
    standInCalls();
    EXPECT_EQ(standInLibrary()->call("thirteen", {1, -2, 3, 65, "Arial", 6, 7, 8, 9, 10, "", "售價35", -13}),
              -1);
    EXPECT_EQ(standInCalls(), "thirteen 1 -2 3 65 Arial 6 7 8 9 10  售價35 -13\n");
}

TEST(MakerLibrary, whatIsMissingIsAnError) {
    EXPECT_THROW(loadMakerLibrary("nosuchmaker.dll", "."), DeviceError);
    EXPECT_THROW(standInLibrary()->call("nosuchfunction", {}), DeviceError);
}
