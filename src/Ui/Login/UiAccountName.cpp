#include "Ui/Login/UiAccountName.h"

#include "Base/rtl/CharClass.h"
#include "Engine/Text/Text.h"
#include "Net/Client/GcLogin.h"
#include "Platform/OsLocale.h"

namespace {

bool IsSmallLetter(char16_t c) { return c >= 'a' && c <= 'z'; }

}  // namespace

bool UiAccountNameAccepts(char16_t letter, uint32_t flags) {
    const char16_t c = CharToLower(letter);
    const std::u16string_view signs = flags & kUiAccountNameIsPortals ? u"+-.@_;\\" : u"+-.@_";
    return IsSmallLetter(c) || CharIsDigit(c) || signs.find(c) != signs.npos;
}

UiAccountNameCheck UiAccountNameTest(std::u16string_view name, uint32_t flags) {
    UiAccountNameCheck check = {UiAccountNameFault::kNone, {}};
    const bool isTooLong = name.size() >= kUiAccountNameSize;
    name = name.substr(0, kUiAccountNameSize - 1);

    // The separators that the rest of the name has to contain, in this order. The name mustn't begin with the first.
    std::u16string_view missing = flags & kUiAccountNameIsShort ? u"@" : u"@.";
    char16_t before = 0;
    for (size_t i = 0; i < name.size(); ++i) {
        const char16_t shown = CharToLower(name[i]);
        const char16_t c = shown == '\\' && flags & kUiAccountNameIsPortals ? u'@' : shown;  // what it stands for
        const bool isBeforeAt = missing.starts_with(u'@'), isLast = i + 1 == name.size();
        const bool isSeparator = c == '.' || c == '@', followsSeparator = before == '.' || before == '@';
        const bool isWrongEnd = isLast && !IsSmallLetter(c) && !CharIsDigit(c);
        const bool isTooLate = (c == '+' || c == '@') && !isBeforeAt;  // neither may follow the first at sign
        const bool fits =
            UiAccountNameAccepts(shown, flags) && !isWrongEnd && !isTooLate && !(isSeparator && followsSeparator);
        if (missing.starts_with(c)) {
            missing.remove_prefix(1);
            if (i == 0) check.fault = UiAccountNameFault::kIncomplete;
        }
        if (!fits) check.fault = UiAccountNameFault::kWrongLetter;
        check.shown += fits ? shown : u'#';
        before = c;
    }
    // These two faults matter more than a wrong letter.
    if (isTooLong)
        check.fault = UiAccountNameFault::kTooLong;
    else if (!missing.empty())
        check.fault = UiAccountNameFault::kIncomplete;
    return check;
}

UiTerritory UiTerritoryOf(int32_t region) {
    constexpr int32_t kChina1 = 5, kChina2 = 6;  // regions
    return region == kChina1   ? UiTerritory::kChina1
           : region == kChina2 ? UiTerritory::kChina2
                               : UiTerritory::kInternational;
}

std::u16string_view UiAccountNameMissingService(std::u16string_view name, UiTerritory territory) {
    constexpr struct {
        OsLanguage language;
        int32_t region;  // of the login server
        std::u16string_view service;
    } kServices[] = {{OsLanguage::kKorean, 1, u"@korea"},
                     {OsLanguage::kTraditionalChinese, 3, u"@taiwan"},
                     {OsLanguage::kJapanese, 4, u"@japan"}};
    if (name.find(u'@') != name.npos) return {};
    if (territory == UiTerritory::kChina1) return u"@china1";
    if (territory == UiTerritory::kChina2) return u"@china2";
    for (const auto& row : kServices)
        if (TextGetLanguage() == uint32_t(row.language)) return row.service;
    const int32_t region = GcGetLoginServerRegion();
    for (const auto& row : kServices)
        if (row.region == region) return row.service;
    return {};
}
