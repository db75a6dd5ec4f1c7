#include "Ui/Game/Compass/CompassMarker.h"

#include <numbers>

#include "Client/Mission/MsCli.h"
#include "Const/ConstColor.h"
#include "Engine/Archive/File.h"
#include "Engine/Graphics/GrTexture.h"
#include "Engine/Map/Map.h"
#include "Ui/Game/Common/GmArt.h"
#include "Ui/Game/Compass/Compass.h"
#include "Ui/Game/Compass/CompassMap.h"
#include "Ui/Kit/UiSound.h"
#include "Ui/Kit/UiWindow.h"
#include "View/Agent/AvApi.h"

namespace {

enum MarkerFlags : uint32_t { kShownUnexplored = 0x1, kShownOnCompass = 0x2 };
constexpr uint32_t kIconSide = 32, kSheetColumns = 4, kSheetSlots = kSheetColumns * kSheetColumns;
constexpr uint32_t kEditableTexture = kGrTextureHasFullDetail | kGrTextureHasOneLevel | kGrTextureIsWritable;
constexpr float kNearMiddle = kCompassRadius / 4;  // closer to the middle, icons fade, so that the player stays visible
constexpr float kPi = std::numbers::pi_v<float>;

bool IsExplored(Vec2 place) {
    constexpr float kCell = 32;
    const ChCliGridSize grid = ChCliGetGridSize();
    if (CompassAIControlIsOn() || !grid.width) return true;  // all places count as explored
    const MapRecord::Rect onWorld = CompassGetWorldMapRect();
    // On a map without a rectangle, all places count as its corner.
    Vec2 texel = {float(onWorld.left), float(onWorld.top)};
    if (onWorld.left < onWorld.right && onWorld.top < onWorld.bottom)
        texel += Vec2{place.x - MapGetRect().x, MapGetRect().w - place.y} * (1 / kCompassGrid);
    const Vec2 cell = texel * (1 / kCell);
    if (!(cell.x >= 0 && cell.x < float(grid.width) && cell.y >= 0 && cell.y < float(grid.height))) return false;
    const size_t bit = size_t(cell.x) + size_t(cell.y) * grid.width;
    return bit / 32 < ChCliGetGridBits().size() && ChCliGetGridBits()[bit / 32] >> bit % 32 & 1;
}

bool IsVisible(const MapMarker& marker) {
    const Vec2 place = marker.location.Place();
    return marker.flags & kShownOnCompass && CompassIsFinite(place) &&
           (marker.flags & kShownUnexplored || IsExplored(place));
}

ImgPoint GetSlotCorner(uint32_t slot) {
    return {slot % kSheetColumns * kIconSide, slot % kSheetSlots / kSheetColumns * kIconSide};
}

// Two pictures of a burst, of which the larger one turns the other way. They grow for half a second, and shrink again.
class CompassQuestEffect : public UiWindow {
    void OnCreate(UserWord size) override {
        m_size = *reinterpret_cast<const float*>(size);
        FrameSubscribe(Frame(), kFrPreDraw);
        FrameIgnoreMouse(Frame());
    }
    void OnPaint(const FrPaint& paint) override { m_mesh.Paint(Frame(), paint, kFrLayerFill); }
    void OnPreDraw(float seconds) override {
        constexpr GrArgb kOrange = 0xFFFF8019;
        m_age += seconds;
        if (m_age > 1) return FrameDestroy(Frame());
        m_scale.target = m_age < 0.5f ? 1 : kLeast;
        MathSmoothDampUpdate(m_scale, seconds);
        const Vec2 middle = FrameGetPlacement(Frame()).size * 0.5f;
        // Fades in during the first tenth of the second, and out during the last.
        const float opacity = 0.85f * std::min({10 * m_age, 1.0f, 10 * (1 - m_age)});
        const GrArgb color = CompassFade(kOrange, opacity);
        m_mesh.Add({.middle = middle, .size = m_size * m_scale.current, .color = color, .angle = -0.9f * kPi * m_age});
        m_mesh.Add(
            {.middle = middle, .size = m_size * m_scale.current * 1.65f, .color = color, .angle = 1.5f * kPi * m_age});
        m_mesh.Flush();
    }

    static constexpr float kLeast = 0.0001f;
    CompassMesh m_mesh{kArtCompassBurst, kGrBlendAddByAlpha};
    MathSmoothDamp m_scale = {.smoothTime = 0.5f, .current = kLeast, .target = 1};
    float m_size, m_age = 0;
};

constexpr int32_t kBurstChild = 0;
constexpr float kBurstSize = 65;

}  // namespace

UserWord CompassQuestEffectProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<CompassQuestEffect>(msg, data, result);
}

CompassMarker::CompassMarker(HFrame frame) : m_frame(frame) {
    uint32_t cursor = 0;
    while (const MapMarker* marker = ChCliMapMarkerEnumNext(cursor)) RefreshMarker(marker->id);
}

void CompassMarker::RefreshMarker(uint32_t markerId) {
    const MapMarker* marker = ChCliGetMapMarker(markerId);
    if (!marker) return;
    const bool isShown = marker->flags & kShownOnCompass;
    if (!isShown && !m_entries.contains(markerId)) return;
    const auto nextSlot = uint32_t(m_entries.size());
    Entry& entry = m_entries.try_emplace(markerId, Entry{false, nextSlot}).first->second;
    entry.isVisible = IsVisible(*marker);
    CopyIconToSheet(entry.slot, *marker);
}

void CompassMarker::RefreshAllVisibility() {
    for (auto& [id, entry] : m_entries)
        if (const MapMarker* marker = ChCliGetMapMarker(id)) entry.isVisible = IsVisible(*marker);
}

void CompassMarker::CopyIconToSheet(uint32_t slot, const MapMarker& marker) {
    constexpr uint32_t kTeams = 7, kSheetSide = kIconSide * kSheetColumns;
    if (slot / kSheetSlots == m_iconSheets.size()) {
        Owned texture(GrTextureCreateEmpty(kImgArgb8888, {kSheetSide, kSheetSide}, 0, kEditableTexture));
        CompassMesh mesh(texture, kGrBlendByAlpha, kGrSortTranslucent);
        m_iconSheets.push_back({std::move(texture), std::move(mesh)});
        FrameContentClear(m_frame);  // Paint has to add the new sheet
    }
    const HGrTexture sheet = m_iconSheets[slot / kSheetSlots].texture;
    // Clears the slot.
    GrTextureBltAll(sheet, GetSlotCorner(slot),
                    Owned(GrTextureCreateEmpty(kImgArgb8888, {kIconSide, kIconSide}, 0, kEditableTexture)));
    if (!marker.iconFile) return;
    const Owned icon(GrTextureLoad(FileIdToName(marker.iconFile), kEditableTexture));
    if (marker.team && marker.team <= kTeams) GrTextureAdjustColor(icon, ConstColorGetTeamColors(marker.team));
    GrTextureBlt(sheet, GetSlotCorner(slot), icon, {0, 0, kIconSide, kIconSide});
}

uint32_t CompassMarker::GetAlpha(float distanceFromMiddle) {
    constexpr float kUsual = 0.62f * 255, kAtRim = 0.75f * 255;  // at the middle, the alpha is 0
    constexpr float kNearRim = 0.328125f;
    constexpr float kRise = (kAtRim - kUsual) / (kCompassRadius - kNearRim);
    if (distanceFromMiddle > kCompassRadius) return uint32_t(kAtRim);
    if (distanceFromMiddle > kNearRim) return uint32_t(kUsual + (distanceFromMiddle - kNearRim) * kRise);
    if (distanceFromMiddle < kNearMiddle) return uint32_t(distanceFromMiddle * (kUsual / kNearMiddle));
    return uint32_t(kUsual);
}

void CompassMarker::Update(const CompassView& view) {
    constexpr float kPart = 1.0f / kSheetColumns;
    for (const auto& [id, entry] : m_entries) {
        const MapMarker* marker = entry.isVisible ? ChCliGetMapMarker(id) : nullptr;
        if (!marker) continue;
        const Vec2 place = marker->location.Place();
        const bool isHovered = m_hovered && id == m_hovered;
        const uint32_t alpha = isHovered ? 255 : GetAlpha(CompassHypot(view.WorldToDisc(place)));
        const ImgPoint corner = GetSlotCorner(entry.slot);
        const float u = float(corner.x / kIconSide) * kPart, v = float(corner.y / kIconSide) * kPart;
        m_iconSheets[entry.slot / kSheetSlots].mesh.Add({view.WorldToFrame(place),
                                                         view.size * kCompassIconSize,
                                                         alpha << 24 | 0xFFFFFF,
                                                         {u, v, u + kPart, v + kPart}});
    }
    for (IconSheet& sheet : m_iconSheets) sheet.mesh.Flush();
}

void CompassMarker::Paint(const FrPaint& paint) const {
    for (const IconSheet& sheet : m_iconSheets) sheet.mesh.Paint(m_frame, paint, kFrLayerTop);
}

template <class Distance>
const MapMarker* CompassMarker::FindNearest(Distance distance) const {
    const MapMarker* nearest = nullptr;
    float least = 3.0f / 64;  // on the disc; markers that are farther away than this don't count
    for (const auto& [id, entry] : m_entries) {
        const MapMarker* marker = entry.isVisible ? ChCliGetMapMarker(id) : nullptr;
        if (!marker || distance(marker->location.Place()) >= least) continue;
        least = distance(marker->location.Place());
        nearest = marker;
    }
    return nearest;
}

const MapMarker* CompassMarker::FindAtPoint(const CompassView& view, Vec2 point) const {
    return FindNearest([&](Vec2 place) { return CompassHypot(view.WorldToFrame(place) - point) / view.size; });
}

const MapMarker* CompassMarker::FindInWorld(Vec2 wanted) const {
    return FindNearest([&](Vec2 place) { return CompassHypot(place - wanted) * kCompassRadius / kCompassRange; });
}

CompassTarget::CompassTarget(HFrame frame)
    : m_frame(frame),
      m_dots(kArtCompassDots, kGrBlendByAlpha, kGrSortTranslucent - 1),  // below all other icons
      m_ring(kArtCompassTarget, kGrBlendAddByAlpha),
      m_questMark(kArtCompassQuest, kGrBlendByAlpha) {
    if (const ChCliQuest* quest = ChCliGetCurrentQuest(); quest && CompassIsFinite(quest->marker.Place())) {
        m_quest = quest->id;
        m_goal = quest->marker.Place();
    }
}

void CompassTarget::SetQuest(const ChCliQuestMarker& quest) {
    ClearQuest();
    if (!CompassIsFinite(quest.marker.Place())) return;
    m_quest = quest.id;
    m_goal = quest.marker.Place();
    const HFrame burst = FrameCreate(m_frame, 0, kBurstChild, CompassQuestEffectProc, UserWord(&kBurstSize));
    FrameSetSortKey(burst, 1);
    FrameSetSize(burst, {kBurstSize, kBurstSize});
    UiPlaySound(FileIdToName(kSoundQuestMarker));
}

void CompassTarget::ClearQuest() {
    m_quest = 0;
    m_goal.reset();
    if (const HFrame burst = FrameGetChild(m_frame, kBurstChild)) FrameDestroy(burst);
}

void CompassTarget::Update(const CompassView& view, float seconds) {
    m_spin = std::fmod(m_spin - seconds * kPi / 8, 2 * kPi);
    AddAgentDots(view);
    if (m_goal) AddQuestMark(view, *m_goal);
    for (CompassMesh* mesh : {&m_dots, &m_ring, &m_questMark}) mesh->Flush();
}

void CompassTarget::AddAgentDots(const CompassView& view) {
    enum Look { kDimmed, kSecondPicture, kPlain };
    // The texture has two pictures of dots, side by side in its upper half. Their lowest row is left out.
    constexpr float kDotBottom = 31.0f / 64;
    constexpr std::pair<uint32_t, Look> kGroups[] = {
        // Later groups of agents are drawn over earlier ones.
        {kAvHostiles | kAvNoLiving, kDimmed},  // dead foes
        // Players who are neither allies nor living foes.
        {kAvPlayers | kAvNoDeadAllies | kAvNoLivingAllies | kAvNoLivingHostiles, kDimmed},
        {kAvAllies | kAvNoLivingAllies, kDimmed},  // dead allies
        {kAvNeutrals | kAvMinions | kAvBystanders | kAvNoDead, kSecondPicture},
        {kAvHostiles | kAvNoDead, kPlain},                     // living foes
        {kAvPlayers | kAvNoDead | kAvNoLivingAllies, kPlain},  // living players of other sides
        {kAvAllies | kAvNoDeadAllies, kPlain},                 // living allies
    };
    const AgentId target = MsCliIsObserving() ? AvGetControlledAgent() : AvSelectGetTarget();
    const float radius = view.size * 3 / 128;
    std::optional<CompassMesh::Sprite> ring;
    for (const auto& [mask, look] : kGroups) {
        AvEnumAgents(mask, m_agents);
        for (AgentId agent : m_agents) {
            const Vec3 place = AvGetAgentPosition(agent);
            const Vec2 disc = view.WorldToDisc({place.x, place.y});
            if (CompassHypot(disc) > kCompassRadius) continue;
            const GrArgb color = AvGetAgentColor(agent), dimmed = (color & 0xFF000000) | (color >> 1 & 0x7F7F7F);
            const float u = look == kSecondPicture ? 0.5f : 0;
            m_dots.Add(
                {view.DiscToFrame(disc), 2 * radius, look == kDimmed ? dimmed : color, {u, 0, u + 0.5f, kDotBottom}});
            if (agent == target) ring = {view.DiscToFrame(disc), 3 * radius, kCompassWhite, {u, 0, u + 0.5f, 0.5f}};
        }
    }
    if (ring) m_ring.Add(*ring);
}

// On the disc, the mark spins where the goal is. If the goal is farther away, the mark points there from the rim. In
// both cases, its size pulses.
void CompassTarget::AddQuestMark(const CompassView& view, Vec2 goal) {
    const Vec2 disc = view.WorldToDisc(goal), place = view.WorldToFrame(goal);
    const float distance = CompassHypot(disc), direction = std::atan2(disc.y, disc.x), size = view.size / 16;
    if (distance > kCompassRadius)
        m_questMark.Add(
            {place, size * (1.5f + 0.1f * std::sin(12 * m_spin)), kCompassWhite, {0.5f, 0, 1, 1}, direction});
    else
        m_questMark.Add({place,
                         size * (1 + 0.2f * std::sin(8 * m_spin)),
                         CompassFade(kCompassWhite, distance / kNearMiddle),
                         {0, 0, 0.5f, 1},
                         direction + m_spin});
    if (const HFrame burst = FrameGetChild(m_frame, kBurstChild))
        FrameMove(burst, place - Vec2{kBurstSize / 2, kBurstSize / 2});
}

void CompassTarget::Paint(const FrPaint& paint) const {
    m_dots.Paint(m_frame, paint, kFrLayerFill);
    m_ring.Paint(m_frame, paint, kFrLayerFill);
    m_questMark.Paint(m_frame, paint, kCompassLayerSigns);
}
