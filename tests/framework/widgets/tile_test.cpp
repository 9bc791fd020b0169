/*
 * Paints a tile into an image and probes one pixel, which is pure red only where the plain red
 * photo is drawn.
 */
#include "framework/widgets/tile.h"
#include "support/test_desk.h"

TEST(Tile, ShowsItsPictureOnlyInThatMode) {
    TestDesk desk;
    const QString file = desk.shop.folder.filePath("tea.png");
    QImage photo(600, 400, QImage::Format_RGB32);
    photo.fill(Qt::red);
    ASSERT_TRUE(photo.save(file));

    Tile tile;
    tile.resize(84, 97);
    const auto showsPicture = [&] { return tile.grab().toImage().pixelColor(42, 30) == Qt::red; };
    tile.setGoods({"TEA", "高山金萱茶禮盒", "1,200", file});
    EXPECT_FALSE(showsPicture());
    tile.setShowsPicture(true);
    EXPECT_TRUE(showsPicture());
    picture(tile, "tile");
    // Only the picture is given; without the other values the tile counts as empty and must not
    // draw it.
    tile.setGoods({.picture = file});
    EXPECT_FALSE(showsPicture()) << "an empty tile";
}
