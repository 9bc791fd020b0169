#pragma once
class QWidget;
struct Shop;

// An installation may write its own help into helpnv.txt on the search path. A line "# NAME" or
// "# NAME title" begins a topic.

bool hasHelp(const Shop &shop);
/// Shows all topics, open at the window's own: its `ptopic`, or else its name. Nothing without a help file.
void showHelp(const Shop &shop, QWidget &window);
