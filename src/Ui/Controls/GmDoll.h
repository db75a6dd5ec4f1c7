// A doll: a character in a window, with a camera and lights of its own. It is built from an appearance word and dressed
// in items, or shows a composite that it is given.
//
//     HFrame doll = FrameCreate(parent, kGmDollHasGlow, kPreview, GmDollProc);
//     GmDollSetAppearance(doll, appearance);
//     GmDollSetItem(doll, {item, kEquipChest, dye});
//     GmDollSetPreset(doll, {kGmDollChest, true});
#pragma once

#include "Engine/Controls/CtlApi.h"
#include "View/Composite/Cps.h"

FrameProcedure GmDollProc;
enum GmDollStyle : uint32_t {
    kGmDollHasGlow = 0x400,          // behind the figure
    kGmDollIsSmall = 0x800,          // its textures are at half size
    kGmDollHasUsualHeight = 0x1000,  // however tall the character is
    kGmDollIsOverGlow = 0x2000,      // no effect of the figure gets behind the glow; here that always holds
    kGmDollHasSecondSkeleton = 0x4000,
};

enum GmDollPreset : uint32_t {  // what the camera looks at
    kGmDollUpperBody,
    kGmDollCape,
    kGmDollBust,
    kGmDollPortrait,
    kGmDollFace,
    kGmDollHair,
    kGmDollWhole,
    kGmDollMainHand,
    kGmDollOffHand,
    kGmDollChest,
    kGmDollLegs,
    kGmDollHead,
    kGmDollFeet,
    kGmDollHands,
    kGmDollNoPreset,
};

struct GmDollGlow {
    GrArgb color;
    bool isAtOnce = true;
};
struct GmDollItem {
    uint32_t item;  // 0 empties the slot
    uint32_t slot;
    uint32_t dye = 0;
};
struct GmDollInteraction {
    bool isTurnable = false, hasHandCursor = false;
    GmDollPreset zoomsTo = kGmDollNoPreset;  // with the wheel
};
enum GmDollDisplay : uint32_t {
    kGmDollHidesCape = 0x1,
    kGmDollHidesHeadgear = 0x2,
    kGmDollHidesCostume = 0x4,
    kGmDollHidesCostumeHead = 0x8,
};
struct GmDollDisplayChange {
    uint32_t clear, set;
};
struct GmDollView {
    GmDollPreset preset;
    bool isAtOnce = false;
};
struct GmDollArmour {  // as for CpsSetItem
    CompositeId id;
    uint32_t tint, dye;
};

constexpr CtlMessage<void(float)> GmDollPause{64};                   // for so many seconds it doesn't move
constexpr CtlMessage<void(AppearanceWord)> GmDollSetAppearance{65};  // 0: anybody
constexpr CtlMessage<void(GmDollGlow)> GmDollSetGlow{66};
constexpr CtlMessage<void(uint32_t)> GmDollHideParts{67};            // a bit for each CpsComponent
constexpr CtlMessage<void(HComposite)> GmDollSetComposite{68};       // it keeps a handle. Null: it builds its own again
constexpr CtlMessage<void(HComposite)> GmDollSetCompositeFixed{69};  // the same, and the wheel doesn't zoom
constexpr CtlMessage<void(GmDollItem)> GmDollSetItem{70};
constexpr CtlMessage<void(GmDollInteraction)> GmDollSetInteraction{71};
constexpr CtlMessage<void(float)> GmDollSetAlpha{72};
constexpr CtlMessage<void(const GuildCape*)> GmDollSetCape{73};  // or null
constexpr CtlMessage<void(uint32_t)> GmDollSetTeam{74};          // whose colours the cape has; or 0
constexpr CtlMessage<void(GmDollDisplayChange)> GmDollChangeDisplay{75};
constexpr CtlMessage<void(GmDollView)> GmDollSetPreset{76};
constexpr CtlMessage<void(GmDollArmour)> GmDollSetArmour{77};
constexpr uint32_t kGmDollFirstFreeCode = 78;

enum GmDollNotify : uint32_t {
    kGmDollPressed = kFrFirstOwnNotify,  // data: the FrameMouseMsg
    kGmDollHovered,                      // data: 1 or 0
};
