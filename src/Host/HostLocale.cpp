#include "Host/HostLocale.h"

#include <algorithm>
#include <cstdlib>

// Reads the language of texts, such as "de_AT.UTF-8", from the same variables as the system's own programs, in the same
// order.
HostLocale HostLocaleGet() {
    for (const char* variable : {"LC_ALL", "LC_MESSAGES", "LANG"}) {
        const char* value = getenv(variable);
        if (!value || !*value) continue;
        std::string name = value;
        name.resize(std::min(name.find_first_of(".@"), name.size()));
        size_t end = std::min(name.find('_'), name.size());
        return {name.substr(0, end), name.substr(std::min(end + 1, name.size()))};
    }
    return {};
}
