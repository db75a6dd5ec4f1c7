#include "View/Marks/AvStreak.h"

#include <cmath>
#include <numeric>

#include "Base/rtl/Mem.h"
#include "Const/ConstColor.h"
#include "Engine/Archive/File.h"
#include "Engine/Graphics/GrBuild.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrStage.h"
#include "View/Marks/AvDynamicModel.h"
#include "View/Marks/AvRibbon.h"
#include "View/Stage/AvContext.h"

namespace {

constexpr float kLongestSeconds = 60;
constexpr GrArgb kPlainColor = 0xFFC04040;

std::optional<AvRibbon::Edge> EdgeOf(HModel model) {
    AvRibbon::Edge edge;
    if (!AvGetLinkPoints(model, kAvStreakLinkKey, edge)) return {};
    const bool hasPlace = !std::isinf(edge[1].x);  // infinite: the model has lost this link point
    return hasPlace ? std::optional(edge) : std::nullopt;
}

Owned<HGrMaterial> CreateMaterial(const ConstStreak& kind) {
    const Owned texture(kind.file ? GrTextureLoad(FileIdToName(kind.file), kGrTextureIsWritable)
                                  : GrTextureCreateSolidEx(kPlainColor, kGrTextureIsWritable));
    GrTextureAdjustColor(texture, ConstColorToHsvAdjust(kind.hue, kind.saturation, kind.value));
    const GrMaterialStage stage = {texture, kGrBlendByAlpha, kGrStageModulates | kGrStageAlphaFromLight};
    return Owned(
        GrMaterialCreate({&stage, 1}, kGrMaterialWaitForTextures | kGrMaterialKeepsDepth | kGrMaterialTwoSided));
}

class Streak : public HandleObject {
public:
    Streak(const ConstStreak& kind, HModel source, float seconds, const AvRibbon::Edge& start)
        : m_source(HandleDuplicate(source)),
          m_ribbon(kind, seconds, start),
          m_drawn(kGrFvfPosition | kGrFvfColor | kGrFvfTexture0, CreateMaterial(kind)) {}

    // Returns false when the streak is over.
    bool Update(std::vector<HGrModel>& models, float seconds) {
        if (!m_ribbon.Advance(seconds, EdgeOf(m_source))) return false;
        const std::vector<AvRibbon::Segment>& segments = m_ribbon.Segments();
        if (segments.empty()) return true;

        const uint32_t count = uint32_t(segments.size() * segments[0].size());
        MemCopy(GrDynasetLockVertices(m_drawn.dynaset, count), segments.data(), count * sizeof(AvRibbon::Vertex));
        GrDynasetUnlockVertices(m_drawn.dynaset, m_ribbon.BoundsMin(), m_ribbon.BoundsMax());
        uint16_t* indices = GrDynasetLockIndices(m_drawn.dynaset, count);
        std::iota(indices, indices + count, uint16_t(0));
        GrDynasetUnlockIndices(m_drawn.dynaset);
        models.push_back(m_drawn.model);
        return true;
    }

private:
    Owned<HModel> m_source;
    AvRibbon m_ribbon;
    AvDynamicModel m_drawn;
};

std::vector<Owned<HStreak>> s_streaks;

}  // namespace

HStreak AvStreakCreate(uint32_t kind, HModel source, float seconds, uint32_t flags) {
    const ConstStreak& row = ConstStreakGet(kind);
    if (!source || !(seconds > 0 && seconds < kLongestSeconds) || !row.segmentCap || !(row.fadeSeconds > 0))
        return nullptr;
    const std::optional<AvRibbon::Edge> start = EdgeOf(source);
    if (!start) return nullptr;
    const HStreak streak = HandleCreate<HStreak>(new Streak(row, source, seconds, *start), "HStreak", 0);
    s_streaks.emplace_back(streak);
    return flags & kAvStreakNoHandle ? nullptr : HandleDuplicate(streak);
}

size_t AvStreakCount() { return s_streaks.size(); }

bool AvStreakUpdateAll(std::vector<HGrModel>& models, float seconds) {
    const size_t before = models.size();
    std::erase_if(s_streaks, [&](HStreak streak) { return !HandleGet<Streak>(streak, 0)->Update(models, seconds); });
    GrModelBindViewList(std::span(models).subspan(before));
    return models.size() > before;
}

void AvStreakDestroyAll() { s_streaks.clear(); }
