#pragma once
struct Shop;

/// Tells how many text messages are left on the account that is in force.
void tellSmsBalance(Shop &shop);
