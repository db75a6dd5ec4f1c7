// A doll: a character in a window, with a camera and lights of its own. It is built from an appearance word and dressed
// in items, or it shows a composite that the caller provides.
//
//     HFrame doll = FrameCreate(parent, kGmDollHasGlow, kPreview, GmDollProc);
//     GmDollSetAppearance(doll, appearance);
//     GmDollSetItem(doll, {item, kEquipChest, dye});
//     GmDollSetPreset(doll, {.preset = kGmDollChest, .isAtOnce = true});
#pragma once

#include "Engine/Controls/CtlApi.h"
#include "View/Composite/Cps.h"

FrameProcedure GmDollProc;
enum GmDollStyle : uint32_t {
    kGmDollHasGlow = 0x400,             // a glow behind the figure: GmDollSetGlow
    kGmDollIsSmall = 0x800,             // with textures at half size
    kGmDollHasUsualHeight = 0x1000,     // all characters are scaled to the same height
    kGmDollIsOverGlow = 0x2000,         // has no effect, because the glow never covers the figure
    kGmDollHasSecondSkeleton = 0x4000,  // the skeleton for the screens before the game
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
    GmDollPreset mayZoomTo = kGmDollNoPreset;  // the wheel zooms to this preset

    bool MayZoom() const { return mayZoomTo < kGmDollNoPreset; }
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
struct GmDollArmour {  // the arguments of CpsSetItem
    CompositeId id;
    uint32_t dye, tint;
};

constexpr CtlMessage<void(float)> GmDollPause{64};                   // the figure stands still for this many seconds
constexpr CtlMessage<void(AppearanceWord)> GmDollSetAppearance{65};  // 0: a default character
constexpr CtlMessage<void(GmDollGlow)> GmDollSetGlow{66};
constexpr CtlMessage<void(uint32_t)> GmDollHideParts{67};  // a bit for each CpsComponent
// Shows this composite, and keeps a reference to it. Null: the doll builds its own character again.
constexpr CtlMessage<void(HComposite)> GmDollSetComposite{68};
// Like GmDollSetComposite, but the wheel doesn't zoom.
constexpr CtlMessage<void(HComposite)> GmDollSetCompositeFixed{69};
constexpr CtlMessage<void(GmDollItem)> GmDollSetItem{70};
constexpr CtlMessage<void(GmDollInteraction)> GmDollSetInteraction{71};
constexpr CtlMessage<void(float)> GmDollSetAlpha{72};
constexpr CtlMessage<void(const GuildCape*)> GmDollSetCape{73};  // null: none
constexpr CtlMessage<void(uint32_t)> GmDollSetTeam{74};          // the cape gets the team's colours; 0: no team
constexpr CtlMessage<void(GmDollDisplayChange)> GmDollChangeDisplay{75};
constexpr CtlMessage<void(GmDollView)> GmDollSetPreset{76};
constexpr CtlMessage<void(GmDollArmour)> GmDollSetArmour{77};
constexpr uint32_t kGmDollFirstFreeCode = 78;

enum GmDollNotify : uint32_t {
    kGmDollPressed = kFrFirstOwnNotify,  // data: the FrameMouseMsg
    kGmDollHovered,                      // data: 1 when the pointer enters, 0 when it leaves
    kGmDollFilesArrived,                 // the caller's composite was created too early: provide a new one
};
