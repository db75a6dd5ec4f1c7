#include "Host/HostLocale.h"

#include <cstdlib>

// Reads the language of texts, such as "de_AT.UTF-8", from the same variables as the system's own programs, in the same
// order.
HostLocale HostLocaleGet() {
    for (const char* variable : {"LC_ALL", "LC_MESSAGES", "LANG"}) {
        const char* value = getenv(variable);
        if (!value || !*value) continue;
        const std::string whole = value;
        const std::string name = whole.substr(0, whole.find_first_of(".@"));
        const size_t underscore = name.find('_');
        if (underscore == name.npos) return {name, {}};
        return {name.substr(0, underscore), name.substr(underscore + 1)};
    }
    return {};
}
