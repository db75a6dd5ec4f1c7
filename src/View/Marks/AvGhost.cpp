#include "View/Marks/AvGhost.h"

#include <map>

#include "Const/ConstColor.h"
#include "Engine/Map/Map.h"
#include "View/Marks/AvColor.h"
#include "View/Stage/AvManager.h"
#include "View/Stage/AvSequence.h"
#include "View/Stage/AvTimer.h"

namespace {

constexpr uint32_t kStatsLayer = 2;  // only for statistics
constexpr uint32_t kTintedTexture = 0;
constexpr float kAboveWater = 0.5f;

struct Ghost {
    void Update(std::vector<HGrModel>& models, float seconds);
    void Follow(const AvAgentView& view);
    bool StretchFrom(const AvAgentView& view);
    void Turn(const AvAgentView* bound);

    Owned<HModel> model;
    Vec3 position = {};
    Vec2 facing = {1, 0};
    uint32_t flags = 0;
    AgentId boundTo = 0;
    AgentId other = 0;  // where the beam ends, or whom the ghost faces
    uint32_t linkKey = 0;
    bool isBeam = false, facesOther = false;
    bool canBeFound = false;  // by its agent, with AvGhostFind
    bool hasMoved = false, isEnding = false;
    std::function<void()> onEnd;
    AvTimers timers;
};

std::map<uint64_t, Ghost> s_ghosts;  // by number, so the oldest comes first
uint64_t s_lastNumber;

Ghost* Find(AvVfx ghost) {
    const auto found = s_ghosts.find(ghost.number);
    return found == s_ghosts.end() ? nullptr : &found->second;
}

Vec3 PlaceOn(const AvAgentView& view, uint32_t flags) {
    return flags & kAvGhostAtMiddle ? view.Middle() : view.Position();
}

bool Ghost::StretchFrom(const AvAgentView& view) {
    const AvAgentView* target = AvAgentLookup(other);
    if (!target || !target->Has(kAvIsDrawn)) return false;
    const Vec3 from = view.GetAnchorPoint(linkKey), to = target->GetAnchorPoint(linkKey);
    ModelSetEffectParam(model, ModelParam::kFrom, {from.x, from.y, from.z, 0});
    ModelSetEffectParam(model, ModelParam::kTo, {to.x, to.y, to.z, 0});
    return true;
}

void Ghost::Follow(const AvAgentView& view) {
    position = PlaceOn(view, flags);
    if (linkKey && view.Has(kAvIsDrawn) && view.Model()) {
        const bool isStretched = isBeam && StretchFrom(view);  // the model then has both ends of the beam
        position = isStretched ? view.Position() : AvGetLinkPoint(view.Model(), linkKey).value_or(position);
    }
    if (flags & kAvGhostIsWake) position.z = MapGetWaterLevel() - kAboveWater;
    hasMoved = true;
}

void Ghost::Turn(const AvAgentView* bound) {
    if (!facesOther) {
        if (bound) facing = bound->Facing();
    } else if (const AvAgentView* target = AvAgentLookup(other)) {
        facing = MathVec2Normalize({target->Position().x - position.x, target->Position().y - position.y});
        hasMoved = true;
    }
    if (facing == Vec2{}) facing = {1, 0};
}

void Ghost::Update(std::vector<HGrModel>& models, float seconds) {
    const AvAgentView* bound = boundTo ? AvAgentLookup(boundTo) : nullptr;
    if (bound) Follow(*bound);
    Turn(bound);
    if (std::exchange(hasMoved, false)) ModelSetPositionForward(model, position, {facing.x, facing.y, 0});
    ModelUpdate(model, &models, seconds, isEnding ? uint32_t(kModelHideMeshes) : 0);
}

void BeginEnd(AvVfx id) {
    if (const std::function<void()> onEnd = std::exchange(Find(id)->onEnd, nullptr)) onEnd();
    Ghost* ghost = Find(id);
    if (!ghost) return;  // released by `onEnd`
    const float secondsLeft = ModelStopEmitters(ghost->model);
    if (secondsLeft == 0) return AvGhostRelease(id);
    ghost->isEnding = true;
    ghost->timers.Add(secondsLeft, [id] { AvGhostRelease(id); });
}

}  // namespace

AvVfx AvGhostCreate(HModel model, uint32_t sequence, float seconds, const Vec3& position, uint32_t flags) {
    EdCheck(model && !(flags & kAvGhostAtMiddle && flags & kAvGhostIsWake));
    const AvVfx id = {++s_lastNumber};
    Ghost& ghost = s_ghosts[id.number];
    ghost.model.Reset(HandleDuplicate(model));
    ghost.position = position;
    ghost.flags = flags;
    AvGhostPlayTimed(id, sequence, seconds);
    return id;
}

AvVfx AvGhostCreateFromFile(uint32_t file, uint32_t sequence, float seconds, const Vec3& position, uint32_t flags) {
    if (!file || (!(flags & kAvGhostDoesNotWait) && !AvPreloadModelFile(file))) return {};
    const uint32_t soundFlag = flags & kAvGhostIsOwn ? uint32_t(kModelHasImportantSounds) : 0;
    const Owned model(AvCreateEffectModel(file, position, kModelNoImpostor | soundFlag));
    if (!model) return {};
    ModelSetLayer(model, kStatsLayer);
    return AvGhostCreate(model, sequence, seconds, position, flags);
}

AvVfx AvGhostCreateOnAgent(HModel model, uint32_t sequence, float seconds, AgentId agent, uint32_t flags) {
    const AvAgentView* view = AvAgentLookup(agent);
    const Vec3 position = view ? PlaceOn(*view, flags) : Vec3{};
    ModelSetPositionOnly(model, position);
    return AvGhostCreate(model, sequence, seconds, position, flags);
}

void AvGhostBind(AvVfx id, AgentId agent) {
    Ghost* ghost = Find(id);
    if (!ghost) return;
    ghost->boundTo = agent;
    ghost->linkKey = ModelGetAttachKey(ghost->model);
    ghost->canBeFound = ghost->flags & kAvGhostIsWake;
    ghost->hasMoved = true;
}

void AvGhostSetBeamTarget(AvVfx id, AgentId agent) {
    Ghost* ghost = Find(id);
    if (!ghost) return;
    ghost->other = agent;
    ghost->isBeam = ghost->hasMoved = true;
}

void AvGhostFaceAgent(AvVfx id, AgentId agent) {
    Ghost* ghost = Find(id);
    if (!ghost) return;
    ghost->other = agent;
    ghost->facesOther = ghost->hasMoved = true;
}

void AvGhostSetFacing(AvVfx id, Vec2 facing) {
    Ghost* ghost = Find(id);
    if (!ghost) return;
    ghost->facing = facing;
    ghost->facesOther = false;
    ghost->hasMoved = true;
}

void AvGhostSetScale(AvVfx id, float scale) {
    if (Ghost* ghost = Find(id); ghost && scale != 0) ModelSetScale(ghost->model, scale);
}

void AvGhostTint(AvVfx id, uint32_t team) {
    if (Ghost* ghost = Find(id)) AvAdjustModelColor(ghost->model, kTintedTexture, ConstColorGetTeamColors(team));
}

void AvGhostPlay(AvVfx id, uint32_t sequence) {
    if (Ghost* ghost = Find(id)) ModelPlaySequence(ghost->model, sequence);
}

void AvGhostPlayTimed(AvVfx id, uint32_t sequence, float seconds) {
    Ghost* ghost = Find(id);
    if (!ghost) return;
    const ModelSequenceRange found = ModelFindSequences(ghost->model, sequence);
    const uint32_t index = found.count ? found.first : 0;
    uint32_t flags = kModelPlayAtOnce;
    if (seconds == kAvUntilSequenceEnds) {
        seconds = ModelGetSequenceInfo(ghost->model, index).seconds;
        flags |= kModelPlayOnce;
    }
    ModelPlaySequenceIndex(ghost->model, index, flags);
    if (seconds != kAvNever) ghost->timers.Add(seconds, [id] { BeginEnd(id); });
}

void AvGhostSetOnEnd(AvVfx id, std::function<void()> onEnd) {
    if (Ghost* ghost = Find(id)) ghost->onEnd = std::move(onEnd);
}

void AvGhostExpire(AvVfx id, float delay) {
    Ghost* ghost = Find(id);
    if (!ghost) return;
    ghost->canBeFound = false;
    ghost->timers.Add(delay, [id] { BeginEnd(id); });
}

void AvGhostRelease(AvVfx id) {
    Ghost* ghost = Find(id);
    if (!ghost) return;
    AvDeferClose(std::move(ghost->model));  // the model may be in this frame's draw list
    s_ghosts.erase(id.number);
}

bool AvGhostExists(AvVfx id) { return Find(id); }

AvVfx AvGhostFind(AgentId agent) {
    for (const auto& [number, ghost] : s_ghosts)
        if (ghost.canBeFound && ghost.boundTo == agent) return {number};
    return {};
}

size_t AvGhostCount() { return s_ghosts.size(); }

bool AvGhostUpdateAll(std::vector<HGrModel>& models, float seconds) {
    const size_t before = models.size();
    for (auto& [number, ghost] : s_ghosts) ghost.Update(models, seconds);
    return models.size() > before;
}

void AvGhostDestroyAll() { s_ghosts.clear(); }
