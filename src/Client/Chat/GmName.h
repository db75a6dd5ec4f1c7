// The rules for the names of characters and guilds, and for the letters in chat lines. A check returns the text with a
// # in place of each character that isn't allowed there, so that the edit box can mark it. The server checks again.
#pragma once

#include <span>
#include <string>
#include <string_view>

#include "Base/rtl/Types.h"

// Trims the text, leaves one blank between words, and capitalises each word. Returns false if fewer than two characters
// other than blanks remain.
bool GmNameCollapseSpace(std::u16string& text);

enum class GmNameScript : uint32_t { kSimplifiedChinese, kTraditionalChinese, kLatin, kJapanese, kKorean };
constexpr uint32_t kGmNameScripts = 5;
// The scripts that the player can choose from. The first is the default.
std::span<const GmNameScript> GmNameGetRegionScripts(uint32_t region);
std::span<const GmNameScript> GmNameGetRegionTagScripts(uint32_t region);  // only the region's own script

constexpr uint32_t kGmNameBoxSize = 20;  // the size of an edit box for a character's name, with the terminator

enum class GmNameKind : uint32_t { kCharacter, kGuild, kTag };
enum GmNameFault : uint32_t {
    kGmNameTooLong = 0x01,
    kGmNameTooShort = 0x02,
    kGmNameLacksScript = 0x04,  // contains no letter of the script itself
    kGmNameOneWord = 0x08,
    kGmNameWrongCharacter = 0x10,  // a character that isn't allowed, or not in this place
    kGmNameHasDigits = 0x20,
    kGmNameHasSpaces = 0x40,
};
struct GmNameRules {
    uint32_t faults;            // the faults that the player is warned about
    uint32_t minimum, maximum;  // ideographs and kana count twice
};
GmNameRules GmNameGetRules(GmNameKind kind, GmNameScript script);  // all 0 if the script doesn't exist

struct GmNameVerdict {
    std::u16string marked;
    uint32_t faults;
    uint32_t remaining;  // how much longer the text may become
};
// Text that doesn't fit into `size` characters, including the terminator, is cut off. All names fit into 33.
GmNameVerdict GmNameCheck(GmNameKind kind, GmNameScript script, std::u16string_view text, size_t size = 33);

enum GmChatTextFault : uint32_t {
    kGmChatTextCut = 0x1,
    kGmChatTextUnknownScript = 0x2,
    kGmChatTextForeignScript = 0x8,  // contains a script that isn't used in this region
};
struct GmChatTextVerdict {
    std::u16string marked;
    uint32_t faults;
};
GmChatTextVerdict GmChatTextCheck(std::u16string_view text, size_t size, uint32_t region, bool allowsAll);
