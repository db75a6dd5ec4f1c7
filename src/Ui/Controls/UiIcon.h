// The small pictures of items and skills, kept for as long as they are asked for often; and the picture of a map.
#pragma once

#include "Base/rtl/Owned.h"
#include "Engine/Controls/CtlApi.h"
#include "Engine/Frame/FrContent.h"

Owned<HGrTexture> UiIconGetItemTexture(uint32_t item);
Owned<HGrTexture> UiIconGetPvpItemTexture(uint32_t pvpItem, uint32_t dye);
Owned<HGrTexture> UiIconGetPvpUpgradeTexture(uint32_t upgrade);
void UiIconForgetItem(uint32_t item);  // as it does by itself when an item changes, and then tells:
constexpr UiEventCode<uint32_t> kUiIconChanged{0x10000170};  // the item

// For the screens that show icons, when they begin and end. The second also empties the caches.
void UiIconOverlayListCreate();
void UiIconOverlayListRelease();

// Framed pictures in image lists, 56 x 56 each, from cell 0 on.
Owned<HFrameImageList> UiIconImageListCreate(uint32_t cellCount, bool fades);  // with their frames
enum UiIconFlags : uint32_t {
    kUiIconIsDimmed = 0x1,
    kUiIconIsLocked = 0x4,  // a lock in the picture's place
    kUiIconHasCross = 0x8,
    kUiIconHasGlow = 0x10,
};
void UiIconSetSkillImage(HFrameImageList list, uint32_t cell, uint32_t skill, uint32_t flags = 0);  // skill 0: empty
void UiIconSetImageFile(HFrameImageList list, uint32_t cell, const char16_t* fileName);

// A square picture of a map. Create parameter: the map, or kMapNone.
FrameProcedure UiMissionImageProc;
enum UiMissionImageStyle : uint32_t { kUiMissionImageHasNoBorder = 0x400, kUiMissionImageHasNoCaption = 0x800 };
constexpr CtlMessage<void(uint32_t)> UiMissionImageSetMap{64};
