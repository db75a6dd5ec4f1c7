// The developers' switches of the current map.
#pragma once

#include "Engine/Graphics/GrTypes.h"

void MapToggleTerrainChunkOutlines();
// Each call shows the next of these: collision, obstacles, both, light, sounds, the number of parts, nothing.
void MapCyclePropsDebugMode();
void MapToggleOcclusionPlanes();  // only logs that this version can't show them
void MapToggleVisData();          // whether the heights in MapVisData.h count when the map finds out what is visible
void MapTogglePathOverlay();      // paints the ground red where nobody can walk
void MapTogglePathDebugModel(GrArgb color);  // draws the path maps' walls
