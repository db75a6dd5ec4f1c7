// Turns the leaves of a book. A spread is two facing pages. While a leaf turns, it reveals another spread.
#pragma once

#include <functional>

#include "Base/rtl/RtlMath.h"

class BkTurn {
public:
    static constexpr Vec2 kSize = {512, 450};
    static constexpr int32_t kNone = -1;
    enum Sound : uint32_t { kSlowLeaf = 332785, kQuickLeaf = 332789, kManyLeaves = 332791 };

    explicit BkTurn(std::function<void(Sound)> play) : m_play(std::move(play)) {}
    void SetSpreadCount(int32_t count) { m_spreadCount = count; }
    void Jump(int32_t spread);
    void TurnTo(int32_t spread);  // animates at most three leaves

    void Grab(Vec2 point, uint32_t nowMs);
    void Drag(Vec2 point);
    void Release(Vec2 point, uint32_t nowMs);
    void Update(float seconds);

    int32_t CurrentSpread() const { return m_current; }
    int32_t RevealedSpread() const { return m_revealed; }
    bool IsForward() const { return m_revealed > m_current; }
    float LeafEdgeX() const { return m_edge.current; }  // measured from the left side of the book

private:
    enum Spot { kLowerLeft, kLowerRight, kUpperLeft, kUpperRight, kLeftHalf, kRightHalf, kNowhere };
    static Spot FindSpot(Vec2 point);
    void LiftLeaf(bool isForward, bool isTurningAlready = false);

    std::function<void(Sound)> m_play;
    MathSmoothDamp m_edge = {};
    int32_t m_spreadCount = 0, m_current = kNone, m_target = kNone, m_revealed = kNone;
    Spot m_grabbed = kNowhere;
    uint32_t m_grabMs = 0;
    bool m_soundsEachLeaf = false;
};
