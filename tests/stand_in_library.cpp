// Stands in for the libraries of the makers of devices. It writes its calls into a text that a test reads.
#include <cstring>
#include <sstream>
#include <unicode/ucnv.h>

namespace {
std::ostringstream calls;
bool ringing = true; ///< on the second line

template<typename... Arguments>
int note(const char *function, Arguments... arguments) {
    calls << function;
    ((calls << ' ' << arguments), ...);
    calls << '\n';
    return 1;
}
}

extern "C" {
/// Loaded before ICU, with LD_PRELOAD, this makes a system that lacks every converter.
UConverter *ucnv_open(const char *, UErrorCode *error) {
    *error = U_FILE_ACCESS_ERROR;
    return nullptr;
}

int takeCalls(char *text, int size) {
    calls.str().copy(text, size_t(size));
    calls.str({});
    return 0;
}

int thirteen(int a, int b, int c, short d, const char *e, int f, int g, int h, int i, int j, const char *k,
             const char *l, int m) {
    return -note("thirteen", a, b, c, d, e, f, g, h, i, j, k, l, m);
}

int WPOpenPort(int port, const char *line) { return note("WPOpenPort", port, line); }
int WPClosePort(int port) { return note("WPClosePort", port); }
int P20Prn(int port, int a, int b, const char *text) { return note("P20Prn", port, a, b, text); }
int P20CutFom(int port, int a) { return note("P20CutFom", port, a); }
int P20Open(int port) { return note("P20Open", port); }

int AD101_InitDevice(int) { return note("AD101_InitDevice"); }
int AD101_GetDevice() { return note("AD101_GetDevice"); }
int AD101_FreeDevice() { return note("AD101_FreeDevice"); }
int AD101_GetCallerID(int line, char *number, char *, char *) {
    if (line != 1 || !ringing) return 0;
    std::strcpy(number, "0912345678#");
    return 11;
}
int AD101_ClearCallerID(int line) {
    ringing = false;
    return note("AD101_ClearCallerID", line);
}
}
