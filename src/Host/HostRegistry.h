// Settings that must be known before the game's own files are open, such as where it is installed: named values under
// keys like "Software/Quellmark". The user's are a text file in their configuration folder; those for everybody are one
// of the system's, which an administrator writes. Letter case makes no difference in names.
#pragma once

#include <functional>
#include <map>
#include <string>
#include <variant>

#include "Host/HostPath.h"

enum class HostHive { kUser, kEverybody };

struct HostNameOrder {
    bool operator()(const std::string& a, const std::string& b) const;
};
using HostValue = std::variant<std::string, uint32_t>;
using HostKey = std::map<std::string, HostValue, HostNameOrder>;
using HostRegistry = std::map<std::string, HostKey, HostNameOrder>;

HostRegistry HostRegistryRead(HostHive hive);  // empty when there is none

// Changes the user's; several runs can do so at once.
HostError HostRegistryChange(const std::function<void(HostRegistry&)>& change);
