// The surface of a model, put together from simple shapes. Heights count upwards here; in the game they count down.
#pragma once

#include <vector>

#include "Engine/Model/Format/MdlFileGeometry.h"

class ModelShape {
public:
    // What is added from now on moves with these bones, with all of them alike.
    void Follow(const std::vector<uint32_t>& bones);

    // How the texture lies on what is added from now on.
    struct Mapping {
        Vec4 part = {0, 0, 1, 1};  // of the picture
        float tile = 0;            // it repeats after this length; 0: it lies once on each face
        bool isPaint = false;      // the part is one colour, lighter at its top, for what faces the sky
        bool isSheer = false;      // light shines through it: it is lit as the ground is, however it stands
    };
    Mapping mapping;
    // Where that is put.
    struct Placement {
        Vec3 Turned(const Vec3& direction) const;
        Vec3 Placed(const Vec3& point) const { return origin + Turned(point) * scale; }
        Vec3 origin = {};
        float angle = 0, scale = 1;
    };
    Placement placement;

    void AddFace(const std::vector<Vec3>& corners);
    void AddRod(const Vec3& from, const Vec3& to, float thickness);
    void AddLump(const Vec3& middle, const Vec3& radii, uint32_t seed);  // an uneven ball of flat faces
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
    void AddVertex(const Vertex& vertex);
    void AddTriangle(uint32_t a, uint32_t b, uint32_t c);

    std::vector<Group> m_groups;
    std::vector<std::pair<size_t, size_t>> m_netCorners;  // three a triangle: the group, and the vertex there
    size_t m_group = 0;
};

// Hangs from its upper edge, of which this is the middle.
MdlCloth ModelMakeCloth(MdlMemory& memory, const Vec3& edge, float width, float height, uint32_t columns,
                        uint32_t rows);
