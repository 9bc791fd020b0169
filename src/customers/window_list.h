#pragma once

class WindowTable;

/// Customers, their points and prepayments, and mails and text messages to them.
void addCustomerWindows(WindowTable &windows);
