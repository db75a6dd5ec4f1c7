#include "Ui/Game/Common/GmAgentDoll.h"

#include <optional>

#include "Client/Char/ChCliHeroes.h"
#include "Client/Char/ChCliProgress.h"
#include "Client/Item/ItCli.h"
#include "Client/Mission/MsCli.h"
#include "Const/ConstMission.h"
#include "Ui/Game/Common/GmAgentName.h"
#include "Ui/Game/Common/GmDrag.h"
#include "Ui/Game/Common/GmGold.h"
#include "Ui/Game/Common/GmItem.h"
#include "Ui/Game/Common/GmNotices.h"
#include "Ui/Game/Common/GmParts.h"
#include "Ui/Widgets/UiTip.h"
#include "View/Agent/AvApi.h"

namespace {

// The frames around a selected or highlighted doll.
class Overlay : public UiWindow {
public:
    static constexpr CtlMessage<void(bool)> kSetHighlighted{64}, kSetSelected{65};

private:
    bool OnMessage(uint32_t code, void* data, void*) override {
        if (code == kSetSelected)
            m_isSelected = kSetSelected.Read(data);
        else
            m_isHighlighted = kSetHighlighted.Read(data);
        FrameContentClear(Frame());
        return true;
    }
    void OnPaint(const FrPaint& paint) override {
        constexpr UiPictureFile kSelected = {257163}, kHighlighted = {265544};
        if (!paint.Wants(kFrLayerImage)) return;
        const FrRect around = UiGrow(paint.Client(), 4);
        if (m_isSelected) UiDrawPatch(Frame(), around, kSelected, kFrLayerImage);
        if (m_isHighlighted) UiDrawPatch(Frame(), around, kHighlighted, kFrLayerImage);
    }

    bool m_isHighlighted = false, m_isSelected = false;
};

// What the player's character hides, as GmDollDisplay. ChCliGetOwnFlags has two bits for each of cape, headgear and the
// costume's two parts: whether it is shown outside towns, and whether in towns.
uint32_t OwnHiddenClothes() {
    const bool isInTown = MsCliGetInstanceType() == kInstanceTown, isInField = MsCliGetInstanceType() == kInstanceField;
    if (!isInTown && !isInField) return 0;
    const uint32_t firstBit = isInTown ? 1 : 0;
    uint32_t hidden = 0;
    for (uint32_t part = 0; part < 4; ++part) {
        const bool isShown = ChCliGetOwnFlags() >> (firstBit + 2 * part) & 1;
        if (!isShown) hidden |= 1 << part;
    }
    if (isInField && MsCliGetMapFlags() & kMapIsPvp && !(MsCliGetMapFlags() & kMapAllowsCostumes))
        hidden |= kGmDollHidesCostume | kGmDollHidesCostumeHead;
    return hidden;
}

class AgentDoll : public UiWindow {
    enum Child { kBorder, kDoll, kOverlay };

    void OnCreate(UserWord) override;
    void OnAlphaChanged(float alpha) override { GmDollSetAlpha(Get(kDoll), alpha); }
    bool OnMessage(uint32_t code, void* data, void*) override;
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId != kDoll) return;
        if (notify.code == kGmDollPressed) FrameNotifyParent(Frame(), kGmAgentDollPressed, notify.data);
        if (notify.code == kGmDollHovered) FrameNotifyParent(Frame(), kGmAgentDollHovered, notify.data);
        if (notify.code == kGmDollFilesArrived) RefreshLook();
    }
    bool TryAnswerDropQuery(const FrameDragMsg& drag) override {
        *drag.result = Answer(drag);
        return true;
    }
    void OnDrop(const FrameDragMsg& drag) override {
        if (Answer(drag) == kGmDropEquip) FrameBroadcast(kGmUseItem, GmItemUsage{GmDragGetItem(drag), m_agent});
    }

    bool IsOwn() const { return m_agent && m_agent == ChCliGetOwnAgentId(); }
    bool Owns(uint32_t owner) const { return m_agent && owner && owner == GmItemGetAgentItems(m_agent); }
    HFrame EnsureOverlay() const;
    GmDropAnswer Answer(const FrameDragMsg& drag) const;
    void SetAgent(AgentId agent);
    void SetGlow(const GmDollGlow& glow);
    void RefreshLook() const;
    void RefreshCape() const;
    void RefreshHiddenClothes() const;

    AgentId m_agent = 0;
    std::optional<GuildCape> m_cape;
    uint32_t m_hiddenParts = 0;  // only used while the doll shows an agent
};

void AgentDoll::OnCreate(UserWord) {
    if (FrameGetStyle(Frame(), kGmAgentDollHasBorder))
        FrameSetSortKey(FrameIgnoreMouse(FrameCreate(Frame(), kFrFillsParent, kBorder, UiCtlImageBorderProc)), 1);
    const uint32_t glow = FrameGetStyle(Frame(), kGmAgentDollHasGlow) ? uint32_t(kGmDollHasGlow) : 0;
    FrameShow(FrameCreate(Frame(), kFrFillsParent | glow | kGmDollHasUsualHeight, kDoll, GmDollProc), false);
    FrameSetMouseFlags(Frame(), kFrTakesDrops, 0);
    FrameSetAlphaNotify(Frame(), true);

    Listen(kChCliAgentDressed, [this](AgentId agent) {
        if (agent == m_agent) RefreshLook();
    });
    Listen(kChCliHeroSkinChanged, [this](const HeroData& hero) {
        if (hero.agent == m_agent) RefreshLook();
    });
    Listen(kChCliOwnFlagsChanged, [this](const ChCliOwnFlagsChange&) { RefreshHiddenClothes(); });
    Listen(kGuildJoined, [this](const auto&) { RefreshCape(); });
    for (auto notice : {kGuildLeft, kGuildCapeChanged}) Listen(notice, [this] { RefreshCape(); });
    Listen(kItemEquipped, [this](const ItEquipped& worn) {
        if (Owns(worn.owner)) GmDollSetItem(Get(kDoll), {worn.isInUse ? worn.item : 0, worn.slot});
    });
    Listen(kItemUnequipped, [this](const ItUnequipped& worn) {
        if (Owns(worn.owner)) GmDollSetItem(Get(kDoll), {0, worn.slot});
    });
}

bool AgentDoll::OnMessage(uint32_t code, void* data, void*) {
    switch (code) {
        case GmAgentDollSetAgent: SetAgent(GmAgentDollSetAgent.Read(data)); break;
        case GmAgentDollSetGlow: SetGlow(GmAgentDollSetGlow.Read(data)); break;
        case GmAgentDollSetHighlighted:
            Overlay::kSetHighlighted(EnsureOverlay(), GmAgentDollSetHighlighted.Read(data));
            break;
        case GmAgentDollSetSelected: Overlay::kSetSelected(EnsureOverlay(), GmAgentDollSetSelected.Read(data)); break;
        case GmAgentDollSetInteraction: GmDollSetInteraction(Get(kDoll), GmAgentDollSetInteraction.Read(data)); break;
        case GmAgentDollSetCape: {
            const GuildCape* cape = GmAgentDollSetCape.Read(data);
            m_cape = cape ? std::optional(*cape) : std::nullopt;
            RefreshCape();
            RefreshHiddenClothes();
            break;
        }
        case GmAgentDollSetPreset: {
            constexpr uint32_t kBelowChest = 1 << kCpsFeet | 1 << kCpsHands | 1 << kCpsLegs;
            const GmDollView view = GmAgentDollSetPreset.Read(data);
            GmDollSetPreset(Get(kDoll), view);
            // While the camera still moves to the portrait, it may see the rest of the figure.
            m_hiddenParts = view.isAtOnce && view.preset == kGmDollPortrait ? kBelowChest : 0;
            if (m_agent) GmDollHideParts(Get(kDoll), m_hiddenParts);
            break;
        }
        default:
            // Messages of GmDoll.h would have no effect: this frame only contains a doll.
            EdCheck(code < GmDollPause || code >= kGmDollFirstFreeCode);
            return false;
    }
    return true;
}

HFrame AgentDoll::EnsureOverlay() const {
    if (!Get(kOverlay))
        FrameSetSortKey(FrameIgnoreMouse(FrameCreate(Frame(), kFrFillsParent, kOverlay, UiWindowProc<Overlay>)), 2);
    return Get(kOverlay);
}

// Says what happens if the player drops something on the doll. Heroes take weapons, but no armour.
GmDropAnswer AgentDoll::Answer(const FrameDragMsg& drag) const {
    if (GmDragAs<GmStoredGoldDrag>(drag))
        return IsOwn() && GmGoldGetAvailable(kGmGoldWithdraw) ? kGmDropTakeOut : kGmDropRefused;
    const uint32_t item = GmDragAs<GmItemDrag>(drag) ? GmDragGetItem(drag) : 0;
    if (!item || !m_agent || !GmItemGetAgentItems(m_agent) || !ItCliItemHasClass(item)) return kGmDropRefused;
    const bool isArmourForHero = GmItemSlotMaskHasWorn(ItCliItemGetClassMask(item)) && ChCliHeroFindByAgent(m_agent);
    return isArmourForHero ? kGmDropRefused : kGmDropEquip;
}

// Without an agent, only the glow is visible.
void AgentDoll::SetGlow(const GmDollGlow& glow) {
    EdCheck(FrameGetStyle(Frame(), kGmAgentDollHasGlow));
    GmDollSetGlow(Get(kDoll), glow);
    if (m_agent) return;
    GmDollSetComposite(Get(kDoll), nullptr);
    GmDollHideParts(Get(kDoll), UINT32_MAX);
    FrameShow(Get(kDoll), true);
}

void AgentDoll::SetAgent(AgentId agent) {
    if (!Assign(m_agent, agent)) return;
    const HFrame doll = Get(kDoll);
    FrameShow(doll, agent);
    if (!agent) return FrameClearTooltip(doll);

    const uint32_t owner = GmItemGetAgentItems(agent);
    uint32_t slotsWithItems = kEquipSlots;
    if (!owner)
        slotsWithItems = 0;
    else if (ChCliAgentGetAppearanceOverride(agent))
        slotsWithItems = kEquipChest;   // only the hands, whose slots come before the chest's
    GmDollSetComposite(doll, nullptr);  // otherwise, the earlier agent's figure would put on the items
    for (uint32_t slot = 0; slot < kEquipSlots; ++slot) {
        bool isInUse = false;
        const uint32_t item = slot < slotsWithItems ? ItCliGetEquippedItemId(owner, slot, &isInUse) : 0;
        GmDollSetItem(doll, {isInUse ? item : 0, slot});
    }
    GmDollHideParts(doll, m_hiddenParts);
    RefreshCape();
    RefreshHiddenClothes();
    RefreshLook();
    if (!FrameGetStyle(Frame(), kGmAgentDollHasTip)) return;
    UiSetTip(doll, GmText::EscapedWithWhatFollows(GmTextAgentName(agent)));
    FrameSetTooltipPlacement(doll, kFrTipRight, kFrTipLeft);
}

void AgentDoll::RefreshLook() const {
    constexpr uint32_t kHeroWithoutZoom = 16;
    if (!m_agent) return;
    const HFrame doll = Get(kDoll);
    const HeroEntry* entry = ChCliHeroFindByAgent(m_agent);
    if (IsOwn()) {
        CpsOutfit own;  // CpsGetEquipmentInfo takes null for the player's character
        GmDollSetComposite(doll, nullptr);
        GmDollSetAppearance(
            doll, CpsGetEquipmentInfo(nullptr, own) ? own.appearance : ChCliAgentGetBaseCharRecord(m_agent).appearance);
    } else if (const AppearanceWord appearance = ChCliAgentGetAppearanceOverride(m_agent)) {
        GmDollSetComposite(doll, nullptr);
        GmDollSetAppearance(doll, appearance);
        for (uint32_t piece = 0; piece < kChCliPieces; ++piece) {
            const uint32_t word = ChCliAgentGetItemWord(m_agent, piece), id = word & 0xFFFF, tint = word >> 16;
            if (id) GmDollSetArmour(doll, {id, ChCliAgentGetColourWord(m_agent, piece), tint ? tint : kCpsDefaultTint});
        }
    } else if (const HeroData* hero = entry ? ChCliHeroDataFind(entry->hero) : nullptr) {
        const CpsCreated<HComposite> figure = CpsCreate(hero->modelFile, hero->skinFile);
        if (hero->hero == kHeroWithoutZoom)
            GmDollSetCompositeFixed(doll, figure.composite);
        else
            GmDollSetComposite(doll, figure.composite);
    } else if (const PetRecord* pet = ChCliPetGetInfo(m_agent)) {
        GmDollSetComposite(doll, CpsCreate(pet->modelFile, pet->skinFile).composite);
    } else if (const AvBodyCopy copy = AvBuildMannequin(m_agent); copy.composite) {
        GmDollSetComposite(doll, static_cast<HComposite>(copy.composite.Get()));
    }
}

void AgentDoll::RefreshCape() const {
    const uint32_t guild = IsOwn() ? GuCliGetOwnGuildIndex() : 0;
    GmDollSetCape(Get(kDoll), m_cape ? &*m_cape : guild ? GuCliGuildGetCape(guild) : nullptr);
}

// A cape that the player tries on is always visible, and no costume covers it.
void AgentDoll::RefreshHiddenClothes() const {
    uint32_t hidden = IsOwn() ? OwnHiddenClothes() : 0;
    if (m_cape) hidden = (hidden & ~kGmDollHidesCape) | kGmDollHidesCostume | kGmDollHidesCostumeHead;
    GmDollChangeDisplay(Get(kDoll), {UINT32_MAX, hidden});
}

}  // namespace

UserWord GmAgentDollProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<AgentDoll>(msg, data, result);
}
