// Geometry that its owner fills by hand: lock the vertices, write them, and unlock them with the box around them.
#pragma once

#include "Engine/Graphics/GrFvf.h"

HGrDynaset GrDynasetCreate(GrFvf format, uint32_t transformSlot);
// The vertices have the format given to GrDynasetCreate.
void* GrDynasetLockVertices(HGrDynaset dynaset, uint32_t count);
void GrDynasetUnlockVertices(HGrDynaset dynaset, const Vec3& min, const Vec3& max);
uint16_t* GrDynasetLockIndices(HGrDynaset dynaset, uint32_t count);
void GrDynasetUnlockIndices(HGrDynaset dynaset);
void GrDynasetSetIndices(HGrDynaset dynaset, uint32_t count, const uint16_t* indices);
