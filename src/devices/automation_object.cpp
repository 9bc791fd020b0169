/*
 * Lets an automation object be called by dotted ways, as if it were a maker's library; creating
 * such an object here always throws.
 */
#include "devices/automation_object.h"

std::unique_ptr<AutomationObject> createAutomationObject(const QString &name) {
    throw DeviceError(QStringLiteral("標籤軟體的元件 %1 只能在 Windows 上使用,請調整參數").arg(name));
}

namespace {
class ObjectAsLibrary : public MakerLibrary {
public:
    explicit ObjectAsLibrary(std::unique_ptr<AutomationObject> object) : m_object(std::move(object)) {}

    int call(const char *function, const std::vector<Argument> &arguments) override {
        follow(*m_object, function, arguments);
        return 0;
    }

private:
    // Takes one step off the way and follows the rest on the part it leads to.
    // "LabelFields.Item().Value=" with {"goodname", name} gets the part LabelFields, then its part
    // Item with "goodname", then sets Value to name.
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
