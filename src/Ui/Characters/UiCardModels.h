// The models that make up a card. It lies in the plane z = 0, centred on the origin, and faces negative z.
#pragma once

#include "Base/rtl/Owned.h"
#include "Engine/Graphics/GrMaterial.h"

// `half` is half of the card's size. Texture coordinates start at the upper left.
Owned<HGrModel> UiCardMakeFace(Vec2 half, HGrMaterial material, const GrRect& texture = {0, 0, 1, 1});
Owned<HGrModel> UiCardMakeGlow(Vec2 half);  // a light that runs around the edge; texture transform 0 moves it

// One frame fits cards of any size, because UiCardPlaceFrame moves each corner to its place.
Owned<HGrModel> UiCardMakeFrame();
void UiCardPlaceFrame(HGrModel frame, Vec2 half);  // call this while the card's transform is on the world stack

Owned<HGrMaterial> UiCardMakeMaterial(HGrTexture picture);
Owned<HGrMaterial> UiCardLoadMaterial(uint32_t file);
