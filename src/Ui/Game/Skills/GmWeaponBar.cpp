// GmWeaponBarProc (GmSkills.h): the player's weapon sets.
#include "Client/Char/ChCliRequests.h"
#include "Client/Item/ItCli.h"
#include "Engine/Graphics/GrModel.h"
#include "Settings/Pref.h"
#include "Ui/Controls/UiIcon.h"
#include "Ui/Game/Common/GmApi.h"
#include "Ui/Game/Common/GmChat.h"
#include "Ui/Game/Common/GmDrag.h"
#include "Ui/Game/Common/GmNotices.h"
#include "Ui/Game/Common/GmTipItem.h"
#include "Ui/Game/Skills/GmCellGrid.h"
#include "Ui/Game/Skills/GmSkills.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Kit/UiWindow.h"

namespace {

constexpr float kUnchosenSize = 0.75f;
constexpr uint32_t kSetClicked = 6;
constexpr CtlMessage<void(bool)> SetShowChosen{64};

// Returns the items for the main hand and the off hand.
std::array<uint32_t, 2> GetItems(uint32_t set) {
    return ItCliInventoryExists() ? ItCliInventoryGetWeaponSetItems(set) : std::array<uint32_t, 2>{};
}

UiImages s_faces(144758, {64, 64}, {128, 64}, 2, kUiTintedLook);
UiImages s_keys(143032, {24, 24}, {128, 128}, 22, kUiTintedLook);

// One weapon set. The frame's id is the index of the set. Creation parameter: whether the set is in use.
class WeaponSet : public UiWindow {
public:
    static void LoadShared() { UiKeepImages(kFrClassFirst, s_faces, s_keys); }
    static void ReleaseShared() { UiKeepImages(kFrClassLast, s_faces, s_keys); }

private:
    uint32_t Set() const { return uint32_t(FrameGetId(Frame())); }

    void OnCreate(UserWord isChosen) override {
        m_size = isChosen ? 1 : kUnchosenSize;
        ShowChosen(isChosen);
        FrameSetMouseFlags(Frame(), kFrTakesDrops, 0);
        FrameSubscribe(Frame(), kFrKeysChanged);
        Refresh();
        Listen(kWeaponSetChanged, [this](const ItWeaponSet& changed) {
            if (changed.set == Set()) Refresh();
        });
        Listen(kUiItemIconChanged, [this](uint32_t item) {
            if (std::ranges::count(GetItems(Set()), item)) FrameContentClear(Frame());
        });
    }
    void OnKeyBindingsChanged() override { FrameContentClear(Frame()); }
    void Refresh() const {
        const auto [mainHand, offHand] = GetItems(Set());
        FrameContentClear(Frame());
        if (!mainHand && !offHand) return FrameClearTooltip(Frame());
        if (mainHand && offHand)
            GmSetItemTip(Frame(), {.item = mainHand, .value = offHand}, GmTipItemPairProc);
        else
            GmSetItemTip(Frame(), {mainHand ? mainHand : offHand});
        FrameSetTooltipPlacement(Frame(), kFrTipTop | kFrTipLeft, kFrTipBottom | kFrTipLeft);
    }

    bool OnMessage(uint32_t code, void* data, void*) override {
        if (code == SetShowChosen) ShowChosen(SetShowChosen.Read(data));
        return true;
    }
    void ShowChosen(bool isChosen) {
        m_isChosen = isChosen;
        FrameSetSortKey(Frame(), isChosen ? 1 : 0);
        FrameSubscribe(Frame(), kFrTick);
    }
    void OnTick(const FrUpdate& update) override {
        constexpr float kChangePerSecond = 2;
        const float goal = m_isChosen ? 1 : kUnchosenSize, change = kChangePerSecond * update.smoothedTime;
        m_size = m_size < goal ? std::min(m_size + change, goal) : std::max(m_size - change, goal);
        if (m_size == goal) FrameUnsubscribe(Frame(), kFrTick);
        FrameContentClear(Frame());
    }

    FrRect GetFace(float width, float height) const {
        const float half = m_size * std::min(width, height) / 2;
        return {width / 2 - half, height / 2 - half, width / 2 + half, height / 2 + half};
    }
    void OnPaint(const FrPaint& paint) override {
        enum Layer : uint32_t { kFace, kChosenFace, kOffHand, kMainHand, kKey };
        constexpr float kKeySize = 24, kUsualSize = 52;  // of a key's picture, and of a weapon set
        // Centres the item, which is in the left 13/16 of its picture.
        constexpr Vec2 kIconOrigin = {-0.09375f, 0}, kIconSize = {1, 1};
        const FrRect face = GetFace(paint.width, paint.height);
        if (paint.Wants(kFace)) s_faces.Draw(Frame(), face, 0, kFace);
        if (paint.Wants(kChosenFace)) {
            const float grown = (m_size - kUnchosenSize) / (1 - kUnchosenSize);  // 0 to 1
            if (const HGrModel lit = s_faces.Draw(Frame(), face, 1, kChosenFace))
                GrModelSetAlpha(lit, uint8_t(255 * grown));
        }
        const auto [mainHand, offHand] = GetItems(Set());
        for (const Layer layer : {kOffHand, kMainHand}) {
            const uint32_t item = layer == kMainHand ? mainHand : offHand;
            if (item && paint.Wants(layer))
                FrameContentAddQuad(Frame(), face, UiMakeMaterial(UiIconGetItemTexture(item), kUiStageTinted),
                                    kIconSize, kIconOrigin, layer);
        }
        const float side = face.Width() * kKeySize / kUsualSize;
        const float right = face.x1 - paint.width / 8;  // the chosen set covers the edges of the others
        if (const auto glyph = GmKeyGetGlyph(GmCommandGetKey(kCmdWeaponSet + Set())); glyph && paint.Wants(kKey))
            s_keys.Draw(Frame(), {right - side, face.y0, right, face.y0 + side}, *glyph, kKey);
    }
    bool TryAnswerHitTest(const FrHitTest& test) override {
        *test.hit = UiIsInside(test, GetFace(test.width, test.height)) ? kFrPartClient : kFrPartNone;
        return true;
    }

    void OnMouseDown(const FrameMouseMsg& mouse) override {
        if (mouse.button == kEvtLeftButton) FrameNotifyParent(Frame(), kSetClicked);
    }
    static uint32_t GetWeapon(const FrameDragMsg& drag) {
        constexpr uint32_t kHands = 1 << kEquipMainHand | 1 << kEquipOffHand;
        const uint32_t item = drag.value == kGmDragItem ? GmDragGetItem(drag) : 0;
        const bool isForHands = item && ItCliItemHasClass(item) && ItCliItemGetClassMask(item) & kHands;
        return isForHands ? item : 0;
    }
    bool TryAnswerDropQuery(const FrameDragMsg& drag) override {
        *drag.result = GetWeapon(drag) ? kGmDropEquip : kGmDropRefused;
        return true;
    }
    void OnDrop(const FrameDragMsg& drag) override {
        const uint32_t item = GetWeapon(drag);
        if (!item) return;
        if (!m_isChosen) FrameNotifyParent(Frame(), kSetClicked);  // sets m_isChosen, unless the bar can't switch now
        if (m_isChosen) FrameBroadcast(kGmUseItem, {item, ChCliGetOwnAgentId()});
    }

    bool m_isChosen = false;
    float m_size = kUnchosenSize;
};

class WeaponBar : public UiWindow {
    static bool IsEnabled(uint32_t set) { return PrefGetFlag(kPrefShowWeaponSet0 + set); }
    static GmCellGrid GetGrid(Vec2 room) {
        constexpr bool kSeveralRows = false;
        return {kWeaponSets, room, kUnchosenSize, kSeveralRows};
    }

    void OnCreate(UserWord) override {
        FrameIgnoreMouse(Frame());
        for (uint32_t set = 0; set < kWeaponSets; ++set) FollowPreference(set);
        Listen(kPrefFlagChanged, [this](const PrefChange& change) {
            for (uint32_t set = 0; set < kWeaponSets; ++set)
                if (change.index == kPrefShowWeaponSet0 + set) FollowPreference(set);
        });
        Listen(kWeaponSetChosen, [this] { Settle(); });
        Listen(kWeaponSetRefused, [this] { Settle(); });
    }
    static uint32_t Current() { return ItCliInventoryExists() ? ItCliInventoryGetWeaponSet() : 0; }
    void FollowPreference(uint32_t set) const {
        DestroyChild(int32_t(set));
        if (!IsEnabled(set)) return;
        const bool isChosen = set == m_pending.value_or(Current());
        FrameCreate(Frame(), kFrArrangedByParent, int32_t(set), UiWindowProc<WeaponSet>, isChosen);
    }
    void ShowChosen(uint32_t set) const {
        for (const HFrame button : UiGetChildren(Frame())) SetShowChosen(button, uint32_t(FrameGetId(button)) == set);
    }
    void Settle() {
        FrameKillTimer(Frame(), 0);
        m_pending.reset();
        ShowChosen(Current());
    }

    bool OnMessage(uint32_t code, void* data, void*) override {
        if (code == WeaponBarSelect) Select(WeaponBarSelect.Read(data));
        if (code == WeaponBarCycle) {
            const bool isForward = WeaponBarCycle.Read(data);
            const uint32_t step = isForward ? 1 : kWeaponSets - 1;  // kWeaponSets - 1 steps forward are one step back
            uint32_t set = Current();
            do set = (set + step) % kWeaponSets;
            while (!IsEnabled(set) && set != Current());
            Select(set);
        }
        return false;
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.code == kSetClicked) Select(uint32_t(notify.childId));
    }
    // Switches to a weapon set. If the set is in use already, the character drops the bundle that it carries.
    void Select(uint32_t set) {
        EdCheck(set < kWeaponSets);
        if (m_pending || !IsEnabled(set)) return;
        if (set == Current()) {
            ChCliDropBundle();
        } else {
            m_pending = set;
            ShowChosen(set);
            FrameSetTimer(Frame(), 0, kPatienceSeconds);
            ChCliChooseWeaponSet(set);
        }
        const auto [mainHand, offHand] = GetItems(set);
        const bool isEmpty = !mainHand && !offHand;
        if (!isEmpty && GmIsReportKeyDown()) ChCliCallOutWeapons(ChCliGetOwnAgentId(), mainHand, offHand);
    }

    void OnMeasure(const FrMeasure& measure) override { *measure.wanted = GetGrid(measure.Available()).Size(); }
    void OnArrange(const FrArrange& arrange) override {
        const GmCellGrid grid = GetGrid(arrange.ClientSize());
        for (const HFrame button : UiGetChildren(Frame()))
            FrameSetRect(button, grid.Place(uint32_t(FrameGetId(button))), grid.Cell());
    }

    void OnTimer(const FrTimer&) override { Settle(); }

    static constexpr float kPatienceSeconds = 3;
    std::optional<uint32_t> m_pending;  // the set that the player has chosen, until the server has answered
};

}  // namespace

UserWord GmWeaponBarProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<WeaponBar>(msg, data, result);
}
