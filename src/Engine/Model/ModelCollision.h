// What stands in the way in a model. Its collision meshes are the planes on which one can walk, counted from 1:
//
//     std::optional<float> z = ModelQueryAltitude(bridge, feet, plane, 0);
//
// Its outlines and obstacles lie in a small stream of their own, for those who never load the model:
//
//     HFile file = ModelOpenCollision(name);
//     ModelExtras extras = ModelFileReadExtras(file);
//     HandleCloseSafe(file);
#pragma once

#include "Engine/Archive/File.h"
#include "Engine/Graphics/GrGeoset.h"
#include "Engine/Model/Model.h"

// Where a plane lies above or below a point, as a ray of this radius finds it from above. A plane that the model lacks
// lies nowhere.
std::optional<float> ModelQueryAltitude(HModel model, const Vec3& point, uint32_t plane, float radius);

// The first of the planes that the ray meets within `distance`, which then is the way to it. 0: none.
uint32_t ModelIntersectRay(HModel model, const Vec3& origin, const Vec3& unitDirection, float radius, float& distance);

// The triangles of a plane around a point, in the world: for what lies on it, as a shadow does. False: they are the
// same as before.
bool ModelBuildCollisionGeoset(HModel model, const Vec3& point, uint32_t plane, float radius, GrGeosetSlot& slot);

HFile ModelOpenCollision(const char16_t* fileName, int* error = nullptr);  // null, and a message: there is none

// Both take null, too. What is missing or damaged stays empty.
struct ModelExtras {
    uint32_t infoFlags = 0;  // as ModelGetInfoFlags,
    uint32_t fileFlags = 0;  // and ModelGetFileFlags
    std::vector<ModelOutlinePoint> outline;
    std::vector<ModelKindOfBounds> bounds;  // those that the file states, in its order
};
ModelExtras ModelFileReadExtras(HFile collision);
std::vector<ModelObstacle> ModelFileReadObstacles(HFile collision);
