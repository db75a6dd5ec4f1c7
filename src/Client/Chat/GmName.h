// What players may call their characters and guilds, and which letters they may chat in. A check gives the text back
// with a # for each character that can't stand there, so that the edit box can mark it. The server checks again.
#pragma once

#include <span>
#include <string>
#include <string_view>

#include "Base/rtl/Types.h"

// Trims, leaves one blank between words and gives each a capital. False: fewer than two other characters remain.
bool GmNameCollapseSpace(std::u16string& text);

enum class GmNameScript : uint32_t { kSimplifiedChinese, kTraditionalChinese, kLatin, kJapanese, kKorean };
constexpr uint32_t kGmNameScripts = 5;
std::span<const GmNameScript> GmNameGetRegionScripts(uint32_t region);     // to choose from, the first by default
std::span<const GmNameScript> GmNameGetRegionTagScripts(uint32_t region);  // the region's own alone

enum class GmNameKind : uint32_t { kCharacter, kGuild, kTag };
enum GmNameFault : uint32_t {
    kGmNameTooLong = 0x01,
    kGmNameTooShort = 0x02,
    kGmNameLacksScript = 0x04,  // has nothing of the script's own characters
    kGmNameOneWord = 0x08,
    kGmNameWrongCharacter = 0x10,  // or one in the wrong place
    kGmNameHasDigits = 0x20,
    kGmNameHasSpaces = 0x40,
};
struct GmNameRules {
    uint32_t faults;            // what the player is told to avoid
    uint32_t minimum, maximum;  // ideographs and kana count twice
};
GmNameRules GmNameGetRules(GmNameKind kind, GmNameScript script);  // all 0 for a script that doesn't exist

struct GmNameVerdict {
    std::u16string marked;
    uint32_t faults;
    uint32_t remaining;  // how much longer it may become
};
// `size` is the room that the caller has for it, with a terminator; more is cut off.
GmNameVerdict GmNameCheck(GmNameKind kind, GmNameScript script, std::u16string_view text, size_t size = 33);

enum GmChatTextFault : uint32_t {
    kGmChatTextCut = 0x1,
    kGmChatTextUnknownScript = 0x2,
    kGmChatTextForeignScript = 0x8,  // isn't written in this region
};
struct GmChatTextVerdict {
    std::u16string marked;
    uint32_t faults;
};
GmChatTextVerdict GmChatTextCheck(std::u16string_view text, size_t size, uint32_t region, bool allowsAll);
