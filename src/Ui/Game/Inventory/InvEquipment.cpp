// What an agent wears, and the menus that choose where a cape, a helmet or a costume is shown.
#include "Client/Char/ChCliHeroes.h"
#include "Client/Char/ChCliProgress.h"
#include "Client/Char/ChCliRequests.h"
#include "Client/Guild/GuCli.h"
#include "Client/Item/ItCli.h"
#include "Client/Mission/MsCli.h"
#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlImg.h"
#include "Engine/Controls/CtlText.h"
#include "Engine/Frame/FrLayout.h"
#include "Engine/Frame/FrModel.h"
#include "Settings/Pref.h"
#include "Ui/Game/Common/GmAgentDoll.h"
#include "Ui/Game/Common/GmApi.h"
#include "Ui/Game/Common/GmArt.h"
#include "Ui/Game/Common/GmGold.h"
#include "Ui/Game/Common/GmItem.h"
#include "Ui/Game/Common/GmNotices.h"
#include "Ui/Game/Inventory/Inv.h"
#include "Ui/Game/Inventory/InvBag.h"
#include "Ui/Kit/UiForm.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Widgets/UiDropMenu.h"
#include "Ui/Widgets/UiSmall.h"
#include "Ui/Widgets/UiTip.h"

namespace {

// The character's flags have two bits for each InvPiece: the lower one says whether it is shown outside towns, the
// upper one whether it is shown in towns.

enum ShownWhere : uint32_t {  // capes and costumes have texts of their own for some states
    kEverywhere,
    kCostumeEverywhere,
    kOutsideTowns,
    kNowhere,
    kInTowns,
    kCapeInTowns,
    kCapeNowhere,
};
struct Visibility {
    TextId text;
    uint32_t icon;
};
// By ShownWhere.
constexpr Visibility kStates[] = {{812, 0}, {89054, 0}, {813, 1}, {816, 3}, {814, 2}, {815, 2}, {817, 3}};
struct Piece {
    TextId name;
    ShownWhere states[4];  // for each value of the piece's two bits
};
constexpr Piece kPieces[kInvPieces] = {{810, {kCapeNowhere, kOutsideTowns, kCapeInTowns, kEverywhere}},
                                       {811, {kNowhere, kOutsideTowns, kInTowns, kEverywhere}},
                                       {89052, {kNowhere, kOutsideTowns, kInTowns, kCostumeEverywhere}},
                                       {89053, {kNowhere, kOutsideTowns, kInTowns, kCostumeEverywhere}}};

// Draws a toggle whose value is a ShownWhere.
UserWord VisibilityIconProc(const FrameMsg& msg, void* data, void* result) {
    static UiImages s_icons(kArtVisibilityIcons, {24, 24}, {128, 64}, 8);
    static UiImages s_faces(kArtVisibilityFaces, {24, 24}, {64, 32}, 2);
    UiKeepImages(msg.code, s_icons, s_faces);
    if (msg.code == kFrQueryBase) CtlSetBase(data, UiCtlToggleProc);
    if (msg.code == kFrMeasure) {
        *FrameData<FrMeasure>(data).wanted = {24, 24};
        return 0;
    }
    if (msg.code != kFrDrawElement) return FrameDefaultProc(msg, data, result);

    // The face and each icon have two images: for the closed menu, and for the open one.
    const auto& part = FrameData<FrDrawElement>(data);
    const uint32_t image = part.kind == kUiToggleFaceOpen || part.kind == kUiTogglePictureOpen ? 1 : 0;
    if (part.kind == kUiToggleHighlight)
        UiDrawPicture(msg.frame, part.rect, {kArtVisibilityGlow}, part.layer);
    else if (part.kind == kUiToggleFace || part.kind == kUiToggleFaceOpen)
        s_faces.Draw(msg.frame, part.rect, image, part.layer);
    else if (part.kind == kUiTogglePicture || part.kind == kUiTogglePictureOpen)
        s_icons.Draw(msg.frame, part.rect, 2 * kStates[part.value].icon + image, part.layer);
    return 0;
}

class InvVisibilityStatus : public UiWindow {
    void OnCreate(UserWord piece) override {
        m_piece = InvPiece(piece);
        const UiMenuButton button = {VisibilityIconProc, State()};
        const HFrame menu =
            FrameCreate(Frame(), kFrFillsParent | kFrSizesParent, 0, UiCtlDropMenuProc, UserWord(&button));
        const auto tip = [](uint32_t shownPiece) {
            const TextId state = kStates[InvVisibilityGetState(InvPiece(shownPiece), ChCliGetOwnFlags())].text;
            return TextEncodeFormat(kPieces[shownPiece].name, {{kCoded1, TextEncodeId(state)}});
        };
        UiSetLiveTip(UiDropMenuGetButton(menu), tip, m_piece, kChCliOwnFlagsChanged.code);
        Listen(kChCliOwnFlagsChanged, [this] { UiDropMenuSetButtonValue(Get(0), State()); });
    }
    uint32_t State() const { return InvVisibilityGetState(m_piece, ChCliGetOwnFlags()); }

    void OnChildNotify(const FrNotify& notify) override {
        const ShownWhere* states = kPieces[m_piece].states;
        if (notify.code == kUiMenuWantsEntries)
            for (uint32_t bits : {3, 1, 2, 0})  // everywhere, outside towns, in towns, nowhere
                UiDropMenuAdd(notify.child, {.value = bits,
                                             .iconProc = VisibilityIconProc,
                                             .iconParam = states[bits],
                                             .text = TextEncodeId(kStates[states[bits]].text)});
        if (notify.code != kUiMenuPicked) return;
        const auto bits = uint32_t(FrameValue(notify.data));
        const uint32_t firstBit = 2 * m_piece;
        if (states[bits] != State()) ChCliSetOwnFlags(bits << firstBit, 3 << firstBit);
    }

    InvPiece m_piece;
};

class InvEquipment : public UiWindow {
    enum Child {
        kBackground,
        kEquipSets,
        kDoll,
        kFirstSlot,  // by EquipSlot
        kGold = 13,  // no child has the id 12
        kItemCreation,
        kCape,
        kTemplates,
        kFirstVisibility,  // by InvPiece
    };
    struct SlotLook {
        const char16_t* name;
        InvPicture empty;
    };
    static constexpr SlotLook kSlots[kEquipSlots] = {
        {u"PrimaryHand", kInvPictureMainHand},
        {u"SecondaryHand", kInvPictureOffHand},
        {u"ChestArmor", kInvPictureChest},
        {u"LegArmor", kInvPictureLegs},
        {u"Helm", kInvPictureHead},
        {u"Boots", kInvPictureFeet},
        {u"Gloves", kInvPictureHands},
        {u"Costume1", kInvPictureCostume},
        {u"Costume2", kInvPictureCostumeHead},
    };

    HFrame Add(int32_t id, int32_t sortKey, const char16_t* name, FrameProc proc, uint32_t style = 0,
               UserWord createParam = 0) const {
        const HFrame child = FrameCreate(Frame(), style, id, proc, createParam, name);
        FrameSetSortKey(child, sortKey);
        return child;
    }
    void OnCreate(UserWord) override {
        constexpr TextId kTextEquipSets = 1160, kTextItemCreation = 50515;
        constexpr const char16_t* kVisibilities[] = {u"VisCape", u"VisHelm", u"VisCostume1", u"VisCostume2"};
        FrameIgnoreMouse(Frame());
        Add(kBackground, 0, u"Background", CtlImgProc);
        Add(kDoll, 1, u"Doll", GmAgentDollProc);
        for (uint32_t slot = 0; slot < kEquipSlots; ++slot)
            InvSlotSetClasses(Add(kFirstSlot + int32_t(slot), 2, kSlots[slot].name, InvSlotProc), 1u << slot);
        Add(kCape, 2, u"Cape", InvSlotProc);
        for (uint32_t piece = 0; piece < kInvPieces; ++piece)
            Add(kFirstVisibility + int32_t(piece), 3, kVisibilities[piece], InvVisibilityStatusProc, 0, piece);
        if (ChCliOwnIsForArena() && MsCliGetInstanceType() == kInstanceTown)
            Add(kItemCreation, 3, u"PvpItem", UiCtlBtnProc, kUiBtnHasFace, UserWord(TextEncodeId(kTextItemCreation)));
        Add(kEquipSets, 4, u"ConfigEquipSets", UiCtlBtnProc, kUiBtnHasFace, UserWord(TextEncodeId(kTextEquipSets)));
        FrameHandlerPush(Add(kGold, 5, u"Gold", GmGoldProc, kGmGoldShowsCarried | kGmGoldIsLeft), UiCtlImageBorderProc,
                         0);
        Add(kTemplates, 0, u"SaveLoad", GmBlankProc);  // a placeholder for the menu of templates
        FrameSetForm(Frame(), u"Inventory-Equipment");
        ShowAgent();

        Listen(kInvQueryShownAgent, [this](AgentId& agent) { agent = m_agent; });
        Listen(kGuildJoined, [this] { ShowCape(); });
        Listen(kGuildLeft, [this] { ShowCape(); });
        Listen(kGuildStatusChanged, [this] { ShowCape(); });
        Listen(kItemEquipped, [this](const ItEquipped& worn) {
            if (worn.owner == Owner()) ShowSlot(worn.slot, worn.item, worn.isInUse);
        });
        Listen(kItemUnequipped, [this](const ItUnequipped& worn) {
            if (worn.owner == Owner()) ShowSlot(worn.slot, 0, false);
        });
        Listen(kItemChanged, [this](uint32_t item) {
            if (std::ranges::count(m_items, item)) ShowSlots();
        });
    }
    bool OnMessage(uint32_t code, void* data, void*) override {
        if (code == InvEquipmentSetAgent && Assign(m_agent, InvEquipmentSetAgent.Read(data))) ShowAgent();
        return false;
    }

    bool IsOwn() const { return m_agent == ChCliGetOwnAgentId(); }
    uint32_t Owner() const { return GmItemGetAgentItems(m_agent); }  // the items' owner; 0: the items haven't arrived
    void ShowAgent() {
        const Owned background =
            UiLoadMaterial(IsOwn() ? kArtOwnEquipment : kArtHeroEquipment,
                           kGrTextureHasFullDetail | kGrTextureHasOneLevel, kFrStageClamps | kFrStageFades);
        CtlImgSetImage(Get(kBackground), {background, {256, 256}});
        for (int32_t id : {int32_t(kEquipSets), int32_t(kGold), int32_t(kCape), kFirstSlot + int32_t(kEquipCostume),
                           kFirstSlot + int32_t(kEquipCostumeHead)})
            FrameShow(Get(id), IsOwn());
        for (int32_t piece = kInvHelm; piece < int32_t(kInvPieces); ++piece)  // all but kInvCape: see ShowCape
            FrameShow(Get(kFirstVisibility + piece), IsOwn());
        ShowCape();
        ShowSlots();
        GmAgentDollSetAgent(Get(kDoll), m_agent);
    }
    void ShowCape() const {
        constexpr TextId kTextCape = 804, kTextNoCape = 805;
        const bool hasCape =
            GuCliGetOwnGuildIndex() && GuCliGuildGetStatus(GuCliGetOwnGuildIndex()) >= kGuildStatusCape;
        FrameShow(Get(kFirstVisibility + int32_t(kInvCape)), hasCape && IsOwn());
        InvSlotSetPicture(Get(kCape), hasCape ? kInvPictureCape : kInvPictureNoCape);
        UiSetTip(Get(kCape), TextEncodeId(hasCape ? kTextCape : kTextNoCape));
    }
    void ShowSlots() {
        for (uint32_t slot = 0; slot < kEquipSlots; ++slot) {
            bool isInUse = false;
            const uint32_t item = ItCliOwnerExists(Owner()) ? ItCliGetEquippedItemId(Owner(), slot, &isInUse) : 0;
            ShowSlot(slot, item, isInUse);
        }
    }
    void ShowSlot(uint32_t slot, uint32_t item, bool isInUse) {
        uint32_t state = item && !isInUse ? uint32_t(kInvIsUnusable) : 0;
        const bool isHand = GmItemSlotMaskHasHeld(1u << slot);
        if (isHand) state |= kInvHasTipAtLeft;
        if (!isHand && ChCliHeroFindByAgent(m_agent)) state |= kInvHoldsFast;  // heroes keep their armour on
        const HFrame cell = Get(kFirstSlot + int32_t(slot));
        m_items[slot] = item;
        InvSlotSetItem(cell, item);
        InvSlotSetState(cell, state);
        InvSlotSetPicture(cell, item ? kInvPictureWorn : kSlots[slot].empty);
    }

    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId == kEquipSets && notify.code == kCtlBtnActivated)
            FrameNotifyParent(Frame(), kInvEquipSetsClicked);
        if (notify.childId == kItemCreation && notify.code == kCtlBtnActivated)
            FrameNotifyParent(Frame(), kInvItemCreationClicked);
        const bool isSlot = notify.childId >= kFirstSlot && notify.childId < kFirstSlot + int32_t(kEquipSlots);
        if (!isSlot || notify.code != kInvSlotGotEquipment) return;
        const auto item = uint32_t(FrameValue(notify.data));
        if (item != m_items[size_t(notify.childId - kFirstSlot)] && Owner())
            FrameBroadcast(kGmUseItem, {item, m_agent});
    }

    AgentId m_agent = 0;
    std::array<uint32_t, kEquipSlots> m_items = {};
};

class InvEquipSet : public UiForm {
    void OnCreate(UserWord) override {
        constexpr TextId kTextChoose = 1162, kTextSet = 1163;
        constexpr const char16_t* kNames[kWeaponSets] = {u"CheckF1", u"CheckF2", u"CheckF3", u"CheckF4"};
        FrameCreate(Frame(), 0, 0, CtlTextProc, UserWord(TextEncodeId(kTextChoose)), u"Text");
        for (uint32_t set = 0; set < kWeaponSets; ++set) {
            const CodedString label = TextEncodeFormat(kTextSet, {{kNum1, set + 1}});
            const HFrame box =
                FrameCreate(Frame(), kCtlBtnIsCheckBox, int32_t(set + 1), UiCtlBtnProc, UserWord(label), kNames[set]);
            CtlBtnSetChecked(box, PrefGetFlag(kPrefShowWeaponSet0 + set));
        }
        FrameSetForm(Frame(), u"Inventory-EquipSet");
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId && (notify.code == kCtlBtnChecked || notify.code == kCtlBtnUnchecked))
            PrefSetFlag(kPrefShowWeaponSet0 + uint32_t(notify.childId - 1), notify.code == kCtlBtnChecked);
    }
};

}  // namespace

uint32_t InvVisibilityGetState(InvPiece piece, uint32_t ownFlags) {
    const uint32_t bits = ownFlags >> 2 * piece & 3;
    return kPieces[piece].states[bits];
}

UserWord InvVisibilityStatusProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<InvVisibilityStatus>(msg, data, result);
}
UserWord InvEquipmentProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<InvEquipment>(msg, data, result);
}
UserWord InvEquipSetProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<InvEquipSet>(msg, data, result);
}
