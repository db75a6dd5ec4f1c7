// The looks of models. Instances of a file that look alike share their materials: all of one look are a set, which
// stays for ten seconds after its last user.
#pragma once

#include "Engine/Model/MdlRec.h"

void MdlMaterialsBuild(CIModel& model);  // loads the textures and takes the sets
void MdlMaterialsRelease(CIModel& model);
void MdlApplyEffects(CIModel& model);                            // what they need of the graphics model
HGrMaterial MdlMaterialOf(const CIModel& model, uint32_t part);  // as it is drawn now
void MdlApplyMaterials(CIModel& model);                          // to all its parts, after a change
bool MdlMaterialsReady(const CIModel& model);                    // their textures are there

// Constants that change with the model's time: places in the geometry's table, for each part.
std::span<const uint32_t> MdlConstantsOf(const CIModel& model, uint32_t part);

void MdlMaterialsSweep();     // lets go of the sets whose time is over
void MdlMaterialsShutdown();  // of all that nobody uses

// The other variant makes lights twice as bright: maps and screens choose it.
void MdlSetMaterialVariant(bool isOn);
bool MdlGetMaterialVariant();
void MdlSuspendReadiness(bool isOn);  // counts: models appear at once, whatever their textures do
