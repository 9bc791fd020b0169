/*
 * Measures, cuts, converts and sorts text by its Big5 codes. One table, built on first use, gives
 * the code of each UTF-16 unit; encoding, the search for lacking characters and the comparison all
 * read it. Width and cutting don't: they count one byte below 0x80 and two for anything else.
 * requireConverter() should run before the table is first used, since the table is built only
 * once.
 */
#include "base/big5.h"
#include <QStringDecoder>
#include <QStringEncoder>
#include <algorithm>
#include <cstring>
#include <stdexcept>
#include <vector>

namespace {
constexpr quint32 outside = 0x10000; ///< characters that Big5 lacks sort after all others

/// The Big5 code of every UTF-16 unit as a number.
const std::vector<quint32> &codes() {
    static const std::vector<quint32> table = [] {
        std::vector<quint32> result(outside);
        for (quint32 c = 0; c < outside; ++c) {
            // The value for a character without a code: 0x10000 plus its own number. Surrogates
            // keep it, so both halves of a pair count as lacking.
            result[c] = c < 0x80 ? c : outside + c;
            if (c < 0x80 || (c >= 0xD800 && c < 0xE000)) continue;
            // A new encoder for each character, so that an error in one doesn't mark the next.
            QStringEncoder encoder("Big5");
            const QChar character{char16_t(c)};
            const QByteArray bytes = encoder.encode(QStringView(&character, 1));
            // For 一 the bytes A4 40 become 0xA440.
            if (!encoder.hasError() && bytes.size() == 2)
                result[c] = quint32(quint8(bytes[0])) << 8 | quint8(bytes[1]);
        }
        return result;
    }();
    return table;
}

/// The character that starts at `at` in UTF-8 text.
quint32 characterAt(std::string_view text, size_t at) {
    // Bytes past the end read as 0, so a text cut within a character is never overrun.
    const auto byte = [&](size_t i) { return at + i < text.size() ? quint32(quint8(text[at + i])) : 0; };
    const quint32 first = byte(0);
    if (first < 0x80) return first;
    if (first < 0xE0) return (first & 0x1F) << 6 | (byte(1) & 0x3F);
    // For 一, the bytes E4 B8 80 give 0x4000 + 0xE00 + 0 = 0x4E00.
    if (first < 0xF0) return (first & 0x0F) << 12 | (byte(1) & 0x3F) << 6 | (byte(2) & 0x3F);
    return (first & 7) << 18 | (byte(1) & 0x3F) << 12 | (byte(2) & 0x3F) << 6 | (byte(3) & 0x3F);
}

// Characters beyond the table start at 0x20000, after its highest value, 0x1FFFF.
quint32 orderOf(quint32 character) { return character < outside ? codes()[character] : outside + character; }

QStringView withoutTrailingBlanks(QStringView text) {
    while (text.endsWith(u' ')) text.chop(1);
    return text;
}
}

void big5::requireConverter() {
    QStringEncoder encoder("Big5");
    // A converter that exists but gives other bytes for these two characters is refused too.
    if (encoder.isValid() && QByteArray(encoder.encode(u"一裏")) == "\xA4\x40\xF9\xD8") return;
    throw std::runtime_error("此電腦缺少 Big5 編碼轉換,程式無法啟動,資料未變更。\n"
                             "請重新安裝 Qt 6 與 ICU (libqt6core6、libicu)");
}

int big5::width(QStringView text) {
    int bytes = 0;
    for (QChar c : text)
        if (!c.isLowSurrogate()) bytes += c.unicode() < 0x80 ? 1 : 2;
    return bytes;
}

QString big5::fit(QStringView text, int bytes) {
    // A unit takes at most two bytes, so a text with size * 2 <= bytes fits without counting.
    // Otherwise "a一二" in 4 bytes takes 1 + 2, and 二 would make 5: "a一" remains.
    if (text.size() * 2 > bytes) {
        int used = 0;
        qsizetype at = 0;
        while (at < text.size()) {
            const int size = text[at].unicode() < 0x80 ? 1 : 2;
            if (used + size > bytes) break;
            used += size;
            at += text[at].isHighSurrogate() ? 2 : 1;
        }
        // A lone high surrogate at the end moves `at` one past the text.
        text = text.first(std::min(at, text.size()));
    }
    return withoutTrailingBlanks(text).toString();
}

QString big5::padded(QStringView text, int bytes) {
    const QString cut = fit(text, bytes);
    // fit() has dropped trailing blanks, and they are filled in again here: "a一" is 3 wide and
    // gets 2 blanks for a width of 5.
    return cut + QString(bytes - width(cut), u' ');
}

QString big5::missingIn(QStringView text) {
    for (qsizetype at = 0; at < text.size(); ++at)
        if (codes()[text[at].unicode()] >= outside)
            return text.sliced(at, std::min<qsizetype>(text[at].isHighSurrogate() ? 2 : 1, text.size() - at))
                .toString();
    return {};
}

QByteArray big5::encode(QStringView text) {
    QByteArray bytes;
    bytes.reserve(text.size() * 2);
    for (QChar c : text) {
        // The high half has already written the '?' for the pair.
        if (c.isLowSurrogate()) continue;
        const quint32 code = codes()[c.unicode()];
        if (code >= outside)
            bytes += '?';
        else if (code < 0x100)
            bytes += char(code);
        else
            bytes += char(code >> 8), bytes += char(code & 0xFF);
    }
    return bytes;
}

QString big5::decode(QByteArrayView bytes) {
    QStringDecoder decoder("Big5");
    return decoder.decode(bytes);
}

int big5::compareUtf8(std::string_view a, std::string_view b) {
    const size_t common = std::min(a.size(), b.size());
    size_t at = 0;
    // Skips equal beginnings eight bytes at a time. The numbers are compared only for equality, so
    // the machine's byte order doesn't matter.
    for (quint64 x, y; at + 8 <= common; at += 8) {
        std::memcpy(&x, a.data() + at, 8);
        std::memcpy(&y, b.data() + at, 8);
        if (x != y) break;
    }
    while (at < common && a[at] == b[at]) ++at;
    if (at == common) { // one text is the beginning of the other: its rest is compared with blanks
        const std::string_view rest = (a.size() > b.size() ? a : b).substr(at);
        const int sign = a.size() > b.size() ? 1 : -1;
        // The first character other than a blank decides. "ab" equals "ab  " but comes before "ab
        // c"; a control character such as a tab sorts below a blank, which turns the sign around.
        for (char c : rest)
            if (c != ' ') return quint8(c) > ' ' ? sign : -sign;
        return 0;
    }
    const auto inside = [](char c) { return (quint8(c) & 0xC0) == 0x80; };
    while (at > 0 && (inside(a[at]) || inside(b[at]))) --at; // back to the start of the character
    // Everything before `at` is equal in both texts, so these two characters alone decide.
    const quint32 left = characterAt(a, at), right = characterAt(b, at);
    const quint32 leftOrder = orderOf(left), rightOrder = orderOf(right);
    if (leftOrder != rightOrder) return leftOrder < rightOrder ? -1 : 1;
    // Different characters can share one Big5 code. Their Unicode numbers then decide, so they
    // don't count as equal.
    return left < right ? -1 : left > right;
}
