// The small pictures of items and skills, with a cache of the most recently used ones, and the pictures of maps.
#pragma once

#include "Base/rtl/Owned.h"
#include "Engine/Controls/CtlApi.h"
#include "Engine/Frame/FrContent.h"

Owned<HGrTexture> UiIconGetItemTexture(uint32_t item);
Owned<HGrTexture> UiIconGetPvpItemTexture(uint32_t pvpItem, uint32_t dye);
Owned<HGrTexture> UiIconGetPvpUpgradeTexture(uint32_t upgrade);
void UiIconForgetItem(uint32_t item);                            // happens automatically when an item changes
constexpr UiEventCode<uint32_t> kUiItemIconChanged{0x10000170};  // the item whose icon has changed

// Screens that show icons call these when they open and close. UiIconOverlayListRelease also empties the caches.
void UiIconOverlayListCreate();
void UiIconOverlayListRelease();

// Image lists of framed pictures, 56 x 56 each. Cells are numbered from 0. With kWithFrame, the pictures fade together
// with the frames that show them.
enum class UiIconFading { kNever, kWithFrame };
Owned<HFrameImageList> UiIconImageListCreate(uint32_t cellCount, UiIconFading fading);
enum UiIconFlags : uint32_t {
    kUiIconIsDimmed = 0x1,
    kUiIconIsLocked = 0x4,  // a lock instead of the picture
    kUiIconHasCross = 0x8,
    kUiIconHasGlow = 0x10,
};
void UiIconSetSkillImage(HFrameImageList list, uint32_t cell, uint32_t skill, uint32_t flags = 0);  // skill 0: empty
void UiIconSetImageFile(HFrameImageList list, uint32_t cell, const char16_t* fileName);

// A square picture of a map. Creation parameter: the map, or kMapNone.
FrameProcedure UiMissionImageProc;
enum UiMissionImageStyle : uint32_t { kUiMissionImageHasNoBorder = 0x400, kUiMissionImageHasNoCaption = 0x800 };
constexpr CtlMessage<void(uint32_t)> UiMissionImageSetMap{64};
