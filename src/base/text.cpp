/*
 * Keeps one language switch for the whole program, Chinese until useEnglish(true); texts fetched
 * earlier don't change.
 */
#include "base/text.h"

static bool english = false;

QString text(const char *chinese, const char *englishText) {
    return QString::fromUtf8(english ? englishText : chinese);
}
void useEnglish(bool on) { english = on; }
bool usesEnglish() { return english; }
