#include "Ui/UiWorld.h"

#include "Client/Char/ChCliProgress.h"
#include "Client/Guild/GuCli.h"
#include "Download/DnApi.h"
#include "Engine/Graphics/GrDevice.h"
#include "Engine/Graphics/GrTrans.h"
#include "Engine/Map/Map.h"
#include "Engine/Sound/Sound.h"
#include "Ui/Characters/UiChSummary.h"
#include "Ui/Game/Camera/GmCam.h"
#include "Ui/Kit/UiCamera.h"
#include "View/Agent/AvApi.h"
#include "View/Composite/Cps.h"

namespace {

// Draws the map in all four directions behind the loading screen, because whatever is drawn for the first time is slow.
void DrawUnseen(const GmCamView& view) {
    constexpr float kFieldOfView = 1.3089969f, kFarPlane = 48000;  // the angle is 75 degrees
    const UiViewScope scope;
    GrTransPerspectiveFov(kGrStackProjection, kFieldOfView, kFarPlane);
    ModelSetLodBias(true);  // in full detail
    Vec3 way = view.lookAt - view.eye;
    for (int side = 0; side < 4; ++side) {
        const Vec3 lookAt = view.eye + way;
        GrTransLoadIdentity(kGrStackView);
        GrTransLookAt(kGrStackView, view.eye, lookAt, kModelUp);
        MapRenderView(view.eye, lookAt, kModelUp, nullptr);
        GrDeviceFlush(nullptr);
        way = {-way.y, way.x, way.z};  // a quarter turn
    }
    ModelSetLodBias(false);
}

// Returns the player's guild hall if the character is there, so that the character can return to the hall later. Zeros:
// the character is elsewhere.
GcId OwnHallIfInside() {
    const uint32_t index = GuCliGetOwnGuildIndex();  // 0: the player has no guild
    const GuildClient::Guild* guild = index ? GuCliGetGuild(index) : nullptr;
    const bool isAtHome = MsCliGetMapType() == kMapTypeGuildHall && guild && guild->status >= kGuildStatusHall &&
                          !guild->visitsCurrentHall;
    return isAtHome ? guild->key : GcId{};
}

}  // namespace

bool UiWorldLoad(const MsMapLoad& load) {
    constexpr uint32_t kSoundFadeMs = 500;
    constexpr int32_t kFieldMusic = 0, kTownMusic = 1;  // modes of the music scripts
    DnSetMode(DnMode::kWorld);
    SndStopAll(kSoundFadeMs);
    if (!MapLoadByName(load.fileName) || MapIsStandIn()) {
        MapUnload();
        return false;
    }
    MapSetMissionId(int32_t(load.map));
    SndSetMapMusic(int32_t(load.map));
    SndSetMusicState(load.instanceType == kInstanceTown ? kTownMusic : kFieldMusic);
    AvStartup();
    const Vec4 rect = MapGetRect();
    const Vec2 place = {std::clamp(load.place.x, rect.x, rect.z), std::clamp(load.place.y, rect.y, rect.w)};
    DrawUnseen(GmCamDefaultEye(place, load.facing));
    return true;
}

void UiWorldUnload() {
    CpsSetDefault(nullptr);  // releases the player's character
    if (!MapIsLoaded()) return;
    AvShutdown();
    MapUnload();
}

void UiWorldUpdateAndSendSummary(uint32_t nextMap, uint32_t serverValue) {
    constexpr uint32_t kHeadgearInTowns = 3;  // a bit for ChCliGetOwnFlagBit
    CpsOutfit worn;
    if (!CpsGetEquipmentInfo(nullptr, worn)) return;  // null: the player's character
    GcCharacterInfo listed;  // stays empty for a new character until the login server has stored its first summary
    GcFindCharacter(MsCliGetCharacterName(), listed);
    UiChSummary summary = UiChSummaryRead(listed).value_or(UiChSummary{});

    MsCharacterSummary now = {.map = nextMap, .serverValue = serverValue, .appearance = worn.appearance};
    bool isPlaceToReturnTo = true;
    if (nextMap == kMapNone) {
        now.map = MsCliGetMapId();
        if (now.map == kMapNone) return;
        now.serverValue = MsCliGetServerValue();
        now.guild = OwnHallIfInside();
        isPlaceToReturnTo = MsCliGetInstanceType() != kInstanceField && MsCliGetMapType() != kMapTypeArenaLobby;
    }
    now.campaign = ChCliGetOwnCampaign();
    now.isForArena = ChCliOwnIsForArena();
    now.showsHeadgear = ChCliGetOwnFlagBit(kHeadgearInTowns);
    if (const AgentId own = ChCliGetOwnAgentId(); AvAgentIsKnown(own)) {
        const uint8_t level = AvGetAgentLevel(own);
        now.level = level == kAvNoLevel ? summary.level : level;
        now.secondProfession = AvGetAgentProfessions(own).secondary;
    }
    for (uint32_t i = 0; i < worn.count; ++i)
        now.items.push_back({uint16_t(worn.ids[i]), uint16_t(worn.dyes[i]), uint8_t(worn.tints[i])});

    if (UiChSummaryUpdate(summary, now, isPlaceToReturnTo))
        GcUpdateCharacterData(MsCliGetCharacterName(), MsCliGetCharacterKey(), MsCliSummaryWrite(summary));
}
