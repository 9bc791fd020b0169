/*
 * Calls functions of makers' libraries that are known only by name at run time. LoadedLibrary
 * finds the function, turns the arguments into machine words, and callWithWords() casts the
 * function to a type with that many parameters. The compiler can't check such a call, so number
 * and kinds of arguments are the caller's duty.
 */
#include "devices/maker_library.h"
#include "base/big5.h"
#include "core/shop.h"
#include <QDir>
#include <QFileInfo>
#include <QLibrary>
#include <array>

namespace {
constexpr size_t mostArguments = 16;

/// Integers and pointers are both passed as one machine word, so that functions differ only in their number
/// of arguments.
using Word = std::intptr_t;
// Ignores its index; it only serves to repeat Word once for each index in the pack.
template<size_t>
using WordAt = Word;

template<size_t... At>
int callWithWords(QFunctionPointer function, const std::vector<Word> &words, std::index_sequence<At...>) {
    return reinterpret_cast<int (*)(WordAt<At>...)>(function)(words[At]...);
}

// Turns the number of words, known only at run time, into a template argument by counting up: 3
// words pass through 0, 1 and 2 to the instance for 3. 17 words throw.
template<size_t Count = 0>
int callWithWords(QFunctionPointer function, const std::vector<Word> &words) {
    if (words.size() == Count) return callWithWords(function, words, std::make_index_sequence<Count>());
    if constexpr (Count < mostArguments)
        return callWithWords<Count + 1>(function, words);
    else
        throw std::logic_error("too many arguments for a maker's library");
}

class LoadedLibrary : public MakerLibrary {
public:
    LoadedLibrary(const QString &name, const QString &folder) : m_name(name) {
        const QString base = QFileInfo(name).completeBaseName();
        // The folder comes first; the bare name leaves the search to the system. QLibrary adds the
        // prefix and suffix of the platform.
        for (const QString &place : {QDir(folder).filePath(base), base}) {
            m_library.setFileName(place);
            if (m_library.load()) return;
        }
        throw DeviceError(QStringLiteral("找不到設備的程式庫 %1,請安裝製造商的驅動程式").arg(name));
    }

    int call(const char *function, const std::vector<Argument> &arguments) override {
        const QFunctionPointer entry = m_library.resolve(function);
        if (!entry)
            throw DeviceError(QStringLiteral("程式庫 %1 沒有 %2,請更新驅動程式").arg(m_name, function));
        // Keeps the encoded texts alive until the function returns, since words holds only their
        // addresses.
        std::vector<QByteArray> texts(arguments.size());
        std::vector<Word> words;
        for (const Argument &argument : arguments) {
            if (const auto *number = std::get_if<int>(&argument)) {
                words.push_back(*number);
            } else if (const auto *text = std::get_if<QString>(&argument)) {
                QByteArray &bytes = texts[words.size()] = big5::encode(*text);
                words.push_back(Word(bytes.data()));
            } else {
                // The caller's own buffer, so that a library can write its answer there. The
                // caller has to size it beforehand.
                words.push_back(Word(std::get<QByteArray *>(argument)->data()));
            }
        }
        return callWithWords(entry, words);
    }

private:
    QString m_name;
    QLibrary m_library;
};
}

std::unique_ptr<MakerLibrary> loadMakerLibrary(const QString &name, const QString &folder) {
    return std::make_unique<LoadedLibrary>(name, folder);
}

std::unique_ptr<MakerLibrary> installedLibrary(const Shop &shop, const QString &name) try {
    return shop.devices.openLibrary(name);
} catch (const DeviceError &error) {
    // The list is kept with the shop's devices, so a second failure for the same name only gives
    // nullptr.
    if (!shop.devices.missingLibraries.contains(name)) {
        shop.devices.missingLibraries << name;
        shop.messages.msgbox("W" + error.text());
    }
    return nullptr;
}
