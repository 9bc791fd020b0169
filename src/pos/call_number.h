#pragma once
struct Desk;

/// Shows the last queue call number and lets it be changed; the next sale counts on from there. False when it
/// was left alone.
bool changeCallNumber(const Desk &desk);
