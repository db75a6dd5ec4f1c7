#include "Ui/Game/Looks/GmLooksParts.h"

#include "Client/Char/ChCli.h"
#include "Client/Char/ChCliProgress.h"
#include "Client/Item/ItCli.h"
#include "Engine/Controls/CtlFrameList.h"
#include "Engine/Controls/CtlView.h"
#include "Ui/Game/Common/GmParts.h"

namespace {

constexpr float kTileSize = 84, kTileMargin = 4;
constexpr UiPictureFile kBorder = {144524}, kChosenBorder = {257163};

class LookDoll : public GmWindow {
public:
    static void ChooseBaseAndStyle(FrBaseQuery& query) {
        *query.base = GmDollProc;
        *query.baseParam = 0;  // the preset is only for OnCreate
        *query.style |= kGmDollHasGlow;
    }

protected:
    void OnCreate(UserWord preset) override {
        GmDollSetPreset(Frame(), {.preset = GmDollPreset(preset), .isAtOnce = true});
        FrameSubscribe(Frame(), kFrTick);
    }
    bool OnMessage(uint32_t code, void* data, void*) override {
        if (code == GmPreviewShow) Show(GmPreviewShow.Read(data));
        return code == GmPreviewShow;
    }
    void OnTick(const FrUpdate& update) override {
        if (m_alpha >= 1) return;
        m_alpha = std::min(m_alpha + update.stepTime, 1.0f);
        GmDollSetAlpha(Frame(), m_alpha);
    }
    void OnPaint(const FrPaint& paint) override {
        if (paint.Wants(kFrLayerTop))
            UiDrawPatch(Frame(), UiGrow(paint.outer, m_isChosen ? kTileMargin : 0),
                        m_isChosen ? kChosenBorder : kBorder, kFrLayerTop);
    }

    bool m_isChosen = false;

private:
    // Changes the existing figure, so that it keeps the angle to which the player has turned it. The figure is replaced
    // only if the old or the new look has armour that isn't an item, because such armour can't be taken off.
    void Show(const GmLook& look) {
        const bool hadArmour = std::exchange(m_hasArmour, !look.armour.empty());
        if (hadArmour || m_hasArmour) GmDollSetComposite(Frame(), nullptr);
        if (look.appearance) {
            GmDollSetAppearance(Frame(), look.appearance);
            GmDollHideParts(Frame(), 0);
        } else {  // an empty doll is a figure of any profession, whose parts are all hidden
            GmDollSetAppearance(Frame(), CharDataPackField(kAppearanceProfession, 1));
            GmDollHideParts(Frame(), ~0u);
        }
        for (uint32_t slot = 0; slot < kEquipSlots; ++slot) GmDollSetItem(Frame(), {look.items[slot], slot});
        for (const GmDollArmour& piece : look.armour) GmDollSetArmour(Frame(), piece);
        if (!look.fadesIn) return;
        m_alpha = 0;
        GmDollSetAlpha(Frame(), m_alpha);
    }

    bool m_hasArmour = false;
    float m_alpha = 1;
};

class Preview : public LookDoll {
    void OnCreate(UserWord preset) override {
        LookDoll::OnCreate(preset);
        GmDollSetGlow(Frame(), {kGmPreviewGlow});
        GmDollSetInteraction(Frame(), {.isTurnable = true, .hasHandCursor = true, .mayZoomTo = GmDollPreset(preset)});
    }
};

constexpr CtlMessage<void(bool)> TileSetChosen{81};

class Tile : public LookDoll {
public:
    static void ChooseBaseAndStyle(FrBaseQuery& query) {
        LookDoll::ChooseBaseAndStyle(query);
        *query.style |= kGmDollIsSmall | kGmDollHasUsualHeight;
    }

private:
    bool OnMessage(uint32_t code, void* data, void* result) override {
        if (code != TileSetChosen) return LookDoll::OnMessage(code, data, result);
        m_isChosen = TileSetChosen.Read(data);
        GmDollSetGlow(Frame(), {.color = m_isChosen ? 0xFFF0D050 : 0xFF100060, .isAtOnce = false});
        FrameContentClear(Frame());
        return true;
    }
};

void ArrangeTiles(std::span<const HFrame> tiles, Vec2) {
    float x = kTileMargin;
    for (HFrame tile : tiles) {
        FrameSetRect(tile, {x, kTileMargin}, {kTileSize, kTileSize});
        x += kTileSize + kTileMargin;
    }
}
Vec2 MeasureTiles(std::span<const HFrame> tiles, Vec2) {
    return {kTileMargin + float(tiles.size()) * (kTileSize + kTileMargin), kTileSize + 2 * kTileMargin};
}

class Picker : public GmWindow {
    void OnCreate(UserWord preset) override {
        m_preset = preset;
        const CtlViewChild tiles = {0, CtlFrameListProc};
        const HFrame view = FrameCreate(Frame(), kCtlViewHasBarBelow, 0, UiViewProc, UserWord(&tiles), u"Icons");
        CtlFrameListSetArrange(view, ArrangeTiles);
        CtlFrameListSetMeasure(view, MeasureTiles);
        CtlViewSetStep(view, int32_t(kTileSize + kTileMargin));
        FrameSetForm(Frame(), u"GmView-StylistOptions");
    }
    bool OnMessage(uint32_t code, void* data, void*) override {
        if (code == GmLookPickerSetLooks) SetLooks(GmLookPickerSetLooks.Read(data));
        if (code == GmLookPickerSelect) m_chosen = int32_t(GmLookPickerSelect.Read(data));
        for (HFrame tile : UiGetChildren(CtlViewGetContent(Get(0)))) TileSetChosen(tile, FrameGetId(tile) == m_chosen);
        ShowChosen();
        return true;
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.code == kCtlViewContentResized) ShowChosen();
        if (notify.code != kCtlListItemNotified) return;
        const auto& tile = FrameData<FrNotify>(notify.data);
        if (tile.code == kGmDollPressed && FrameData<FrameMouseMsg>(tile.data).button == kEvtLeftButton)
            Notify(kGmLookPicked, UserWord(tile.childId));
    }
    void SetLooks(std::span<const GmLook> looks) const {
        CtlFrameListClear(Get(0));
        int32_t id = 0;
        for (const GmLook& look : looks) {
            const HFrame tile = CtlFrameListAddItem(Get(0), {0, id++, UiWindowProc<Tile>, m_preset});
            GmDollSetInteraction(tile, {});  // can be clicked, but not turned or zoomed
            GmPreviewShow(tile, look);
        }
    }
    void ShowChosen() const {
        const float x = float(m_chosen) * (kTileSize + kTileMargin);
        CtlViewEnsureVisible(Get(0), {x, 0, x + kTileSize + 2 * kTileMargin, kTileSize});
    }

    UserWord m_preset = 0;
    int32_t m_chosen = 0;
};

}  // namespace

AppearanceWord GmGetOwnAppearance() {
    CpsOutfit own;
    return CpsGetEquipmentInfo(nullptr, own) ? own.appearance
                                             : ChCliAgentGetBaseCharRecord(ChCliGetOwnAgentId()).appearance;
}

GmLook GmGetOwnLook(bool showsCostume, bool showsCostumeHead) {
    GmLook look = {GmGetOwnAppearance()};
    if (ItCliInventoryExists()) {
        for (uint32_t slot = 0; slot < kEquipSlots; ++slot)
            look.items[slot] = ItCliGetEquippedItemId(ItCliInventoryGetOwner(), slot);
    }
    if (!showsCostume) look.items[kEquipCostume] = 0;
    if (!showsCostumeHead) look.items[kEquipCostumeHead] = 0;
    return look;
}

GmLook GmGetOwnTownLook() {
    const uint32_t flags = ChCliGetOwnFlags() >> 1;  // the upper bit of each pair is for towns
    return GmGetOwnLook(flags & kOwnShowsCostume, flags & kOwnShowsCostumeHead);
}

UserWord GmPreviewProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Preview>(msg, data, result);
}
UserWord GmLookPickerProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Picker>(msg, data, result);
}
