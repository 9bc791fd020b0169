#pragma once
#include <QWidget>

class QButtonGroup;

/// Radio buttons, one for each value that a field may hold. The first one is chosen at the start.
class OptionGroup : public QWidget {
    Q_OBJECT
    Q_PROPERTY(QString value READ value WRITE setValue USER true)
public:
    /// `choices`: stored value, caption.
    explicit OptionGroup(const std::vector<std::pair<QString, QString>> &choices,
                         Qt::Orientation orientation = Qt::Horizontal);

    QString value() const; ///< empty when none is chosen
    void setValue(const QString &value);
    void setReadOnly(bool readOnly);

signals:
    void chosen(); ///< by the user

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    QButtonGroup *m_buttons;
};
