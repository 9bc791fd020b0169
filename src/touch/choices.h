#pragma once
#include "touch/host.h"

namespace touch {
/// What is ticked in a list of sizes, flavours, set items or tastes, in the order of ticking.
class Choices {
public:
    /// How a line stores the keys. Each has a fixed width, and a comma in front unless it is a size.
    enum Form {
        Size,    ///< its number in 10 places
        Flavour, ///< the group in 20 places, its number in 10
        SetItem, ///< the same, and the quantity in 5
        Taste    ///< its code in 10 places
    };
    /// Something that can be ticked.
    struct Item {
        QString key, name;
        Decimal price;
    };

    explicit Choices(Form form, const QString &stored = {});
    QString stored() const;
    /// The key of a row of tsmmgs, tststm, tststgi or taste.
    QString keyOf(const Row &item) const;

    bool has(const QString &key) const;
    int quantity(const QString &key) const; ///< 0 unless it is ticked
    /// What is served and charged of a ticked item: a quantity of 0 counts as one.
    int pieces(const QString &key) const { return std::max(quantity(key), 1); }
    void tick(const QString &key, int quantity = 1);
    void untick(const QString &key);
    void toggle(const QString &key) { has(key) ? untick(key) : tick(key); }

    /// Names and sum of those items that are ticked, in the order of `items`.
    Chosen among(const std::vector<Item> &items) const;

private:
    Form m_form;
    std::vector<std::pair<QString, int>> m_ticked;
};

/// Names and surcharge of the ticked rows of taste.
Chosen tastesAmong(const Choices &choices, const Rows &tastes);

/// The sizes, flavours or set items of one goods, and what the guest has chosen of them so far.
class OptionList {
public:
    struct Group {
        QString name;
        Rows items;
        bool perUnit = false;   ///< surcharges count for each piece
        Decimal fixedPrice = 0; ///< above 0: of the whole group, whatever is chosen in it
    };

    /// Reads all groups and their items. Sizes are one group.
    OptionList(Host &host, const MenuGoods &goods, Choices::Form form, bool flavoursOfKind = false);

    Choices::Form form() const { return m_form; }
    const std::vector<Group> &groups() const { return m_groups; }
    const Choices &choices() const { return m_choices; }
    QString nameOf(const Row &item) const;
    Decimal priceOf(const Row &item) const;

    /// Ticks or unticks an item of that group. Throws a Refusal when the group has all that it may.
    void toggle(const Group &group, const Row &item);
    Chosen chosen() const;

private:
    Host &m_host;
    Choices::Form m_form;
    Choices m_choices;
    std::vector<Group> m_groups;
};
}
