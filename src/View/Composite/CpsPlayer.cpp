#include "View/Composite/CpsPlayer.h"

#include <algorithm>

#include "Base/rtl/Log.h"
#include "Const/ConstColor.h"
#include "Engine/Archive/File.h"
#include "Engine/Map/Map.h"

namespace {

constexpr uint32_t Bit(uint32_t component) { return 1u << component; }
constexpr uint32_t kOnHead = Bit(kCpsHeadgear) | Bit(kCpsHair), kWholeHead = Bit(kCpsFace) | kOnHead;

// Returns `components` and all others that have to be repainted with them. The parts of the head share rectangles of
// the atlas.
constexpr uint32_t WithWholeHead(uint32_t components) {
    return components & kWholeHead ? components | kWholeHead : components;
}

// A costume that replaces the whole head, and masks that replace the face. They appear here as items, and below as rows
// of the costume tables.
constexpr CompositeId kCostumeWithHead = 2801;
constexpr CompositeId kCostumesOverFace[] = {2784, 2795, 2804, 3548, 3668};
constexpr uint32_t kCostumeRowWithHead = 15;
constexpr uint32_t kCostumeRowsOverFace[] = {10, 12, 13, 16, 17};

constexpr uint32_t kMapCubeSlot = 1, kFallbackCubeFile = 296939;

HCompositePlayer s_default;

CpsList SkeletonsFor(uint32_t flags) { return flags & kCpsSecondSkeleton ? kCpsSecondSkeletons : kCpsSkeletons; }

HModel CreateModel(const std::optional<CpsBuild>& build, uint32_t flags, CpsSizeClass size, const Vec3& position) {
    if (!build) return ModelCreate(u"", position);
    uint32_t modelFlags = kModelWrapsLight;
    if (flags & kCpsFullDetail) modelFlags |= kModelFullDetail;
    if (flags & kCpsShowsAtOnce) modelFlags |= kModelShowsAtOnce;
    return CpsPlayerBuildModel(build->Skeleton(SkeletonsFor(flags)), size, position, modelFlags);
}

bool ValidateComposite(uint32_t profession, CompositeId id) {
    const CompositeRecord* record = CpsDataGetRecord(id);
    if (!record || record->Profession() != profession)
        LogPrintf(kLogProblem, "Composite item %u is not compatible with character profession %u", id, profession);
    else if (record->word & CompositeRecord::kInDevelopment)
        LogPrintf(kLogProblem,
                  "Composite::ValidateComposite(): Composite item %u marked with DEV flag used in LIVE build", id);
    else
        return true;
    return false;
}

std::optional<uint32_t> ComponentOf(CompositeId id, const char* caller) {
    const uint32_t component = CpsDataGetCoveredComponent(id);
    if (component != kComponentNone) return component;
    LogPrintf(kLogProblem, "CICompositePlayer::%s(): Undefined component for composite item %u.", caller, id);
    return {};
}

CICompositePlayer& Get(HCompositePlayer player) {
    EdCheck(player);
    return *CpsGetPlayerOrDefault(player);
}

}  // namespace

HModel CpsPlayerBuildModel(uint32_t skeleton, CpsSizeClass size, const Vec3& position, uint32_t modelFlags) {
    const bool hasBody = !(modelFlags & kModelIgnoresFileTextures);  // without a body, the model shows a single item
    const Owned clothes(CpsTexCreate(kCpsAtlasClothes, size));
    const Owned skin(hasBody ? CpsTexCreate(kCpsAtlasSkin, size) : nullptr);
    const Owned cape(hasBody ? CpsTexCreate(kCpsAtlasCape, size) : nullptr);
    Owned cube(MapGetCubeMap(kMapCubeSlot));
    if (!cube) cube.Reset(GrTextureCubeLoad(FileIdToName(kFallbackCubeFile)));
    // One for each of the model's first texture slots.
    const HGrTexture textures[] = {skin, clothes, cape, nullptr, cube.Get()};
    return ModelCreateCombined(FileIdToName(skeleton), position, modelFlags, textures);
}

// The body.

CICompositePlayer::CICompositePlayer(const std::optional<CpsBuild>& build, uint32_t flags, CpsSizeClass size,
                                     AppearanceWord appearance, const Vec3& position)
    : CIComposite(CreateModel(build, flags, size, position)),
      m_build(build.value_or(CpsBuild{})),
      m_isPillar(!build),
      m_flags(flags),
      m_textureSize(size),
      m_appearance(appearance),
      m_atlases(CpsTexAtlasesOf(Model())) {
    ModelSetScale(Model(), m_build.Scale(appearance));
    if (m_isPillar) return;
    SetBody(kCpsChest, m_build.First(kCpsBodyChests));
    SetBody(kCpsFeet, m_build.First(kCpsBodyFeet));
    SetBody(kCpsHands, m_build.First(kCpsBodyHands));
    SetBody(kCpsLegs, m_build.First(kCpsBodyLegs));
    SetHead();
    DyeSkin();
}

void CICompositePlayer::SetBody(CpsComponent component, CompositeId id) {
    if (m_body[component].Id() == id) return;
    m_body[component].Set(id, m_build.sex, m_textureSize);
    QueueRebuild(Bit(component));
}

// The atlas for clothes also has the hair, and the face's eyebrows and beard in the same colour.
void CICompositePlayer::SetHead() {
    SetBody(kCpsFace, m_build.Face(m_appearance));
    SetBody(kCpsHair, m_build.Hair(m_appearance));
    for (CpsComponent component : {kCpsFace, kCpsHair})
        m_body[component].SetDye(kCpsAtlasClothes, m_build.HairColor(m_appearance));
    QueueRepaint(kWholeHead);
}

void CICompositePlayer::DyeSkin() {
    for (CpsComponent component : {kCpsFace, kCpsChest, kCpsFeet, kCpsHands, kCpsLegs})
        m_body[component].SetDye(kCpsAtlasSkin, m_build.SkinColor(m_appearance));
    QueueRepaint(kAll);  // also the armour, which is painted over the skin
}

bool CICompositePlayer::SetAppearance(AppearanceWord word, float* scale) {
    const AppearanceWord difference = word ^ m_appearance;
    auto differs = [&](AppearanceField field) { return CharDataUnpackField(field, difference) != 0; };
    if (differs(kAppearanceProfession) || differs(kAppearanceCampaign) || differs(kAppearanceBodyType)) return false;
    m_appearance = word;
    if (differs(kAppearanceBodyScale)) ModelSetScale(Model(), m_build.Scale(word));
    // If nothing has changed, the model keeps its scale, which the caller may have set.
    if (scale) *scale = difference ? m_build.Scale(word) : ModelGetScale(Model());
    if (m_isPillar) return true;
    if (differs(kAppearanceSkinColor)) DyeSkin();
    if (differs(kAppearanceFace) || differs(kAppearanceHairColor) || differs(kAppearanceHairStyle)) SetHead();
    return true;
}

void CICompositePlayer::SetTeamOrGuildCape(uint32_t team, const GuildCape* guildCape) {
    const CompositeId emblem = m_build.First(kCpsEmblems);
    if (!emblem) return LogPrintf(kLogProblem, "Composite: no emblems found for profession %u", Profession());
    const ModelTextures textures = ModelGetTexture(Model(), kCpsAtlasCape);
    const Owned atlas(textures.own), mask(textures.mask);  // `mask` only has to be closed
    if (!atlas)
        return LogPrintf(kLogProblem, "Composite: emblem texture not found in model for profession %u", Profession());
    CpsApplyTexture(atlas, m_textureSize, team, guildCape);
    if (team) {  // for the parts of the model that show the team's colour
        const uint32_t color = ConstColorGetTeamColor(team);
        auto share = [&](uint32_t shift) { return float(color >> shift & 0xFF) / 255; };
        ModelSetEffectParam(Model(), ModelParam::kColor, {share(16), share(8), share(0), 0});
    }
    SetBody(kCpsEmblem, emblem);
    QueueRepaint(Bit(kCpsEmblem));  // even if SetBody had nothing to change
}

void CICompositePlayer::ClearCape() {
    if (!m_body[kCpsEmblem].Id()) return;
    m_body[kCpsEmblem] = {};
    QueueRebuild(Bit(kCpsEmblem));
}

// Armour.

void CICompositePlayer::SetItem(CompositeId id, uint32_t dye, uint32_t itemFlags, uint32_t tint) {
    if (m_isPillar || !ValidateComposite(Profession(), id)) return;
    const std::optional<uint32_t> component = ComponentOf(id, "SetItem");
    if (!component) return;
    CompositeComponent& item = m_items[*component];
    if (item.Id() != id) {
        item.Set(id, m_build.sex, m_textureSize);
        QueueRebuild(Bit(*component));
    }
    item.SetItemDye(dye, itemFlags, tint);
    QueueRepaint(Bit(*component));
    if (Profession() == 0) return;
    if (ConstCostumeFindBodyRow(id, Profession() - 1) == kCostumeRowWithHead) Hide(kWholeHead);
    if (std::ranges::count(kCostumeRowsOverFace, ConstCostumeFindHeadRow(id, Profession() - 1))) Hide(Bit(kCpsFace));
}

void CICompositePlayer::ClearItems() { ClearItems(kAll); }

void CICompositePlayer::ClearItems(uint32_t components) {
    for (uint32_t i = 0; i < kConstComponents; ++i)
        if (components & Bit(i)) m_items[i] = {};
    QueueRebuild(components);
}

void CICompositePlayer::TakeItems(CICompositePlayer& replaced) {
    m_items = std::move(replaced.m_items);
    m_bodyShown = replaced.m_bodyShown;  // some costumes hide parts of the head
    m_itemsShown = replaced.m_itemsShown;
    QueueRebuild(kAll);
}

void CICompositePlayer::ShowComponents(uint32_t showBody, uint32_t hideBody, uint32_t showItems, uint32_t hideItems) {
    auto change = [](uint32_t& shown, uint32_t show, uint32_t hide) {
        const uint32_t before = shown;
        shown = ((before & ~hide) | show) & kAll;
        return before ^ shown;
    };
    QueueRebuild(change(m_bodyShown, showBody, hideBody) | change(m_itemsShown, showItems, hideItems));
}

void CICompositePlayer::HideHeadUnderCostumes(CompositeId bodyCostume, CompositeId headCostume) {
    if (bodyCostume == kCostumeWithHead) Hide(kWholeHead);
    if (std::ranges::count(kCostumesOverFace, headCostume)) Hide(Bit(kCpsFace));
}

void CICompositePlayer::OnSlotFilled(uint32_t slot) {
    const CpsShownItem& shown = ShownItem(slot);
    if (slot == kEquipCostume || slot == kEquipCostumeHead) {
        // The old costume may be on another of these components than the new one.
        if (slot == kEquipCostumeHead) ClearItems(kOnHead);
        Unhide(kWholeHead);
        HideHeadUnderCostumes(ShownItem(kEquipCostume).file, ShownItem(kEquipCostumeHead).file);
    } else if (shown.IsComposite()) {
        SetItem(shown.file, shown.dye, shown.flags, shown.tint);
    } else {
        CIComposite::OnSlotFilled(slot);
    }
}

// A costume is seen only in the slots that it covers.
void CICompositePlayer::OnSlotLookChanged(uint32_t slot) {
    const CpsShownItem& shown = ShownItem(slot);
    if (slot == kEquipCostume || slot == kEquipCostumeHead) return;
    if (!shown.IsComposite()) return CIComposite::OnSlotLookChanged(slot);
    SetItem(shown.file, shown.dye, shown.flags, shown.tint);
}

void CICompositePlayer::OnSlotEmptied(uint32_t slot) {
    const CpsShownItem& shown = ShownItem(slot);
    if (slot == kEquipCostume) {
        if (shown.file == kCostumeWithHead) Unhide(kWholeHead);
        HideHeadUnderCostumes(0, ShownItem(kEquipCostumeHead).file);
    } else if (slot == kEquipCostumeHead) {
        if (std::ranges::count(kCostumesOverFace, shown.file)) Unhide(Bit(kCpsFace));
        HideHeadUnderCostumes(ShownItem(kEquipCostume).file, 0);
    } else if (!shown.IsComposite()) {
        CIComposite::OnSlotEmptied(slot);
    } else if (const std::optional<uint32_t> component = ComponentOf(shown.file, "RemoveItem")) {
        const bool isOnHead = Bit(*component) & kOnHead;  // headgear and items for the hair go together
        ClearItems(isOnHead ? kOnHead : Bit(*component));
    }
}

uint32_t CICompositePlayer::GetItemClassFlags(uint32_t slot) const {
    if (!EquippedItem(slot) || !ShownItem(slot).IsComposite()) return CIComposite::GetItemClassFlags(slot);
    const std::optional<uint32_t> component = ComponentOf(ShownItem(slot).file, "GetItemClassFlags");
    return component ? m_itemFileFlags[*component] : 0;
}

// Assembly.

void CICompositePlayer::QueueRepaint(uint32_t components) {
    m_texturesDirty |= WithWholeHead(components);
    MarkDirty();
}

void CICompositePlayer::QueueRebuild(uint32_t components) {
    m_geometryDirty |= components;
    QueueRepaint(components);
}

void CICompositePlayer::PaintIfDirty(uint32_t component) {
    if (!(m_texturesDirty & Bit(component))) return;
    m_texturesDirty &= ~Bit(component);
    const CpsCanvas canvas = {m_atlases, m_build.profession, m_build.sex, component, m_textureSize};
    if (m_bodyShown & Bit(component)) m_body[component].Paint(canvas);
    if (m_itemsShown & Bit(component)) m_items[component].Paint(canvas);
}

bool CICompositePlayer::CanBeDrawn() const { return m_isBuilt || m_isPillar || !(m_flags & kCpsComesGradually); }

bool CICompositePlayer::IsUpdatedInSteps() const {
    if (m_isPillar) return false;  // a pillar isn't painted
    return !CanBeDrawn() || (m_isBuilt && m_flags & kCpsChangesGradually && (m_geometryDirty || m_texturesDirty));
}

bool CICompositePlayer::Step() {
    if (m_isBuilt) {  // the player is visible, and keeps the old colours until the new shape is ready
        if (!m_geometryDirty) return false;
        if (!std::exchange(m_paintsCopies, true))
            for (Owned<HGrTexture>& atlas : m_atlases) atlas.Reset(GrTextureDuplicate(atlas));
    }
    for (uint32_t i = 0; i < kConstComponents; ++i) {
        if (!(m_texturesDirty & Bit(i))) continue;
        PaintIfDirty(i);
        if (m_body[i].Id() || m_items[i].Id()) return true;  // empty components take no time, so they aren't a step
    }
    return m_geometryDirty && m_ahead.DoNextStep(Model(), ChoosePieces().files);
}

CICompositePlayer::Pieces CICompositePlayer::ChoosePieces() const {
    Pieces pieces;
    for (uint32_t i = 0; i < kConstComponents; ++i) {
        const CompositeComponent &body = m_body[i], &item = m_items[i];
        const bool showsBody = m_bodyShown & Bit(i), showsItem = m_itemsShown & Bit(i);
        const bool itemHasShape = showsItem && item.Geometry();
        if (showsBody && body.Geometry() && (!itemHasShape || item.KeepsBody()))
            pieces.files.push_back(body.Geometry());
        if (itemHasShape) {
            pieces.ofItems[i] = pieces.files.size();
            pieces.files.push_back(item.Geometry());
        }
    }
    return pieces;
}

void CICompositePlayer::Assemble() {
    for (uint32_t i = 0; i < kConstComponents; ++i) PaintIfDirty(i);
    if (!m_geometryDirty) return;
    const Pieces pieces = ChoosePieces();
    if (pieces.files.empty()) return m_itemFileFlags.fill(0);
    const HGrTexture atlases[] = {m_atlases[kCpsAtlasSkin], m_atlases[kCpsAtlasClothes]};
    const std::vector<uint32_t> fileFlags = ModelCombineFileIds(Model(), pieces.files, atlases);
    m_paintsCopies = false;
    m_ahead = {};
    for (uint32_t i = 0; i < kConstComponents; ++i)
        m_itemFileFlags[i] = pieces.ofItems[i] ? fileFlags[*pieces.ofItems[i]] : 0;
}

// CpsUpdate calls this while it goes through the list of changed composites, so nothing here calls MarkDirty.
bool CICompositePlayer::Update() {
    bool isComplete = CIComposite::Update();
    for (uint32_t i = 0; i < kConstComponents; ++i)
        for (CompositeComponent* component : {&m_body[i], &m_items[i]}) {
            const uint32_t before = component->Geometry();
            if (component->TakeAnyArrivedFiles()) m_texturesDirty |= WithWholeHead(Bit(i));
            if (component->Geometry() != before) m_geometryDirty |= Bit(i);
            isComplete &= !component->IsPending();
        }
    if (!m_isPillar && (m_geometryDirty || m_texturesDirty)) Assemble();
    m_geometryDirty = m_texturesDirty = 0;
    m_isBuilt = true;
    return isComplete;
}

// The functions of Cps.h.

CICompositePlayer* CpsGetPlayerOrDefault(HCompositePlayer playerOrNull) {
    return HandleGet<CICompositePlayer>(playerOrNull ? playerOrNull : s_default, kCpsKey);
}

CpsCreated<HCompositePlayer> CpsPlayerCreate(uint32_t flags, CpsSizeClass size, AppearanceWord appearance,
                                             const Vec3& position) {
    auto* player =
        new CICompositePlayer(CpsPlayerFindAssets(appearance, SkeletonsFor(flags)), flags, size, appearance, position);
    return CpsHandOut<HCompositePlayer>(player, ModelGetScale(player->Model()));
}

void CpsSetDefault(HCompositePlayer player) { HandleCloseSafe(std::exchange(s_default, HandleDuplicate(player))); }

void CpsSetItem(HCompositePlayer playerOrNull, CompositeId id, uint32_t dye, uint32_t tint) {
    if (CICompositePlayer* player = CpsGetPlayerOrDefault(playerOrNull))
        player->SetItem(id, dye, tint ? uint32_t(kItemDyed) : 0, tint);
}

void CpsClearItems(HCompositePlayer playerOrNull) {
    if (CICompositePlayer* player = CpsGetPlayerOrDefault(playerOrNull)) player->ClearItems();
}

void CpsTakeItems(HCompositePlayer player, HCompositePlayer replaced) { Get(player).TakeItems(Get(replaced)); }

bool CpsUpdateAppearance(HCompositePlayer playerOrNull, AppearanceWord appearance, float* scale) {
    CICompositePlayer* player = CpsGetPlayerOrDefault(playerOrNull);
    return player && player->SetAppearance(appearance, scale);
}

void CpsPlayerShowComponents(HCompositePlayer player, uint32_t showBody, uint32_t hideBody, uint32_t showItems,
                             uint32_t hideItems) {
    Get(player).ShowComponents(showBody, hideBody, showItems, hideItems);
}

bool CpsGetEquipmentInfo(HCompositePlayer playerOrNull, CpsOutfit& info) {
    info = {};
    const CICompositePlayer* player = CpsGetPlayerOrDefault(playerOrNull);
    if (!player) return false;
    info.appearance = player->Appearance();
    for (EquipSlot slot : {kEquipHead, kEquipChest, kEquipHands, kEquipLegs, kEquipFeet}) {
        const CpsShownItem& shown = player->ShownItem(slot);
        if (!shown.IsComposite()) continue;
        info.ids[info.count] = shown.file;
        info.dyes[info.count] = shown.dye;
        if (shown.flags & kItemDyed) info.tints[info.count] = shown.tint ? shown.tint : kCpsDefaultTint;
        ++info.count;
    }
    return true;
}

void CpsSetTeamEmblem(HCompositePlayer player, uint32_t team) {
    EdCheck(team);
    Get(player).SetTeamOrGuildCape(team, nullptr);
}
void CpsSetEmblem(HCompositePlayer player, const GuildCape& cape, uint32_t team) {
    Get(player).SetTeamOrGuildCape(team, &cape);
}
void CpsClearEmblem(HCompositePlayer player) { Get(player).ClearCape(); }
