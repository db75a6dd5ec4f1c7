// Where models can be walked on, and where they block the way. Collision meshes are planes on which agents walk,
// counted from 1:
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

// Returns the z at which a cylinder with this radius, coming down on `point`, meets the plane. Returns nothing if the
// cylinder misses the plane, or if the model has no such plane.
std::optional<float> ModelQueryAltitude(HModel model, const Vec3& point, uint32_t plane, float radius);

// Tries the planes in the order of their numbers. Returns the first plane that a ray with this radius meets within
// `distance`, and sets `distance` to the distance to this plane. Returns 0 if the ray meets none.
uint32_t ModelIntersectRay(HModel model, const Vec3& origin, const Vec3& unitDirection, float radius, float& distance);

// Puts the triangles of a plane that are near `point` into `slot`, in world coordinates. They are for things that lie
// on the plane, such as shadows. Returns false if the triangles haven't changed.
bool ModelBuildCollisionGeoset(HModel model, const Vec3& point, uint32_t plane, float radius, GrGeosetSlot& slot);

// Returns null, and logs this, if the file has no collision data.
HFile ModelOpenCollision(const char16_t* fileName, int* error = nullptr);

// ModelFileReadExtras and ModelFileReadObstacles accept null. Missing or damaged data leaves their results empty.
struct ModelExtras {
    uint32_t infoFlags = 0;  // ModelInfoFlags
    uint32_t fileFlags = 0;  // ModelFileFlags
    std::vector<ModelOutlinePoint> outline;
    std::vector<ModelKindOfBounds> bounds;  // the kinds of bounds that the file has, in the file's order
};
ModelExtras ModelFileReadExtras(HFile collision);
std::vector<ModelObstacle> ModelFileReadObstacles(HFile collision);
