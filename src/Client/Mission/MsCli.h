// Where the player is, and how to travel. A journey involves two servers:
//
//     MsCliRedirect(kind, map)   the login server gives a ticket
//     kMsConnecting              the client leaves the old game server (kMsGameLost), and all services forget the map
//     kMsTravelEnded             the ticket has opened the connection to the new one, or something has failed
//     kMsMapLoad                 the new server has named the map; the listener loads it, and then the rest arrives
//
// A game server may also send the player to another one by itself. In the field, the client keeps a record on the disk.
// With this, it finds its way back to its server after a crash.
//
// MsCliDisplay.h has what a mission shows, MsCliLists.h the lists of matches, feats and tournaments, and
// MsCliSummary.h the summary of a character that the login server keeps.
#pragma once

#include <optional>

#include "Client/Mission/MsCliDisplay.h"
#include "Client/Mission/MsCliLists.h"
#include "Const/ConstMission.h"
#include "Engine/Services/MapPoint.h"
#include "Net/Client/GcTravel.h"

void MsCliRegister();
void MsCliStart();  // starts handling the network client's messages
void MsCliStop();

// Functions of services that depend on this service. The other services set these pointers when they register, so that
// this service can call them.
struct MsCliCallbacks {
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
extern MsCliCallbacks g_msCliCallbacks;

// The map.
enum InstanceType : uint32_t {
    kInstanceTown,   // shared by all players who come
    kInstanceField,  // for one party, or for the sides of a match
    kInstanceNone,
};
constexpr int32_t kNoDistrict = -1, kNoDistrictLanguage = 18;

uint32_t MsCliGetMapId();      // may be kMapNone, whose type is kMapTypeNone
uint32_t MsCliGetLastMapId();  // the last one that the player entered to play, not to watch
InstanceType MsCliGetInstanceType();
int32_t MsCliGetDistrictNumber();
int32_t MsCliGetDistrictLanguage();
uint32_t MsCliGetPlayerNumber();
bool MsCliIsObserving();
bool MsCliHasJoinedGame();
bool MsCliIsCreating();  // a character is being created, and there is no map
// What the server allows on this map. Free camera: following any character, and switching the black bars of cinematics
// on and off. Developer: the commands, windows and graphs for developers.
bool MsCliAllowsFreeCamera();
bool MsCliAllowsDeveloper();
uint32_t MsCliGetServerValue();  // goes into the character's summary

uint32_t MsCliGetMapType();
uint32_t MsCliGetMapFlags();
uint32_t MsCliGetMapRegionKind();
bool MsCliMapGivesSkills();       // the map provides skills and equipment; the player's own aren't used
bool MsCliMapChatUnrestricted();  // players may type the letters of all languages
bool MsCliHomeRegionIsChina();    // if so, skills show their second image

// The model of a ConstEffect. Some effects have another one in China.
uint32_t MsCliGetEffectFile(uint32_t effect);

// Bit n is set if campaign n, also called a chapter, can be played, and bit 0 if any can be played. Different windows
// have their own masks, but all campaigns can be played everywhere.
constexpr uint32_t MsCliGetChapterMask() { return 0x3F; }
constexpr uint32_t MsCliGetMapChapterMask() { return MsCliGetChapterMask(); }
constexpr uint32_t MsCliGetPanelChapterMask() { return MsCliGetChapterMask(); }

// The character and the account. Each journey clears the character's name, and the next game server sends it again.
const GcId& MsCliGetCharacterKey();
void MsCliSetCharacterKey(const GcId& key);
const char16_t* MsCliGetCharacterName();
void MsCliSetCharacterName(const char16_t* name);
const char16_t* MsCliGetAccountName();
void MsCliSetAccountName(const char16_t* name);

// Travelling.
// Kinds of requests to the login server. For a map, MsCliRequestKindForMap returns the kind.
constexpr uint32_t kRequestKindHome = 1, kRequestKindHall = 2, kRequestKindNone = 17;
uint32_t MsCliRequestKindForMap(uint32_t map, bool isField);  // kRequestKindNone: players can't travel there
// District 0 and language -1 stand for any.
void MsCliRedirect(uint32_t kind, uint32_t map, int32_t region = kGcCurrentRegion, uint32_t district = 0,
                   uint32_t language = uint32_t(-1));
void MsCliRequestTravel(uint32_t kind, const GcId& target);  // to a player or a guild's hall, wherever it is
// Asks for a server without naming a map, to create a character. The new game server receives `isReturning`. Despite
// its name, the interface sets it if the character is made for the arenas.
void MsCliRequestReturn(bool isReturning);
void MsCliRetryRequest();  // repeats the last of the three requests above
bool MsCliIsTravelPending();
void MsCliCancelTravel();   // the player stays on this map
void MsCliCancelConnect();  // also leaves the game server
SocketAddress MsCliGetServerAddress();

// Reconnecting after a crash. A record that is damaged, from another build or older than ten minutes counts as missing.
bool MsCliReconnectRecordMatches(const GcId& character);
SocketAddress MsCliGetReconnectAddress();  // zeros: there is no record
bool MsCliReconnect();                     // false: there is no record
void MsCliDeleteReconnectRecord();         // another character's record stays

// Messages to the server.
void MsCliSendCreateName(const char16_t* name, std::span<const uint8_t, 8> looks);
void MsCliSetLanguage(uint32_t language);  // the language of texts
void MsCliSetSpeechLanguage(uint32_t language);

// Notices about a journey.
struct MsConnecting {
    uint32_t map;
    bool isSameMap;     // from a town into the field that shares its map
    bool isNewJourney;  // false: the client reconnects after a crash or a lost connection
};
constexpr UiEventCode<MsConnecting> kMsConnecting{0x1000010E};
struct MsTravelEnded {
    uint32_t result;  // 0: connected; otherwise a GcError or the server's own code
    SocketAddress address;
    uint32_t value;  // from the login server's ticket; not 0: the player was on the way back to an earlier map
};
constexpr UiEventCode<MsTravelEnded> kMsTravelEnded{0x1000010F};
constexpr UiEventCode<uint32_t> kMsGameLost{0x1000010D};  // the reason; the services still know the map

// Asks the listener to load the map. If it answers false, the map's file is deleted, and has to be downloaded again.
struct MsMapLoad {
    const char16_t* fileName;
    uint32_t map;
    InstanceType instanceType;
    MapPoint place;
    float facing;    // radians
    uint32_t flags;  // for the game's window, such as kGmViewBeginsInCinematic
};
constexpr UiEventCode<MsMapLoad, bool> kMsMapLoad{0x10000095};
constexpr UiEventCode<std::span<const uint32_t>> kMsSkillImagesArrived{0x10000110};  // the images' files
constexpr UiEventCode<> kMsPermissionsChanged{0x10000089};
constexpr UiEventCode<int32_t> kMsDistrictChanged{0x100000C2};

// Notices about the creation of a character.
constexpr UiEventCode<> kMsCreationReady{0x10000092};
struct MsCharacterCreated {
    GcId id;
    const char16_t* name;
    uint32_t map;
    std::span<const uint8_t> summary;  // at most 64 bytes
};
constexpr UiEventCode<MsCharacterCreated> kMsCharacterCreated{0x10000093};
constexpr UiEventCode<uint32_t> kMsCreationRefused{0x10000094};  // the reason

// The server's messages that this service only passes on to the windows.
constexpr UiEventCode<> kMsAccountChanged{0x10000006};
constexpr UiEventCode<uint32_t> kMsShowCredits{0x10000096};  // the chapter whose credits are shown
constexpr UiEventCode<bool> kMsModeChanged{0x10000097};      // true: the server has chosen mode 2

struct MsCharacterSummaryRequest {  // the server wants a new MsCharacterSummary with these values
    uint32_t map, unused, serverValue;
};
constexpr UiEventCode<MsCharacterSummaryRequest> kMsCharacterSummaryRequested{0x10000098};
