// The bar over a character's head, and the arrow that bobs over the target's.
#pragma once

#include <vector>

#include "Base/rtl/Owned.h"
#include "Engine/Graphics/GrTypes.h"

class CharHealthBar {
public:
    static void Startup();
    static void Shutdown();
    static void AdvanceArrowBob(float seconds);

    struct Look {
        float fraction;
        GrArgb color;
        bool isHighlighted, hasArrow;
    };
    // Returns how far the bar, or the arrow over it, reaches above the head.
    static float HeightAboveHead(bool hasArrow) { return hasArrow ? 40 : 20; }
    void Draw(const Vec3& head, const Look& look, std::vector<HGrModel>& drawn);

private:
    void Fill();

    // The models are made when the bar or the arrow is first shown, because most characters never need them.
    Owned<HGrDynaset> m_vertices;
    Owned<HGrModel> m_bar, m_targetArrow;
    float m_fraction = -1;
    bool m_isHighlighted = false;
};
