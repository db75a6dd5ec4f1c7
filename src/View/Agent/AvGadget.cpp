#include "View/Agent/AvGadget.h"

#include "Base/rtl/Log.h"
#include "Base/rtl/NameKey.h"
#include "Client/Gadget/GdCli.h"
#include "Client/Mission/MsCli.h"
#include "Client/Mission/MsCliDisplay.h"
#include "Const/ConstColor.h"
#include "Const/ConstEffect.h"
#include "Engine/Archive/File.h"
#include "Engine/Map/Map.h"
#include "View/Char/AvChar.h"
#include "View/Marks/AvItem.h"
#include "View/Marks/AvProj.h"

namespace {

constexpr uint32_t kAtRest = NameKey("ideact"), kActivating = NameKey("iactiv"), kLaunching = NameKey("ilaunch");
enum StateFlags : uint32_t { kShowsActivating = 0x2, kShowsResting = 0x4, kLoops = 0x8 };
enum Moment : uint32_t { kOpened, kShot, kArrived };
constexpr uint32_t kCanBeUsed = 0x6;  // a gadget can be used if its type has either of these flags
constexpr uint32_t kColorSlot = 1, kEmblemSlot = 2;

// Returns the flags for ModelPlaySequence. If `isShown` is false, the model takes the final pose at once.
uint32_t PlayFlags(uint32_t stateFlags, bool isShown) {
    return (stateFlags & kLoops ? 0 : uint32_t(kModelPlayOnce)) | (isShown ? 0 : kModelPlayFromEnd | kModelPlayAtOnce);
}

// Returns the model's own texture for this slot, without earlier paint, or null if the model lacks the slot.
Owned<HGrTexture> FreshTexture(HModel model, uint32_t slot) {
    const ModelTextures textures = ModelGetTexture(model, slot);
    HandleCloseSafe(textures.mask);
    if (textures.own) ModelResetTexture(model, slot);
    return Owned(textures.own);
}

}  // namespace

bool AvPaintSideEmblem(HGrTexture texture, uint32_t side) {
    if (!MsCliSideExistsInField(side)) return false;
    const uint32_t index = MsCliMemberFind(side);
    const MsCape* words = MsCliMemberGetGuildDetails(index);
    if (!words) return false;
    const auto cape = std::bit_cast<GuildCape>(*words);
    CpsApplyTexture(texture, kCpsFullSize, MsCliMemberGetTeamValue(index), &cape);
    return true;
}

AvGadgetView::AvGadgetView(AgentId id, uint32_t type)
    : AvAgentView(id, kKind), m_type(type), m_typeFlags(GdCliGetType(type).flags) {
    BuildModel();
}

void AvGadgetView::BuildModel() {
    constexpr uint32_t kStatsLayer = 3;  // only for statistics
    const GadgetType& type = GdCliGetType(m_type);
    const Owned model(ModelCreate(type.modelFile ? FileIdToName(type.modelFile) : u"", Position()));
    SetModel(model);
    ModelSetLayer(model, kStatsLayer);
    if (type.scale != 100) SetScale(float(type.scale) / 100);
    constexpr uint32_t kLastPose = kModelPlayOnce | kModelPlayFromEnd | kModelPlayAtOnce;
    ModelPlaySequence(model, HasOpened() ? kActivating : kAtRest, kLastPose);
    PaintEmblemOrTeamColor();
}

AvMarkStyle AvGadgetView::GetMarkStyle(bool isTarget) const {
    return {isTarget ? 0xFF00FF00 : 0x6000FF00, AvMarkShape::kPulsing};
}

AvDescription AvGadgetView::Describe(bool) {
    return {.name = GdCliGetName(Id()), .color = 0xFFFFFF00, .nearColor = 0xC0FFFF00};
}

void AvGadgetView::Draw(bool isCulled, float seconds, std::vector<HGrModel>& drawn) {
    if (isCulled) return;
    FadeByDistance();
    if (!Alpha()) return;
    ModelUpdate(Model(), &drawn, seconds);
    SetStateFlag(kAvIsDrawn, true);
}

std::optional<AvRank> AvGadgetView::Filter(uint32_t mask) const {
    return m_typeFlags & kCanBeUsed && !m_isUntargetable ? AvAgentView::Filter(mask) : std::nullopt;
}

void AvGadgetView::SetUntargetable(bool isUntargetable) {
    m_isUntargetable = isUntargetable;
    if (!isUntargetable) return;
    SetTargetMark(false);
    SetSecondaryMark(false);
}

void AvGadgetView::SetTeamColor(uint32_t team) {
    m_team = team;
    m_side.reset();
    PaintEmblemOrTeamColor();
}

void AvGadgetView::ShowSideEmblem(uint32_t side) {
    m_team = MsCliMemberGetTeamValue(MsCliMemberFind(side));
    m_side = side;
    PaintEmblemOrTeamColor();
}

void AvGadgetView::PaintEmblemOrTeamColor() {
    Owned texture = FreshTexture(Model(), kEmblemSlot);
    if (texture && m_side && AvPaintSideEmblem(texture, *m_side)) return;
    // Without an emblem, the team's colours take its place. kColorSlot is for models that have no place for emblems.
    if (!texture) texture = FreshTexture(Model(), kColorSlot);
    if (texture && m_team) GrTextureAdjustColor(texture, ConstColorGetTeamColors(m_team));
}

// Opening.

void AvGadgetView::Activate(uint32_t flags) {
    const int32_t index = AvSeqPickIndex(Model(), kActivating);
    if (index != kAvNoSequence)
        ModelPlaySequenceIndex(Model(), uint32_t(index), PlayFlags(flags, flags & kShowsActivating));
    const float openSeconds = AvSeqKeyTime(Model(), index, kAvKeyBlow);
    m_isActivated = true;
    m_timers.Add(
        openSeconds == kAvNever ? 0 : openSeconds, [this] { DropItems(); }, kOpened);
}

void AvGadgetView::Deactivate(uint32_t flags) {
    m_isActivated = false;
    constexpr uint32_t kNameless = 0;
    for (uint32_t id : {kAtRest, kNameless})
        if (const int32_t index = AvSeqPickIndex(Model(), id); index != kAvNoSequence)
            return ModelPlaySequenceIndex(Model(), uint32_t(index), PlayFlags(flags, flags & kShowsResting));
}

// The timer is pending while the gadget opens.
bool AvGadgetView::HasOpened() const { return m_isActivated && !m_timers.Find(kOpened); }

void AvGadgetView::DropItems() {
    for (AgentId item : std::exchange(m_items, {})) AvItemReleaseDrop(item);
}

// Shooting.

void AvGadgetView::Shoot() {
    int32_t index = AvSeqPickIndex(Model(), kLaunching);
    if (index == kAvNoSequence) {
        LogPrintf(kLogProblem, "Gadget lacks launch animation");
        if (!ModelGetSequenceIds(Model()).empty()) index = 0;
    }
    if (index != kAvNoSequence) ModelPlaySequenceIndex(Model(), uint32_t(index), kModelPlayOnce);
    const float shotSeconds = AvSeqKeyTime(Model(), index, kAvKeyBlow);
    if (shotSeconds == kAvNever) LogPrintf(kLogProblem, "Gadget launch animation lacks execute trigger");
    m_timers.Add(
        shotSeconds == kAvNever ? 0 : shotSeconds, [this] { LaunchProjectiles(); }, kShot);
}

void AvGadgetView::QueueProjectile(const AvAction::Launch& launch) {
    m_queuedProjectiles.push_back(launch);
    if (!m_timers.Find(kShot))  // Shoot hasn't been called for the projectile
        m_timers.Add(
            0, [this] { LaunchProjectiles(); }, kShot);
}

void AvGadgetView::LaunchProjectiles() {
    constexpr uint32_t kMuzzle = 0x884E;
    constexpr float kGroundRadius = 5;
    for (const AvAction::Launch& launch : std::exchange(m_queuedProjectiles, {})) {
        const Vec3 target = {launch.target.x, launch.target.y, MapGetAltitude(launch.target, kGroundRadius)};
        // Unlike characters' shots, those of gadgets look the same in China.
        AvProjLaunch({ConstEffectGet(launch.effect).file, GetAnchorPoint(kMuzzle), target, launch.flightTime});
        m_timers.Add(
            launch.flightTime, [this, key = launch.key] { ShowImpacts(key); }, kArrived, launch.key);
    }
}

// Shows an effect of a shot when the projectile arrives. If the server reports the effect after the arrival, the effect
// is shown at once.
void AvGadgetView::QueueImpactOfShot(const AvAction::Impact& impact) {
    const uint32_t key = impact.key;
    m_impacts.push_back(key);
    AvCharGetForWorldEffects().actions.Queue(impact);
    const bool isQueued = std::ranges::count(m_queuedProjectiles, key, &AvAction::Launch::key);
    const bool isFlying =
        m_timers.FindIf([=](const AvTimer& timer) { return timer.type == kArrived && timer.key == key; });
    if (!isQueued && !isFlying)
        m_timers.Add(
            0, [this, key] { ShowImpacts(key); }, kArrived, key);
}

void AvGadgetView::ShowImpacts(uint32_t shotKey) {
    const size_t count = std::erase(m_impacts, shotKey);
    for (size_t i = 0; i < count; ++i) AvCharGetForWorldEffects().actions.FinishImpact(shotKey);
}

// Called before the view is destroyed. Completes the shots, and cancels an opening, as the destructor drops the items.
void AvGadgetView::Flush() {
    while (!m_timers.IsEmpty()) m_timers.FireOrCancelAll([](const AvTimer& timer) { return timer.type != kOpened; });
}
