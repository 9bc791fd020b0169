/*
 * Collects what the scale sends until the goods have had time to settle and enough bytes are
 * there, then takes the weight from the newest stable line. The caller's `look` can cut the
 * settling short or end the reading between two reads. Fixed columns of the line hold the number,
 * which the settings convert to the shop's unit.
 */
#include "devices/scale.h"
#include "core/devices.h"
#include <QDeadlineTimer>
#include <QRegularExpression>

namespace {
constexpr int enoughBytes = 90, keptBytes = 4096;
constexpr int answerTime = 3000, lookEvery = 40; // ms

/// The newest line that the scale sent twice in a row and calls stable: "ST,GS,+  13.05kg".
QString stableLine(const QByteArray &sent) {
    static const QRegularExpression lineEnd("\r\n|\r|\n");
    QStringList lines = QString::fromLatin1(sent).split(lineEnd);
    for (QString &line : lines) line = line.left(30).trimmed();
    // Searching from the end passes over a last line that is still incomplete and finds the pair
    // before it.
    for (qsizetype i = lines.size() - 1; i > 0; --i)
        if (lines[i] == lines[i - 1] && lines[i].contains("ST,GS,+")) return lines[i];
    return {};
}

Weight weightIn(const QString &line, const Settings &settings) {
    // Columns count from 1 and include both ends: in "ST,GS,+  13.05kg" columns 8 to 14 give
    // "13.05".
    const auto columns = [&](int first, int last) { return line.mid(first - 1, last - first + 1).trimmed(); };
    const auto number = [&](int first, int last) { return Decimal::leading(columns(first, last)); };
    const auto unitIs = [&](char unit) { return settings.is(Setting::scale_unit, unit); };
    // The model APP-II can be switched to other units; the AE3-30 sends kilograms or catties.
    const bool switches = settings.is(Setting::scale_model, '1');
    if (unitIs('0')) return {number(8, 14)};
    if (unitIs('1'))
        return {inCatties(number(8, 11), number(12, 15)),
                settings.on(Setting::scale_show_catty) ? columns(8, 11) + columns(12, 15) : QString()};
    // A model that doesn't switch units is converted here: 13.05 becomes 13050, or 130.5 in the
    // next case.
    if (unitIs('2')) return {switches ? number(8, 13) : number(8, 14) * 1000};
    if (unitIs('3')) return {switches ? number(8, 13) / 100 : number(8, 14) * 10};
    if ((unitIs('4') || unitIs('5')) && switches) return {number(8, 14)};
    return {};
}
}

std::optional<Weight> readweight(const Shop &shop, int port, const std::function<Patience()> &look) {
    if (port <= 0) return Weight{.quantity = 0, .silent = true};
    const auto scale = shop.devices.openPort(port, {});
    const int settleTime = 1000 * shop.settings.number(Setting::scale_wait_seconds);
    // With a wait of 2 seconds the goods settle until 2000 ms and reading ends at 5000 ms at the
    // latest.
    QDeadlineTimer settled(std::max(0, settleTime)), end(std::max(0, settleTime) + answerTime);
    QByteArray sent;
    while (!end.hasExpired()) {
        sent = (sent + scale->read(lookEvery)).right(keptBytes);
        if (settled.hasExpired() && sent.size() >= enoughBytes) break;
        const Patience patience = look ? look() : Patience::Waits;
        if (patience == Patience::GivesUp) return std::nullopt;
        if (patience == Patience::ReadNow) settled.setRemainingTime(0);
    }
    Weight weight = weightIn(stableLine(sent), shop.settings);
    // Tells a scale that sent nothing from one that sent no stable line.
    weight.silent = sent.isEmpty();
    return weight;
}
