/*
 * Sets up the restaurant that the touch tests work in and gives them short ways to fill it, read a
 * sale and press a button. Constructing it loads the example's rows, after which choose() and
 * add() adapt it to the case. moveToServer() copies the rows that are in the store at that moment,
 * so add() has to come before it for the server to see them.
 */
#include "touch/test_restaurant.h"

Restaurant::Restaurant(ButtonSet set) : set(set) {
    theme::apply(*qApp, 1.0);
    // SQLite then no longer waits for the disk at each write, which costs nothing here because the
    // database lies in a temporary folder.
    store.read("PRAGMA synchronous=OFF");
    fillRestaurant(store, set);
    session.user = "amy";
    choose("tax_default_kind=1 tax_rate=5 sys_qty_decimals=0 sys_price_decimals=0 sys_amount_decimals=0");
}

void Restaurant::choose(const QString &chosen) {
    // Blanks part the settings, so a value cannot contain one. A further "=" stays in the value.
    for (const QString &each : chosen.split(' ', Qt::SkipEmptyParts)) {
        const SettingPlace *place = Settings::find(each.section('=', 0, 0).toStdString());
        // A fatal assertion leaves this function only: the test fails but runs on without the
        // remaining settings.
        ASSERT_TRUE(place) << each.toStdString();
        // A setting's number is its position in places(), so the enumeration and that table must
        // keep the same order.
        const auto setting = Setting(place - Settings::places().data());
        each.contains('=') ? settings.set(setting, each.section('=', 1)) : settings.set(setting, true);
    }
}

void Restaurant::add(const QStringList &tables) {
    for (const QString &table : tables) {
        // The name is cut off at the first ";", and the next part names the columns. No value may
        // contain a ";".
        const QStringList lines = table.split(';');
        addRows(store, lines.front().toUtf8(), lines.mid(1));
    }
}

void Restaurant::moveToServer(std::shared_ptr<Server> server) {
    devices.server = server ? server : devices.headOffice.connect({});
    onServer = true;
    const Source source(shop, set, true);
    const QStringList shared{"goods", "ctm", "opitem", "toutp"};
    for (const schema::Table &table : tables(set)) {
        const QString name = table.name;
        // Tables found in the general schema stay local, with their rows, apart from the four
        // shared ones.
        if (schema::table(table.name) && !shared.contains(name)) continue;
        QStringList twins{source.name(name)}, columns;
        // Promotions get a second twin under this prefix, filled with the same rows.
        if (name.startsWith("promotion")) twins << "ts_" + name;
        for (const schema::Field &field : table.fields) {
            const bool number = field.type == schema::Type::Number || field.type == schema::Type::Integer;
            columns << field.name + QString(number ? " numeric" : " varchar(250)");
        }
        for (const QString &twin : twins) {
            devices.server->execute("CREATE TABLE " + twin + " (" + columns.join(',') + ')');
            for (const Row &row : store.read("SELECT * FROM " + name)) {
                QStringList filled; // the others stay null
                Values values;
                for (const schema::Field &field : table.fields)
                    if (!row[field.name].isBlank()) {
                        filled << field.name;
                        values.push_back(row[field.name]);
                    }
                const QString places = QString("?,").repeated(filled.size()).chopped(1);
                devices.server->execute(
                    "INSERT INTO " + twin + " (" + filled.join(',') + ") VALUES (" + places + ')', values);
            }
        }
        // Emptied only after each twin has read the rows. These two tables are copied but keep
        // their local rows too.
        if (name != "prbitem" && name != "makei") store.write([&] { store.execute("DELETE FROM " + name); });
    }
}

QString linesOf(const Sale &sale, const QString &fields) {
    QStringList all;
    for (const SaleLine &line : sale.lines()) {
        QString text = (line.code().isEmpty() ? line.name() : line.code()) + ' ' + line.quantity().text() +
                       'x' + line.price().text() + line.kindText();
        for (const QString &field : fields.split(' ', Qt::SkipEmptyParts)) {
            // A blank field shows as "-", so that the values after it keep their places in the
            // expected text.
            const Value &value = line[field.toStdString()];
            text += ' ' + (value.isBlank() ? "-" : value.text());
        }
        all << text;
    }
    return all.join(", ");
}

void tap(QWidget &window, const QString &name) {
    // Visibility is judged relative to the window, so this also works when the window itself is
    // not shown. The first match is clicked; finding none fails the test without stopping it.
    for (QAbstractButton *button : window.findChildren<QAbstractButton *>())
        if (button->isVisibleTo(&window) && (button->objectName() == name || button->text() == name))
            return QTest::mouseClick(button, Qt::LeftButton);
    ADD_FAILURE() << "no button " << name.toStdString();
}
