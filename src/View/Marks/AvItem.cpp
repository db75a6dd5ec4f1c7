#include "View/Marks/AvItem.h"

#include <algorithm>
#include <set>

#include "Base/rtl/Assign.h"
#include "Client/Char/ChCli.h"
#include "Client/Item/ItCli.h"
#include "Const/ConstColor.h"
#include "Engine/Archive/File.h"
#include "View/Composite/Cps.h"
#include "View/Marks/AvColor.h"
#include "View/Stage/AvManager.h"
#include "View/Stage/AvSelect.h"
#include "View/Stage/AvSequence.h"
#include "View/Stage/AvSound.h"

namespace {

constexpr uint32_t kMarkerFile = 23098, kFallFile = 84584;
constexpr uint32_t kLyingSequence = 809390854;  // shown at its end, as if the item had been there for a while
constexpr uint32_t kFallSequence = 0;
constexpr uint32_t kDyedTexture = 1;
constexpr TextId kTextReservedFor = 2502;

struct ItemSounds {
    uint32_t drop, pickUp;
};
ItemSounds SoundsOf(uint32_t type) {
    switch (type) {
        case kItemTypeSalvageArmor:
        case kItemTypeLegs: return {91602, 91603};
        case kItemTypeAxe:
        case kItemTypeHammer:
        case kItemTypeHead:
        case kItemTypeShield: return {91612, 91613};
        case kItemTypeFeet:
        case kItemTypeHands:
        case kItemTypeSword:
        case kItemTypeDaggers: return {91617, 91618};
        case kItemTypeBow:
        case kItemTypeStaff: return {91626, 91627};
        case kItemTypeChest: return {91604, 91605};
        case kItemTypeDye: return {91619, 91620};
        case kItemTypeGold: return {91606, 91611};
        default: return {91607, 91614};
    }
}

// Never returns null: an item that can't be shown becomes a pillar, which can still be picked up.
Owned<HModel> CreateItemModel(uint32_t item, const Vec3& position) {
    const ItItemInfo info = ItCliItemExists(item) ? ItCliItemGetInfo(item) : ItItemInfo{};
    const bool isComposite = info.flags & kItemIsComposite;
    if (isComposite) {
        if (Owned model(CpsCreateItemModel(item, position)); model) return model;
    }
    if (isComposite || !info.file) return Owned(ModelCreate(u"", position, kModelNoImpostor));

    Owned model(ModelCreate(FileIdToName(info.file), position, kModelNoImpostor));
    if (!ConstItemColorIsDefault(info.dye, info.flags))
        AvAdjustModelColor(model, kDyedTexture, ConstItemColorGet(info.dye, info.flags, info.tint));
    return model;
}

constexpr bool kFalls = true;  // for Appear

std::set<AgentId> s_pendingDrops;

}  // namespace

AvItemView::AvItemView(AgentId id, uint32_t item) : AvAgentView(id, kKind), m_item(item) {
    CreateModel();
    const bool waitsForDrop = s_pendingDrops.erase(id) > 0;
    if (!waitsForDrop) Appear(!kFalls);
}

void AvItemView::CreateModel() {
    if (ItCliItemExists(m_item)) {
        m_type = ItCliItemGetInfo(m_item).type;
        m_itemFlags = ItCliItemGetInfo(m_item).flags;
    }
    SetModel(CreateItemModel(m_item, Position()));
    ModelPlaySequence(Model(), kLyingSequence, kModelPlayFromEnd | kModelPlayAtOnce);
    ModelSetPositionForward(Model(), Position(), {Facing().x, Facing().y, 0});
}

void AvItemView::RebuildModel() {
    if (m_fall) ModelDetach(m_fall, kCpsLinkMiddle, Model());
    DetachModel();
    CreateModel();
    if (m_fall) ModelAttach(m_fall, kCpsLinkMiddle, Model());
}

void AvItemView::Appear(bool falls) {
    if (std::exchange(m_hasAppeared, true)) return;
    if (!falls || !BeginFall()) Land();
}

bool AvItemView::BeginFall() {
    Owned fall(AvCreateEffectModel(kFallFile, Position()));
    const int32_t sequence = fall ? AvSeqPickIndex(fall, kFallSequence) : kAvNoSequence;
    if (sequence == kAvNoSequence) return false;
    m_fall = std::move(fall);
    ModelPlaySequenceIndex(m_fall, uint32_t(sequence), kModelPlayAtOnce | kModelPlayOnce);
    ModelAttach(m_fall, kCpsLinkMiddle, Model());
    m_timers.Add(AvSeqDuration(m_fall, sequence), [this] {
        ModelDetach(m_fall, kCpsLinkMiddle, Model());
        // While the model was attached, the fall determined its position.
        ModelSetPositionForward(Model(), Position(), {Facing().x, Facing().y, 0});
        m_fall.Reset();
        Land();
    });
    return true;
}

void AvItemView::Land() {
    if (!(m_itemFlags & kItemReserved)) m_marker.Reset(AvCreateEffectModel(kMarkerFile, Position()));
    AvPlaySoundAt(SoundsOf(m_type).drop, {.position = Position(), .isImportant = false});
    RefreshGreyed();
}

void AvItemView::SetOwner(AgentId owner) {
    if (!Assign(m_owner, owner)) return;
    AvSelectRefresh(Id());
    if (m_hasAppeared) RefreshGreyed();
}

void AvItemView::RefreshGreyed() {
    const bool isGreyed = ItCliItemExists(m_item) && ItCliItemGetInfo(m_item).flags & kItemIsGreyed;
    // The item stays grey if its owner leaves, though everybody may take it then.
    SetStateFlag(kAvIsGreyed, isGreyed || (m_owner && m_owner != AvGetControlledAgent()));
}

bool AvItemView::IsOwnerPresent() const { return m_owner && AgAgentExists(m_owner); }

void AvItemView::EndPickUpAndDestroy() {
    const AgentId id = Id();
    if (m_picker == AvGetControlledAgent()) {
        AvPlaySoundAt(SoundsOf(m_type).pickUp, {.position = Position(), .isImportant = false});
        if (ItCliItemExists(m_item)) FrameBroadcast(kAvItemTaken, {m_item, m_picker});
    }
    if (AvAgentLookup(id) == this) AvDestroyView(*this);  // unless a listener has done so
}

void AvItemView::RemoveUnlessPickedUp() {
    if (!m_picker) AvDestroyView(*this);
}

AvMarkStyle AvItemView::GetMarkStyle(bool isTarget) const {
    return {isTarget ? 0xFF00FF00 : 0x6000FF00, AvMarkShape::kPulsing};
}

CodedString AvItemView::DescribeDetails() const {
    const CodedString details = ItCliItemGetDescription(m_item, kItTextsAll, 0);
    if (!IsOwnerPresent() || AgGetAgentInfo(m_owner).kind != AgKind::kCharacter) return details;
    const TextParams owner = {{kCoded1, ChCliAgentGetNameText(m_owner)}};
    return details ? TextAppendFormat(TextAppendId(details, kTextLineBreak), kTextReservedFor, owner)
                   : TextEncodeFormat(kTextReservedFor, owner);
}

AvDescription AvItemView::Describe(bool withSecondLine) {
    constexpr uint32_t kGrey = 0xFF808080;
    if (!ItCliItemExists(m_item)) return {};
    const bool canBeTaken = !IsOwnerPresent() || m_owner == AvGetControlledAgent();
    return {.name = ItCliItemComposeText(m_item, canBeTaken ? kItTextsAll : kItTextsAll & ~kItTextsColored),
            .isAlwaysFramed = true,
            .color = canBeTaken ? 0 : kGrey,
            .nearColor = canBeTaken ? 0 : kGrey,
            .secondLine = withSecondLine ? DescribeDetails() : nullptr};
}

void AvItemView::Update(float seconds) {
    // An item that is being picked up may no longer exist: if its model were rebuilt, it would become a pillar.
    if (!m_picker) AvAgentView::Update(seconds);
}

bool AvItemView::IntersectRay(const AvRay& ray, float& distance) const {
    constexpr float kLeastHeight = 25, kWiderBy = 1.5f;  // make small items easier to click
    const Vec3& at = Position();
    return Alpha() != 0 &&
           AvSegmentHitsCylinder(
               ray, {{at.x, at.y}, kWiderBy * Radius(), at.z - std::max(Height(), kLeastHeight), at.z}, distance);
}

void AvItemView::Draw(bool isCulled, float seconds, std::vector<HGrModel>& drawn) {
    const bool isShownInCinematics = m_type == kItemTypeBundle || m_type == kItemTypeQuest;
    if (isCulled || (AvInCinematic() && !isShownInCinematics)) return;
    FadeByDistance();
    if (!m_hasAppeared || Alpha() == 0) return;
    ModelUpdate(m_fall ? m_fall.Get() : Model(), &drawn, seconds);
    if (m_marker) ModelUpdate(m_marker, &drawn, seconds);
    SetStateFlag(kAvIsDrawn, true);
}

std::optional<AvRank> AvItemView::Filter(uint32_t mask) const {
    if (!(mask & kKind) || !m_hasAppeared || m_picker) return {};
    if (mask & kAvNoReservedItems && IsOwnerPresent() && m_owner != AvGetControlledAgent()) return {};
    return kAvRanksFirst;
}

void AvItemQueueDrop(AgentId itemAgent) { s_pendingDrops.insert(itemAgent); }

void AvItemReleaseDrop(AgentId itemAgent) {
    s_pendingDrops.erase(itemAgent);
    AvItemView* view = AvLookup<AvItemView>(itemAgent);
    if (!view) return;
    view->Appear(kFalls);
    AvRefreshNameFlags(*view);  // from now on, its name can be shown
}

void AvItemPickUpDone(AgentId picker) {
    AvForEachView([&](AvAgentView& view) {
        AvItemView* item = AvLookup<AvItemView>(view.Id());
        if (item && picker && item->Picker() == picker) item->EndPickUpAndDestroy();
    });
}

void AvItemFreePending() { s_pendingDrops.clear(); }
