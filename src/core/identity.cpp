#include "core/identity.h"
#include "base/digits.h"
#include <algorithm>
#include <iterator>

namespace {
int digit(QChar c) { return c.unicode() - u'0'; }
}

bool isBusinessNumber(QStringView number) {
    static constexpr int weights[] = {1, 2, 1, 2, 1, 2, 4, 1};
    number = number.trimmed();
    if (number.size() != std::ssize(weights) || !areDigits(number)) return false;
    int sum = 0;
    for (int i = 0; i < std::ssize(weights); ++i) {
        const int product = digit(number[i]) * weights[i];
        sum += product / 10 + product % 10;
    }
    // Sums ending in 5 are given out since 2023, when those ending in 0 ran short.
    // A seventh digit of 7 makes 28, whose digits add up to 10: that counts as 1 or as 0.
    return sum % 5 == 0 || (number[6] == u'7' && (sum + 1) % 5 == 0);
}

bool isNationalIdentity(QStringView number) {
    // The letters in the order of their codes, 10 to 35.
    static constexpr QStringView letters = u"ABCDEFGHJKLMNPQRSTUVXYWZIO";
    number = number.trimmed();
    if (number.size() != 10 || !areDigits(number.sliced(1))) return false;
    const qsizetype place = letters.indexOf(number[0].toUpper());
    if (place < 0) return false;
    const int code = int(place) + 10;
    int sum = code / 10 + code % 10 * 9 + digit(number[9]);
    for (int i = 1; i <= 8; ++i) sum += digit(number[i]) * (9 - i);
    return sum % 10 == 0;
}
