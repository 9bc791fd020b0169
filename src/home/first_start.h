#pragma once
struct Desk;

/// At the first start: asks for the first-run account and its password, and offers the sample shop.
/// False when the user gave up.
bool setUpFirstAccount(const Desk &desk);
