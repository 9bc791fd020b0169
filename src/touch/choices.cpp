#include "touch/choices.h"
#include "base/big5.h"
#include <algorithm>

namespace touch {
namespace {
constexpr int quantityPlaces = 5, mostPieces = 99999;
const QString itemOrder = "line_no,pkno";
}

Choices::Choices(Form form, const QString &stored) : m_form(form) {
    const int comma = form != Size, key = form == Flavour || form == SetItem ? 30 : 10;
    const int quantity = form == SetItem ? quantityPlaces : 0;
    const QByteArray bytes = big5::encode(stored); // the widths are in bytes, and a code may hold a comma
    for (qsizetype at = comma; at < bytes.size(); at += comma + key + quantity)
        if (const QByteArray code = bytes.mid(at, key); !code.trimmed().isEmpty())
            tick(big5::padded(big5::decode(code), key),
                 quantity ? bytes.mid(at + key, quantity).trimmed().toInt() : 1);
}

QString Choices::stored() const {
    QString all;
    for (const auto &[key, quantity] : m_ticked) {
        all += m_form == Size ? key : ',' + key;
        if (m_form == SetItem) all += QString::number(quantity).rightJustified(quantityPlaces);
    }
    return all;
}

QString Choices::keyOf(const Row &item) const {
    if (m_form == Taste) return big5::padded(item["tasteno"].text(), 10);
    const QString number = QString::number(item["pkno"].integer()).rightJustified(10);
    return m_form == Size ? number : big5::padded(item["gtstno"].text(), 20) + number;
}

bool Choices::has(const QString &key) const {
    return std::ranges::any_of(m_ticked, [&](const auto &entry) { return entry.first == key; });
}

int Choices::quantity(const QString &key) const {
    for (const auto &entry : m_ticked)
        if (entry.first == key) return entry.second;
    return 0;
}

void Choices::tick(const QString &key, int quantity) {
    if (!has(key)) m_ticked.emplace_back(key, std::clamp(quantity, 0, mostPieces));
}

void Choices::untick(const QString &key) {
    std::erase_if(m_ticked, [&](const auto &entry) { return entry.first == key; });
}

Chosen Choices::among(const std::vector<Item> &items) const {
    QStringList names;
    Decimal sum;
    for (const Item &item : items) {
        if (!has(item.key)) continue;
        names << item.name;
        sum += item.price;
    }
    return {stored(), names.join(','), sum};
}

Chosen tastesAmong(const Choices &choices, const Rows &tastes) {
    std::vector<Choices::Item> items;
    for (const Row &taste : tastes)
        items.push_back({choices.keyOf(taste), taste["taname"].text().trimmed(), taste["taprice"].number()});
    return choices.among(items);
}

OptionList::OptionList(Host &host, const MenuGoods &goods, Choices::Form form, bool flavoursOfKind)
    : m_host(host)
    , m_form(form)
    , m_choices(form) {
    const Source source = host.source();
    Keys keys{{"tsmno", goods.menu}, {"kpkno", goods.kind}};
    if (!flavoursOfKind) keys.emplace_back("gpkno", goods.number);
    if (form == Choices::Size) {
        m_groups.push_back({{}, source.rows("tsmmgs", keys, itemOrder)});
        return;
    }
    const char *table = form == Choices::SetItem ? "tsmmgp" : flavoursOfKind ? "tsmmkt" : "tsmmgt";
    for (const Row &link : source.rows(table, keys, "line_no,gtstno")) {
        const Keys group{{"gtstno", link["gtstno"]}};
        if (form == Choices::Flavour) {
            m_groups.push_back({source.patient().findOrBlank("tstst", group)["gtstname"].text(),
                                source.rows("tststm", group, itemOrder)});
        } else {
            const Row head = source.findOrBlank("tststg", group);
            m_groups.push_back({link["pkname"].text(), source.rows("tststgi", group, itemOrder),
                                head["addmark"].on(), head["taddpri"].number()});
        }
    }
}

QString OptionList::nameOf(const Row &item) const {
    const char *field = m_form == Choices::Size      ? "sizename"
                        : m_form == Choices::Flavour ? "tstname"
                                                     : "pkgoodname";
    return item[field].text().trimmed();
}

Decimal OptionList::priceOf(const Row &item) const {
    return item[m_form == Choices::Size ? "listprice" : "addprice"].number();
}

void OptionList::toggle(const Group &group, const Row &item) {
    const QString key = m_choices.keyOf(item);
    if (m_choices.has(key)) return m_choices.untick(key);
    const auto isTicked = [this](const Row &other) { return m_choices.has(m_choices.keyOf(other)); };
    if (m_form == Choices::Size || item["oneflag"].integer() > 0) {
        for (const Row &other : group.items) m_choices.untick(m_choices.keyOf(other));
    } else if (const qint64 most = item["maxflag"].integer();
               most > 0 && std::ranges::count_if(group.items, isTicked) >= most) {
        throw Refusal(QString("S 最多只能選%1項").arg(most));
    }
    const bool asks = m_form == Choices::SetItem && item["qtyflag"].integer() == 1;
    m_choices.tick(key, asks ? m_host.askSetItemQuantity(0) : 1);
}

Chosen OptionList::chosen() const {
    const int decimals = m_host.sale.rules().amountDecimals;
    std::vector<Choices::Item> items;
    for (const Group &group : m_groups) {
        Decimal fixedPrice = group.fixedPrice; // the first ticked item bears it
        for (const Row &item : group.items) {
            const QString key = m_choices.keyOf(item);
            if (!m_choices.has(key)) continue;
            Decimal price = priceOf(item);
            if (group.perUnit) price = Decimal::ratio(price, m_choices.pieces(key), 1, decimals);
            const bool told = m_form != Choices::Size && !price.isZero();
            const QString name = nameOf(item) + (told ? "(+" + price.text(0) + ')' : QString());
            items.push_back({key, name, group.fixedPrice > 0 ? std::exchange(fixedPrice, 0) : price});
        }
    }
    return m_choices.among(items);
}
}
