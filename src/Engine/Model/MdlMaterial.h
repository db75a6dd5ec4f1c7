// The materials of models. Models of the same file that look alike share a set of materials, which is kept for ten
// seconds after its last use.
#pragma once

#include "Engine/Model/MdlRec.h"

void MdlMaterialsBuild(CIModel& model);  // loads the textures and chooses the sets
void MdlMaterialsRelease(CIModel& model);
void MdlSetEffectConstants(CIModel& model);                      // sets the constants and colours that effects need
HGrMaterial MdlMaterialOf(const CIModel& model, uint32_t part);  // the material that the part shows now
void MdlApplyMaterials(CIModel& model);                          // assigns the current materials to the parts
bool MdlMaterialsReady(const CIModel& model);                    // all textures of the meshes are loaded

// Returns the shader constants of a part that change with time, as indices in ModelFileGeometry::constants.
std::span<const uint32_t> MdlAnimatedConstantsOf(const CIModel& model, uint32_t part);

void MdlMaterialsSweep();     // frees sets that haven't been used for ten seconds
void MdlMaterialsShutdown();  // frees all unused sets

// With `isOn`, models are lit twice as brightly, as the latest version of map files expects.
void MdlSetMaterialVariant(bool isOn);
bool MdlGetMaterialVariant();
// Calls are counted. Until each call with true is matched by one with false, models appear without waiting for their
// textures.
void MdlSuspendReadiness(bool isOn);
