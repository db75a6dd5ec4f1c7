// Models from the sample's files: someone who waits, walks and waves, among the things of a yard.
#pragma once

#include <vector>

#include "Engine/Model/Model.h"

enum class Exhibit { kLife, kCombined, kLevels, kImpostors };

class Yard {
public:
    explicit Yard(Exhibit exhibit);
    ~Yard();

    std::vector<HGrModel> Step();  // advances the yard by 1/30 of a second, and returns the models to draw

private:
    HModel Put(HModel model, const Vec3& place, float turn);
    HModel Put(uint32_t file, const Vec3& place, float turn);
    void PutLife();
    void PutCombined();
    void PutUrns();
    void PutImpostors();  // puts each impostor beside its model

    const Exhibit m_exhibit;
    std::vector<HandleRec*> m_handles;
    std::vector<HModel> m_models;
    HGrModel m_ground;
};
