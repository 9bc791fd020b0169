/*
 * Paints a touch key from its look and its state. paintEvent() has paintGround() draw the body and
 * then puts either the icon or the caption, with the hint below, into the room that it returns.
 * Sizes go through px(), while the letters also grow with the key.
 */
#include "framework/widgets/key.h"
#include "framework/widgets/theme.h"
#include <QPainter>

using namespace theme;

Key::Key(const QString &caption, const QString &hint, Look look, QWidget *parent)
    : QAbstractButton(parent)
    , m_look(look)
    , m_hint(hint) {
    setText(caption);
    setFocusPolicy(Qt::NoFocus);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
}

void Key::setHint(const QString &hint) {
    m_hint = hint;
    // Qt repaints by itself for a new caption, but knows nothing of the hint.
    update();
}

QSize Key::sizeHint() const { return {px(44), px(44)}; }

QRect Key::paintGround(QPainter &painter, bool raised) const {
    painter.setRenderHint(QPainter::Antialiasing);
    const bool accent = m_look == Second || isDown() || isChecked();
    // The first condition that holds wins, so a Main key stays jade even when disabled; there only
    // the caption's colour tells.
    const char *ground = m_look == Main          ? (isDown() ? "jadedk" : "jade")
                         : !isEnabled()          ? "desk"
                         : isDown()              ? "jadelt"
                         : raised || isChecked() ? "paper"
                                                 : "quiet";
    painter.setPen(QPen(colour(accent   ? "jade"
                               : raised ? "edge"
                                        : "line"),
                        m_look == Second || isChecked() ? 2 : 1));
    painter.setBrush(colour(ground));
    // One pixel in on each side, so that the two-pixel outline isn't cut off at the edge.
    painter.drawRoundedRect(QRectF(rect()).adjusted(1, 1, -1, -1), px(5), px(5));
    return rect().adjusted(px(5), px(4), -px(5), -px(4));
}

void Key::paintEvent(QPaintEvent *) {
    QPainter painter(this);
    QRect room = paintGround(painter, m_look == Digit || m_look == Second);
    const bool large = m_look == Main || m_look == Second;
    if (!icon().isNull()) {
        const int side = std::min({room.width(), room.height(), px(28)});
        QRect place(0, 0, side, side);
        place.moveCenter(room.center());
        return icon().paint(&painter, place);
    }
    QFont letters = font();
    const int size = px(m_look == Digit ? 24 : large ? 22 : 16);
    // With a shorter side of 110 pixels a digit gets 110 * 2 / 5 = 44 and another key 110 * 2 / 11
    // = 20, unless the look's own size is larger.
    letters.setPixelSize(std::max(size, std::min(width(), height()) * 2 / (m_look == Digit ? 5 : 11)));
    letters.setBold(large || isChecked());
    const int widest = QFontMetrics(letters).horizontalAdvance(text());
    // Shrinks in proportion: 40-pixel letters that need 80 pixels where there are 60 become 30.
    // They don't go below px(11), even if the caption then runs over.
    if (widest > room.width())
        letters.setPixelSize(std::max(px(11), letters.pixelSize() * room.width() / widest));
    painter.setFont(letters);
    painter.setPen(!isEnabled()                      ? colour("edge")
                   : m_look == Main                  ? colour("paper")
                   : m_look == Danger                ? colour("red")
                   : m_look == Second || isChecked() ? colour("jadedk")
                                                     : colour("ink"));
    if (m_hint.isEmpty() || height() < px(40)) {
        painter.drawText(room, Qt::AlignCenter, text());
        return;
    }
    painter.drawText(room.adjusted(0, 0, 0, -px(large ? 18 : 14)), Qt::AlignCenter, text());
    letters.setPixelSize(px(12));
    letters.setBold(false);
    painter.setFont(letters);
    painter.setPen(colour(m_look == Main ? "jadelt" : "soft"));
    painter.drawText(room, Qt::AlignHCenter | Qt::AlignBottom,
                     painter.fontMetrics().elidedText(m_hint, Qt::ElideRight, width()));
}
