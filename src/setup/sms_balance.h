#pragma once
struct Desk;

/// Tells how many text messages are left on the account that is in force.
void tellSmsBalance(const Desk &desk);
