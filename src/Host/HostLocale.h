// The user's language and country.
#pragma once

#include <string>

struct HostLocale {
    std::string language;  // a code such as "de"
    std::string country;   // a code such as "AT"; empty if the country isn't known
};
HostLocale HostLocaleGet();
