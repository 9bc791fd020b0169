/*
 * Puts an address together by touch and offers the picker for one level of the address tree. The
 * three level keys go down from county to district to street: each choice adds its name to the
 * text, and the serial number kept from county and district decides what the next level lists. The
 * word keys add single characters. The text box alone holds the result, which the `getaddr` window
 * hands back.
 */
#include "setup/address_palette.h"
#include "framework/kinds/picker.h"
#include "framework/widgets/hot_key.h"
#include "framework/widgets/key.h"
#include "framework/widgets/theme.h"
#include "trade/customers/addresses.h"
#include <QFrame>
#include <QGridLayout>
#include <QLineEdit>

using theme::px;

namespace {
class AddressPalette : public Dialog {
public:
    explicit AddressPalette(const Desk &opener)
        : Dialog(opener, "getaddr", "地址輸入法")
        , m_text(add(new QLineEdit)) {
        m_text->setObjectName("Stextbox1");
        m_text->setProperty("touch", true);
        add(makeLevels());
        add(makeWords());
        buttons->stretch();
        buttons->addLeave("取消", "Cancel");
        buttons->addMain("確定", "OK", [this] { accept(); });
        m_text->setFocus();
    }

    QString address() const { return m_text->text(); }

private:
    // A pressed key may have opened a picker, so the focus goes back to the text only after
    // `pressed` has run. The cursor then stands at the end with nothing selected, and typing goes
    // on from there.
    Key *makeKey(const QString &caption, Key::Look look, const std::function<void()> &pressed) {
        auto *key = new Key(caption, {}, look);
        key->setMinimumSize(px(58), px(54));
        connect(key, &Key::clicked, this, [this, pressed] {
            pressed();
            m_text->setFocus();
            m_text->end(false);
        });
        return key;
    }

    QWidget *makeLevels() {
        auto *levels = new QWidget;
        auto *row = new QHBoxLayout(levels);
        row->setContentsMargins(0, 0, 0, 0);
        // The key's handler outlives this method, so it holds `choose` by value.
        const auto add = [&](const char *caption, const char *hotKey, void (AddressPalette::*choose)()) {
            Key *key = makeKey(caption, Key::Second, [this, choose] { (this->*choose)(); });
            key->setHint(hotKey);
            setHotKey(key, QKeySequence(hotKey));
            row->addWidget(key);
        };
        add("縣   市", "F5", &AddressPalette::chooseCounty);
        add("鄉鎮市區", "F6", &AddressPalette::chooseDistrict);
        add("路 村 街", "F7", &AddressPalette::chooseStreet);
        return levels;
    }

    QWidget *makeWords() {
        const QStringList lines{"縣市鄉鎮區村里", "街路段巷弄號樓室之", "一二三四五六七八九十", "零拾佰仟萬",
                                "0123456789"};
        QFrame *panel = theme::panel();
        auto *grid = new QGridLayout(panel);
        grid->setSpacing(px(4));
        for (int line = 0; line < lines.size(); ++line)
            for (int at = 0; at < lines[line].size(); ++at) {
                // One key for each character, at the row of its string and the column of its
                // place: 五 is at row 2, column 4.
                const QString word = lines[line].mid(at, 1);
                grid->addWidget(makeKey(word, Key::Digit, [this, word] { append(word); }), line, at);
            }
        return panel;
    }

    // Words go to the end of the text wherever the cursor stands, with no blanks between them.
    void append(const QString &words) { m_text->setText(address().trimmed() + words.trimmed()); }

    void chooseCounty() {
        const auto county = chooseAddress(desk, {});
        if (!county) return;
        append((*county)["name"].text());
        m_county = (*county)["serno"].text();
        // The old district lies in the old county, and streets must not be listed from it.
        m_district.clear();
    }

    void chooseDistrict() {
        const auto district = chooseAddress(desk, m_county);
        if (!district) return;
        append((*district)["name"].text());
        m_district = (*district)["serno"].text();
    }

    void chooseStreet() {
        const auto street = chooseAddress(desk, m_district);
        if (!street) return;
        QString rest = address().trimmed();
        // A new street's code replaces the one put in front before: with 100 kept and 103 chosen,
        // "100台北市" becomes "103台北市", and the street name follows.
        if (rest.startsWith(m_postCode)) rest.remove(0, m_postCode.size());
        m_postCode = (*street)["areano"].text().trimmed();
        m_text->setText(m_postCode + rest);
        append((*street)["name"].text());
    }

    QLineEdit *m_text;
    QString m_county, m_district; ///< serial numbers
    QString m_postCode;           ///< that stands in front of the text
};
}

std::optional<Row> chooseAddress(const Desk &desk, const QString &parent) {
    // Two columns are shown, but the callers also read `serno` and `areano` from the chosen row.
    Picker picker(desk, {.name = "seekcity1",
                         .title = "縣市資料瀏覽",
                         .key = "serno",
                         .columns = {{"縣市名稱", "name", 30}, {"備註", "scoop", 36}},
                         .touch = PickerSpec::KeyCell});
    picker.list().setRows(addressesBelow(desk.shop.store, parent));
    return picker.choose();
}

void addAddressPalette(WindowTable &windows) {
    windows.add("getaddr", [](const Desk &desk, const Values &) -> std::optional<Value> {
        AddressPalette palette(desk);
        // OK on an empty box answers an empty text, which differs from the nothing of a cancelled
        // window.
        return palette.ask() ? std::optional<Value>(palette.address()) : std::nullopt;
    });
}
