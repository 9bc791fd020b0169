/*
 * Draws the tables of a plan as buttons and passes touches back to it. Whenever the plan reports a
 * change, or the widget is resized, follow matches the buttons to the plan's tables by key, builds
 * a face for each table and sets its place. The face holds everything that painting needs, so
 * paintEvent asks neither the plan nor the settings. The full and the compact set share the basic
 * face and differ in what is added to it.
 */
#include "touch/floor_map.h"
#include "base/text.h"
#include "framework/widgets/theme.h"
#include "touch/looks.h"
#include <QPainter>
#include <QPointer>
#include <algorithm>

using theme::px;

namespace touch {
namespace {
// The state wins over the table's own colour, which shows only while none of these states holds;
// blue stands in for a colour that is not valid.
QColor groundOf(const Table &table) {
    if (table.state == state::reserved) return {192, 192, 192};
    if (table.state == state::dining || table.state == state::toPay) return {255, 255, 0};
    if (table.state == state::paid) return {255, 128, 255};
    return table.colour.isValid() ? table.colour : QColor(0, 128, 255);
}

// A zero amount is left out altogether: 4 guests without one give "4人", not "4人$0".
QString guestsText(const Settings &settings, int guests, Decimal amount) {
    const QString sum = '$' + amount.text(settings.number(Setting::sys_amount_decimals));
    return QString::number(guests) + "人" + (amount.isZero() ? QString() : sum);
}

void addFullFace(TableFace &face, const FloorPlan &plan, const Table &table) {
    const Settings &settings = plan.host.shop.settings;
    // The surcharge is shown on top until the table is paid. With 10 percent, an amount of 1250
    // shows as 1375; once paid, it shows as 1250.
    const Decimal percent =
        100 + (table.state == state::paid ? Decimal() : settings.decimal(Setting::pos_table_amount_pct));
    const Decimal amount =
        Decimal::ratio(table.amount, percent, 100, settings.number(Setting::sys_amount_decimals));
    // With the amount switched off a zero is passed, which guestsText leaves out.
    face.guests =
        guestsText(settings, table.guests, settings.on(Setting::pos_table_show_amount) ? amount : 0);
    face.font = table.row["tbfont"].text();
    face.curvature = int(table.row["tbtype"].integer());
    face.printed = table.row["prncond"].integer() == 1;
    // A split table shows its number without the tablename. The test for the layout below belongs
    // to split tables alone.
    if (table.bind != Table::Split)
        face.name += table.row["tablename"].text();
    else if (settings.is(Setting::pos_table_layout, '0'))
        face.guests = face.state = {};

    // A merged table shows the time used at its main table. The main one is looked up among the
    // tables on show; if it is not there, the table's own share from faceOf stays.
    const auto main = std::ranges::find(plan.tables(), table.mainTable, &Table::number);
    if (!table.mainTable.isEmpty() && main != plan.tables().end())
        face.share = usedShare(*main, plan.host.shop.clock.now().time());
    // An unset first limit counts as 80 percent, while an unset second one turns the second light
    // off. A share of 0.85 lights the first lamp at the default; exactly 0.80 does not.
    const int first = settings.number(Setting::pos_table_warn_pct),
              second = settings.number(Setting::pos_table_warn2_pct);
    face.warns = face.share * 100 > (first ? first : 80);
    face.warnsAgain = second && face.share * 100 > second;
}
}

TableFace faceOf(const FloorPlan &plan, const Table &table) {
    const Host &host = plan.host;
    TableFace face{.name = table.number,
                   .time = table.seatedAt,
                   .guests = guestsText(host.shop.settings, table.guests, table.amount),
                   .state = table.state,
                   .ground = groundOf(table),
                   .share = usedShare(table, host.shop.clock.now().time()),
                   .mark = plan.markOf(table)};
    if (host.options.set == ButtonSet::Full) {
        addFullFace(face, plan, table);
    } else if (!table.state.isEmpty()) {
        // The compact set shows this one word for whatever state is set; the ground still follows
        // the state unless the table is merged.
        face.state = text("用餐中", "Dine In");
        if (table.bind == Table::Merged) face.ground = host.options.mergedGround;
    }
    return face;
}

// Measures each row whole and takes the pieces only when it is wider than the button. "4人$1250"
// breaks before the "$" into "4人" and "$1250".
QStringList detailsOf(const TableFace &face, const QFontMetrics &letters, int width) {
    const std::pair<QString, QStringList> all[]{
        {(face.time + ' ' + face.state).trimmed(), {face.time, face.state}},
        {face.guests, QString(face.guests).replace("$", "\n$").split('\n')}};
    QStringList rows;
    for (const auto &[whole, pieces] : all)
        rows << (letters.horizontalAdvance(whole) > width ? pieces : QStringList{whole});
    // Blank rows would count in the height and push the name off the centre.
    rows.removeAll("");
    return rows;
}

TableButton::TableButton(QWidget *parent) : QAbstractButton(parent) {
    setFocusPolicy(Qt::NoFocus);
    setCursor(Qt::PointingHandCursor);
}

void TableButton::setFace(const TableFace &face) {
    m_face = face;
    setText(face.name);
    update();
}

void TableButton::paintEvent(QPaintEvent *) {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    // Indexed by the number of the Mark, so the pens must stand in the order None, Edited, Chosen,
    // Joining, and a new Mark needs a pen here.
    const QPen borders[]{QPen(theme::colour("edge")), QPen(Qt::red, 2), QPen(Qt::blue, 3),
                         QPen(Qt::green, 3)};
    painter.setPen(borders[int(m_face.mark)]);
    painter.setBrush(isDown() ? m_face.ground.darker(115) : m_face.ground);
    // Relative rounding goes up to 100; even a square table keeps a little of it.
    const int bar = px(6), round = std::clamp(m_face.curvature, 6, 100);
    const QRect top = rect().adjusted(2, 2, -2, -bar - 3);
    painter.drawRoundedRect(top, round, round, Qt::RelativeSize);
    // Capped at the full width: a share of 1.3 draws the same bar as 1.
    const qint64 usedWidth = (std::min(m_face.share, Decimal(1)) * top.width()).whole();
    painter.fillRect(top.left(), height() - bar, int(usedWidth), bar,
                     theme::colour(m_face.warns ? "red" : "jade"));

    Tile::Style look{.points = 14};
    applyFont(look, m_face.font);
    QFont name = font(), small = font();
    if (!look.font.isEmpty()) name.setFamily(look.font);
    // Points become pixels at 96 to the inch, so 12 points are 16 pixels before px scales them.
    name.setPixelSize(px(look.points * 4 / 3));
    name.setBold(true);
    small.setPixelSize(px(14));
    const QFontMetrics metrics(small);
    const QStringList details = detailsOf(m_face, metrics, width());
    const int nameHeight = QFontMetrics(name).height(), detailHeight = metrics.height() * int(details.size());
    // The name and its rows are centred as one block, so their heights are added first.
    const int y = top.center().y() - (nameHeight + detailHeight) / 2;
    // Light letters on a dark ground. The default blue has a grey value of 103 and gets "paper";
    // the yellow of a dining table has 215 and gets "ink".
    painter.setPen(theme::colour(qGray(m_face.ground.rgb()) < 128 ? "paper" : "ink"));
    painter.setFont(name);
    painter.drawText(QRect(0, y, width(), nameHeight), Qt::AlignCenter, m_face.name);
    painter.setFont(small);
    painter.drawText(QRect(0, y + nameHeight, width(), detailHeight), Qt::AlignCenter, details.join('\n'));

    const int side = px(12);
    painter.setPen(theme::colour("paper"));
    painter.setBrush(theme::colour("red"));
    if (m_face.warns) painter.drawEllipse(top.right() - side - 4, top.top() + 4, side, side);
    // Placed to the left of the first lamp, so both can be seen together.
    if (m_face.warnsAgain) painter.drawEllipse(top.right() - 2 * side - 7, top.top() + 4, side, side);
    if (m_face.printed) theme::icon("print").paint(&painter, top.left() + 4, top.top() + 4, px(18), px(18));
}

FloorMap::FloorMap(FloorPlan &plan) : m_plan(plan) {
    // The guarded pointer lets the plan outlive the map: once the map is gone, the call does
    // nothing.
    plan.changed = [map = QPointer(this)] {
        if (map) map->follow();
    };
    follow();
}

QRect FloorMap::placeOf(const Table &table) const {
    constexpr int inLine = 5;
    // A table without a row is an empty slot of the compact grid. Keys count from 1, so key 7
    // lands in the second line, second column.
    if (!table.row) {
        const QSize cell(width() / inLine, height() / (slotsInArea / inLine));
        const QPoint corner((table.key - 1) % inLine * cell.width(),
                            (table.key - 1) / inLine * cell.height());
        return QRect(corner, cell).adjusted(px(3), px(3), -px(3), -px(3));
    }
    // The act fields hold the place of a table that is part of a split. They count as soon as
    // actwidth is not 0, which restore sets it back to.
    const std::string prefix = table.row["actwidth"].on() ? "act" : "tb";
    const auto size = [&](const char *what) { return px(double(table.row[prefix + what].integer())); };
    return {size("left"), size("top"), size("width"), size("height")};
}

void FloorMap::follow() {
    // Buttons are only hidden: a table may go while its own touch is still running.
    for (const auto &[key, button] : m_buttons)
        if (std::ranges::find(m_plan.tables(), key, &Table::key) == m_plan.tables().end()) button->hide();
    for (const Table &table : m_plan.tables()) {
        // A new key adds a null pointer to the map, and the reference stores the new button in
        // that entry. After a change of area the same key finds the old button, so its face and
        // place are set every time.
        TableButton *&button = m_buttons[table.key];
        if (!button) {
            button = new TableButton(this);
            button->setObjectName("Tablebtn" + QString::number(table.key));
            // Keeps the key and not the table, since the plan replaces its tables on every read.
            connect(button, &TableButton::clicked, this, [this, key = table.key] { m_plan.touch(key); });
        }
        button->setFace(faceOf(m_plan, table));
        button->setGeometry(placeOf(table));
        button->show();
    }
}
}
