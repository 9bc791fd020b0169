#pragma once
#include <QString>
#include <compare>
#include <optional>

/// An exact number with five decimals: money, prices, quantities, rates.
/// Products and quotients are calculated in 128 bits and rounded once, halves away from zero.
class Decimal {
public:
    static constexpr int places = 5;
    static constexpr qint64 one = 100000;

    constexpr Decimal() = default;
    constexpr Decimal(int whole) : units(whole * one) {}
    constexpr Decimal(qint64 whole) : units(whole * one) {}
    Decimal(double) = delete;

    static constexpr Decimal fromUnits(qint64 units) {
        Decimal d;
        d.units = units;
        return d;
    }
    /// Takes what people type: "1,234.50", " -3 ", ".5". Nothing for any other text.
    static std::optional<Decimal> parse(QStringView text);
    /// The number in the text; 0 when the text is no number.
    static Decimal from(QStringView text) { return parse(text).value_or(Decimal()); }
    /// The number that the text begins with, or 0: "12.5kg" gives 12.5.
    static Decimal leading(QStringView text);

    constexpr qint64 inUnits() const { return units; }
    /// The part before the point, not rounded.
    constexpr qint64 whole() const { return units / one; }
    Decimal rounded(int decimals) const;
    constexpr Decimal abs() const { return fromUnits(units < 0 ? -units : units); }
    constexpr bool isZero() const { return units == 0; }

    /// The number with as many decimals as it needs, or with exactly `decimals`.
    QString text() const;
    QString text(int decimals) const;
    /// The number as papers and screens show it: 1,234.50
    QString grouped(int decimals) const;

    constexpr Decimal operator-() const { return fromUnits(-units); }
    constexpr Decimal &operator+=(Decimal o) {
        units += o.units;
        return *this;
    }
    constexpr Decimal &operator-=(Decimal o) {
        units -= o.units;
        return *this;
    }
    friend constexpr Decimal operator+(Decimal a, Decimal b) { return a += b; }
    friend constexpr Decimal operator-(Decimal a, Decimal b) { return a -= b; }
    friend Decimal operator*(Decimal a, Decimal b) { return ratio(a, b, Decimal(1)); }
    /// Division by zero gives zero.
    friend Decimal operator/(Decimal a, Decimal b) { return ratio(a, Decimal(1), b); }
    /// a * b / c, rounded once.
    static Decimal ratio(Decimal a, Decimal b, Decimal c, int decimals = places);

    friend constexpr auto operator<=>(Decimal, Decimal) = default;

private:
    qint64 units = 0;
};
