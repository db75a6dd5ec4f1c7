// Where models can be walked on, and where they block the way. Collision meshes are walkable planes, counted from 1:
//
//     std::optional<float> z = ModelQueryAltitude(bridge, feet, plane, 0);
//
// Outlines and obstacles are stored in a small stream of their own, which can be read without loading the model:
//
//     HFile file = ModelOpenCollision(name);
//     ModelExtras extras = ModelFileReadExtras(file);
//     HandleCloseSafe(file);
#pragma once

#include "Engine/Archive/File.h"
#include "Engine/Graphics/GrGeoset.h"
#include "Engine/Model/Model.h"

// Returns the z at which a cylinder with this radius, coming down on `point`, meets the plane. Returns nothing if it
// misses the plane, or if the model doesn't have it.
std::optional<float> ModelQueryAltitude(HModel model, const Vec3& point, uint32_t plane, float radius);

// Returns the plane with the lowest number that a ray with this radius meets within `distance`, or 0 if there is none.
// Sets `distance` to the distance to this plane.
uint32_t ModelIntersectRay(HModel model, const Vec3& origin, const Vec3& unitDirection, float radius, float& distance);

// Puts the triangles of a plane around `point` into `kept`, in world coordinates, for things that lie on the plane,
// such as a shadow. Returns false if the triangles haven't changed.
bool ModelBuildCollisionGeoset(HModel model, const Vec3& point, uint32_t plane, float radius, GrKeptTriangles& kept);

HFile ModelOpenCollision(const char16_t* fileName, int* error = nullptr);  // null if there is none, which is logged

// ModelFileReadExtras and ModelFileReadObstacles accept null. Missing or damaged data leaves their results empty.
struct ModelExtras {
    uint32_t infoFlags = 0;  // ModelInfoFlags
    uint32_t fileFlags = 0;  // ModelFileFlags
    std::vector<ModelOutlinePoint> outline;
    std::vector<ModelKindOfBounds> bounds;  // only those that the file has, in its order
};
ModelExtras ModelFileReadExtras(HFile collision);
std::vector<ModelSightHull> ModelFileReadObstacles(HFile collision);
