// The page for the face, hair and skin: CrAppearanceProc of CrPages.h. Each of the four pickers shows a grid of little
// figures, one for each choice. Only the picker that the mouse was last over is open.

#include "Base/rtl/Random.h"
#include "Ui/Controls/GmDoll.h"
#include "Ui/Creation/CrLooks.h"
#include "Ui/Creation/CrPages.h"
#include "Ui/Kit/UiLook.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Login/UiSounds.h"
#include "Ui/Widgets/UiSmall.h"

namespace {

constexpr float kCellStep = 73, kCellSize = 68, kPickerWidth = 308, kFadeSeconds = 0.5f;
constexpr float kAboveCells = 23, kBelowCells = 4;  // a picker's margins

struct PickerKind {
    const char16_t* name;
    AppearanceField field;
    TextId title;
    GmDollPreset framing;
};
constexpr PickerKind kPickers[] = {{u"HairStyle", kAppearanceHairStyle, 415, kGmDollHair},
                                   {u"HairColor", kAppearanceHairColor, 416, kGmDollHair},
                                   {u"FaceType", kAppearanceFace, 419, kGmDollFace},
                                   {u"SkinColor", kAppearanceSkinColor, 417, kGmDollPortrait}};

// A figure in a picker. It grows while it is chosen or the mouse is over it.
class Cell : public UiWindow {
public:
    static constexpr CtlMessage<void(bool)> SetChosen{78};
    static constexpr CtlMessage<void(Vec2)> SetCorner{79};
    static void ChooseBaseAndStyle(FrBaseQuery& query) { *query.base = GmDollProc; }

private:
    void OnCreate(UserWord) override {
        FrameSetAlphaNotify(Frame(), true);
        FrameSubscribe(Frame(), kFrTick);
    }
    void OnAlphaChanged(float alpha) override { GmDollSetAlpha(Frame(), alpha); }
    void OnPaint(const FrPaint& paint) override {
        constexpr UiPictureFile kWell = {1080032, {64, 64}}, kBorder = {1080033, {64, 64}};
        const FrRect outer = UiGrow(paint.Client(), 2.5f);  // the border surrounds the figure
        if (paint.Wants(kFrLayerFace)) UiDrawPicture(Frame(), outer, kWell, kFrLayerFace);
        if (paint.Wants(kFrLayerTop)) UiDrawPicture(Frame(), outer, kBorder, kFrLayerTop);
    }

    void OnTick(const FrUpdate& update) override {
        constexpr float kRaise = 5.1f;  // how far the cell grows on each side
        const bool isRaised = m_isChosen || FrameIsMouseOver(Frame());
        if (Assign(m_raise.target, isRaised ? kRaise : 0)) FrameSetSortKey(Frame(), isRaised ? 2 : 1);
        if (std::abs(m_raise.current - m_raise.target) < 0.01f) return;
        MathSmoothDampUpdate(m_raise, update.stepTime);
        Place();
    }
    void Place() const {
        const float raise = m_raise.current, size = kCellSize + 2 * raise;
        FrameSetRect(Frame(), {m_corner.x - raise, m_corner.y - raise}, {size, size});
    }

    bool OnMessage(uint32_t code, void* data, void*) override {
        if (code == SetChosen) m_isChosen = SetChosen.Read(data);
        if (code == SetCorner) {
            m_corner = SetCorner.Read(data);
            Place();
        }
        return code == SetChosen || code == SetCorner;
    }

    Vec2 m_corner = {};
    MathSmoothDamp m_raise = {.smoothTime = 0.075f};
    bool m_isChosen = false;
};

class Picker : public CrWindow {
public:
    static constexpr CtlMessage<void(bool)> SetOpen{64};

private:
    enum Child : int32_t { kBackground, kLabel, kSelection, kFirstCell };

    const PickerKind& Kind() const { return kPickers[FrameGetId(Frame())]; }
    uint32_t Count() const {
        return std::min(CrChoiceCount(m_context->GetAppearanceWord(), Kind().field), kCrMostChoices);
    }
    uint32_t Chosen() const { return CrGetChoiceIndex(m_context->GetAppearanceWord(), Kind().field); }
    HFrame CellAt(uint32_t index) const { return Get(kFirstCell + int32_t(index)); }

    void Build() override {
        FrameSetSortKey(FrameCreate(Frame(), kFrFillsParent, kBackground, UiPanelProc), -1);
        FrameSetAlpha(Get(kBackground), kDim);
        AddHeading(kLabel, u"Label", Kind().title);
        FrameSetSortKey(FrameCreate(Frame(), 0, kSelection, UiCtlAnimSelectionProc), 4);
        FrameIgnoreMouse(Get(kSelection));
        FrameSetAlpha(Get(kSelection), 0);
        Listen(kCrLooksChanged, &Picker::OnLooksChanged);
        Listen(kCrSexChanged, &Picker::Renew);
        Listen(kCrProfessionChanged, &Picker::Renew);
    }

    bool OnMessage(uint32_t code, void* data, void*) override {
        if (code != SetOpen || !Assign(m_isOpen, SetOpen.Read(data))) return true;
        auto fade = [this](HFrame part, float closedAlpha) {
            FrameFade(part, 0, m_isOpen ? closedAlpha : 1, m_isOpen ? 1 : closedAlpha, kFadeSeconds);
        };
        fade(Get(kBackground), kDim);
        fade(Get(kSelection), 0);
        for (uint32_t i = 0; CellAt(i); ++i) fade(CellAt(i), 0);
        FrameKeyUnregisterAll(Frame());
        if (!m_isOpen) return true;
        for (uint32_t key : {kKeyDown, kKeyLeft, kKeyRight, kKeyUp}) FrameKeyRegister(Frame(), key, kFrKeyAnyModifiers);
        RenewNext();
        return true;
    }

    void OnLooksChanged(const AppearanceField& field) {
        if (field == Kind().field)
            FrameInvalidateLayout(Frame());
        else if (field != kAppearanceProfession && field != kAppearanceBodyScale)
            Renew();
    }

    // Updates the figures. Each takes a while, so they are made one after another, and only while the picker is
    // visible.
    void Renew() {
        m_nextToRenew = 0;
        for (uint32_t i = Count(); CellAt(i); ++i) FrameDestroy(CellAt(i));
        FrameContentClear(Frame());
        Rearrange();
        RenewNext();
    }
    void OnShow(bool) override { RenewNext(); }
    void OnTimer(const FrTimer&) override { RenewNext(); }
    void RenewNext() {
        constexpr uint32_t kMiddleHeight = 15;  // stands for -1 in a range from -8 to 7
        FrameKillTimer(Frame(), 0);
        if (!m_isOpen || m_nextToRenew >= Count()) return;
        FrameSetTimer(Frame(), 0, 1.0f / 32);
        if (!FrameIsShown(Frame())) return;  // the timer tries again
        const uint32_t index = m_nextToRenew++;
        const AppearanceWord looks = CrWithChoice(m_context->GetAppearanceWord(), Kind().field, index);
        const bool isNew = !CellAt(index);
        if (isNew)
            FrameCreate(Frame(), kGmDollIsOverGlow | kGmDollHasSecondSkeleton, kFirstCell + int32_t(index),
                        UiWindowProc<Cell>);
        GmDollSetAppearance(CellAt(index), CrWithChoice(looks, kAppearanceBodyScale, kMiddleHeight));
        if (!isNew) return;
        GmDollSetPreset(CellAt(index), {.preset = Kind().framing, .isAtOnce = true});
        GmDollPause(CellAt(index), RandomRange(0, 2));  // keeps the figures from moving in step
        FrameFade(CellAt(index), kFrFadeFromStart, 0, 1, kFadeSeconds);
        FrameInvalidateLayout(Frame());
    }

    void OnMeasure(const FrMeasure& measure) override {
        const uint32_t rows = (Count() + kCrColumns - 1) / kCrColumns;
        *measure.wanted = {kPickerWidth, kCellStep * float(rows) + (kAboveCells + kBelowCells)};
    }
    static Vec2 CornerOf(uint32_t cell, float height) {
        return {8 + kCellStep * float(cell % kCrColumns),
                height - kAboveCells - kCellStep * float(cell / kCrColumns + 1)};
    }
    // Outlines the cells, so that a closed picker doesn't look empty. In an open one the figures cover the outlines.
    void OnPaint(const FrPaint& paint) override {
        constexpr UiPictureFile kOutline = {1080041, {64, 64}};
        if (!paint.Wants(kFrLayerFace)) return;
        for (uint32_t i = 0; i < Count(); ++i) {
            const Vec2 corner = CornerOf(i, paint.height);
            UiDrawPicture(Frame(), {corner.x, corner.y, corner.x + kCellSize, corner.y + kCellSize}, kOutline,
                          kFrLayerFace);
        }
    }
    void OnArrange(const FrArrange& arrange) override {
        FrameSetRect(Get(kLabel), {12, arrange.height - 16}, {240, 24});
        for (uint32_t i = 0; CellAt(i); ++i) {
            Cell::SetCorner(CellAt(i), CornerOf(i, arrange.height));
            Cell::SetChosen(CellAt(i), i == Chosen());
        }
        FrameShow(Get(kSelection), Chosen() < Count());
        // The frame around the chosen cell is a little larger than the raised cell.
        FrameSetRect(Get(kSelection), CornerOf(Chosen(), arrange.height) + Vec2{-8.1f, -7.1f}, {85.1f, 85.1f});
    }

    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId < kFirstCell || notify.code != kGmDollPressed) return;
        UiPlaySound(kUiSoundChoose);
        m_context->SetAppearanceField(Kind().field, uint32_t(notify.childId - kFirstCell));
    }
    void OnKeyDown(const FrameKeyMsg& key) override {
        if (!Count()) return;
        const uint32_t from = Chosen() % Count();  // the look may be none of the choices
        m_context->SetAppearanceField(Kind().field, CrMoveInChoiceGrid(from, Count(), key.code));
    }

    static constexpr float kDim = 0.1f;
    bool m_isOpen = false;
    uint32_t m_nextToRenew = 0;
};

class Appearance : public CrWindow {
    static constexpr int32_t kCount = std::size(kPickers);

    void Build() override {
        FrameIgnoreMouse(Frame());
        for (int32_t i = 0; i < kCount; ++i)
            FrameCreate(Frame(), kFrArrangedByParent, i, UiWindowProc<Picker>, UserWord(m_context), kPickers[i].name);
        FrameSubscribe(Frame(), kFrMouseOverChanged);
        Open(0);
    }

    void Open(int32_t picker) const {
        for (int32_t i = 0; i < kCount; ++i) Picker::SetOpen(Get(i), i == picker);
    }
    void OnHoveredFrameChanged(const FrChange& change) override {
        for (int32_t i = 0; i < kCount; ++i)
            if (FrameIsValid(change.now) && FrameContains(Get(i), change.now)) Open(i);
    }

    // Places two pickers on each side of the character.
    void OnArrange(const FrArrange& arrange) override {
        constexpr float kMargin = 20, kTop = 36, kGap = 40;
        float top = 0;
        for (int32_t i = 0; i < kCount; ++i) {
            if (i % 2 == 0) top = arrange.height - kTop;
            const Vec2 size = FrameMeasure(Get(i), arrange.ClientSize());
            const bool isLeft = i < 2;
            FrameSetRect(Get(i), {isLeft ? kMargin : arrange.width - size.x - kMargin, top - size.y}, size);
            top -= size.y + kGap;
        }
    }
};

}  // namespace

UserWord CrAppearanceProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Appearance>(msg, data, result);
}
