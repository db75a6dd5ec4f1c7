// The health bar over a character's head, and the arrow that bobs over the head of the target.
#pragma once

#include "Base/rtl/Owned.h"
#include "Engine/Graphics/GrTypes.h"

class CharHealthBar {
public:
    static void Startup();
    static void Shutdown();
    static void AdvanceBob(float seconds);

    struct Look {
        float fraction;
        GrArgb color;
        bool isHighlighted, hasArrow;
    };
    // Returns how far the bar reaches above the head, with or without the arrow.
    static float Height(bool hasArrow) { return hasArrow ? 40 : 20; }
    void Draw(const Vec3& head, const Look& look, std::vector<HGrModel>& drawn);

private:
    void Fill();

    // These are null until the bar is first shown: most characters are never hurt or chosen.
    Owned<HGrDynaset> m_vertices;
    Owned<HGrModel> m_bar, m_arrow;
    float m_fraction = -1;
    bool m_isHighlighted = false;
};
