// Settings that are needed before the game's own files are open, such as where the game is installed. They are named
// values under keys like "Software/Quellmark". Each user has a text file in the configuration folder. Another one holds
// the settings for everybody; only an administrator can write it. Names ignore case.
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
using HostRegistryValue = std::variant<std::string, uint32_t>;
using HostRegistryKey = std::map<std::string, HostRegistryValue, HostNameOrder>;
using HostRegistry = std::map<std::string, HostRegistryKey, HostNameOrder>;

HostRegistry HostRegistryRead(HostHive hive);  // empty if the file is missing

// Changes the user's settings. Several instances of the program may do this at the same time.
HostError HostRegistryChange(const std::function<void(HostRegistry&)>& change);
