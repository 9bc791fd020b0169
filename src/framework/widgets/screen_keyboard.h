#pragma once

struct Shop;

/// Starts the on-screen keyboard, a program that the settings name. Says so when there is none.
void showScreenKeyboard(const Shop &shop);
