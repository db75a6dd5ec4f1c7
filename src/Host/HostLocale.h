// Where the user is at home.
#pragma once

#include <string>

struct HostLocale {
    std::string language;  // "de"
    std::string country;   // "AT"; empty when it isn't said
};
HostLocale HostLocaleGet();
