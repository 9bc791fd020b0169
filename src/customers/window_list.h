#pragma once

class WindowTable;

/// Customers, points and prepayments.
void addCustomerWindows(WindowTable &windows);
