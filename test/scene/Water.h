// The sea around the island, and what it mirrors.
#pragma once

#include <span>
#include <vector>

#include "Engine/Graphics/GrTypes.h"
#include "test/scene/Keeper.h"

class Water : Keeper {
public:
    Water(HGrDevice device, const Vec3& sunlight);

    void Step(float seconds) { m_time += seconds; }
    // With the camera that it is seen with. The reflection is drawn with its mirrored one.
    HGrModel Place(const Vec3& eye);
    void Reflect(std::span<const HGrModel> models);

private:
    HGrDevice m_device;
    Vec3 m_sunlight;
    float m_time = 0;
    HGrTexture m_reflection;
    HGrModel m_model;
};
