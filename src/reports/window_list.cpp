#include "reports/window_list.h"

void addDayReports(WindowTable &windows);
void addSalesQueries(WindowTable &windows);
void addProfitReports(WindowTable &windows);
void addGoodsMovements(WindowTable &windows);

void addSalesReports(WindowTable &windows) {
    addDayReports(windows);
    addSalesQueries(windows);
    addProfitReports(windows);
    addGoodsMovements(windows);
}
