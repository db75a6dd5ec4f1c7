// The user's language and country.
#pragma once

#include <string>

struct HostLocale {
    std::string language;  // "de"; empty if unknown
    std::string country;   // "AT"; empty if unknown
};
HostLocale HostLocaleGet();
