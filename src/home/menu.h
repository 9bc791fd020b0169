#pragma once
class WindowTable;

/// The back-office menu `funps`. It answers the name of a window that takes the place of the whole program:
/// "autondx" or "clstran"; nothing when its user goes back to the sign-in.
void addMenu(WindowTable &windows);
