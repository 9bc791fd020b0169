#include "merchandise/window_list.h"

void addGoodsWindow(WindowTable &windows);
void addGoodsPickers(WindowTable &windows);

void addMerchandiseWindows(WindowTable &windows) {
    addGoodsWindow(windows);
    addGoodsPickers(windows);
}
