/*
 * Shows incoming telephone calls on one key for each line. A thread of its own asks the caller box
 * about the lines, pausing a second between rounds, identifies and records a call, and queues the
 * result to the window's thread, where showCall updates the key. A click on the key then hands the
 * call on through `taken`. The thread reads only the size of m_lines; keys and calls in it belong
 * to the window's thread.
 */
#include "pos/caller_panels.h"
#include "core/attempt.h"
#include "core/numbers.h"
#include "devices/caller_box.h"
#include "framework/widgets/hot_key.h"
#include "framework/widgets/key.h"
#include "framework/widgets/theme.h"
#include <QBoxLayout>
#include <condition_variable>

CallerPanels::CallerPanels(Shop &shop, std::shared_ptr<MakerLibrary> box) : m_shop(shop) {
    auto *row = new QHBoxLayout(this);
    row->setContentsMargins(0, 0, 0, 0);
    row->setSpacing(theme::px(6));
    const int count = std::min(shop.settings.number(Setting::cid_line_count), caller_box::mostLines);
    for (int line = 0; line < count; ++line) {
        auto *key = new Key({});
        key->setObjectName(QString("call%1").arg(line + 1));
        key->setCheckable(true);
        key->setFixedHeight(theme::px(52));
        setHotKey(key, QKeySequence(QString("Ctrl+%1").arg(line + 1)));
        connect(key, &Key::clicked, this, [this, line] { take(line); });
        row->addWidget(key);
        // The entry must exist before showCall, which finds the key by its index.
        m_lines.push_back({key, {}});
        showCall(line, {});
    }
    // Started last, because the thread reads the size of m_lines, which must not change any more.
    // Box, file name and settings are copied into the thread: the library stays loaded while it
    // runs, and later changes of the shop's settings don't reach it.
    m_listener = std::jthread([this, box, file = shop.store.file(), settings = shop.settings](
                                  std::stop_token stop) { listen(stop, *box, file, settings); });
}

/// Runs in a thread of its own, with its own connection to the store.
void CallerPanels::listen(std::stop_token stop, MakerLibrary &box, const QString &file,
                          const Settings &settings) {
    // Opened with the first call; if that fails it stays empty and the next call tries again.
    std::optional<Store> store;
    std::mutex mutex;
    std::condition_variable_any pause;
    std::unique_lock lock(mutex);
    while (!stop.stop_requested()) {
        for (int line = 0; line < int(m_lines.size()); ++line) {
            // Tells the handler how far things got. Still empty, the box itself failed and the
            // thread ends; otherwise the call is shown even though it couldn't be identified or
            // recorded.
            std::optional<Call> call;
            try {
                const auto telephone = caller_box::takeCall(box, line);
                if (!telephone) continue;
                call = Call{*telephone, {}, {}};
                if (!store) store.emplace(file);
                call = identifyCall(*store, *telephone);
                recordCall(*store, settings, m_shop.clock.now(), *call);
            } catch (const std::exception &problem) {
                tell((call ? "來電未能記錄:" : "來電顯示已停止:") + inWords(problem));
                if (!call) return;
            }
            QMetaObject::invokeMethod(
                this, [=, this] { showCall(line, call); }, Qt::QueuedConnection);
        }
        // The mutex guards no data; the wait merely needs one. A condition that is never true
        // makes this a plain pause, which a stop request cuts short.
        pause.wait_for(lock, stop, std::chrono::seconds(1), [] { return false; });
    }
}

/// Shows the problem in the status line: a box would stand in the way of the next scan.
void CallerPanels::tell(const QString &problem) {
    QMetaObject::invokeMethod(
        this, [=, this] { m_shop.messages.msgbox("C" + problem); }, Qt::QueuedConnection);
}

void CallerPanels::showCall(int line, const std::optional<Call> &call) {
    Key &key = *m_lines[size_t(line)].key;
    m_lines[size_t(line)].call = call;
    // The key can be used only while a call waits on it, on which take relies. A call without a
    // number counts as one too.
    key.setEnabled(call.has_value());
    key.setChecked(call.has_value());
    key.setText(!call                       ? QString("外線 %1").arg(line + 1)
                : call->telephone.isEmpty() ? "未顯示號碼"
                                            : call->telephone);
    key.setHint(call && call->customer
                    ? call->customer["ctmname"].text() + ' ' + call->customer["ctmno"].text()
                    : QString("Ctrl %1").arg(line + 1));
}

void CallerPanels::take(int line) {
    // Copied, since showCall below clears the stored call before `taken` is emitted.
    const Call call = *m_lines[size_t(line)].call;
    if (numberIsTyped(m_shop.settings, Document::Call)) {
        // The click has toggled the checkable key, so this sets it back; the call stays on its
        // line and can be taken later.
        showCall(line, call);
        m_shop.messages.msgbox("S記錄單號要設定為流水號");
        return;
    }
    showCall(line, {});
    emit taken(call);
}
