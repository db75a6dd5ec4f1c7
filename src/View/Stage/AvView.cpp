#include "View/Stage/AvView.h"

#include <numbers>

#include "Base/rtl/Assign.h"
#include "Const/ConstFont.h"
#include "Const/ConstSkill.h"
#include "Engine/Archive/File.h"
#include "Engine/Map/Map.h"
#include "Engine/Model/ModelArrival.h"
#include "View/Stage/AvManager.h"

namespace {

constexpr float kNearDistance = 1500;
constexpr float kFadeBegins = 4750;
constexpr uint32_t kFigureBounds = 1;  // for ModelGetBounds: the body of a character

HGrTexture s_ring, s_turningRing;

HMapOverlay CreateMark(AvMarkShape shape, float radius) {
    using enum MapOverlayParam;
    auto create = [=](std::initializer_list<MapOverlayLayer> layers,
                      std::initializer_list<MapOverlayLayerParam> params) {
        HMapOverlay mark = MapOverlayCreate(layers, radius);
        MapOverlaySetLayerParams(mark, params);
        return mark;
    };
    constexpr uint32_t kPulses = kMapOverlayIsColored | kMapOverlayPulsesSize;
    if (shape == AvMarkShape::kTurning)
        return create({{s_turningRing, kMapOverlayIsColored | kMapOverlayRotates}},
                      {{0, kRotationSpeed, std::numbers::pi_v<float> / 4}});
    if (shape == AvMarkShape::kPulsing)  // two rings in turn: the second is a second late, which is half a pulse
        return create({{s_ring, kPulses}, {s_ring, kPulses}}, {{0, kSizeDepth, 0.25f},
                                                               {0, kSizeFrequency, 0.5f},
                                                               {1, kSizeDepth, 0.25f},
                                                               {1, kSizeFrequency, 0.5f},
                                                               {1, kSizePhase, 1}});
    return create({{s_ring, kMapOverlayIsColored}}, {});
}

// How the name over an agent appears, given the view's flags.
struct NameState {
    explicit NameState(uint32_t flags) {
        const bool isWanted = flags & (kAvIsSingledOut | kAvIsHovered | kAvIsAlwaysNamed);
        const bool isNamedAsNear = flags & kAvIsNear && flags & kAvIsNamedWhenNear && !(flags & kAvIsGreyed);
        isShown = !(flags & kAvIsUndecorated) && (isWanted || isNamedAsNear);
        isOnlyNear = isShown && !isWanted;
        isGreyed = flags & kAvIsGreyed;
        sortKey = flags & kAvIsHighlighted ? -4 : flags & kAvIsTarget ? -5 : -6;
    }
    bool operator==(const NameState&) const = default;

    bool isShown, isOnlyNear, isGreyed;
    int32_t sortKey;  // names with a higher key are on top
};

// Raises or lowers a horizontal direction, so that it is at right angles to the ground's normal.
Vec3 TiltAlongGround(const Vec3& horizontal, const Vec3& normal) {
    return {-horizontal.x * normal.z, -horizontal.y * normal.z, horizontal.x * normal.x + horizontal.y * normal.y};
}

Vec2 HeadingOf(AgentId agent) {
    const Vec2 heading = AgGetAgentFacing(agent);
    return heading == Vec2{} ? Vec2{1, 0} : heading;
}

}  // namespace

void AvRingsStartup() {
    constexpr uint32_t kRing = 9089, kTurningRing = 9091;
    s_ring = GrTextureLoad(FileIdToName(kRing), kGrTextureHasOneLevel);
    s_turningRing = GrTextureLoad(FileIdToName(kTurningRing), kGrTextureHasOneLevel);
}

void AvRingsShutdown() {
    for (HGrTexture* texture : {&s_ring, &s_turningRing}) HandleCloseSafe(std::exchange(*texture, nullptr));
}

AvAgentView::AvAgentView(AgentId id, AvKind kind) : m_id(id), m_kind(kind) {
    if (!AvAgentsShown()) m_flags |= kAvIsUndecorated;
    if (!AgAgentExists(id)) return;
    const AgLocation location = AgGetAgentLocation(id);
    m_position = {location.x, location.y, 0};
    m_plane = location.plane;
    m_velocity = AgGetAgentVelocity(id);
    m_facing = HeadingOf(id);
    m_facingAngle = std::atan2(m_facing.y, m_facing.x);
}

AvAgentView::~AvAgentView() {
    if (NameState(m_flags).isShown) FrameBroadcast(kAvNameHidden, m_id);
}

// Following the agent.

void AvAgentView::Update(float seconds) {
    if (m_model && ModelMissingFilesArrived(m_model)) RebuildModel();
    if (AgAgentExists(m_id)) {  // the agent may be removed a little earlier than its view
        const bool hasTurned = TurnToHeading(seconds);
        if (FollowLocation() || hasTurned) PlaceModel();
    }
    SetStateFlag(kAvIsNear, Vec3LengthSquared(m_position - AvGetFocusPoint()) < kNearDistance * kNearDistance);
    if (m_mark) MapOverlayUpdate(m_mark, Location(), m_facing);
}

bool AvAgentView::TurnToHeading(float seconds) {
    // In radians per second. The more an agent still has to turn, the faster it does.
    constexpr float kLeastSpeed = 5, kSpeedByAngle = 20 / std::numbers::pi_v<float>;
    m_flags &= ~(kAvTurnsLeft | kAvTurnsRight);
    const Vec2 heading = HeadingOf(m_id);
    if (heading == m_facing) return false;

    const float wanted = std::atan2(heading.y, heading.x), rest = AvWrapAngle(wanted - m_facingAngle);
    if (std::abs(rest) < kMathDegree) {
        m_facing = heading;
        m_facingAngle = wanted;
    } else {
        const float speed = std::max(kLeastSpeed, std::abs(rest) * kSpeedByAngle);
        const float step = std::min(seconds * speed, std::abs(rest));
        m_facingAngle = AvWrapAngle(m_facingAngle + std::copysign(step, rest));
        m_facing = {std::cos(m_facingAngle), std::sin(m_facingAngle)};
    }
    m_flags |= rest > 0 ? kAvTurnsLeft : kAvTurnsRight;
    return true;
}

bool AvAgentView::FollowLocation() {
    const AgLocation location = AgGetAgentLocation(m_id);
    if (location.Place() != Location().Place()) {
        m_velocity = (AgGetAgentVelocity(m_id) + m_velocity) * 0.5f;
    } else {
        const bool hasJustStopped = Assign(m_velocity, {});
        const bool isOnTerrain = !m_plane && !location.plane;  // on a prop, the ground may still be unknown
        if (!hasJustStopped && isOnTerrain) return false;      // nothing has changed since the last frame
    }
    m_plane = location.plane;
    m_position = {location.x, location.y, m_position.z};
    m_position.z = QueryGround();
    return true;
}

// The prop on which the agent stands may not be loaded yet, so a failed query on a prop is repeated.
float AvAgentView::QueryGround() {
    const bool mustRepeat = m_plane && Has(kAvGroundIsUnknown);
    if (Location() == m_ground.point && !mustRepeat) return m_ground.z;
    const float footRadius = Radius() / 4;
    float altitude;
    Vec3 normal;
    m_flags |= kAvGroundIsUnknown;
    if (MapQueryAltitude(Location(), altitude, footRadius, &normal)) {
        m_ground = {Location(), altitude - 1, normal};  // a little above the ground, since z points down
        m_flags &= ~kAvGroundIsUnknown;
    }
    return m_ground.z;
}

void AvAgentView::PlaceModel() {
    if (!m_model) return;
    Vec3 forward = {m_facing.x, m_facing.y, 0}, up = m_ground.normal;
    if (!Has(kAvIsGroundAligned)) {
        if (!(ModelGetInfoFlags(m_model) & kModelInfoPitchesWithGround))
            return ModelSetPosition(m_model, m_position, forward);
        // A model with four legs tilts only forwards or backwards.
        const float slope = Vec3Dot(forward, up);
        up = {slope * forward.x, slope * forward.y, -std::sqrt(std::max(0.f, 1 - slope * slope))};
    }
    up = MathVec3Normalize(up);
    forward = MathVec3Normalize(TiltAlongGround(forward, up));
    const ModelOrientation turn = ModelMakeOrientation(forward, up);
    ModelSetPosition(m_model, m_position, turn.forward, turn.up);
}

// The model.

void AvAgentView::SetModel(HModel model) {
    m_model.Reset(HandleDuplicate(model));
    m_bounds = ModelGetBounds(model, kFigureBounds);
    m_position.z = QueryGround();
    PlaceModel();
    ModelSetAlpha(model, m_alpha);
    RefreshHighlightLook();
}

void AvAgentView::DetachModel() {
    EdCheck(m_model);
    AvDeferClose(std::move(m_model));  // the model may be in this frame's draw list
}

void AvAgentView::SetScale(float scale) {
    SetBoundsScale(scale);
    ModelSetScale(m_model, m_scale);
}

void AvAgentView::SetBoundsScale(float scale) { m_scale = scale ? scale : 1; }

void AvAgentView::SetKeepAlpha(bool isKept) { SetStateFlag(kAvKeepsAlpha, isKept); }

void AvAgentView::SetGroundAligned(bool isAligned) {
    if (Has(kAvIsGroundAligned) == isAligned) return;
    m_flags ^= kAvIsGroundAligned;
    m_position.z = QueryGround();
    PlaceModel();
}

void AvAgentView::FadeByDistance() {
    const float full = AvInCinematic() && !Has(kAvKeepsAlpha) ? 255 : m_alphaLimit;
    const float faded =
        std::clamp((AvCameraDistance(m_position) - kFadeBegins) / (kAvViewDistance - kFadeBegins), 0.f, 1.f);
    const auto alpha = uint8_t(full - MathRound(full * faded));
    if (Assign(m_alpha, alpha)) ModelSetAlpha(m_model, alpha);
}

Vec3 AvAgentView::GetAnchorPoint(uint32_t linkKey) const {
    return Has(kAvIsDrawn) && m_model ? AvGetLinkPoint(m_model, linkKey).value_or(Middle()) : Middle();
}

bool AvAgentView::IntersectRay(const AvRay& ray, float& distance) const {
    return m_alpha &&
           AvSegmentHitsCylinder(ray, {Location().Place(), Radius(), m_position.z - Height(), m_position.z}, distance);
}

std::optional<AvRank> AvAgentView::Filter(uint32_t mask) const {
    return mask & m_kind ? std::optional(kAvRanksFirst) : std::nullopt;
}

// Marks at the agent's feet.

void AvAgentView::SetHighlighted(bool isOn) {
    if (Has(kAvIsHighlighted) == isOn) return;
    SetStateFlag(kAvIsHighlighted, isOn);
    RefreshHighlightLook();
    if (!Has(kAvIsTarget)) RenewMark();  // a target keeps its own mark
}

void AvAgentView::RefreshHighlightLook() {
    if (!m_model) return;
    const bool isWanted = Has(kAvIsHighlighted) && !AvIsControlled(m_id);
    if (isWanted)
        ModelAddEffect(m_model, kAvHighlightLook);
    else
        ModelRemoveEffect(m_model, kAvHighlightLook);
}

void AvAgentView::SetTargetMark(bool isOn) {
    if (Has(kAvIsTarget) == isOn) return;
    SetStateFlag(kAvIsTarget, isOn);
    RenewMark();
}

void AvAgentView::RenewMark() {
    m_mark.Reset();
    if (!Has(kAvIsTarget | kAvIsHighlighted) || !AvAgentsShown()) return;
    const AvMarkStyle style = GetMarkStyle(Has(kAvIsTarget));
    m_mark.Reset(CreateMark(style.shape, Radius()));
    MapOverlayUpdate(m_mark, Location(), m_facing);
    MapOverlaySetColor(m_mark, style.color);
}

// The name over the agent's head.

void AvAgentView::SetStateFlag(uint32_t flags, bool isOn) {
    const uint32_t before = m_flags;
    m_flags = isOn ? before | flags : before & ~flags;
    if (before != m_flags) NotifyOverhead(before, false);
}

void AvAgentView::RefreshName() { NotifyOverhead(m_flags, true); }

void AvAgentView::NotifyOverhead(uint32_t before, bool isForced) {
    constexpr uint32_t kHighlightedText = 0x100;
    const NameState old(before), now(m_flags);
    if (old.isShown && !now.isShown) FrameBroadcast(kAvNameHidden, m_id);
    if (!now.isShown || (now == old && !isForced)) return;

    const AvDescription told = Describe(Has(kAvIsHighlighted));
    if (!told.name) return;
    const bool isFramed = told.isAlwaysFramed || !now.isOnlyNear;
    FrameBroadcast(old.isShown ? kAvNameChanged : kAvNameShown,
                   {.agent = m_id,
                    .hasBackground = isFramed,
                    .isInteractive = isFramed,
                    .name = told.name,
                    .sortKey = now.sortKey,
                    .nameColor = now.isOnlyNear ? told.nearColor : told.color,
                    .nameFont = told.font,
                    .nameTextFlags = Has(kAvIsHighlighted) ? kHighlightedText : 0,
                    .description = told.secondLine,
                    .descriptionColor = told.secondColor,
                    .descriptionFont = told.secondFont});
}

bool AvAgentView::MayFloatText() const {
    constexpr uint8_t kLeastAlpha = 2;  // with less, the agent can't be seen
    return AvAgentsShown() && AvCameraDistance(m_position) <= kAvViewDistance && m_alphaLimit >= kLeastAlpha;
}

void AvAgentView::PostOverheadText(CodedString text, uint32_t color, uint32_t font, bool isFast) const {
    if (MayFloatText())
        FrameBroadcast(kAvFloatingText, {.agent = m_id, .text = text, .color = color, .font = font, .isFast = isFast});
}

void AvAgentView::PostOverheadNumber(int32_t value, AgentId related, AvFloatKind kind) const {
    if (MayFloatText())
        FrameBroadcast(kAvFloatingNumber, {.agent = m_id, .kind = kind, .relatedAgent = related, .value = value});
}

void AvAgentView::PostOverheadSkill(uint32_t skill, int32_t value, AgentId related, AvFloatKind kind) const {
    if (!MayFloatText()) return;
    FrameBroadcast(kAvFloatingNumber, {.agent = m_id,
                                       .kind = kind,
                                       .text = TextEncodeId(ConstSkillGet(skill).name),
                                       .font = kStyleList,
                                       .skill = skill,
                                       .iconMode = AvGetSkillTextStyle() ? kAvFloatIconAndName : kAvFloatIcon,
                                       .relatedAgent = related,
                                       .value = value});
}

void AvAgentView::PostOverheadMessage(CodedString text, uint32_t color, uint32_t font, AvFloatKind kind) const {
    if (MayFloatText())
        FrameBroadcast(kAvFloatingMessage, {.agent = m_id, .kind = kind, .text = text, .color = color, .font = font});
}
