#pragma once
struct Shop;

/// At the first start: asks for the first-run account and its password, and offers the sample shop.
/// False when the user gave up.
bool setUpFirstAccount(Shop &shop);
