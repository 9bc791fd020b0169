#pragma once

class WindowTable;

/// Ready-made texts: the library in which a manager keeps them, and the list that fields offer.
void addPhraseWindows(WindowTable &windows);
