// Creates the graphics of a model. Its parts are in this order: meshes, particle clouds, cloth, lightning, streaks.
#pragma once

#include "Engine/Model/MdlRec.h"

HModel MdlCreate(const ModelFiles& files, const Vec3& position, uint32_t flags,
                 std::span<const HGrTexture> ownTextures = {}, const ModelDescent& descent = {});

// If the file has nothing to show, the model becomes the white pillar (Model.h).
void MdlBuild(CIModel& model);
void MdlUnbuild(CIModel& model);         // it can be built again afterwards
void MdlMakeDebugModel(CIModel& model);  // replaces the debug model, according to `debugKind`

enum class MdlPartKind { kMesh, kCloud, kCloth, kLightning, kStreak };
struct MdlPartKindStarts {  // index of the first part of each kind; the meshes begin at 0
    uint32_t clouds, cloth, lightning, streaks, count;
    MdlPartKind KindOf(uint32_t part) const;
};
MdlPartKindStarts MdlGetPartKindStarts(const ModelFileGeometry& geometry);
std::vector<HGrGeometry> MdlPartGeometries(const CIModel& model);            // with the finest meshes
uint32_t MdlPartMaterial(const ModelFileGeometry& geometry, uint32_t part);  // index of the part's material
const MdlMaterialBase& MdlMaterialBaseOf(const ModelFileGeometry& geometry, uint32_t part);

// Returns the model's slot for a transform slot of the file. Effects without a bone share an extra slot, whose
// transform never changes.
uint32_t MdlTransformSlot(const ModelFileGeometry& geometry, uint32_t fileSlot);

// The slot of the texture transform that maps -1 to 1 onto the texture. MdlSetGeneratedCoordsTransform sets this
// transform, if the file or an effect needs it.
uint32_t MdlGeneratedCoordsTransformSlot(const CIModel& model);
void MdlSetGeneratedCoordsTransform(CIModel& model);
void MdlApplyGeneratedCoordsTransform();  // applies this transform to the top of kGrStackTexture

std::span<const Owned<HGrGeoset>> MdlWalkableGeosets(ModelFileGeometry& geometry);

void MdlShowLod(CIModel& model, uint32_t lod);  // 0, the finest, to 2
void MdlShowOrHideMeshes(CIModel& model);
void MdlShowOrHideMesh(CIModel& model, uint32_t mesh);  // shows the mesh, unless it is switched off or too far away
// Lets clouds emit particles from the surface of `parent`, if they are made for it. Null: there is no parent any more.
void MdlSetEmitterSurface(CIModel& model, const CIModel* parent);
