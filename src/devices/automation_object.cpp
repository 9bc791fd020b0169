#include "devices/automation_object.h"

#ifdef Q_OS_WIN
#include <QScopeGuard>
#include <ole2.h>

namespace {
class DispatchObject : public AutomationObject {
public:
    /// Takes over the reference to `object`.
    DispatchObject(const QString &name, IDispatch *object) : m_name(name), m_object(object) {}
    ~DispatchObject() override { m_object->Release(); }

    std::unique_ptr<AutomationObject> part(const QString &name, Arguments arguments) override {
        VARIANT answer = invoke(name, DISPATCH_METHOD | DISPATCH_PROPERTYGET, arguments);
        if (answer.vt == VT_DISPATCH && answer.pdispVal)
            return std::make_unique<DispatchObject>(m_name, answer.pdispVal);
        VariantClear(&answer);
        const QString *field = arguments.empty() ? nullptr : std::get_if<QString>(&arguments[0]);
        throw DeviceError(QStringLiteral("%1 的標籤格式檔沒有 %2").arg(m_name, field ? *field : name));
    }

    void call(const QString &method, Arguments arguments) override {
        VARIANT answer = invoke(method, DISPATCH_METHOD | DISPATCH_PROPERTYGET, arguments);
        VariantClear(&answer);
    }

    void set(const QString &property, Arguments value) override {
        VARIANT answer = invoke(property, DISPATCH_PROPERTYPUT, value);
        VariantClear(&answer);
    }

private:
    static VARIANT variantOf(const MakerLibrary::Argument &argument) {
        VARIANT value{};
        if (const auto *text = std::get_if<QString>(&argument)) {
            value.vt = VT_BSTR;
            value.bstrVal = SysAllocString(text->toStdWString().c_str());
        } else {
            value.vt = VT_I4;
            value.lVal = std::get<int>(argument);
        }
        return value;
    }

    VARIANT invoke(const QString &member, WORD kind, Arguments arguments) {
        std::vector<VARIANT> values; // the last one first
        const auto freeing = qScopeGuard([&] {
            for (VARIANT &value : values) VariantClear(&value);
        });
        for (const auto &argument : arguments) values.insert(values.begin(), variantOf(argument));
        DISPID id = 0, newValue = DISPID_PROPERTYPUT;
        const bool sets = kind == DISPATCH_PROPERTYPUT;
        DISPPARAMS handed{values.data(), sets ? &newValue : nullptr, UINT(values.size()), sets ? 1u : 0u};
        std::wstring name = member.toStdWString();
        LPOLESTR names = name.data();
        VARIANT answer{};
        HRESULT result = m_object->GetIDsOfNames(IID_NULL, &names, 1, LOCALE_USER_DEFAULT, &id);
        if (SUCCEEDED(result))
            result =
                m_object->Invoke(id, IID_NULL, LOCALE_USER_DEFAULT, kind, &handed, &answer, nullptr, nullptr);
        if (FAILED(result))
            throw DeviceError(QStringLiteral("%1 無法執行 %2 (%3)")
                                  .arg(m_name, member, QString::number(quint32(result), 16)));
        return answer;
    }

    QString m_name;
    IDispatch *m_object;
};
}

// Qt has prepared the thread of the windows for such objects.
std::unique_ptr<AutomationObject> createAutomationObject(const QString &name) {
    CLSID kind;
    void *object = nullptr;
    if (FAILED(CLSIDFromProgID(name.toStdWString().c_str(), &kind)) ||
        FAILED(CoCreateInstance(kind, nullptr, CLSCTX_SERVER, IID_IDispatch, &object)))
        throw DeviceError(QStringLiteral("找不到標籤軟體的元件 %1,請先安裝").arg(name));
    return std::make_unique<DispatchObject>(name, static_cast<IDispatch *>(object));
}
#else
std::unique_ptr<AutomationObject> createAutomationObject(const QString &name) {
    throw DeviceError(QStringLiteral("標籤軟體的元件 %1 只能在 Windows 上使用,請調整參數").arg(name));
}
#endif

namespace {
class ObjectAsLibrary : public MakerLibrary {
public:
    explicit ObjectAsLibrary(std::unique_ptr<AutomationObject> object) : m_object(std::move(object)) {}

    int call(const char *function, const std::vector<Argument> &arguments) override {
        follow(*m_object, function, arguments);
        return 0;
    }

private:
    static void follow(AutomationObject &object, const QString &way, AutomationObject::Arguments arguments) {
        const QString step = way.section(u'.', 0, 0), rest = way.section(u'.', 1);
        if (step.endsWith(u'=')) return object.set(step.chopped(1), arguments);
        if (rest.isEmpty()) return object.call(step, arguments);
        const size_t used = step.endsWith("()") && !arguments.empty() ? 1 : 0;
        follow(*object.part(step.section(u'(', 0, 0), arguments.first(used)), rest, arguments.subspan(used));
    }

    std::unique_ptr<AutomationObject> m_object;
};
}

std::unique_ptr<MakerLibrary> asLibrary(std::unique_ptr<AutomationObject> object) {
    return std::make_unique<ObjectAsLibrary>(std::move(object));
}
