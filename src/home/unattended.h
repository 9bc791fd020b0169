#pragma once

/// Whether the program was started with arguments for a run without a window: --first-account, --help.
bool isUnattended(int argc, char **argv);
/// Does what those arguments say, on the terminal. Gives the exit code.
int runUnattended(int argc, char **argv);
