// The developers' switches of the current map.
#pragma once

#include "Engine/Graphics/GrTypes.h"

void MapToggleTerrainChunkOutlines();
// Each call shows the next of these: collision, obstacles, both, light, sounds, the number of parts, nothing.
void MapCyclePropsDebugMode();
void MapToggleOcclusionPlanes();
void MapToggleVisData();
void MapTogglePathOverlay();                 // paints the ground red where nobody can walk
void MapTogglePathDebugModel(GrArgb color);  // draws the path maps' walls
