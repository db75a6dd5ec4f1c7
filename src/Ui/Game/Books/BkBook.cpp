// The book with leaves to turn, and the movement of the leaves (BkTurn.h).

#include "Base/rtl/Time.h"
#include "Engine/Archive/File.h"
#include "Ui/Game/Books/BkContext.h"
#include "Ui/Game/Books/BkTurn.h"
#include "Ui/Game/Common/GmArt.h"
#include "Ui/Kit/UiSound.h"

BkTurn::Spot BkTurn::FindSpot(Vec2 point) {
    constexpr float kCorner = 64;
    if (!(point.x >= 0 && point.x < kSize.x && point.y >= 0 && point.y < kSize.y)) return kNowhere;
    const bool isRight = point.x >= kSize.x / 2, isAtSide = point.x < kCorner || point.x >= kSize.x - kCorner;
    if (isAtSide && point.y < kCorner) return isRight ? kLowerRight : kLowerLeft;
    if (isAtSide && point.y >= kSize.y - kCorner) return isRight ? kUpperRight : kUpperLeft;
    return isRight ? kRightHalf : kLeftHalf;
}

void BkTurn::LiftLeaf(bool isForward, bool isTurningAlready) {
    m_revealed = m_current + (isForward ? 1 : -1);
    m_edge.target = isForward ? 0 : kSize.x;
    if (!isTurningAlready) m_edge.current = kSize.x - m_edge.target;
}

void BkTurn::Jump(int32_t spread) {
    m_current = m_target = spread;
    m_revealed = kNone;
    m_grabbed = kNowhere;
    m_edge.current = m_edge.target = 0;
}

void BkTurn::TurnTo(int32_t spread) {
    constexpr int32_t kMostLeaves = 3;
    const bool isForward = spread > m_current;
    if (std::abs(spread - m_current) > kMostLeaves) Jump(isForward ? spread - kMostLeaves : spread + kMostLeaves);
    m_target = spread;
    m_grabbed = kNowhere;
    m_edge.smoothTime = 0.1f;
    if (spread != m_current)
        LiftLeaf(isForward, m_edge.current != m_edge.target);
    else if (m_revealed != kNone)
        m_edge.target = IsForward() ? kSize.x : 0;  // the lifted leaf falls back
    m_soundsEachLeaf = std::abs(spread - m_current) < kMostLeaves;
    m_play(m_soundsEachLeaf ? kQuickLeaf : kManyLeaves);
}

void BkTurn::Grab(Vec2 point, uint32_t nowMs) {
    const bool isForward = point.x >= kSize.x / 2;
    const int32_t outermost = isForward ? m_spreadCount - 1 : 0;
    if (m_current != m_target || m_current == outermost || FindSpot(point) == kNowhere) return;
    LiftLeaf(isForward);
    m_edge.smoothTime = 0.15f;
    m_grabbed = FindSpot(point);
    m_grabMs = nowMs;
    Drag(point);
}

void BkTurn::Drag(Vec2 point) {
    if (m_grabbed != kNowhere) m_edge.target = std::clamp(point.x, 0.0f, kSize.x);
}

void BkTurn::Release(Vec2 point, uint32_t nowMs) {
    if (m_grabbed == kNowhere) return;
    const bool isAtCorner = m_grabbed != kLeftHalf && m_grabbed != kRightHalf;
    const bool isCornerClick = isAtCorner && FindSpot(point) == m_grabbed;
    // The leaf turns if it has been pulled over more than 35 % of the book.
    const bool turns = isCornerClick || (IsForward() ? point.x < 0.65f * kSize.x : point.x > 0.35f * kSize.x);
    m_target = turns ? m_revealed : m_current;
    const float start = IsForward() ? kSize.x : 0;  // where the leaf's edge was before it was lifted
    m_edge.target = turns ? kSize.x - start : start;
    m_grabbed = kNowhere;
    constexpr uint32_t kQuickMs = 1000;
    m_play(turns && nowMs - m_grabMs < kQuickMs ? kQuickLeaf : kSlowLeaf);
}

void BkTurn::Update(float seconds) {
    if (m_edge.current != m_edge.target) MathSmoothDampUpdate(m_edge, seconds);
    if (std::abs(m_edge.current - m_edge.target) >= 1) return;
    m_edge.current = m_edge.target;
    if (m_grabbed != kNowhere) return;

    const bool isForward = m_target > m_current;
    if (m_target != m_current) m_current += isForward ? 1 : -1;
    m_revealed = kNone;
    if (m_target == m_current) return;
    LiftLeaf(isForward);
    if (m_soundsEachLeaf) m_play(kQuickLeaf);
}

namespace {

// The shadow beside the fold. The frame's user data says whether the shadow is mirrored.
template <uint32_t kFile>
UserWord BkShadowProc(const FrameMsg& msg, void* data, void* result) {
    if (const FrPaint* paint = UiPaints(msg, data, kFrLayerFace))
        BkArtDraw(msg.frame, paint->Client(), {kFile}, kFrLayerFace, FrameGetUserData(msg.frame));
    return FrameDefaultProc(msg, data, result);
}

// Two facing pages: the open ones, or those that the turning leaf reveals.
class Spread {
public:
    void Create(HFrame book, int32_t id) {
        m_frame = FrameIgnoreMouse(FrameCreate(book, kFrFillsParent, id, FrameDefaultProc));
        FrameIgnoreMouse(FrameCreate(m_frame, kFrHidden, kLeafShadow, BkShadowProc<332766>));
        FrameIgnoreMouse(FrameCreate(m_frame, kFrHidden, kPageShadow, BkShadowProc<332768>));
        for (Child shadow : {kLeafShadow, kPageShadow}) FrameSetSortKey(Get(shadow), 1);
    }
    int32_t Number() const { return m_number; }

    void Show(int32_t number) {
        if (number == m_number) return;
        m_number = number;
        for (Child side : {kLeft, kRight}) {
            if (Get(side)) FrameDestroy(Get(side));
            if (number == BkTurn::kNone) continue;
            const FrameProc page = number == 0 ? BkTocProc : side == kLeft ? BkLeftPageProc : BkRightPageProc;
            BkAddHolder(m_frame, side, page, side == kRight);
        }
        Refresh();
    }
    void Refresh() const {
        for (Child side : {kLeft, kRight})
            if (Get(side)) BkShowPage(Get(side), uint32_t(m_number));
    }

    void LayFlat() const {
        Lay(0, kBkPageSize.x);
        FrameSetSortKey(m_frame, -1);
        for (Child shadow : {kLeafShadow, kPageShadow}) FrameShow(Get(shadow), false);
    }
    // Shows the turning leaf folded over. Between its edge and the side of the book, the half next to the edge shows
    // the back of the leaf, and the other half shows the page below.
    void LayLeaf(float edge, bool isForward) const {
        const float width = (isForward ? BkTurn::kSize.x - edge : edge) / 2, left = isForward ? edge : 0;
        const float shadowWidth = std::min(width, 128.0f), fold = std::round(left + width);
        const float fromSide = std::min(edge, BkTurn::kSize.x - edge);
        Lay(left, width);
        FrameSetSortKey(m_frame, 0);
        for (Child which : {kLeafShadow, kPageShadow}) {
            const HFrame shadow = Get(which);
            FrameShow(shadow, Get(kLeft) && width > kLeastWidth);
            if (!FrameIsVisible(shadow)) continue;
            FrameSetUserData(shadow, isForward);
            const bool isLeftOfFold = which == (isForward ? kLeafShadow : kPageShadow);
            FrameSetRect(shadow, {isLeftOfFold ? fold - shadowWidth : fold, 0}, {shadowWidth, kBkPageSize.y});
            constexpr float kUnshaded = 20, kFadeWidth = 64;  // the shadows fade out at the sides of the book
            FrameSetAlpha(shadow, std::clamp((fromSide - kUnshaded) / kFadeWidth, 0.0f, 1.0f));
            FrameContentClear(shadow);
        }
    }

private:
    // One shadow lies on the back of the turning leaf, the other on the page below it.
    enum Child { kLeft, kRight, kLeafShadow, kPageShadow };
    static constexpr float kLeastWidth = 8;

    HFrame Get(Child child) const { return FrameGetChild(m_frame, child); }
    void Lay(float left, float width) const {
        if (!Get(kLeft)) return;
        for (Child side : {kLeft, kRight}) FrameShow(Get(side), width > kLeastWidth);
        if (width <= kLeastWidth) return;
        const float start = std::round(left), fold = std::round(left + width), end = std::round(left + 2 * width);
        FrameSetRect(Get(kLeft), {start, 0}, {fold - start, kBkPageSize.y});
        FrameSetRect(Get(kRight), {fold, 0}, {end - fold, kBkPageSize.y});
        // Cuts off the left part of the right page, not its right part.
        FrameSetScrollOffset(Get(kRight), {end - fold - kBkPageSize.x, 0});
    }

    HFrame m_frame = 0;
    int32_t m_number = BkTurn::kNone;
};

class BkTurningBook : public BkWindow {
    enum Child { kClose = 2, kContents };

    void OnCreate(UserWord) override {
        m_open.Create(Frame(), 0);
        m_leaf.Create(Frame(), 1);
        AddCornerButton(kClose, kClosesBook, {506, 380});
        AddCornerButton(kContents, kOpensContents, {-58, 380});
        FrameSetCursorImage(Frame(), FileIdToName(kArtCursorHand), {7, 14});
        FrameSubscribe(Frame(), kFrUpdate);
    }
    bool OnMessage(uint32_t code, void* data, void*) override {
        const auto page = uint32_t(FrameValue(data));
        switch (code) {
            case BkChoosePut: BkContextGet().PutFittingItem(page); return true;
            case BkChooseTake: BkContextGet().TakeItemFrom(page); return true;
            case BkChooseLink: m_turn.TurnTo(int32_t(page)); return true;
        }
        // Each page of the book takes up a spread: its picture is on the left, its text on the right.
        m_turn.SetSpreadCount(int32_t(BkContextGet().PageCountWithContents()));
        if (code == BkBegin) m_turn.Jump(0);
        m_open.Refresh();
        m_leaf.Refresh();
        LayOut();
        return true;
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.code != kCtlBtnActivated) return;
        if (notify.childId == kClose) FrameNotifyParent(Frame(), kBkWantsClose);
        if (notify.childId == kContents) m_turn.TurnTo(0);
    }

    void OnMouseDown(const FrameMouseMsg& mouse) override { m_turn.Grab({mouse.x, mouse.y}, TimeGetMs()); }
    void OnMouseMove(const FrameMouseMsg& mouse) override { m_turn.Drag({mouse.x, mouse.y}); }
    void OnMouseUp(const FrameMouseMsg& mouse) override { m_turn.Release({mouse.x, mouse.y}, TimeGetMs()); }
    void OnUpdate(const FrUpdate& update) override {
        m_turn.Update(update.smoothedTime);
        if (m_turn.RevealedSpread() != BkTurn::kNone || m_leaf.Number() != BkTurn::kNone ||
            m_open.Number() != m_turn.CurrentSpread())
            LayOut();
    }
    void LayOut() {
        if (m_leaf.Number() == m_turn.CurrentSpread())
            std::swap(m_open, m_leaf);  // the leaf has turned, and lies open now
        m_open.Show(m_turn.CurrentSpread());
        m_leaf.Show(m_turn.RevealedSpread());
        m_open.LayFlat();
        m_leaf.LayLeaf(m_turn.LeafEdgeX(), m_turn.IsForward());
    }
    void StackChildren(UiStack& stack) const override { stack.neededSize = BkTurn::kSize; }

    BkTurn m_turn{[](BkTurn::Sound sound) { UiPlaySound(FileIdToName(sound)); }};
    Spread m_open, m_leaf;
};

}  // namespace

UserWord BkTurningBookProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<BkTurningBook>(msg, data, result);
}
