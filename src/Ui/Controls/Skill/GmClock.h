// The dark wedge over a picture that recharges. Its edge sweeps once around, clockwise from the top.
#pragma once

#include <vector>

#include "Base/rtl/Owned.h"
#include "Engine/Frame/FrTypes.h"

// Returns the wedge's corners on the rectangle's border, clockwise from the moving edge; none when the time is over.
std::vector<Vec2> GmClockGetRemainingWedge(const FrRect& rect, float elapsedFraction);

class GmClock {
public:
    explicit GmClock(const FrRect& rect);
    HGrModel Model() const { return m_model; }
    void Start(float elapsed, float duration);  // in seconds
    void Advance(float seconds);
    bool HasRunOut() const { return m_elapsed >= m_duration; }

private:
    void UpdateGeometry() const;

    FrRect m_rect;
    float m_elapsed = 0, m_duration = 1;
    Owned<HGrDynaset> m_geometry;
    Owned<HGrModel> m_model;
};
