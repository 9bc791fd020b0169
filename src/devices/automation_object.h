#pragma once
#include "core/devices.h"
#include <span>

/// An automation object of Windows, or one of its parts. All functions throw DeviceError.
class AutomationObject {
public:
    using Arguments = std::span<const MakerLibrary::Argument>;

    virtual ~AutomationObject() = default;
    /// The object that a property or method answers with.
    virtual std::unique_ptr<AutomationObject> part(const QString &name, Arguments arguments) = 0;
    virtual void call(const QString &method, Arguments arguments) = 0;
    virtual void set(const QString &property, Arguments value) = 0;
};

/// By the name of its class, "bpac.Document". Throws DeviceError, on other systems than Windows always.
std::unique_ptr<AutomationObject> createAutomationObject(const QString &name);

/// Lets an object be called like a maker's library. The function is the way to a method or property: a step
/// with "()" uses up one argument, and "=" at the end sets a property. Results are dropped.
///     call("LabelFields.Item().Value=", {"goodname", name})
std::unique_ptr<MakerLibrary> asLibrary(std::unique_ptr<AutomationObject> object);
