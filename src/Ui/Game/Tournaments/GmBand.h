// The faint band behind the rows of a ranking.
#pragma once

#include "Engine/Graphics/GrBuild.h"
#include "Ui/Kit/UiPicture.h"

inline void GmPaintBand(HFrame frame, const FrRect& rect, GrArgb color) {
    const Owned material(GrMaterialCreateFromColor(color, kFrMaterialFlags));
    FrameContentAddQuad(frame, rect, material, {1, 1}, {0, 0}, kFrLayerFace);
}
