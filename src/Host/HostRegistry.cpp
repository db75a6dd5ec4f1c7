#include "Host/HostRegistry.h"

#include <strings.h>

#include <filesystem>
#include <fstream>

#include "Host/HostFile.h"
#include "Host/HostProcess.h"
#include "Host/HostThread.h"

namespace {

constexpr char kFile[] = "/quellmark/registry";

std::string PathOf(HostHive hive) {
    if (hive == HostHive::kUser) return HostUserFolder(HostFolder::kSettings) + kFile;
    const char* variable = getenv("XDG_CONFIG_DIRS");
    const std::string folders = variable ? variable : "";
    const std::string first = folders.substr(0, folders.find(':'));
    return (first.empty() ? "/etc/xdg" : first) + kFile;
}

std::string Quote(const std::string& text) {
    std::string quoted = "\"";
    for (char c : text) {
        if (c == '"' || c == '\\') quoted += '\\';
        quoted += c == '\n' ? "\\n" : std::string(1, c);
    }
    return quoted + '"';
}

std::string Unquote(const std::string& quoted) {
    std::string text;
    for (size_t i = 1; i < quoted.size() && quoted[i] != '"'; ++i) {
        char c = quoted[i];
        if (c == '\\' && i + 1 < quoted.size()) {
            c = quoted[++i];
            if (c == 'n') c = '\n';
        }
        text += c;
    }
    return text;
}

}  // namespace

bool HostNameOrder::operator()(const std::string& a, const std::string& b) const {
    return strcasecmp(a.c_str(), b.c_str()) < 0;
}

HostRegistry HostRegistryRead(HostHive hive) {
    HostRegistry registry;
    HostRegistryKey* key = nullptr;
    std::ifstream file(PathOf(hive));
    for (std::string line; std::getline(file, line);) {
        size_t equals = line.find('=');
        if (line.starts_with('[') && line.ends_with(']')) {
            key = &registry[line.substr(1, line.size() - 2)];
        } else if (key && equals != line.npos) {
            std::string value = line.substr(equals + 1);
            HostRegistryValue& entry = (*key)[line.substr(0, equals)];
            if (value.starts_with('"'))
                entry = Unquote(value);
            else
                entry = uint32_t(strtoul(value.c_str(), nullptr, 10));
        }
    }
    return registry;
}

HostError HostRegistryChange(const std::function<void(HostRegistry&)>& change) {
    const std::string path = PathOf(HostHive::kUser);
    std::error_code ignored;  // without the folder, HostFileReplace fails below
    std::filesystem::create_directories(std::filesystem::path(HostPathCorrectCase(path)).parent_path(), ignored);

    HostLock* lock;  // null: locks don't work here, so if there are several writers, the last one wins
    HostLockTake("quellmark-registry", kHostNoLimit, lock);
    HostRegistry registry = HostRegistryRead(HostHive::kUser);
    change(registry);
    std::string text;
    for (const auto& [name, key] : registry) {
        text += '[' + name + "]\n";
        for (const auto& [valueName, value] : key) {
            const std::string* string = std::get_if<std::string>(&value);
            text += valueName + '=' + (string ? Quote(*string) : std::to_string(std::get<uint32_t>(value))) + '\n';
        }
        text += '\n';
    }
    HostError error = HostFileReplace(path, {reinterpret_cast<const uint8_t*>(text.data()), text.size()});
    if (lock) HostLockRelease(lock);
    return error;
}
