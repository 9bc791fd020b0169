#include "framework/widgets/tile.h"
#include "framework/widgets/theme.h"
#include <QImageReader>
#include <QPainter>

using namespace theme;

namespace {
/// A line breaks within a word or a number only when it is too long for a line of its own.
int wrapping(const QString &name, const QFontMetrics &letters, const QRect &room) {
    constexpr int place = Qt::AlignLeft | Qt::AlignTop;
    const bool fits = letters.boundingRect(room, place | Qt::TextWordWrap, name).width() <= room.width();
    return place | (fits ? Qt::TextWordWrap : Qt::TextWrapAnywhere);
}

/// As much of the name as there is room for.
QString shortened(const QString &whole, const QFontMetrics &letters, const QRect &room, int wrapped) {
    QString name = whole;
    for (qsizetype size = name.size() - 1;
         size > 0 && letters.boundingRect(room, wrapped, name).height() > room.height(); --size)
        name = whole.left(size) + u'…';
    return name;
}
}

Tile::Tile(QWidget *parent) : Key({}, {}, Plain, parent) { setEnabled(false); }

void Tile::setGoods(const Goods &goods) {
    m_goods = goods.code.isEmpty() ? Goods() : goods;
    setText(m_goods.name.isEmpty() ? m_goods.code : m_goods.name);
    setEnabled(!m_goods.code.isEmpty());
    loadPicture();
}

void Tile::setLook(const Style &style) {
    m_style = style;
    update();
}

void Tile::setTicked(bool on) {
    m_ticked = on;
    update();
}

void Tile::setShowsPicture(bool on) {
    m_showsPicture = on;
    loadPicture();
}

void Tile::loadPicture() {
    m_picture = {};
    if (m_showsPicture && !m_goods.picture.isEmpty()) {
        QImageReader reader(m_goods.picture);
        reader.setScaledSize(reader.size().boundedTo({px(256), px(256)})); // a camera's picture is huge
        m_picture = QPixmap::fromImageReader(&reader);
    }
    update();
}

void Tile::paintEvent(QPaintEvent *) {
    QPainter painter(this);
    const QRect room = paintGround(painter, isEnabled());
    if (isEnabled() && (m_ticked || m_style.ground.isValid())) {
        const QColor ground = m_style.ground.isValid() ? m_style.ground : colour("jadelt");
        painter.setBrush(isDown() ? ground.darker(115) : ground);
        if (m_ticked) painter.setPen(QPen(colour("jade"), 2));
        painter.drawRoundedRect(QRectF(rect()).adjusted(1, 1, -1, -1), px(5), px(5));
    }
    const auto ink = [&](const char *usual) { return m_style.ink.isValid() ? m_style.ink : colour(usual); };
    const QString note = ((m_ticked ? "✓ " : "") + m_goods.note).trimmed();
    QFont letters = font();
    if (!m_style.font.isEmpty()) letters.setFamily(m_style.font);
    letters.setPixelSize(px(m_style.points > 0 ? m_style.points * 4 / 3 : 17));
    painter.setFont(letters);
    QRect name = room.adjusted(0, 0, 0, m_goods.price.isEmpty() && note.isEmpty() ? 0 : -px(20));
    if (m_showsPicture) {
        name.setTop(name.bottom() - px(24));
        painter.setRenderHint(QPainter::SmoothPixmapTransform);
        painter.drawPixmap(QRect(room.topLeft(), QPoint(room.right(), name.top() - 1)), m_picture);
    }
    painter.setPen(ink("ink"));
    const int wrapped = wrapping(text(), painter.fontMetrics(), name);
    painter.drawText(name, wrapped, shortened(text(), painter.fontMetrics(), name, wrapped));
    letters.setPixelSize(px(16));
    letters.setBold(true);
    painter.setFont(letters);
    painter.setPen(ink("jade"));
    painter.drawText(room, Qt::AlignLeft | Qt::AlignBottom, note);
    painter.drawText(room, Qt::AlignRight | Qt::AlignBottom, m_goods.price);
}
