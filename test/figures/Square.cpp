#include "test/figures/Square.h"

#include "Const/ConstKey.h"
#include "Const/ConstText.h"
#include "Engine/Archive/File.h"
#include "Engine/Frame/FrKey.h"
#include "Engine/Frame/FrLayout.h"
#include "Ui/Game/Camera/GmCam.h"
#include "Ui/Game/Common/GmContext.h"
#include "Ui/Game/GmTopic.h"
#include "Ui/Game/GmView.h"
#include "Ui/Kit/UiLook.h"
#include "sample/servers/Common/GameMessages.h"

using namespace GameMessages;

namespace {

constexpr uint32_t kHarbour = 300001, kForms = 96337, kModelEffects = 206255;
constexpr int32_t kCloser = 1;
constexpr Vec2 At(float x, float y) { return {x, y - 600}; }

std::function<void()> s_see;

UserWord SeePicture(const FrameMsg& msg, void* data, void* result) {
    if (msg.code == kFrAfterDraw && s_see) {
        const std::function<void()> see = std::exchange(s_see, nullptr);
        see();
    }
    return FrameDefaultProc(msg, data, result);
}

}  // namespace

Square::Square(HGrDevice device, ImgSize size) {
    MdlSuspendReadiness(true);  // the picture mustn't depend on the disk's speed
    ConstLoad();
    ModelEffectsStartup(kModelEffects);
    Begin(FileIdToName(kHarbour), kField);
    MapSetTerrainBudgetMode(MapTerrainBudget::kAll);

    const EvtWindowSize window = {size.width, size.height};
    EvtDispatchEvent(ServiceState<EvtContext, kPropEvents>::Get(),
                     {EvtType::kWindowSize, true, sizeof window, &window});
    FrameInitialize(device);
    TextCacheSetFiles(0, ConstTextGetFirstFile(0), kConstTextFiles);
    UiRegisterFonts();
    FrameFormLoad(FileIdToName(kForms));
    FrameKeySetBindings(ConstKeyGetTable());
    GmContextCreate();

    SetScene();
    m_view = FrameCreate(kFrRoot, kFrFillsParent, 6, GmViewProc);
    FrameHandlerPush(m_view, SeePicture, 0);
    FrameSubscribe(m_view, kFrAfterDraw);
    GmViewHideHud(kGmHiddenByCinematic, true);
    GmCamZoom(kCloser);
    AvSetAlwaysNameMask(kAvCharacters | kAvNotControlled);
    Live(1.5f);
    Act();
}

Square::~Square() {
    MdlSuspendReadiness(false);
    FrameDestroy(m_view);
    ServiceResetMapState();
    GmContextDestroy();
    FrameShutdown();
}

void Square::SetScene() {
    auto addNpc = [&](AgentId agent, uint32_t model, TextId name, Vec2 at, uint32_t side) {
        Say(kNpcDescribed, {agent, model, 0, 0x64000000, 0, 0, 1, 5, TextEncodeId(name)});
        Tell(Spawn{agent, at, kOwnerNpc + agent, AgKind::kCharacter, side, 0x5}.ToMessage());
    };
    Say(kAgentRemoved, {kOwn});
    Tell(Spawn{kOwn, At(0, 0), kOwnerPlayer + kOwnPlayer, AgKind::kCharacter, kOwnSide, 0x5}.ToMessage());
    Say(kAgentAnnounced, {kOwn, 3});
    AgWorldAdvance(0);
    Dress(kOwn);
    AddDressedPlayer(kCaster, At(200, 120), u"Mira Thorn");
    AddDressedPlayer(kFighter, At(190, -60), u"Tam Reed");
    AddDressedPlayer(kWalker, At(330, 130), u"Dora Wren");
    AddDressedPlayer(kFallen, At(110, 60), u"Finn Ashby");
    addNpc(kWolf, 1352001, 100011, At(190, -130), kFoes);
    addNpc(kGuard, 1350060, 100010, At(300, -200), kOwnSide);
    Equip(kFighter, kEquipMainHand, 1062001, 27);
    Equip(kCaster, kEquipMainHand, 1062005, 26);
    Say(kAttackTiming, {kFighter, 1.4f, 1.f});
    Say(kAgentStatusChange, {kFallen, kStatusDead});
}

void Square::Act() {
    enum Event : uint32_t { kAttackHits = 1, kAttack = 4, kDamage = 16 };
    const Vec2 goal = At(330, -400);
    Say(kAgentMoves, {kWalker, goal.x, goal.y, 0, 0});
    Say(kEventOfTwo, {kAttack, kFighter, kWolf, 0});
    Say(kEvent, {kAttackHits, kFighter, 0});
    Say(kAmountOfTwo, {kDamage, kWolf, kFighter, -0.1f});
}

void Square::Live(float seconds, std::function<void()> see) {
    constexpr uint32_t kMs = 50;
    for (long left = std::lround(seconds * 1000 / kMs); left; --left) {
        if (left == 1) s_see = std::move(see);
        Say(kTick, {kMs});
        Pass(kMs);
    }
}
