#include "Ui/Characters/UiChModel.h"

#include <algorithm>

#include "Base/rtl/Random.h"
#include "Engine/Archive/File.h"
#include "Engine/Model/ModelArrival.h"
#include "Ui/Characters/UiChSummary.h"
#include "Ui/Controls/UiCharModel.h"

namespace {

const UiChModel* s_default;

AppearanceWord WithHeight(AppearanceWord word, int32_t height) {
    return CharDataWithField(word, kAppearanceBodyScale, uint32_t(height));
}

}  // namespace

UiChModel::~UiChModel() {
    ReleaseDrawnModels();
    if (s_default != this) return;
    s_default = nullptr;
    CpsSetDefault(nullptr);
}

void UiChModel::SetAppearance(AppearanceWord appearance) {
    constexpr int32_t kSmallest = -8, kTallest = 7;
    m_appearance = appearance;
    const bool isUpdated = m_body.composite && CpsUpdateAppearance(m_body.composite, appearance);
    if (isUpdated) return;
    // There is no body yet, or the appearance needs a different one.
    const bool hadBody = m_body.composite;
    ReleaseDrawnModels();
    m_attached.Reset();
    m_body = CpsPlayerCreate(kCpsSecondSkeleton | kCpsFullDetail, kCpsFullSize, appearance, m_position);
    // Tries the extreme heights only to get their scales.
    CpsUpdateAppearance(m_body.composite, WithHeight(appearance, kSmallest), &m_smallestScale);
    CpsUpdateAppearance(m_body.composite, WithHeight(appearance, kTallest), &m_tallestScale);
    CpsUpdateAppearance(m_body.composite, appearance);
    if (s_default == this) MakeDefault();
    PlaySequence(kIdle, hadBody ? uint32_t(kModelPlayAtOnce) : 0);
    SetPlacement(m_position, m_forward);
}

void UiChModel::SetPlacement(const Vec3& position, const Vec3& forward) {
    m_position = position;
    m_forward = forward;
    if (m_body.model) ModelSetPosition(m_body.model, position, forward);
}

void UiChModel::MakeDefault() {
    s_default = this;
    CpsSetDefault(m_body.composite);
}

void UiChModel::SetItemSlot(uint32_t item, uint32_t slot) {
    m_items[slot] = item;
    UiCharModelSetItem(m_body.composite, m_body.model, m_items, {}, slot, 0);
}

// Leaves off helmets and hoods if the player has chosen not to show headgear in towns.
void UiChModel::Dress(const UiChSummary& summary) {
    constexpr uint32_t kHelmet = 17, kHood = 19;  // item classes
    CpsClearItems(m_body.composite);
    for (const MsCharacterSummary::Item& item : summary.items) {
        const uint32_t itsClass = CpsGetClass(item.id);
        const bool isOff = (itsClass == kHelmet || itsClass == kHood) && !summary.showsHeadgear;
        if (CpsIsItemComposite(item.id) && !isOff) CpsSetItem(m_body.composite, item.id, item.dye, item.tint);
    }
}

void UiChModel::DressDefault(uint32_t campaign, uint32_t dye) {
    constexpr uint32_t kPieces = 4;
    if (std::ranges::find(kUiStartDyes, dye) == kUiStartDyes.end())
        dye = kUiStartDyes[RandomGetU32() % kUiStartDyes.size()];
    const uint32_t profession = CharDataUnpackField(kAppearanceProfession, m_appearance);
    CpsClearItems(m_body.composite);
    if (profession >= kConstProfessions) return;
    for (uint32_t piece = 0; piece < kPieces; ++piece)
        if (const auto [model, tint] = ConstItemGetStartItem(campaign, profession, piece); model)
            CpsSetItem(m_body.composite, model, dye, tint);
}

void UiChModel::AttachModel(uint32_t file) {
    EdCheck(!m_attached);
    Owned model(ModelCreate(FileIdToName(file), m_position));
    if (!ModelIsBuilt(model)) return;
    ModelAttach(m_body.model, ModelGetAttachKey(model), model);
    m_attached = std::move(model);
}

void UiChModel::SetHighlight(bool isOn) {
    constexpr uint32_t kHighlight = 4;
    if (isOn)
        ModelAddEffect(m_body.model, kHighlight);
    else
        ModelRemoveEffect(m_body.model, kHighlight);
}

void UiChModel::SetAnimationGroup(uint32_t group, std::vector<uint32_t> sequences) {
    EdCheck(group < kGroups && (group != kIdle || !sequences.empty()));
    m_animationGroups[group] = std::move(sequences);
}

void UiChModel::PlaySequence(uint32_t group, uint32_t flags) {
    const std::vector<uint32_t>& ids = m_animationGroups[group];
    const uint32_t id = ids.empty() ? m_animationGroups[kIdle][0] : ids[RandomGetU32() % ids.size()];
    const ModelSequenceRange found = ModelFindSequences(m_body.model, id);
    const uint32_t index = found.count ? found.first + RandomGetU32() % found.count : 0;
    m_sequenceDuration = ModelGetSequenceInfo(m_body.model, index).seconds;
    ModelPlaySequenceIndex(m_body.model, index, flags);
}

// A body that was built before its files had arrived stays invisible, so it has to be built again.
void UiChModel::RebuildIfFilesArrived() {
    if (!ModelMissingFilesArrived(m_body.model)) return;
    const CpsCreated<HCompositePlayer> replaced = std::move(m_body);  // without a body, SetAppearance makes a new one
    SetAppearance(m_appearance);
    for (uint32_t slot = 0; slot < kEquipSlots; ++slot)
        if (m_items[slot]) SetItemSlot(m_items[slot], slot);
    CpsTakeItems(m_body.composite, replaced.composite);
}

void UiChModel::Update(float seconds) {
    constexpr float kFadeRate = 4;
    ReleaseDrawnModels();
    if (!m_body.model) return;
    RebuildIfFilesArrived();
    if (m_alpha != m_wantedAlpha) {
        m_alpha += std::clamp(m_wantedAlpha - m_alpha, -kFadeRate * seconds, kFadeRate * seconds);
        ModelSetAlpha(m_body.model, uint8_t(MathRoundInt(m_alpha * 255)));
    }
    if (m_alpha <= 0 || !ModelIsBuilt(m_body.model)) return;
    float step = seconds;
    if (std::exchange(m_jumpsToRandomTime, false)) {
        const uint32_t percent = RandomGetU32() % 50;
        step = float(percent) * m_sequenceDuration / 100;
    }
    ModelUpdate(m_body.model, &m_drawn, step);
    for (HGrModel& model : m_drawn) model = HandleDuplicate(model);
}

void UiChModel::ReleaseDrawnModels() {
    for (HGrModel model : m_drawn) HandleClose(model);
    m_drawn.clear();
}

std::optional<ModelLinkPoint> UiChModel::GetLinkPoint(uint32_t key) const {
    if (m_drawn.empty()) return {};
    const std::vector<ModelLinkPoint> points = ModelGetLinkPoints(m_body.model, key);
    return points.empty() ? std::nullopt : std::optional(points[0]);
}

UiChModel::Heights UiChModel::GetHeights() const {
    if (m_drawn.empty()) return {};
    constexpr uint32_t kFigureBounds = 1;  // the index of the bounds that don't change as the character breathes
    const float unscaled = ModelGetBounds(m_body.model, kFigureBounds).top;
    return {unscaled * m_smallestScale, unscaled * m_tallestScale, unscaled * GetScale()};
}
