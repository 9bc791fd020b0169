#pragma once
#include "core/shop.h"
#include <functional>

struct DeviceResult;

/// Runs the steps and says whether they went through. When they throw, the user is told:
/// - of a Refusal its own text;
/// - of a std::runtime_error, which is what disks, devices and files do wrong, `failure` and then its words;
/// - of anything else, which is the program's own fault, `failure` and no more than that.
///
/// `failure` begins with its kind letter: "S存檔不成功,請重存!". Technical texts go to the change log and to
/// stderr only.
bool attempt(const Shop &shop, const std::function<void()> &steps, const QString &failure = "W");

/// What attempt() does with a problem, for code that has caught one itself. `log` is nullptr before a shop is
/// open.
void tellProblem(Messages &messages, ChangeLog *log, const std::exception &problem,
                 const QString &failure = "W");

/// Warns of a paper or a drawer that has failed, unless the user has heard of it already.
void tellProblem(Messages &messages, const DeviceResult &result);

/// The problem in words for the user, without a kind letter.
QString inWords(const std::exception &problem);
