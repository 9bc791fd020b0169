#pragma once
#include "trade/customers/calls.h"
#include <QWidget>
#include <thread>

class Key;
class MakerLibrary;

/// A key for each telephone line that shows who is calling. The box is asked, and a call is looked up and
/// recorded, by a thread of its own: no scan waits for any of it.
class CallerPanels : public QWidget {
    Q_OBJECT
public:
    CallerPanels(Shop &shop, std::shared_ptr<MakerLibrary> box);

signals:
    /// The cashier takes this call, and its key is free again.
    void taken(const Call &call);

private:
    void listen(std::stop_token stop, MakerLibrary &box, const QString &file, const Settings &settings);
    void tell(const QString &problem);
    void showCall(int line, const std::optional<Call> &call);
    void take(int line);

    struct Line {
        Key *key;
        std::optional<Call> call;
    };
    Shop &m_shop;
    std::vector<Line> m_lines;
    std::jthread m_listener; ///< the last member, so that it ends first
};
