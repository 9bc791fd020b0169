#include "framework/forms/picture_box.h"
#include "base/big5.h"
#include "base/text.h"
#include "core/attempt.h"
#include "core/search_path.h"
#include "framework/widgets/desktop.h"
#include "framework/widgets/file_dialog.h"
#include "framework/widgets/theme.h"
#include <QBuffer>
#include <QFileSystemWatcher>
#include <QImageReader>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPainter>
#include <QTemporaryFile>
#include <QToolButton>
#include <QVBoxLayout>

using namespace theme;

static bool sameContent(const QString &a, const QString &b) {
    QFile first(a), second(b);
    return first.size() == second.size() && first.open(QFile::ReadOnly) && second.open(QFile::ReadOnly) &&
           first.readAll() == second.readAll();
}

QString keepPicture(const QDir &installation, const QString &file, int bytes) {
    const QFileInfo source(file);
    const QString extension = '.' + source.suffix();
    for (int number = 1;; ++number) {
        const QString end = (number > 1 ? QString("-%1").arg(number) : QString()) + extension;
        const QString kept = "jpg/" + big5::fit(source.completeBaseName(), bytes - 4 - int(end.size())) + end;
        const QString target = installation.filePath(kept);
        if (QFileInfo(target) == source) return kept;
        if (!QFile::exists(target)) {
            if (installation.mkpath("jpg") && QFile::copy(file, target)) return kept;
            throw Refusal(text("S圖檔無法複製到 ", "SThe picture can't be copied to ") + target);
        }
        if (sameContent(file, target)) return kept;
    }
}

PictureBox::PictureBox(Shop &shop, int bytes, QWidget *parent)
    : QWidget(parent)
    , m_shop(shop)
    , m_bytes(bytes) {
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(px(6));
    setMinimumSize(px(200), px(150));
    m_choose = button("choose", "folder", text("選擇圖片", "Choose a picture") + " F2", &PictureBox::choose);
    m_remove =
        button("remove", "delete", text("移除圖片", "Remove the picture") + " Del", &PictureBox::remove);
    m_enlarge = button("enlarge", "look", text("放大", "Enlarge") + " +", &PictureBox::enlarge);
    column->addStretch();
    m_typed = new QLineEdit(this);
    m_typed->setObjectName("typed_path");
    m_typed->setPlaceholderText(text("照片檔名", "ImagePath"));
    m_typed->setStyleSheet("padding: 0 2px; min-height: 0"); // no higher than the name that it stands in for
    m_typed->setFocusPolicy(Qt::ClickFocus);
    connect(m_typed, &QLineEdit::textEdited, this, &PictureBox::typed);
    setReadOnly(true);
    setEnlarging(false);
}

QToolButton *PictureBox::button(const char *name, const char *iconName, const QString &tip,
                                void (PictureBox::*press)()) {
    auto *button = new QToolButton;
    button->setObjectName(name);
    button->setProperty("kind", "picker");
    button->setIcon(icon(iconName));
    button->setIconSize({px(20), px(20)});
    button->setToolTip(tip);
    button->setFocusPolicy(Qt::NoFocus);
    static_cast<QVBoxLayout *>(layout())->addWidget(button, 0, Qt::AlignRight);
    connect(button, &QToolButton::clicked, this, press);
    return button;
}

void PictureBox::setReadOnly(bool readOnly) {
    m_choose->setVisible(!readOnly);
    m_remove->setVisible(!readOnly);
    m_typed->setVisible(!readOnly && !m_edit);
    if (m_edit) m_edit->setVisible(!readOnly);
    if (readOnly) delete std::exchange(m_editing, nullptr);
}

void PictureBox::embed() {
    m_edit = button("edit", "edit", text("修改", "Edit"), &PictureBox::edit);
    static_cast<QVBoxLayout *>(layout())->insertWidget(1, m_edit, 0, Qt::AlignRight);
    m_choose->setToolTip(text("新增", "Add") + " F2");
    setMinimumHeight(px(190));
    setReadOnly(m_choose->isHidden());
}

void PictureBox::typed(const QString &path) {
    if (m_bytes > 0 && big5::width(path) > m_bytes) return m_typed->setText(m_path);
    setPath(path);
    emit changed();
}

void PictureBox::takeFrom(const QString &name) {
    QFile file(name);
    if (!file.open(QIODevice::ReadOnly) || QImageReader(name).read().isNull())
        throw Refusal(text("S圖檔無法讀取", "SThe picture can't be read"));
    setPath(file.readAll().toBase64());
    emit changed();
}

/// The desktop's program gets a copy, and what it saves comes back as long as the record is being typed.
void PictureBox::edit() {
    const QImage picture = QImage::fromData(QByteArray::fromBase64(m_path.toLatin1()));
    if (picture.isNull()) return;
    delete std::exchange(m_editing, nullptr);
    auto *watcher = new QFileSystemWatcher(this);
    auto *copy = new QTemporaryFile(QDir::temp().filePath("photo-XXXXXX.bmp"), m_editing = watcher);
    const bool written = copy->open() && picture.save(copy, "BMP") && copy->flush();
    copy->close();
    watcher->addPath(copy->fileName());
    connect(watcher, &QFileSystemWatcher::fileChanged, this, [this, watcher](const QString &file) {
        watcher->addPath(file); // it may have been replaced
        try {
            takeFrom(file);
        } catch (const Refusal &) { // the file is half written; the watcher calls again when it is whole
        }
    });
    if (!written || !openOnDesktop(copy->fileName()))
        m_shop.messages.msgbox(text("S無法開啟編輯圖片的程式", "SNo program edits pictures"));
}

void PictureBox::setEnlarging(bool possible) { m_enlarge->setVisible(possible); }

void PictureBox::setStretched(bool stretched) {
    m_proportions = stretched ? Qt::IgnoreAspectRatio : Qt::KeepAspectRatio;
}

void PictureBox::setPath(const QString &path) {
    m_path = path;
    m_picture = {};
    if (!m_edit) setToolTip(path);
    if (!m_edit && m_typed->text() != path) m_typed->setText(path);
    update();
}

void PictureBox::choose() {
    const auto file =
        chooseFile(this, {text("請選一張圖形檔:", "Choose a picture:"), m_shop.folder.filePath("jpg"),
                          m_edit ? "BMP (*.bmp)" : "JPG (*.jpg *.jpeg)", FileQuestion::Existing,
                          text("選擇", "Select")});
    if (!file) return;
    attempt(m_shop, [&] {
        if (m_edit) return takeFrom(*file);
        setPath(keepPicture(m_shop.folder, *file, m_bytes));
        emit changed();
    });
}

void PictureBox::keyPressEvent(QKeyEvent *event) {
    QToolButton *button = event->key() == Qt::Key_F2       ? m_choose
                          : event->key() == Qt::Key_Delete ? m_remove
                          : event->key() == Qt::Key_Plus   ? m_enlarge
                                                           : nullptr;
    if (button && button->isVisible())
        button->click();
    else
        QWidget::keyPressEvent(event);
}

void PictureBox::remove() {
    setPath({});
    emit changed();
}

/// The room for the picture: the buttons stand beside it, and its file name below.
QRect PictureBox::frame() const {
    return rect().adjusted(0, 0, -m_choose->sizeHint().width() - px(8), -fontMetrics().height() - px(4));
}

void PictureBox::resizeEvent(QResizeEvent *) {
    m_picture = {};
    const QRect room = frame();
    m_typed->setGeometry(room.left(), room.bottom() + 1, room.width(), height() - room.height());
}

void PictureBox::paintEvent(QPaintEvent *) {
    const QRect room = frame();
    if (m_picture.isNull() && !m_path.isEmpty()) {
        QByteArray bytes = m_edit ? QByteArray::fromBase64(m_path.toLatin1()) : QByteArray();
        QBuffer embedded(&bytes);
        QImageReader reader(&embedded);
        if (!m_edit) reader.setFileName(findTyped(m_shop, m_path));
        reader.setAutoTransform(true);
        const bool lies = reader.transformation() & QImageIOHandler::TransformationRotate90;
        const QSize limits = lies ? room.size().transposed() : room.size();
        if (reader.size().isValid()) reader.setScaledSize(reader.size().scaled(limits, m_proportions));
        m_picture = QPixmap::fromImage(reader.read());
    }
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    if (m_picture.isNull()) {
        painter.setPen(colour("line"));
        painter.setBrush(colour("quiet"));
        painter.drawRoundedRect(QRectF(room).adjusted(.5, .5, -.5, -.5), px(4), px(4));
        if (m_path.isEmpty()) {
            icon("picture", "edge").paint(&painter, room.adjusted(0, px(20), 0, -px(20)));
        } else {
            painter.setPen(colour("red"));
            painter.drawText(room, Qt::AlignCenter, text("找不到圖片檔", "The picture is missing"));
        }
    } else {
        QRect place(QPoint(), m_picture.size());
        place.moveCenter(room.center());
        painter.drawPixmap(place, m_picture);
    }
    painter.setPen(colour("soft"));
    if (!m_edit)
        painter.drawText(QRect(room.left(), room.bottom(), room.width(), height() - room.bottom()),
                         Qt::AlignBottom, fontMetrics().elidedText(m_path, Qt::ElideMiddle, room.width()));
    if (!hasFocus()) return;
    painter.setPen(QPen(colour("jade"), 2));
    painter.setBrush(Qt::NoBrush);
    painter.drawRoundedRect(room.adjusted(1, 1, -1, -1), px(4), px(4));
}
