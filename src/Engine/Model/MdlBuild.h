// Makes what is drawn of a model: its parts, in the order mesh pieces, particle clouds, cloth, lightning, streaks.
#pragma once

#include "Engine/Model/MdlRec.h"

HModel MdlCreate(const ModelFiles& files, const Vec3& position, uint32_t flags,
                 std::span<const HGrTexture> ownTextures = {}, const ModelDescent& descent = {});

// A file that has nothing to show gives the pillar.
void MdlBuild(CIModel& model);
void MdlUnbuild(CIModel& model);         // it can be built again
void MdlMakeDebugModel(CIModel& model);  // of its kind, in the place of the one it has

struct MdlParts {  // the number of each kind's first part; the meshes begin at 0
    uint32_t clouds, cloth, lightning, streaks, count;
};
MdlParts MdlGetParts(const ModelFileGeometry& geometry);
std::vector<HGrGeometry> MdlPartGeometries(const CIModel& model);            // with the finest meshes
uint32_t MdlPartMaterial(const ModelFileGeometry& geometry, uint32_t part);  // as the file numbers them
const MdlMaterialBase& MdlMaterialBaseOf(const ModelFileGeometry& geometry, uint32_t part);

// The slot that a part's transform has in the model. What hangs on no bone has one of its own, which stays still.
uint32_t MdlTransformSlot(const ModelFileGeometry& geometry, uint32_t fileSlot);

// The slot of the texture transform that maps -1 to 1 onto the texture. Models whose files don't need it get it with an
// effect.
uint32_t MdlCenteredSlot(const CIModel& model);
void MdlCaptureCentered(CIModel& model);

std::span<const Owned<HGrGeoset>> MdlCollisionGeosets(ModelFileGeometry& geometry);

void MdlShowLod(CIModel& model, uint32_t lod);  // 0, the finest, to 2
void MdlShowMeshes(CIModel& model);
void MdlShowMesh(CIModel& model, uint32_t mesh);  // unless it is hidden, off or too far away
// Clouds whose particles come out of the surface of what the model hangs on. Null: of nothing.
void MdlBindEmitters(CIModel& model, const CIModel* parent);
