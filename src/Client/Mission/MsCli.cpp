#include "Client/Mission/MsCliContext.h"
#include "Const/ConstEffect.h"
#include "Platform/Install/InInstall.h"

constinit MsCliCallbacks g_msCliCallbacks;

namespace {

enum Permissions : uint32_t { kAllowsFreeCamera = 2, kAllowsDeveloper = 4 };  // as the server sends them

const MsPlace& Place() { return MsCliVisit().place; }

const MapRecord& Map() {
    static constexpr MapRecord kNowhere;
    return Place().map == kMapNone ? kNowhere : ConstMissionGet(Place().map);
}

}  // namespace

void MsCliRegister() {
    MsCliState::RegisterSlot();
    MsCliTravelRegister();
    MsCliMapRegister();
    MsCliDisplayRegister();
    MsCliSidesRegister();
    MsCliListsRegister();
    MsCliTournRegister();
    MsCliManRegister();
}

uint32_t MsCliGetMapId() { return Place().map; }
uint32_t MsCliGetLastMapId() { return MsCliState::Get().lastMap; }
InstanceType MsCliGetInstanceType() { return Place().instanceType; }
int32_t MsCliGetDistrictNumber() { return Place().district; }
int32_t MsCliGetDistrictLanguage() { return Place().language; }
uint32_t MsCliGetPlayerNumber() { return MsCliState::Get().playerNumber; }
bool MsCliIsObserving() { return Place().isObserving; }
bool MsCliHasJoinedGame() { return MsCliVisit().travel.hasJoined; }
bool MsCliIsCreating() { return MsCliVisit().travel.isCreatingCharacter; }
bool MsCliAllowsFreeCamera() { return Place().permissions & kAllowsFreeCamera; }
bool MsCliAllowsDeveloper() { return Place().permissions & kAllowsDeveloper; }
uint32_t MsCliGetServerValue() { return Place().serverValue; }

uint32_t MsCliGetMapType() { return Map().type; }
uint32_t MsCliGetMapFlags() { return Map().flags; }
uint32_t MsCliGetMapRegionKind() { return Map().regionKind; }
bool MsCliMapGivesSkills() {
    constexpr uint32_t kCampaignWithGivenSkills = 5;
    return Map().campaign == kCampaignWithGivenSkills;
}

bool MsCliMapChatUnrestricted() {
    const MapRecord& map = Map();
    const bool isMatch = map.flags & kMapIsPvp || map.type == kMapTypeGuildBattle;
    return map.type == kMapTypeGuildHall || GcGetCurrentRegion() == kGcAnyRegion ||
           (Place().instanceType == kInstanceField && isMatch);
}

bool MsCliHomeRegionIsChina() { return InIsInChina(GcGetHomeRegion()); }
uint32_t MsCliGetEffectFile(uint32_t effect) {
    const ConstEffect& row = ConstEffectGet(effect);
    return row.chineseFile && MsCliHomeRegionIsChina() ? row.chineseFile : row.file;
}

const GcId& MsCliGetCharacterKey() { return MsCliState::Get().characterKey; }
void MsCliSetCharacterKey(const GcId& key) { MsCliState::Get().characterKey = key; }
const char16_t* MsCliGetCharacterName() { return MsCliVisit().characterName; }
void MsCliSetCharacterName(const char16_t* name) { MsCliVisit().characterName = name; }
const char16_t* MsCliGetAccountName() { return MsCliState::Get().accountName; }
void MsCliSetAccountName(const char16_t* name) { MsCliState::Get().accountName = name; }

void MsCliSendCreateName(const char16_t* name, std::span<const uint8_t, 8> looks) {
    MsMsgSend<kMsSendCreate>(name, looks);
}
