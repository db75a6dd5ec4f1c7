// Where the player is, and how to get elsewhere. A travel takes two servers:
//
//     MsCliRedirect(kind, map)   the login server gives a ticket
//     kMsConnecting              the old game server is left (kMsGameLost, and all services forget the map)
//     kMsTravelEnded             the ticket has opened the connection to the new one, or something has failed
//     kMsMapLoad                 it has told the map; whoever hears this loads it, and the server sends what is there
//
// A game server may also hand the player on by itself. In the field the client keeps a record on the disk with which
// it finds back to its server after a crash.
//
// MsCliDisplay.h has what a mission shows, MsCliLists.h the lists of matches, feats and tournaments, and
// MsCliSummary.h what the login server keeps of a character.
#pragma once

#include <optional>

#include "Client/Mission/MsCliDisplay.h"
#include "Client/Mission/MsCliLists.h"
#include "Const/ConstMission.h"
#include "Engine/Services/MapPoint.h"
#include "Net/Client/GcTravel.h"

void MsCliRegister();
void MsCliStart();  // from now on it hears what the servers' client posts
void MsCliStop();

// What it asks of the services above it. Each fills in its own when it registers.
struct MsCliAbove {
    void (*AcctCliGameBegin)() = [] {};
    void (*GuCliClearOwnGuild)() = [] {};
    void (*GuCliReset)() = [] {};
    uint32_t (*GuCliGetHallValue)() = [] { return 0u; };
    uint32_t (*PyCliGetOwnPartyId)() = [] { return 0u; };
    bool (*PyCliIsEntryPending)() = [] { return false; };
    bool (*PyCliIsEntering)() = [] { return false; };
    bool (*PyCliIsLeader)() = [] { return false; };
    void (*ItCliEnableFileNotify)() = [] {};
};
extern MsCliAbove g_msCliAbove;

// The map.
enum InstanceType : uint32_t {
    kInstanceTown,   // shared by all who come
    kInstanceField,  // of one party, or of the sides of a match
    kInstanceNone,
};
constexpr int32_t kNoDistrict = -1, kNoDistrictLanguage = 18;

uint32_t MsCliGetMapId();      // may be kMapNone, whose type is kMapTypeNone
uint32_t MsCliGetLastMapId();  // that was entered to play, not to watch
InstanceType MsCliGetInstanceType();
int32_t MsCliGetDistrictNumber();
int32_t MsCliGetDistrictLanguage();
uint32_t MsCliGetPlayerNumber();
bool MsCliIsObserving();
bool MsCliHasJoinedGame();
bool MsCliIsCreating();  // a character is being made, and there is no map
// What the server allows on this map: the camera may follow anybody and cut scenes can be framed; and the developers'
// commands, windows and graphs.
bool MsCliAllowsFreeCamera();
bool MsCliAllowsDeveloper();
uint32_t MsCliGetServerValue();  // goes into the character's summary

uint32_t MsCliGetMapType();
uint32_t MsCliGetMapFlags();
uint32_t MsCliGetMapRegionKind();
bool MsCliMapGivesSkills();
bool MsCliMapChatUnrestricted();  // the letters of all languages may be typed
bool MsCliHomeRegionIsChina();    // skills show their second image

// Bit n: campaign n can be played; bit 0: any can.
constexpr uint32_t MsCliGetChapterMask() { return 0x3F; }
constexpr uint32_t MsCliGetMapChapterMask() { return MsCliGetChapterMask(); }
constexpr uint32_t MsCliGetPanelChapterMask() { return MsCliGetChapterMask(); }

// Who plays. Each travel forgets the character's name; the next map tells it again.
const GcId& MsCliGetCharacterKey();
void MsCliSetCharacterKey(const GcId& key);
const char16_t* MsCliGetCharacterName();
void MsCliSetCharacterName(const char16_t* name);
const char16_t* MsCliGetAccountName();
void MsCliSetAccountName(const char16_t* name);

// Travelling.
constexpr uint32_t kRequestKindNone = 17;
uint32_t MsCliRequestKindForMap(uint32_t map, bool isField);  // may be kRequestKindNone: then don't go there
void MsCliRedirect(uint32_t kind, uint32_t map, int32_t region = kGcCurrentRegion, uint32_t value = 0,
                   uint32_t value2 = uint32_t(-1));
void MsCliRequestTravel(uint32_t kind, const GcId& target);  // to somebody, wherever that is
void MsCliRequestReturn(bool isReturning);                   // without a map, as to make a character
void MsCliRetryRequest();                                    // the last of these three again
bool MsCliIsTravelPending();
void MsCliCancelTravel();   // stays where it is
void MsCliCancelConnect();  // leaves the game server as well
SocketAddress MsCliGetServerAddress();

// The way back. A record that is damaged, of another build or older than ten minutes counts as none.
bool MsCliReconnectRecordMatches(const GcId& character);
SocketAddress MsCliGetReconnectAddress();  // zeros: there is none
bool MsCliReconnect();                     // false: there is none
void MsCliDeleteReconnectRecord();

// Telling the server.
void MsCliSendCreateName(const char16_t* name, std::span<const uint8_t, 8> looks);
void MsCliSetLanguage(uint32_t language);        // of texts
void MsCliSetSpeechLanguage(uint32_t language);  // of speech

// Notices of a travel.
struct MsConnecting {
    uint32_t map;
    bool isSameMap;  // from a town into the field that shares its map
    bool notifies;   // false: it is a reconnect
};
constexpr UiEventCode<MsConnecting> kMsConnecting{0x1000010E};
struct MsTravelEnded {
    uint32_t result;  // 0: connected; else a GcError, or what the server says
    SocketAddress address;
    uint32_t value;
};
constexpr UiEventCode<MsTravelEnded> kMsTravelEnded{0x1000010F};
constexpr UiEventCode<uint32_t> kMsGameLost{0x1000010D};  // why; nothing is forgotten yet

// Answer false when the map can't be loaded: its file is thrown away then, to be fetched again.
struct MsMapLoad {
    const char16_t* fileName;
    uint32_t map;
    InstanceType instanceType;
    MapPoint place;
    float facing;  // radians
    uint32_t flags;
};
constexpr UiEventCode<MsMapLoad, bool> kMsMapLoad{0x10000095};
constexpr UiEventCode<std::span<const uint32_t>> kMsSkillImagesArrived{0x10000110};  // their files
constexpr UiEventCode<> kMsMapStateChanged{0x10000089};
constexpr UiEventCode<int32_t> kMsDistrictChanged{0x100000C2};

// Notices of making a character.
constexpr UiEventCode<> kMsCreationReady{0x10000092};
struct MsCharacterCreated {
    GcId id;
    const char16_t* name;
    uint32_t map;
    std::span<const uint8_t> summary;  // at most 64 bytes
};
constexpr UiEventCode<MsCharacterCreated> kMsCharacterCreated{0x10000093};
constexpr UiEventCode<uint32_t> kMsCreationRefused{0x10000094};  // why

// What is only passed on.
constexpr UiEventCode<> kMsAccountChanged{0x10000006};
constexpr UiEventCode<uint32_t> kMsShowCredits{0x10000096};  // of this chapter
constexpr UiEventCode<bool> kMsModeChanged{0x10000097};      // whether it is mode 2
struct MsSummaryDue {
    uint32_t map, unused, value;
};
constexpr UiEventCode<MsSummaryDue> kMsSummaryDue{0x10000098};
