// The developers' switches of the current map.
#pragma once

#include "Engine/Graphics/GrTypes.h"

void MapToggleTerrainChunkOutlines();
void MapCyclePropsDebugMode();  // collision, obstacles, both, light, sounds, the number of parts, nothing
void MapToggleOcclusionPlanes();
void MapToggleVisData();
void MapTogglePathOverlay();                 // the ground is red where nobody can walk
void MapTogglePathDebugModel(GrArgb color);  // the path maps' walls stand in the world
