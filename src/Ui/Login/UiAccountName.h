// The names of accounts. They are e-mail addresses, but the services of some countries have names of their own: there
// players type only the first part, and the service is appended.
#pragma once

#include <string>
#include <string_view>

#include "Base/rtl/Types.h"

enum UiAccountNameFlags : uint32_t {
    kUiAccountNameIsShort = 2,  // "ana@example" is enough
    // For the account portal, which allows semicolons, and a backslash in place of the at sign.
    kUiAccountNameIsPortals = 4,
};
bool UiAccountNameAccepts(char16_t letter, uint32_t flags);

enum class UiAccountNameFault : uint32_t {
    kNone,
    kIncomplete,
    kWrongLetter,
    kTooLong,
};
struct UiAccountNameCheck {
    UiAccountNameFault fault;
    std::u16string shown;  // in lower case, with # in place of each invalid character
};
constexpr uint32_t kUiAccountNameSize = 64;  // includes the terminator
UiAccountNameCheck UiAccountNameTest(std::u16string_view name, uint32_t flags);

// The services that players in China choose from. For everybody else, the service depends on the language and the login
// server.
enum class UiTerritory : uint32_t { kInternational = 0, kChina1 = 1, kChina2 = 2 };
UiTerritory UiTerritoryOf(int32_t region);  // a login server's region, or InInstallGetTerritory

// Returns what has to be appended to a name, such as "@korea". May be empty.
std::u16string_view UiAccountNameMissingService(std::u16string_view name, UiTerritory territory);
