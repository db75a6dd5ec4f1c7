// The handles with which the player moves and resizes the game's windows.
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

// Anchors the frame to the edges of the screen that are nearest to it.
void Place(HFrame frame, const FrRect& place) {
    const Vec2 parent = FrameGetPlacement(frame).parentSize;
    FrameSetRectAnchored(frame, {place.x0, place.y0}, {place.Width(), place.Height()},
                         PrefWindowAnchor({place.x0, place.y0}, {place.Width(), place.Height()}, {parent.x, parent.y}));
}

class Handle : public UiWindow {
public:
    static void ChooseBaseAndStyle(FrBaseQuery& query) { *query.style |= kFrTopLevel; }

private:
    void OnCreate(UserWord param) override {
        const auto& create = *reinterpret_cast<const UiMoveHandleCreate*>(param);
        m_window = create.window;
        m_page = create.page;
        m_atFirst = PrefGetWindow(m_window.preference);
        if (m_window.title != kTextNone) FrameSetTitle(Frame(), TextEncodeId(m_window.title));
        Follow();
        Listen(kUiCustomizingEnded, [this] { FrameDestroy(Frame()); });
        Listen(kUiCustomizingShown, [this](bool isShown) { FrameShow(Frame(), isShown); });
        Listen(kPrefWindowChanged, [this](const PrefWindowChange& change) {
            if (change.index == m_window.preference) SetWaiting(true);  // the window may not have moved yet
        });
    }
    HFrame GameWindow() const { return FrameGetChild(FrameGetParent(Frame()), m_window.childId); }

    void SetWaiting(bool isWaiting) {
        if (!Assign(m_isWaiting, isWaiting)) return;
        if (isWaiting)
            FrameSubscribe(Frame(), kFrTick);
        else
            FrameUnsubscribe(Frame(), kFrTick);
    }
    void OnTick(const FrUpdate&) override { Follow(); }
    void Follow() {
        const Vec2 size = GameWindow() ? FrameGetPlacement(GameWindow()).size : Vec2{};
        const bool hasSize = size.x > 0 || size.y > 0;
        if (hasSize) Place(Frame(), FrameGetRectAfterNextLayout(GameWindow()));
        SetWaiting(!hasSize);
    }
    void Save() const {
        if (GameWindow())
            PrefSetWindow(m_window.preference,
                          PrefGetWindowMerged(m_window.preference, FrameGetPlacementRecord(GameWindow())));
    }

    // Moves the window to the handle's place. The window takes the size that suits it best, and its edges opposite the
    // grip stay where they are. Without a grip, its upper left corner goes to the handle's.
    void MoveWindow(const FrRect& place) const {
        if (m_isWaiting || !m_pressed || !GameWindow()) return;
        Vec2 size = FrameMeasure(GameWindow(), {place.Width(), place.Height()});
        if (size.x == 0) size.x = place.Width();
        if (size.y == 0) size.y = place.Height();
        const Grip* grip = std::ranges::find(kGrips, FrPart(m_pressed), &Grip::part);
        const bool isGrip = grip != std::end(kGrips);  // false: the player moves the window
        const bool isAtLeft = isGrip && grip->x == 0, isAtTop = isGrip && grip->y == 1;
        const float x = isAtLeft ? place.x1 - size.x : place.x0;
        const float y = isAtTop ? place.y0 : place.y1 - size.y;
        Place(GameWindow(), {x, y, x + size.x, y + size.y});
    }
    void OnLayout(const FrPlaced& placed) override {
        FrameContentClear(Frame());
        MoveWindow({placed.x, placed.y, placed.x + placed.width, placed.y + placed.height});
    }
    void OnSizeStartOrEnd(bool hasEnded) override { OnMoveStartOrEnd(hasEnded); }
    void OnMoveStartOrEnd(bool hasEnded) override {
        if (!hasEnded) return;
        MoveWindow(FrameGetRectAfterNextLayout(Frame()));  // where the handle will be after the next layout
        Follow();                                          // the window may have taken another size
        Save();
    }
    void OnKeyDown(const FrameKeyMsg& key) override {
        if (key.code == kKeyEscape) FrameSetFocus(0);  // the next press closes the options
        Vec2 way;
        switch (key.code) {
            case kKeyLeft: way = {-1, 0}; break;
            case kKeyRight: way = {1, 0}; break;
            case kKeyDown: way = {0, -1}; break;
            case kKeyUp: way = {0, 1}; break;
            default: return;
        }
        if (!GameWindow()) return;
        const FrRect place = FrameGetRectAfterNextLayout(GameWindow());
        const Vec2 step = way * FrameGetPixelSize();
        for (HFrame frame : {GameWindow(), Frame()})
            Place(frame, {place.x0 + step.x, place.y0 + step.y, place.x1 + step.x, place.y1 + step.y});
        Save();
    }

    // A double click puts the window back to where it was before the player moved any handles.
    void OnPartChanged(const FrPartStateChanged& change) override {
        m_pressed = change.pressed;
        if (m_pressed) {
            FrameSetFocus(Frame());
            FrameActivate(m_page);  // the game's windows mustn't cover the page's buttons
        }
        if (change.isDoubleClick && m_pressed == kFrPartCaption) {
            PrefWindowRecord record = m_atFirst;
            // The window stays as open or closed as it is now.
            record.flags &= ~kPrefWindowOpen;
            if (PrefGetWindowOpen(m_window.preference)) record.flags |= kPrefWindowOpen;
            PrefSetWindow(m_window.preference, record);
        }
        FrameContentClear(Frame());
    }
    void OnFocus(bool) override { FrameContentClear(Frame()); }
    bool TryAnswerHitTestOuter(const FrHitTest& test) override {
        const Grip* grip = std::ranges::find_if(
            kGrips, [&](const Grip& g) { return UiIsInside(test, g.Rect(test.width, test.height)); });
        if (grip != std::end(kGrips))
            *test.hit = grip->part;
        else if (UiIsInside(test, {0, 0, test.width, test.height}))
            *test.hit = kFrPartCaption;
        return true;
    }

    // Some windows are smaller than their titles. Such a title reaches beyond its window, but not beyond the screen.
    FrRect TitlePlace(const FrPaint& paint) const {
        constexpr float kMargin = 3;
        FrRect place = UiGrow(paint.outer, {-kMargin, -1, -1, -1});
        const float width = FrameMeasureText(Frame(), {FrameGetTitle(Frame()), {0, 0, 1000, 100}, kFrTextOneLine}).x;
        const float screenRight = FrameMapPoint(kFrRoot, FrameGetPlacement(kFrRoot).size, Frame()).x;
        const float room = screenRight - kMargin - place.x0;
        if (width > room) place.x0 += room - width;
        place.x1 = std::max(place.x1, place.x0 + width);
        return place;
    }
    void OnPaint(const FrPaint& paint) override {
        constexpr uint32_t kSolid = 0xFFFFFFFF, kDashed = 0x0F0F0F0F, kLayerTitle = 3;
        constexpr GrArgb kYellow = 0xFFFFFF00, kShade = 0x500E131A;
        if (!GameWindow()) return;
        if (paint.Wants(kLayerTitle)) {
            const FrText title = {.text = FrameGetTitle(Frame()),
                                  .rect = TitlePlace(paint),
                                  .flags = kFrTextOneLine,
                                  .glyphFlags = kGrTextGlow,
                                  .color = kYellow};
            FrameContentAddText(Frame(), title, {}, nullptr, kLayerTitle);
        }
        if (!paint.Wants(kFrLayerFace)) return;
        const bool hasFocus = FrameHasFocus(Frame());
        const GrArgb color = hasFocus ? kYellow : CtlGrey(paint.hoveredPart ? 0xFF : 0xC8);
        auto outline = [&](const FrRect& rect, uint32_t pattern) {
            FrameContentAddModel(Frame(), rect, color, pattern, kFrLayerFace);
        };
        const FramePlace target = FrameGetPlacement(GameWindow());
        const Vec2 corner = FrameMapPoint(FrameGetParent(Frame()), target.position, Frame());
        CtlAddSolid(Frame(), paint.outer, kShade, kFrLayerFace);
        outline({corner.x, corner.y, corner.x + target.size.x, corner.y + target.size.y}, kSolid);
        // While the player resizes the handle, the window may keep a size that suits it better.
        constexpr float kNoticeable = 8;
        const float difference = std::hypot(target.size.x - paint.width, target.size.y - paint.height);
        if (difference > kNoticeable) outline(paint.outer, kDashed);
        if (!hasFocus) return;
        for (const Grip& grip : kGrips) outline(grip.Rect(paint.width, paint.height), kSolid);
    }

    UiPlaceableWindow m_window = {};
    HFrame m_page = 0;  // the options page; when it closes, it also closes the handles
    PrefWindowRecord m_atFirst = {};
    uint32_t m_pressed = kFrPartNone;
    bool m_isWaiting = false;  // the handle follows the window as soon as that has a size
};

}  // namespace

UserWord UiCtlPlaceProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Handle>(msg, data, result);
}
