// Model files. Each is loaded once, into two records that all models made from it share: its animation side
// (MdlFileAnim.h) and its drawing side (MdlFileGeometry.h).
//
//     ModelFiles files = ModelFileLoad(name);
//     for (const MdlMesh& mesh : files.geometry->meshes)
//         GrGeosetCreate(mesh.format, mesh.vertexCount, mesh.vertices.data(), mesh.levels[0], mesh.groups);
//
// The contents have been checked, so every number in a record is safe to use. The only exceptions are indices into
// tables of the other side, such as link points: they can't be checked before both sides are loaded.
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

// Returns the records for the given `sides` of a model file. If a side can't be read, its record stays empty, and the
// log says why.
ModelFiles ModelFileLoad(const char16_t* name, uint32_t sides = kModelAnim | kModelGeometry);
bool ModelFileIsCached(ModelFileSides side, const char16_t* name);

// Lists of files that a model or a record waits for.
void MdlNoteIfMissing(const char16_t* name, std::vector<uint32_t>& missingFiles);
bool MdlHaveArrived(std::span<const uint32_t> missingFiles);  // all of them; false: none was missing

// Unused records are kept for a second, in case they are needed again.
void ModelFileSweep();  // frees records that have been unused for a second; call it now and then
void ModelFileFlush();  // frees all unused records

// Opens a file in its expanded form. If the archive has only the compact form, this expands it first.
HFile ModelFileOpen(const char16_t* name, uint32_t flags);
// Opens any stream of a model, without a message in the log.
HFile MdlOpenStream(const char16_t* name, MdlStream stream, uint32_t flags, int& error);
