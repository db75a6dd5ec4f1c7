// The player's preferences: the options, the key bindings and the places of the windows. Each preference belongs to a
// scope, which says where it is stored. A change takes effect at once, is reported to the interface, and is saved
// automatically a little later. Call these functions on the game thread, except for PrefsInit.
#pragma once

#include <span>

#include "Const/ConstKey.h"
#include "Engine/Frame/FrNotice.h"

struct FramePlacement;

enum class PrefScope : uint32_t {
    kAccount,    // stored by the login server
    kCharacter,  // stored by the game server, with the character
    kLocal,      // stored on this computer
};

// There are more flags. Those without a name here are named by the code that uses them.
enum PrefFlag : uint32_t {
    kPrefFilterStrictly = 2,  // see PrefGetChatFilterLevel
    kPrefFilterNothing = 3,
    kPrefHideAllianceChat = 4,
    kPrefHideEmotes = 6,
    kPrefHideGuildChat = 7,
    kPrefHideNearbyChat = 8,
    kPrefHideTeamChat = 9,
    kPrefHideTradeChat = 10,
    kPrefDeckShowsAttributes = 11,
    kPrefDeckShowsPool = 12,
    kPrefShowWeaponSet0 = 13,  // 13 to 16: sets 0 to 3
    kPrefShowSkillsInFloaters = 17,
    kPrefShowKoreanRatings = 18,
    kPrefLanguageAudioMatchText = 19,
    kPrefAutoHideUi = 20,
    kPrefMouseActs = 21,
    kPrefMouseInvertVertical = 22,
    kPrefMouseWalks = 23,
    kPrefObserveOverview = 24,
    kPrefOfferConciseText = 37,  // the player hasn't been asked yet about kPrefConciseText
    kPrefPostProcess = 44,
    kPrefRememberAccount = 45,
    kPrefWindowed = 46,
    kPrefNeverChatted = 47,
    kPrefShowLevelPoints = 49,  // reminds the player of the attribute points that came with a new level
    kPrefConciseText = 50,
    kPrefHideEffectTips = 51,
    kPrefHideHotkeyTips = 52,
    kPrefSoundEax = 54,
    kPrefSoundGlobalFocus = 55,
    kPrefSoundHardware3d = 56,
    kPrefTargetInFront = 57,
    kPrefTargetNearest = 58,
    kPrefNameAllInMatches = 59,
    kPrefKeepFarNameTags = 60,
    kPrefVerticalSync = 65,
    kPrefWalkDoubleTap = 66,
    kPrefWarnOnUrlLaunchGeneric = 67,
    kPrefWarnOnUrlLaunchWiki = 68,
    kPrefEscapeKeepsWindows = 69,
    kPrefMarketplaceDelistWarning = 71,     // stored, but nothing reads it
    kPrefMarketplaceOverdraftWarning = 72,  // stored, but nothing reads it
    kPrefSealedChapter = 73,                // 73 to 77: chapters 0 to 4, for sealed decks
    kPrefSoundOptimizeStereo = 78,
    kPrefPortalAuth = 80,        // stored, but nothing reads it
    kPrefDisablePortal = 81,     // stored, but nothing reads it
    kPrefPlayerResolution = 82,  // other players have full textures in towns, too
    kPrefWindowedFullscreen = 83,
    kPrefNoLod = 84,
    kPrefOnlyFriendsWhisper = 85,
    kPrefFlagCount = 86,
};
enum PrefValue : uint32_t {
    kPrefAutoTournPartySort,
    kPrefChatState,
    kPrefChatTab,
    kPrefDistrictLastVisitedLanguage,
    kPrefDistrictLastVisitedRegion,
    kPrefDistrictLastVisitedNonInternationalLanguage,
    kPrefDistrictLastVisitedNonInternationalRegion,
    kPrefFloaterScale,
    kPrefFullscreenGamma,  // in 65536ths, 0 for the usual gamma; applies to windows, too
    kPrefInventoryBag,
    kPrefLanguage,
    kPrefLanguageAudio,
    kPrefLastDevice,  // the graphics chip that was found last; a new one may cause a warning
    kPrefRefresh,
    kPrefScreenSizeX,
    kPrefScreenSizeY,
    kPrefSkillListFilterRarity,  // stored, but nothing reads it
    kPrefSkillListSortMethod,
    kPrefSkillListViewMode,
    kPrefSoundQuality,
    kPrefStorageBagPage,
    kPrefTerritory,
    kPrefTextureLod,
    kPrefTexFilterMode,
    kPrefVolBackground,
    kPrefVolDialog,
    kPrefVolEffect,
    kPrefVolMusic,
    kPrefVolUi,
    kPrefVote,  // the reason that was chosen last for reporting a player
    kPrefWindowPosX,
    kPrefWindowPosY,
    kPrefWindowSizeX,
    kPrefWindowSizeY,
    kPrefSealedSeed,   // decides which skills are in the player's sealed deck
    kPrefSealedCount,  // how many skills of each profession are in it
    kPrefValueCount,
};
enum PrefEnum : uint32_t {
    kPrefCharSortOrder,
    kPrefMultiSample,
    kPrefReflections,
    kPrefShaderQuality,
    kPrefShadowQuality,
    kPrefTerrainQuality,
    kPrefUiScale,
    kPrefEnumCount,
};
enum PrefString : uint32_t { kPrefEmail, kPrefSlotOrder, kPrefSecurityCharacterName, kPrefStringCount };
constexpr uint32_t kPrefStringSize = 256;

void PrefsInit();  // loads the preferences; call it once, at the program's start
// Chooses graphics options that suit the adapter, unless the player has chosen them before. Call it when the graphics
// driver is loaded, and before any preference is set.
void PrefsFillUnsetGraphics();

uint32_t PrefGetFlag(uint32_t flag);
void PrefSetFlag(uint32_t flag, uint32_t value);
uint32_t PrefGetValue(uint32_t index);
// A value out of range is replaced, usually by the lowest one. For some preferences, it ends the program instead.
void PrefSetValue(uint32_t index, uint32_t value);
int32_t PrefGetEnum(uint32_t index);
void PrefSetEnum(uint32_t index, int32_t value);  // a value that isn't allowed becomes the first allowed one
const char16_t* PrefGetString(uint32_t index);
void PrefSetString(uint32_t index, const char16_t* text);
const CommandsByKey& PrefGetKeyBindings();
void PrefSetKeyBindings(const CommandsByKey& bindings);

// How strictly the chat is filtered: 0 not at all, 1 normally, 2 strictly, 3 as required in China.
uint32_t PrefGetChatFilterLevel();
void PrefSetChatFilterLevel(uint32_t level);

// The places of the windows. Most windows have their numbers in the tables that list them, not here.
constexpr uint32_t kPrefOptionsWindow = 68, kPrefPregameOptionsWindow = 69;
constexpr uint32_t kPrefWindowCount = 101;
enum PrefWindowFlags : uint32_t {
    kPrefWindowOpen = 0x01,
    kPrefWindowByForm = 0x02,  // placed by the interface, not by the player
    // The window keeps its distance to these edges of the screen.
    kPrefWindowLeft = 0x04,
    kPrefWindowTop = 0x08,
    kPrefWindowRight = 0x10,
    kPrefWindowBottom = 0x20,
};
struct PrefWindowRecord {
    uint32_t flags;
    float x1, y1, x2, y2;  // the left, top, right and bottom edge, measured as in FramePlacement
};
PrefWindowRecord PrefGetWindow(uint32_t window);
void PrefSetWindow(uint32_t window, const PrefWindowRecord& record);
bool PrefGetWindowOpen(uint32_t window);
void PrefSetWindowOpen(uint32_t window, bool isOpen);
void PrefResetWindow(uint32_t window);
bool PrefIsWindowDefault(uint32_t window);
bool PrefWindowRecordsEqual(const PrefWindowRecord& a, const PrefWindowRecord& b);  // compares whole pixels
FramePlacement PrefWindowToFrame(const PrefWindowRecord& record);
// Returns the window's record, moved to `placement`.
PrefWindowRecord PrefGetWindowMerged(uint32_t window, const FramePlacement& placement);
struct PrefPoint {
    float x, y;
};
// Returns the edges that a frame at `place` should be anchored to, as FrAnchor. On each axis this is the nearer edge,
// or none if the middle is nearer.
uint32_t PrefWindowAnchor(PrefPoint place, PrefPoint size, PrefPoint parentSize);

// Graphics options that suit the adapter.
struct PrefGraphics {
    int32_t reflections;
    int32_t terrainQuality;
    int32_t shadowQuality;
    uint32_t textureLod;
    bool postProcess;
    bool forcedFiltering;  // for kPrefTexFilterMode
};
enum class PrefAdapter { kFirst, kInUse };  // kInUse needs a graphics device
PrefGraphics PrefDetectGraphics(PrefAdapter adapter);

// The preferences of the account and of the character. The servers send them as they were last saved.
void PrefLoadAccount(std::span<const uint8_t> blob);
void PrefLoadCharacter(std::span<const uint8_t> blob);
void PrefsResetRemote();                 // restores the defaults, before another account's preferences are loaded
void PrefsSavePending();                 // at the end of the game: saves now what would be saved later
void PrefsSavePending(PrefScope scope);  // call this before the player logs out or travels

struct PrefChange {
    uint32_t index;
    uint32_t value;
};
struct PrefWindowChange {
    uint32_t index;
    const PrefWindowRecord* record;
};
constexpr UiEventCode<PrefChange> kPrefFlagChanged{0x1000013D};
constexpr UiEventCode<PrefChange> kPrefValueChanged{0x1000013E};
constexpr UiEventCode<PrefWindowChange> kPrefWindowChanged{0x1000013F};

// What the preferences need from the interface and the servers. Functions that are null aren't called.
struct PrefCallbacks {
    void (*setKeyBindings)(const CommandsByKey& bindings) = nullptr;
    void (*saveAccount)(std::span<const uint8_t> blob) = nullptr;
    void (*saveCharacter)(std::span<const uint8_t> blob) = nullptr;
    int32_t (*getHomeRegion)() = nullptr;
};
void PrefSetCallbacks(const PrefCallbacks& callbacks);
