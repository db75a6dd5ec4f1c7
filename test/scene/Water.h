// The sea around the island, and what it mirrors.
#pragma once

#include <span>
#include <vector>

#include "Engine/Graphics/GrTypes.h"

class Water {
public:
    Water(HGrDevice device, const Vec3& sunlight);
    ~Water();

    void Step(float seconds) { m_time += seconds; }
    // With the camera that it is seen with. The reflection is drawn with its mirrored one.
    HGrModel Place(const Vec3& eye);
    void Reflect(std::span<const HGrModel> models);

private:
    template <class Handle>
    Handle Keep(Handle handle) {
        m_handles.push_back(handle);
        return handle;
    }

    HGrDevice m_device;
    Vec3 m_sunlight;
    std::vector<HandleRec*> m_handles;
    float m_time = 0;
    HGrTexture m_reflection;
    HGrModel m_model;
};
