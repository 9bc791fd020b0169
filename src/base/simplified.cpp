/*
 * Converts between traditional and simplified Chinese with ICU's transliterators. Each direction
 * builds its Mapping at the first call and keeps it until the program ends. When building throws,
 * the static stays unset and the next call tries again.
 */
#include "base/simplified.h"
#include <memory>
#include <stdexcept>
#include <unicode/translit.h>

namespace {
class Mapping {
public:
    explicit Mapping(const char *name) {
        UErrorCode error = U_ZERO_ERROR;
        m_rules.reset(icu::Transliterator::createInstance(name, UTRANS_FORWARD, error));
        if (U_FAILURE(error)) throw std::runtime_error("系統沒有繁簡對照表");
    }
    QString operator()(const QString &text) const {
        // QString and ICU both hold UTF-16, so the text is copied without decoding. The mapping
        // works in place and may change the length, hence mapped.length() below.
        icu::UnicodeString mapped(reinterpret_cast<const char16_t *>(text.utf16()), int(text.size()));
        m_rules->transliterate(mapped);
        return QString::fromUtf16(mapped.getBuffer(), mapped.length());
    }

private:
    std::unique_ptr<icu::Transliterator> m_rules;
};
}

QString big2gb(const QString &text) {
    static const Mapping mapping("Traditional-Simplified");
    return mapping(text);
}

QString gb2big(const QString &text) {
    static const Mapping mapping("Simplified-Traditional");
    return mapping(text);
}
