// Model files. Each is loaded once, into two records that all models made from it share: its animation side
// (MdlFileAnim.h) and its drawing side (MdlFileGeometry.h).
//
//     ModelFiles files = ModelFileLoad(name);
//     for (const MdlMesh& mesh : files.geometry->meshes)
//         GrGeosetCreate(mesh.format, mesh.vertexCount, mesh.vertices.data(), mesh.levels[0], mesh.groups);
//
// Whatever a file says has been checked: every number in a record can be used. What can only be known from both sides
// has not: places in tables of the other side, like link points.
#pragma once

#include "Engine/Archive/File.h"
#include "Engine/Model/Format/MdlFileGeometry.h"
#include "Engine/Model/Format/MdlFormat.h"
#include "Engine/Model/Format/MdlPath.h"

enum ModelFileSides : uint32_t { kModelAnim = 1, kModelGeometry = 2 };
struct ModelFiles {
    std::shared_ptr<ModelFileAnim> anim;
    std::shared_ptr<ModelFileGeometry> geometry;
};

// The records of the sides that are asked for. A file that can't be read, or a side that breaks a rule, leaves its
// record empty and a message in the log.
ModelFiles ModelFileLoad(const char16_t* name, uint32_t sides = kModelAnim | kModelGeometry);
bool ModelFileIsCached(ModelFileSides side, const char16_t* name);

// Records that nobody holds any more stay for a second, in case they are wanted again.
void ModelFileSweep();  // now and then: lets go of those whose second is over
void ModelFileFlush();  // of all of them

// The file in the form that is loaded. In the archive it may have to be expanded first.
HFile ModelFileOpen(const char16_t* name, uint32_t flags);
HFile MdlOpenStream(const char16_t* name, MdlStream stream, uint32_t flags, int& error);  // any, without a message
