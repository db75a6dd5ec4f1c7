// Decorations that many windows share.
#pragma once

#include <span>

#include "Engine/Frame/FrTypes.h"

// The highlight around a row that is chosen, under the mouse, or both. Null: it is neither.
HGrModel UiArtDrawFrame(HFrame frame, const FrRect& rect, uint32_t layer, bool isSelected, bool isHovered);
void UiArtBandModel(HFrame frame, Vec2 size, uint32_t layer);  // along the top, 128 high, with mirrored ends
void UiArtBanner(HFrame frame, float width, uint32_t layer);   // along the bottom, 64 high
// With one set of texture coordinates for each offset and extent. The caller closes it.
HGrGeoset UiArtTexturedQuad(Vec2 size, std::span<const Vec2> offsets, std::span<const Vec2> extents);

// To be pushed on top: a bullet before the first line, a small picture for a button's face, a panel behind.
FrameProcedure UiArtMarker;
FrameProcedure UiArtImageButton;
FrameProcedure UiArtPanel;
