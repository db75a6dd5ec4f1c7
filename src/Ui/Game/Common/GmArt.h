// File numbers of the inventory's and the compass's pictures and sounds, and of cursors.
#pragma once

#include <cstdint>

enum GmArt : uint32_t {
    kArtCursorRefuses = 89820,
    kArtCursorHand = 134684,

    kArtTrash = 1290001,
    kArtBagBorder,
    kArtMaterials,
    kArtOwnEquipment = 1290005,
    kArtHeroEquipment,
    kArtVisibilityIcons,
    kArtVisibilityFaces,
    kArtVisibilityGlow,
    kArtStorageTabs,
    kArtSalvage,

    kArtCursorAim = 1290021,  // drawn behind the cursors from kArtCursorUpgrade to kArtCursorQuestItem
    kArtCursorUpgrade,
    kArtCursorDye,
    kArtCursorIdentify,
    kArtCursorKit,
    kArtCursorQuestItem,
    kArtCursorSalvageUpgrade,
    kArtCursorSalvageMaterials,
    kArtCursorOpenBag,
    kArtCursorFlag,  // first of 4, one for each of the compass's flags

    kArtCompassPattern = 1290041,
    kArtCompassRose,
    kArtCompassRim,
    kArtCompassGloss,
    kArtCompassDots,
    kArtCompassTarget,
    kArtCompassQuest,
    kArtCompassBurst,
    kArtCompassPingDot,
    kArtCompassPingRing,
    kArtCompassLine,
    kArtCompassFlags,
    kArtCompassButtons,
    kArtCompassButtonRing,

    kSoundUpgrade = 1290061,
    kSoundDye,
    kSoundKit,
    kSoundSalvage,
    kSoundQuestMarker,
    kSoundFlag,
    kSoundPing,
    kSoundNotice,                   // a notice of the server, or a line that somebody speaks
    kSoundWeaponUpgrade = 1290071,  // first of 16: a prefix and a suffix for each kind of weapon
};
