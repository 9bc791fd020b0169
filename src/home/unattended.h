#pragma once

/// Whether the program was started with words for a run without a window: --first-account, --help.
bool isUnattended(int argc, char **argv);
/// Does what they say, on the terminal. Gives the exit code.
int runUnattended(int argc, char **argv);
