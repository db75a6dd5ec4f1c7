#include <cmath>

#include "Engine/Graphics/GrFont.h"
#include "Settings/Pref.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Options/UiOptions.h"
#include "Ui/Options/UiOptionsPage.h"

namespace {

struct Grip {
    FrRect Rect(float width, float height) const { return UiGrow({x * width, y * height, x * width, y * height}, 4); }
    FrPart part;
    float x, y;  // in fractions of the handle
};
constexpr Grip kGrips[] = {{kFrPartTopLeft, 0, 1},    {kFrPartTopRight, 1, 1}, {kFrPartBottomRight, 1, 0},
                           {kFrPartBottomLeft, 0, 0}, {kFrPartTop, 0.5f, 1},   {kFrPartRight, 1, 0.5f},
                           {kFrPartBottom, 0.5f, 0},  {kFrPartLeft, 0, 0.5f}};

// At the edges of the screen that it is nearest to.
void Place(HFrame frame, Vec2 position, Vec2 size) {
    const Vec2 parent = FrameGetPlacement(frame).parentSize;
    FrameSetRectAnchored(frame, position, size,
                         PrefWindowAnchor({position.x, position.y}, {size.x, size.y}, {parent.x, parent.y}));
}

class Handle : public UiWindow {
public:
    static void ChooseBase(FrBaseQuery& query) { *query.style |= kFrTopLevel; }

private:
    void OnCreate(UserWord param) override {
        m_window = *reinterpret_cast<const UiPlaceableWindow*>(param);
        m_atFirst = PrefGetWindow(m_window.record);
        if (m_window.title != kTextNone) FrameSetTitle(Frame(), TextEncodeId(m_window.title));
        Follow();
        Listen(kUiCustomizingEnded, [this] { FrameDestroy(Frame()); });
        Listen(kUiCustomizingShown, [this](bool isShown) { FrameShow(Frame(), isShown); });
        Listen(kPrefWindowChanged, [this](const PrefWindowChange& change) {
            if (change.index == m_window.record) SetWaiting(true);
        });
    }
    HFrame Target() const { return FrameGetChild(FrameGetParent(Frame()), m_window.childId); }

    void SetWaiting(bool isWaiting) {
        if (CtlAssign(m_isWaiting, isWaiting)) (isWaiting ? FrameSubscribe : FrameUnsubscribe)(Frame(), kFrFrameTime);
    }
    void OnTick(const FrUpdate&) override { Follow(); }
    void Follow() {
        const FramePlace place = Target() ? FrameGetPlacement(Target()) : FramePlace{};
        const bool isThere = place.size.x > 0 || place.size.y > 0;
        if (isThere) Place(Frame(), place.position, place.size);
        SetWaiting(!isThere);
    }
    void Save() const {
        if (Target())
            PrefSetWindow(m_window.record, PrefGetWindowMerged(m_window.record, FrameGetPlacementRecord(Target())));
    }

    // The window takes the size that suits it best, and the edges across from the grip stay where they are.
    void OnLayout(const FrPlaced& placed) override {
        FrameContentClear(Frame());
        if (m_isWaiting || !m_pressed || !Target()) return;
        Vec2 size = FrameMeasure(Target(), {placed.width, placed.height});
        if (size.x == 0) size.x = placed.width;
        if (size.y == 0) size.y = placed.height;
        const Grip* grip = std::ranges::find(kGrips, FrPart(m_pressed), &Grip::part);
        const bool isGrip = grip != std::end(kGrips);
        Place(Target(),
              {isGrip && grip->x == 0 ? placed.x + placed.width - size.x : placed.x,
               isGrip && grip->y == 1 ? placed.y : placed.y + placed.height - size.y},
              size);
    }
    void OnSized(bool hasEnded) override { OnMoved(hasEnded); }
    void OnMoved(bool hasEnded) override {
        if (!hasEnded) return;
        Follow();
        Save();
    }
    void OnKeyDown(const FrameKeyMsg& key) override {
        const Vec2 way = {float((key.code == kKeyRight) - (key.code == kKeyLeft)),
                          float((key.code == kKeyUp) - (key.code == kKeyDown))};
        if ((way.x == 0 && way.y == 0) || !Target()) return;
        const FramePlace place = FrameGetPlacement(Target());
        const float pixel = FrameGetPixelSize();
        for (HFrame frame : {Target(), Frame()})
            Place(frame, {place.position.x + way.x * pixel, place.position.y + way.y * pixel}, place.size);
        Save();
    }

    // A double click puts it back.
    void OnPartChanged(const FrPartChanged& change) override {
        if ((m_pressed = change.pressed)) FrameSetFocus(Frame());
        if (change.isDoubleClick && m_pressed == kFrPartCaption) {
            PrefWindowRecord record = m_atFirst;
            record.flags = (record.flags & ~kPrefWindowOpen) | PrefGetWindowOpen(m_window.record);
            PrefSetWindow(m_window.record, record);
        }
        FrameContentClear(Frame());
    }
    void OnFocus(bool) override { FrameContentClear(Frame()); }
    bool OnHitTestOuter(const FrHitTest& test) override {
        const Grip* grip = std::ranges::find_if(
            kGrips, [&](const Grip& g) { return UiIsInside(test, g.Rect(test.width, test.height)); });
        if (grip != std::end(kGrips))
            *test.hit = grip->part;
        else if (UiIsInside(test, {0, 0, test.width, test.height}))
            *test.hit = kFrPartCaption;
        return true;
    }

    void OnPaint(const FrBuildContent& build) override {
        constexpr uint32_t kSolid = 0xFFFFFFFF, kDashed = 0x0F0F0F0F, kLayerTitle = 3;
        constexpr GrArgb kYellow = 0xFFFFFF00, kShade = 0x500E131A;
        if (!Target()) return;
        if (build.Wants(kLayerTitle))
            FrameContentAddText(
                Frame(), {FrameGetTitle(Frame()), UiGrow(build.drawing, {-3, -1, -1, -1}), 0, -1, kGrTextGlow, kYellow},
                {}, nullptr, kLayerTitle);
        if (!build.Wants(kFrLayerFace)) return;
        const bool hasFocus = FrameHasFocus(Frame());
        const GrArgb color = hasFocus ? kYellow : CtlGrey(build.hoveredPart ? 0xFF : 0xC8);
        auto outline = [&](const FrRect& rect, uint32_t pattern) {
            FrameContentAddModel(Frame(), rect, color, pattern, kFrLayerFace);
        };
        const FramePlace target = FrameGetPlacement(Target());
        const Vec2 corner = FrameMapPoint(FrameGetParent(Frame()), target.position, Frame());
        CtlAddSolid(Frame(), build.drawing, kShade, kFrLayerFace);
        outline({corner.x, corner.y, corner.x + target.size.x, corner.y + target.size.y}, kSolid);
        if (std::hypot(target.size.x - build.width, target.size.y - build.height) > 8) outline(build.drawing, kDashed);
        if (!hasFocus) return;
        for (const Grip& grip : kGrips) outline(grip.Rect(build.width, build.height), kSolid);
    }

    UiPlaceableWindow m_window = {};
    PrefWindowRecord m_atFirst = {};
    uint32_t m_pressed = kFrPartNone;
    bool m_isWaiting = false;
};

}  // namespace

UserWord UiCtlPlaceProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Handle>(msg, data, result);
}
