#include "View/Cinematic/CiCli.h"

#include "Base/rtl/Log.h"
#include "Client/AgentViews.h"
#include "Client/Service.h"
#include "Download/DnApi.h"
#include "Engine/Map/Map.h"
#include "View/Cinematic/Cinematic.h"

namespace {

using namespace MsgTable;

constexpr size_t kLongestScript = 1 << 20;

// Actors are agents for cinematics only. Scripts refer to them by their ids, so they need no data of their own.
AgOwner CreateActor(AgentId, uint32_t kindValue, uint32_t) {
    if (kindValue != 0) return {};
    return {[](const AgNotifyRecord&) {}};
}

struct CiCliContext {
    CiCliContext() { AgRegisterAgentKind(AgKind::kActor, CreateActor); }

    struct PendingScript {
        std::vector<uint8_t> bytes;
        bool isTooLong = false;
    };
    std::optional<Cinematic> cinematic;
    PendingScript script;
    CinematicView lastView = {{1, 0, 0}, {}};  // the eye needs some distance from the point that it looks at
};
using CiCliState = ServiceState<CiCliContext, kPropCinematics>;

CiCliContext& State() { return CiCliState::Get(); }

// The map, the views and the downloader must hear exactly once that a cinematic begins, and once that it ends.

constexpr bool kHasScript = true, kSendsNotice = true;

void Begin(bool hasScript) {
    if (State().cinematic->HasBegun()) return;
    State().cinematic->Begin();
    MapBeginCinematic();
    Views().AvBeginCinematic();
    FrameBroadcast(kCinematicBegan, hasScript);
    DnSuspendHeldRequests();
}

void End(bool sendsNotice) {
    auto& cinematic = State().cinematic;
    if (!cinematic || !cinematic->HasBegun()) return cinematic.reset();
    cinematic->StopAtNextAdvance();
    cinematic->UndoSoundFades();  // at once: the destructor takes some time for that
    MapEndCinematic();
    Views().AvEndCinematic();
    cinematic.reset();
    if (sendsNotice) FrameBroadcast(kCinematicEnded);
    DnResumeHeldRequests();
}

void EndRunningCinematic() {
    if (!CiCliIsRunning()) return;
    LogPrintf(kLogTrace, "Cinematic already running (map #%d)", MapIsLoaded() ? MapGetMissionId() : 0);
    End(kSendsNotice);
}

// Scripts arrive in pieces, and end with an empty one.
void OnScript(std::span<const uint8_t> piece) {
    EndRunningCinematic();
    CiCliContext::PendingScript& script = State().script;
    if (piece.empty()) {
        State().cinematic.emplace(std::exchange(script, {}).bytes);
    } else if (script.bytes.size() + piece.size() > kLongestScript) {
        LogPrintf(kLogProblem, "Cinematic script is too long");
        script = {.isTooLong = true};
    } else if (!script.isTooLong) {
        script.bytes.insert(script.bytes.end(), piece.begin(), piece.end());
    }
}

void OnBlackScreen(bool isForced) {
    State().script = {};
    OnScript({});  // makes a cinematic without a script
    Begin(!kHasScript);
    if (isForced) FrameBroadcast(kCinematicCantBeSkipped);
}

void OnCharacterToken(uint32_t token, uint32_t agent, const char16_t* name) {
    if (GameMsgRequire(CiCliIsRunning())) State().cinematic->AddCharacterToken(token, agent, name);
}

void OnBegin() {
    if (GameMsgRequire(CiCliIsRunning())) Begin(kHasScript);
}

void OnStartCommandTrack(uint32_t track) {
    if (GameMsgRequire(CiCliIsRunning())) State().cinematic->StartCommandTrack(track);
}

void OnSkipTally(uint32_t wanting, uint32_t players) {
    if (CiCliIsRunning() && State().cinematic->HasBegun()) FrameBroadcast(kCinematicSkipTally, {wanting, players});
}

void OnFinish() {
    if (GameMsgRequire(CiCliIsRunning())) State().cinematic->EndWhenDone();
}

// A cinematic that has begun ends with its next update. One that hasn't begun gets no updates, so it ends here: a map
// may be waiting for that.
void OnStop() {
    if (!CiCliIsRunning()) return;
    if (State().cinematic->HasBegun()) return State().cinematic->StopAtNextAdvance();
    State().cinematic.reset();
    FrameBroadcast(kCinematicEnded);
}

constexpr uint16_t kSkip = 102;
using Sends = SendTable<S<kSkip>>;
constexpr MsgRecvDef kReceives[] = {
    R<255, OnStop>,
    R<256, OnSkipTally, U8, U8>,
    R<257, OnStartCommandTrack, U8>,
    R<258, OnBlackScreen, U8>,
    R<259, OnCharacterToken, U32, U16, Str<80>>,
    R<260, OnBegin>,
    R<261, OnScript, Bytes<1024>>,
    R<262, OnFinish>,
};

}  // namespace

void CiCliRegister() {
    CiCliState::RegisterSlot();
    GameMsgJoin(Sends::kRows, kReceives);
    ServiceAddMapReset(ServiceResetTurn::kCinematics, CiCliReset);
}

void CiCliReset() {
    End(!kSendsNotice);
    State().script = {};
}

bool CiCliIsRunning() { return State().cinematic.has_value(); }

void CiCliRequestSkip() {
    if (CiCliIsRunning()) GameMsgSend<Sends, kSkip>();
}

// After CiCliReset, the game's camera may still call this, and gets the last view.
CinematicView CiCliUpdate(float seconds) {
    CinematicView& last = State().lastView;
    if (!CiCliIsRunning())
        return {.eye = last.eye, .lookAt = last.lookAt, .fieldOfView = kCiFieldOfView, .isOver = true};
    last = State().cinematic->Advance(seconds);
    if (last.isOver) End(kSendsNotice);
    return last;
}
