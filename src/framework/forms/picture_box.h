#pragma once
#include "framework/widgets/desk.h"
#include <QPixmap>
#include <QWidget>

class QLineEdit;
class QToolButton;

/// Brings a picture into the installation's folder jpg and gives the path that a record keeps, at most
/// `bytes` wide. Throws Refusal when it can't be copied.
QString keepPicture(const QDir &installation, const QString &file, int bytes);

/// The picture that a record names, with buttons to choose another, to remove it and to enlarge it, and keys
/// that press them. Its path can be typed, too.
/// A file that is gone is told in its frame.
class PictureBox : public QWidget {
    Q_OBJECT
    Q_PROPERTY(QString path READ path WRITE setPath USER true)
public:
    PictureBox(Shop &shop, int bytes, QWidget *parent = nullptr);

    QString path() const { return m_path; }
    void setPath(const QString &path);
    void setReadOnly(bool readOnly);
    void setEnlarging(bool possible);
    void setStretched(bool stretched); ///< it fills its frame whatever its proportions
    /// From now on the "path" is the picture itself, in base 64, and a further button opens it for editing.
    void embed();

signals:
    void changed(); ///< by the user
    void enlarge();

protected:
    void paintEvent(QPaintEvent *) override;
    void resizeEvent(QResizeEvent *) override;
    void keyPressEvent(QKeyEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *) override { emit enlarge(); }

private:
    QToolButton *button(const char *name, const char *icon, const QString &tip, void (PictureBox::*press)());
    void choose();
    void remove();
    void takeFrom(const QString &file);
    void edit();
    void typed(const QString &path);
    QRect frame() const;

    Shop &m_shop;
    const int m_bytes;
    QString m_path;
    Qt::AspectRatioMode m_proportions = Qt::KeepAspectRatio;
    QPixmap m_picture; ///< scaled to the frame
    QToolButton *m_choose, *m_remove, *m_enlarge;
    QToolButton *m_edit = nullptr; ///< only for an embedded picture
    QLineEdit *m_typed;
    QObject *m_editing = nullptr; ///< waits for what the editing program saves
};
