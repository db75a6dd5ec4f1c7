// The sample's people, dressed and dyed, as the composites put them together.
#pragma once

#include <vector>

#include "View/Composite/Cps.h"

struct FigureLook {
    AppearanceWord appearance = 0;
    uint32_t armour = 0, dye = 0;  // the number of a set of the sample's armour; 0: none
    bool hasHeadgear = false;
    std::vector<std::pair<uint32_t, uint32_t>> held = {};  // link points, and the files of the models there
    uint32_t sequence = 1;
    float seconds = 0;  // since the sequence began
    float turn = 0;     // in degrees; 0: it faces the camera
};

// The figures stand in a row.
class Figures {
public:
    explicit Figures(std::span<const FigureLook> looks, float spacing = 46);
    ~Figures();

    // Returns the models to draw, for a camera at this distance that looks at this height.
    std::vector<HGrModel> Show(float height, float distance, float fieldOfView = 0.5f);

private:
    std::vector<HandleRec*> m_handles;
    std::vector<HModel> m_models;
    HGrModel m_ground;
};

std::vector<FigureLook> FiguresStanding();
std::vector<FigureLook> FiguresFighting();
