#pragma once
class WindowTable;

/// "nvtool": a console in which a maintainer changes what no settings window offers.
void addConsole(WindowTable &windows);
