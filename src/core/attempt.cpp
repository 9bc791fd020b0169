/*
 * Turns exceptions into messages for the user and technical entries for the log. attempt() runs
 * the steps and passes what they throw to tellProblem(), which shows a Refusal as it is and logs
 * the rest. inWords() picks the wording by the exception's type, from the particular to the
 * general, so the order of its tests matters.
 */
#include "core/attempt.h"
#include "base/text.h"
#include "core/change_log.h"
#include "core/devices.h"
#include <system_error>

namespace {
template<class Kind>
const Kind *as(const std::exception &problem) {
    return dynamic_cast<const Kind *>(&problem);
}

// A StoreError answers for itself. Among the others, whatever isn't a runtime_error counts as the
// program's own fault, such as std::logic_error or std::bad_alloc.
bool isOwnFault(const std::exception &problem) {
    const auto *refused = as<StoreError>(problem);
    return refused ? refused->malformed() : !as<std::runtime_error>(problem);
}
}

QString inWords(const std::exception &problem) {
    // The first character is the kind letter, which tells the message box what to show and isn't
    // part of the words.
    if (const auto *refusal = as<Refusal>(problem)) return refusal->text().mid(1).trimmed();
    if (isOwnFault(problem))
        return text("程式發生錯誤,請洽系統管理員", "The program ran into an error of its own");
    if (const auto *refused = as<StoreError>(problem)) return refused->words();
    if (as<StaleRecord>(problem))
        return text("此筆資料已被其他工作站修改或刪除", "Another station has changed or deleted the record");
    // These and system_error are runtime_errors too. They must be caught before the last line,
    // which would show their technical text to the user.
    if (as<std::range_error>(problem) || as<std::overflow_error>(problem))
        return text("數字太大,請檢查", "A number is too large");
    if (as<std::system_error>(problem))
        return text("作業系統無法完成此動作", "The operating system couldn't do it");
    return QString::fromUtf8(problem.what());
}

void tellProblem(Messages &messages, const DeviceResult &result) {
    if (!result.problem.isEmpty()) messages.msgbox("W" + result.problem);
}

void tellProblem(Messages &messages, ChangeLog *log, const std::exception &problem, const QString &failure) {
    if (const auto *refusal = as<Refusal>(problem)) {
        messages.msgbox(refusal->text());
        return;
    }
    const QString technical = QString::fromUtf8(problem.what());
    qWarning("%s", problem.what());
    if (log) log->insert("錯誤", {}, {}, failure.mid(1).trimmed(), technical);
    if (isOwnFault(problem)) messages.ownFault(technical);
    // The line break is left out when `failure` is just a kind letter: "W" is followed directly by
    // the words.
    messages.msgbox(failure + (failure.size() > 1 ? "\n" : "") + inWords(problem));
}

bool attempt(const Shop &shop, const std::function<void()> &steps, const QString &failure) try {
    steps();
    return true;
} catch (const std::exception &problem) {
    tellProblem(shop.messages, &shop.log, problem, failure);
    return false;
}
