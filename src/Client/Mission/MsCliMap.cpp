// Entering a map, or creating a character instead, and what the server later says about the map.

#include <numbers>

#include "Base/rtl/Log.h"
#include "Client/Agent/Agent.h"
#include "Client/AgentViews.h"
#include "Client/Mission/MsCliContext.h"
#include "Const/ConstEffect.h"
#include "Const/ConstManifest.h"
#include "Download/DnApi.h"
#include "Engine/Archive/File.h"
#include "Engine/Map/Map.h"
#include "Net/Client/GcCharacter.h"
#include "Net/Client/GcGame.h"

namespace {

void SetPlace(uint32_t player, uint32_t map, uint32_t instanceType, uint32_t district, uint32_t language,
              uint32_t observes) {
    MsCliContext& context = MsCliState::Get();
    MsPlace& place = context.visit.place;
    context.playerNumber = player;
    place.map = map;
    place.instanceType = InstanceType(instanceType);
    place.district = int32_t(district);
    place.language = int32_t(language);
    if (observes)
        place.isObserving = true;
    else
        context.lastMap = map;
}

void Enter() {
    MsCliVisit().travel.hasEntered = true;
    MsCliSendReady();
}

bool MsCliMapLoad(uint32_t file, Vec2 point, uint32_t plane, uint32_t facing, uint32_t flags) {
    constexpr float kRadiansPerStep = 2 * std::numbers::pi_v<float> / 255;  // 255 is a full turn, like 0
    bool isLoaded = true;
    FrameBroadcast(kMsMapLoad,
                   {FileIdToName(file), MsCliGetMapId(), MsCliGetInstanceType(), AgLocationAt(point, plane),
                    float(facing) * kRadiansPerStep, flags},
                   isLoaded);
    GcGameSetTimeoutEnabled(!isLoaded);  // once the map is loaded, the server may be silent for a while
    if (isLoaded) return true;
    // The archive may know the file by two ids: its own, and that of its current version.
    if (uint32_t lowest, highest; FileArchiveGetIdRange(nullptr, file, lowest, highest))
        for (uint32_t id : {lowest, highest})
            if (id) FileArchiveRemoveId(nullptr, id);
    MsMsgSend<kMsSendMapFailed>();
    return false;
}

void OnEnter(uint32_t player, uint32_t map, uint32_t instanceType, uint32_t district, uint32_t language,
             uint32_t observes) {
    SetPlace(player, map, instanceType, district, language, observes);
    Enter();
}

void OnLoad(uint32_t file, Vec2 point, uint32_t plane, uint32_t facing, uint32_t flags) {
    if (!GameMsgRequire(MsCliGetMapId() != kMapNone)) return;
    if (MsCliMapLoad(file, point, plane, facing, flags)) MsMsgSend<kMsSendMapLoaded>(GcId{});  // always zeros
}

void OnEnterAndLoad(uint32_t player, uint32_t map, uint32_t instanceType, uint32_t district, uint32_t language,
                    uint32_t observes, uint32_t file, Vec2 point, uint32_t plane, uint32_t facing, uint32_t flags,
                    const char16_t* name) {
    SetPlace(player, map, instanceType, district, language, observes);
    MsCliSetCharacterName(name);
    // Unlike OnEnter and OnLoad, this answers the server only if the map can't be loaded.
    MsCliMapLoad(file, point, plane, facing, flags);
}

void OnArrived() {
    if (MsCliGetInstanceType() == kInstanceTown && !MsCliIsObserving()) MsCliManSendNext();
    MsCliStartReconnectRecord();
    GcGameSetTimeoutEnabled(true);  // from now on the server sends ticks, so silence means that the connection is lost
    // Repeats the login if it was lost in the interruption from which the player returns. After other journeys, a lost
    // login stays lost: another computer may have logged in with the account, and the client would push it out.
    if (MsCliVisit().travel.isWayBack && !MsCliIsTravelPending() && !GcAuthLoggedIn()) GcLoginStart({});
}

void OnPermissions(uint32_t flags) {
    MsCliVisit().place.permissions = flags;
    if (MapIsLoaded() && !MapIsPathDataInSync()) {
        LogPrintf(kLogProblem,
                  "Client pathing data out of sync with server.  You may observe your character 'warping' during "
                  "movement.");
        AgRequestResync();
    }
    FrameBroadcast(kMsPermissionsChanged);
}

void OnDistrict(uint32_t district) {
    MsCliVisit().place.district = int32_t(district);
    FrameBroadcast(kMsDistrictChanged, int32_t(district));
}

void OnServerValue(uint32_t value) {
    g_msCliCallbacks.ItCliEnableFileNotify();  // the message has this second meaning
    MsCliVisit().place.serverValue = value;
}

void OnWeather(uint32_t from, uint32_t to, uint32_t ms) { MapEnvFade(from, to, float(ms) * 0.001f); }

void OnMusic(uint32_t theme) {
    if (theme < kConstMusicThemes) Views().AvSetMusicTheme(theme);
}

void OnFireworks(uint32_t kind) {
    constexpr uint32_t kStop = 2;
    if (kind < kStop) {
        constexpr uint32_t kFiles[] = {kFireworkFlashesFile, kFireworkStarsFile, kFireworkTrailsFile,
                                       kFireworkSoundFile};
        DnRequestFiles(kFiles, kDnFetchFirst);
        auto name = [](uint32_t file) { return std::u16string(FileIdToName(file)); };
        const std::u16string stars = name(kFireworkStarsFile);
        MapEnvStartFireworks({.textures = {name(kFireworkFlashesFile), stars, name(kFireworkTrailsFile), stars},
                              .skyTexture = stars,
                              .sound = name(kFireworkSoundFile),
                              .kind = kind});
    } else if (kind == kStop) {
        MapEnvStopFireworks();
    }
}

void OnEnterCreation() {
    MsCliVisit().travel.isCreatingCharacter = true;
    Enter();
}

void OnCreationReady() {
    GcGameSetTimeoutEnabled(false);  // the server is silent while the player creates the character
    MsMsgSend<kMsSendReadyToCreate>();
    FrameBroadcast(kMsCreationReady);
}

void OnCreated(std::span<const uint8_t, 16> id, const char16_t* name, uint32_t map, std::span<const uint8_t> summary) {
    MsCharacterCreated created = {.name = name, .map = map};
    std::ranges::copy(id, created.id.begin());
    if (summary.size() <= sizeof(GcCharacterInfo::summary)) created.summary = summary;
    FrameBroadcast(kMsCharacterCreated, created);
}

using namespace MsgTable;
using Instance = Below<kInstanceNone + 1, U8>;

constexpr MsgRecvDef kReceives[] = {
    R<369, OnPermissions, U8>,
    R<383, [](auto...) { FrameBroadcast(kMsAccountChanged); }, U8, U8, U8, U8>,
    R<384, MsCliSetCharacterName, Str<20>>,
    R<391, OnCreated, FixedBytes<16>, Str<20>, U16, Bytes<1024>>,
    R<392, OnEnterCreation>,
    R<393, OnCreationReady>,
    R<394, GameMsgToNotice<kMsCreationRefused>, U32>,
    R<395, GameMsgToNotice<kMsShowCredits>, U8>,
    R<396, GameMsgIgnore, U16>,
    R<397, OnArrived>,
    R<398, OnWeather, U16, U16, U32>,
    R<403, [](uint32_t mode) { FrameBroadcast(kMsModeChanged, mode == 2); }, U8>,
    R<404, OnLoad, FileNumber, Sane<Point>, U16, U8, U8>,
    R<408, OnEnter, OwnPlayer, MapId, Instance, U32, U8, U8>,
    R<409, OnMusic, U16>,
    R<418, OnEnterAndLoad, OwnPlayer, MapId, Instance, U32, U8, U8, FileNumber, Sane<Point>, U16, U8, U8, Str<20>>,
    R<424, OnFireworks, U8>,
    R<425, OnServerValue, U32>,
    R<430, OnDistrict, U32>,
    R<431, GameMsgToNotice<kMsCharacterSummaryRequested>, U16, U8, U32>,
};

}  // namespace

void MsCliMapRegister() { GameMsgJoin({}, kReceives); }
