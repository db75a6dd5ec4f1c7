// The surface of a model, put together from simple shapes. Heights count upwards here, but downwards in the game.
#pragma once

#include <vector>

#include "Engine/Model/Format/MdlFileGeometry.h"

class ModelShape {
public:
    // Shapes that are added from now on move with these bones, in equal parts. Has to be called before the first shape.
    void SetBonesForNextShapes(const std::vector<uint32_t>& bones);

    // How the texture covers the shapes that are added from now on.
    struct Mapping {
        Vec4 part = {0, 0, 1, 1};  // the part of the picture to show: x0, y0, x1, y1
        float tile = 0;            // the texture repeats after this length; 0: it covers each face once
        // `part` shows one colour that gets lighter towards its top. The more a face points upwards, the lighter it is.
        bool isOneColor = false;
        // Light shines through the surface. So it is lit like the ground, whatever its direction is.
        bool letsLightThrough = false;
    };
    Mapping mapping;
    // Where the shapes that are added from now on are placed.
    struct Placement {
        Vec3 Turned(const Vec3& direction) const;
        Vec3 Placed(const Vec3& point) const { return origin + Turned(point) * scale; }
        Vec3 origin = {};
        float angle = 0, scale = 1;
    };
    Placement placement;

    void AddFace(const std::vector<Vec3>& corners);
    void AddRod(const Vec3& from, const Vec3& to, float thickness);
    // An uneven ball of flat faces, which are always painted as with `isOneColor`.
    void AddLump(const Vec3& middle, const Vec3& radii, uint32_t seed);
    void AddBox(const Vec3& foot, const Vec3& size);
    struct Ring {
        float radius;
        float height;
    };
    // A solid of revolution around an upright axis, from the lowest ring to the highest. Edges of less than 45 degrees
    // are smooth.
    void AddLathe(const Vec3& foot, uint32_t sides, const std::vector<Ring>& rings);

    struct NetVertex {
        Vec3 position, normal = {};
        Vec2 texture;
        std::vector<uint32_t> bones;
    };
    // Adds triangles whose vertices have their own bones. `mapping` and `placement` don't change them. Other shapes
    // need SetBonesForNextShapes again afterwards.
    void AddNet(const std::vector<NetVertex>& net, const std::vector<uint32_t>& indices);

    // The mesh lists its groups of bones if there are several, or if `alwaysListsGroups` is set.
    void FillMesh(MdlMemory& memory, MdlMesh& mesh, bool alwaysListsGroups = false) const;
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

    Group& CurrentGroup() { return m_groups[m_group]; }  // to which the next vertices are added
    void AddVertex(const Vertex& vertex);
    void AddTriangle(uint32_t a, uint32_t b, uint32_t c);

    std::vector<Group> m_groups;
    // The corners of the triangles from AddNet, three for each. A corner is a group, and the index of a vertex in it.
    std::vector<std::pair<size_t, size_t>> m_netCorners;
    size_t m_group = 0;
};

// Makes cloth that hangs from its upper edge. `edge` is the middle of that edge.
MdlCloth ModelMakeCloth(MdlMemory& memory, const Vec3& edge, float width, float height, uint32_t columns,
                        uint32_t rows);
