// The pictures and sounds of the inventory and the compass, and cursors, by the numbers of their files.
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

    kArtCursorAim = 1290021,  // what the next four are laid over
    kArtCursorUpgrade,
    kArtCursorDye,
    kArtCursorIdentify,
    kArtCursorKit,
    kArtCursorQuestItem,
    kArtCursorSalvageUpgrade,
    kArtCursorSalvageMaterials,
    kArtCursorOpenBag,
    kArtCursorFlag,  // and the next three, for the heroes'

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
    kSoundWeaponUpgrade = 1290071,  // a pair for each kind of weapon: of a prefix and of a suffix
};
