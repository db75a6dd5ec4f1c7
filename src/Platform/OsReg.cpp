#include "Platform/OsReg.h"

#include <optional>

#include "Base/rtl/EdAssert.h"
#include "Base/rtl/Str.h"
#include "Host/HostText.h"
#include "Platform/Path.h"

namespace {

HostError Change(const OsRegKey& key, const std::function<void(HostRegistry&, const std::string& path)>& change) {
    if (key.hive != HostHive::kUser) return kHostDenied;
    return HostRegistryChange([&](HostRegistry& registry) { change(registry, PathToHost(key.path)); });
}

template <class Value>
std::optional<Value> GetValue(const OsRegKey& key, const char16_t* name) {
    const HostRegistry registry = HostRegistryRead(key.hive);
    auto found = registry.find(PathToHost(key.path));
    if (found == registry.end()) return {};
    auto value = found->second.find(TextToHost(name));
    if (value == found->second.end() || !std::holds_alternative<Value>(value->second)) return {};
    return std::get<Value>(value->second);
}

bool SetValue(const OsRegKey& key, const char16_t* name, const HostRegistryValue& value) {
    return Change(key, [&](HostRegistry& registry, const std::string& path) {
               registry[path][TextToHost(name)] = value;
           }) == kHostOk;
}

}  // namespace

bool OsRegHasKey(const OsRegKey& key) { return HostRegistryRead(key.hive).contains(PathToHost(key.path)); }

bool OsRegCreateKey(const OsRegKey& key) {
    return Change(key, [](HostRegistry& registry, const std::string& path) { registry[path]; }) == kHostOk;
}

HostError OsRegDeleteKey(const OsRegKey& key) {
    HostError result = kHostOk;
    HostError error = Change(key, [&](HostRegistry& registry, const std::string& path) {
        const std::string start = path + '/';      // all keys below this one begin like this
        auto below = registry.lower_bound(start);  // the first of them, if there is any
        bool isParent = below != registry.end() && StrCmpIA(below->first.c_str(), start.c_str(), start.size()) == 0;
        if (isParent)
            result = kHostDenied;
        else if (!registry.erase(path))
            result = kHostNotFound;
    });
    return error ? error : result;
}

void OsRegGetString(const OsRegKey& key, const char16_t* name, size_t size, char16_t* out) {
    EdCheck(name && out && size);
    std::u16string text = TextFromHost(GetValue<std::string>(key, name).value_or(""));
    StrCopyW(out, text.size() < size ? text.c_str() : u"", size);
}

bool OsRegGetDword(const OsRegKey& key, const char16_t* name, uint32_t& out) {
    std::optional<uint32_t> value = GetValue<uint32_t>(key, name);
    out = value.value_or(0);
    return value.has_value();
}

bool OsRegSetString(const OsRegKey& key, const char16_t* name, const char16_t* text) {
    return SetValue(key, name, TextToHost(text));
}
bool OsRegSetDword(const OsRegKey& key, const char16_t* name, uint32_t value) { return SetValue(key, name, value); }

HostError OsRegDeleteValue(const OsRegKey& key, const char16_t* name) {
    HostError result = kHostNotFound;
    HostError error = Change(key, [&](HostRegistry& registry, const std::string& path) {
        auto found = registry.find(path);
        if (found != registry.end() && found->second.erase(TextToHost(name))) result = kHostOk;
    });
    return error ? error : result;
}

void OsRegGetSoftwareString(const char16_t* name, const char16_t* valueName, char16_t* out, size_t size) {
    char16_t path[kPathSize];
    PathJoin(path, u"Software", name, kPathSize);
    OsRegKey everybodys{HostHive::kEverybody, path};
    OsRegGetString(OsRegHasKey(everybodys) ? everybodys : OsRegKey{HostHive::kUser, path}, valueName, size, out);
}
