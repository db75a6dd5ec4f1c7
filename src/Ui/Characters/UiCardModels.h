// What a card is made of. It lies in the plane z = 0, around the origin, and is seen from the negative side.
#pragma once

#include "Base/rtl/Owned.h"
#include "Engine/Graphics/GrMaterial.h"

// `half` is half of the card's size. Texture places count from the upper left.
Owned<HGrModel> UiCardMakeFace(Vec2 half, HGrMaterial material, const GrRect& texture = {0, 0, 1, 1});
Owned<HGrModel> UiCardMakeGlow(Vec2 half);  // a light that runs along its edge, with texture transform 0

// One frame fits all cards, since its corners are placed one by one.
Owned<HGrModel> UiCardMakeFrame();
void UiCardPlaceFrame(HGrModel frame, Vec2 half);  // with the card on the world stack

Owned<HGrMaterial> UiCardMaterial(HGrTexture picture);
Owned<HGrMaterial> UiCardLoadMaterial(uint32_t file);
