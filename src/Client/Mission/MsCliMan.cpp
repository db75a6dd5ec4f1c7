// Downloads the files of maps before they are needed. The server sends a map's manifest when the player is on the way
// there. In towns, the client also requests the manifests that it doesn't have in the current version, one after the
// other.

#include "Client/AgentViews.h"
#include "Client/HasRoom.h"
#include "Client/Mission/MsCliContext.h"
#include "Const/ConstSkill.h"
#include "Download/DnApi.h"
#include "Net/Client/GcGame.h"

namespace {

using namespace MsgTable;

enum Phase : uint32_t { kComposites, kFiles, kPhases };
constexpr size_t kMostPhaseBytes = 1 << 20;
enum FetchKind : uint32_t {
    kToEnter,       // the server waits until the client has these files
    kSoon,          // before other files
    kWhileLoading,  // beside the files for kToEnter; nobody waits for their end
    kToPreload,     // for a map that the player may visit later; see MsCliManSendNext
    kFetchKinds,
};

struct FetchRule {
    uint32_t flags;
    // A fetch cancels a running one of a lower order, and isn't started while one of a higher order runs.
    uint32_t order;
    std::optional<DnWhen> ends;  // when to report the end; none: the end isn't reported
};
// By FetchKind.
constexpr FetchRule kRules[kFetchKinds] = {
    {kDnFetchInterruptible | kDnFetchShowsProgress, 3, DnWhen::kIdle},
    {kDnFetchInterruptible | kDnFetchFirst, 2, DnWhen::kIdle},
    {kDnFetchInterruptible, 3, {}},
    {kDnFetchInterruptible | kDnFetchLast, 1, DnWhen::kArrived},
};

MsManifests& Manifests() { return MsCliVisit().manifests; }
MsManCache& Cache() { return MsCliState::Get().manifestCache; }

// Whether the map counts as up to date after the fetch. A town that the player enters doesn't.
bool IsRemembered(uint32_t kind) {
    return kind == kToPreload || (kind == kToEnter && MsCliGetInstanceType() == kInstanceField);
}

void MsCliManOnDownloaded() {
    const auto fetch = std::exchange(Manifests().fetch, {});
    if (!fetch) return;
    // During a cinematic, the downloads are only interrupted, and the map's files may still be missing.
    if (!DnIsSuspended() && IsRemembered(fetch->kind) && fetch->map < kConstMaps) {
        Cache().MarkUpToDate(fetch->map, fetch->version);
        Cache().Save();
    }
    if (fetch->kind == kToPreload) MsCliManSendNext();
    if (fetch->kind != kToEnter) return;
    if (const auto images = std::exchange(Manifests().skillImagesFound, {}); !images.empty())
        FrameBroadcast(kMsSkillImagesArrived, images);
    MsMsgSend<kMsSendFilesArrived>();
    GcGameSetTimeoutEnabled(true);  // from now on, silence means that the connection is lost
}

// Returns whether a fetch may start now. If a less important one is running, it is cancelled first.
bool MakeWayForFetch(const FetchRule& rule) {
    if (rule.flags & kDnFetchLast && DnIsRestricted()) return false;
    const auto& running = Manifests().fetch;
    if (!running) return true;
    const uint32_t runningOrder = kRules[running->kind].order;
    if (runningOrder < rule.order) MsCliManCancel();
    return runningOrder <= rule.order;
}

void OnManifestPhaseBegins(uint32_t phase) {
    Manifests().phases[phase].clear();
    Manifests().receivingPhase = phase;
}

void OnManifestBytes(std::span<const uint8_t> bytes) {
    if (!GameMsgRequire(Manifests().receivingPhase.has_value())) return;
    std::vector<uint8_t>& phase = Manifests().phases[*Manifests().receivingPhase];
    if (GameMsgRequire(HasRoom(phase, kMostPhaseBytes))) phase.insert(phase.end(), bytes.begin(), bytes.end());
}

// Decodes the ids that have arrived. Returns nothing if they can't be read, or if there were too many.
std::optional<std::vector<uint32_t>> TakePhase(Phase phase) {
    const std::vector<uint8_t> bytes = std::exchange(Manifests().phases[phase], {});
    return HasRoom(bytes, kMostPhaseBytes) ? MsCliManDecode(bytes) : std::nullopt;
}

void OnManifest(uint32_t kind, uint32_t map, uint32_t version) {
    const InstanceType instance = MsCliGetInstanceType();
    if (!GameMsgRequire(instance != kInstanceNone && (map < kConstMaps || !IsRemembered(kind)))) return;
    MsManifests& manifests = Manifests();
    auto files = TakePhase(kFiles);
    const auto composites = TakePhase(kComposites);
    const FetchRule& rule = kRules[kind];
    if (!GameMsgRequire(files && composites) || !MakeWayForFetch(rule)) return;

    // In a town, the player may meet characters of any kind.
    if (kind == kToEnter && instance == kInstanceTown) Views().CpsCollectAllFiles(*files);
    Views().CpsCollectManifestFiles(*composites, *files);
    if (kind != kWhileLoading && instance == kInstanceField)
        for (uint32_t file : *files)
            if (MsCliState::Get().skillImages.contains(file) && !std::ranges::count(manifests.skillImagesFound, file))
                manifests.skillImagesFound.push_back(file);

    manifests.receivingPhase.reset();
    // If the end of the new fetch isn't reported, `fetch` keeps the running one, whose end may have to be reported.
    if (rule.ends || !manifests.fetch) manifests.fetch = {kind, map, version};
    if (kind == kToEnter) GcGameSetTimeoutEnabled(false);  // the server may be silent while it waits for the files
    DnRequestFiles(*files, rule.flags);
    if (rule.ends) DnAddIdleCallback(MsCliManOnDownloaded, *rule.ends);
}

using Versions = Repeat<16, U16, U32>;
void OnVersions(Versions::Type versions) {
    for (auto [map, version] : versions)
        if (!GameMsgRequire(map < kConstMaps)) return;
    for (auto [map, version] : versions) {
        if (Cache().HasVersion(map, version))
            Cache().MarkUpToDate(map, version);
        else if (!std::ranges::count(Manifests().wanted, map))
            Manifests().wanted.push_back(map);
    }
    Cache().Save();
    MsCliManSendNext();
}

// Maps need other files in another language, so after the change no map counts as up to date.
template <MsSend Message>
void ChangeLanguage(uint32_t language) {
    constexpr uint32_t kLastLanguage = 10;
    if (language > kLastLanguage) return;
    if (MsCliHasJoinedGame()) MsMsgSend<Message>(language);
    Cache().ClearUpToDateMaps();
    Cache().Save();
}

constexpr MsgRecvDef kReceives[] = {
    R<405, OnManifestBytes, Bytes<1024>>,
    R<406, OnManifest, Below<kFetchKinds, U8>, U16, U32>,
    R<407, OnManifestPhaseBegins, Below<kPhases, U8>>,
    R<413, OnVersions, Versions>,
};

}  // namespace

MsCliContext::~MsCliContext() { DnRemoveIdleCallback(MsCliManOnDownloaded); }

void MsCliManRegister() { GameMsgJoin({}, kReceives); }

void MsCliManCollectAllSkillImageIds() {
    auto& images = MsCliState::Get().skillImages;
    if (!images.empty()) return;
    for (uint32_t id = 0; id < kConstSkills; ++id)
        for (uint32_t image : {ConstSkillGet(id).image, ConstSkillGet(id).chineseImage})
            if (image) images.insert(image);
}

void MsCliManSendNext() {
    std::deque<uint32_t>& wanted = Manifests().wanted;
    if (wanted.empty()) return MsMsgSend<kMsSendUpToDateMaps>(std::span<const uint8_t>(Cache().UpToDateMaps()));
    MsMsgSend<kMsSendListFiles>(wanted.front());
    wanted.pop_front();
}

void MsCliManCancel() {
    if (!Manifests().fetch) return;
    DnRemoveIdleCallback(MsCliManOnDownloaded);
    DnCancelAll();
    Manifests().fetch.reset();
}

void MsCliManStop() {
    MsCliManCancel();
    Cache().Save();
    Cache() = {};
}

void MsCliSetLanguage(uint32_t language) { ChangeLanguage<kMsSendTextLanguage>(language); }
void MsCliSetSpeechLanguage(uint32_t language) { ChangeLanguage<kMsSendSpeechLanguage>(language); }
