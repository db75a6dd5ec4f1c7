// The surface of a model, put together from simple shapes. Heights count upwards here; in the game they count down.
#pragma once

#include <vector>

#include "Engine/Model/Format/MdlFileGeometry.h"

class ModelShape {
public:
    // What is added from now on moves with these bones, with all of them alike.
    void Follow(const std::vector<uint32_t>& bones);

    void AddFace(const std::vector<Vec3>& corners);  // the texture lies on it once
    void AddBox(const Vec3& foot, const Vec3& size);
    struct Ring {
        float radius;
        float height;
    };
    // Turned around an upright axis, from the lowest ring to the highest. Corners of less than 45 degrees are smooth.
    void AddLathe(const Vec3& foot, uint32_t sides, const std::vector<Ring>& rings);

    struct NetVertex {
        Vec3 position, normal = {};
        Vec2 texture;
        std::vector<uint32_t> bones;
    };
    void AddNet(const std::vector<NetVertex>& net, const std::vector<uint32_t>& indices);  // each with its own bones

    void Finish(MdlMemory& memory, MdlMesh& mesh, bool namesGroups = false) const;  // even a single one
    std::vector<Vec3> Positions() const;

private:
    struct Vertex {
        Vec3 position;
        Vec3 normal;
        Vec2 texture;
    };
    struct Group {
        std::vector<uint32_t> bones;
        std::vector<Vertex> vertices;
        std::vector<uint32_t> indices;
    };

    Group& Now() { return m_groups[m_group]; }
    void AddTriangle(uint32_t a, uint32_t b, uint32_t c);

    std::vector<Group> m_groups;
    std::vector<std::pair<size_t, size_t>> m_netCorners;  // three a triangle: the group, and the vertex there
    size_t m_group = 0;
};

// Hangs from its upper edge, of which this is the middle.
MdlCloth ModelMakeCloth(MdlMemory& memory, const Vec3& edge, float width, float height, uint32_t columns,
                        uint32_t rows);
