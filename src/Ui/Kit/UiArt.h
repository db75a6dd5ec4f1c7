// Decorations that many windows share.
#pragma once

#include <span>

#include "Engine/Frame/FrTypes.h"

// Draws the highlight around a row that is selected, under the mouse, or both. Returns null if it is neither.
HGrModel UiArtDrawFrame(HFrame frame, const FrRect& rect, uint32_t layer, bool isSelected, bool isHovered);
// Draw an ornament along the top of the frame, 128 high, and a bar along its bottom, 64 high.
void UiArtBandModel(HFrame frame, Vec2 size, uint32_t layer);
void UiArtBanner(HFrame frame, float width, uint32_t layer);
// Makes a quad with several sets of texture coordinates. Each has an offset and an extent, which choose a part of the
// texture. The caller closes the handle.
HGrGeoset UiArtTexturedQuad(Vec2 size, std::span<const Vec2> offsets, std::span<const Vec2> extents);

// Skins to push on top of a frame: a bullet before its first line, a small picture as a button's face, and a panel
// behind it.
FrameProcedure UiArtMarker;
FrameProcedure UiArtImageButton;
FrameProcedure UiArtPanel;
