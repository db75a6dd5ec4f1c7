// What is known of graphics chips and their drivers: which of them do something badly, and how strong they are.
#pragma once

#include "Base/rtl/Types.h"

enum DxQuirks : uint32_t {
    kDxNoClipPlanes = 0x1,  // the first one is worked into the projection
    kDxNoHazeHeight = 0x8,
    kDxNoAnisotropy = 0x10,
    kDxSoftwareVertices = 0x40,
    kDxNoSync = 0x80,  // by reading a few pixels back
    kDxPlainLocks = 0x100,
    kDxNoMultisample = 0x200,
    kDxNoBumpStage = 0x400,
    kDxNoTargetFormats = 0x1000,  // asking for them is not safe
    kDxShallowDepth = 0x4000,     // in a window
    kDxNoTrueColorTextures = 0x8000,
    kDxSkinInSoftware = 0x20000,
    kDxBadDxt1Alpha = 0x200000,
    kDxNotUsable = 0x400000,
    kDxTargetsNeedDepth = 0x800000,
    kDxAssumeVertexShaders = 0x4000000,
    kDxMemory16 = 0x8000000,  // megabytes; what the driver tells is wrong
    kDxMemory64 = 0x10000000,
};

struct DxCompat {
    uint32_t quirks;
    uint32_t classes[2];  // 0 weak to 2 strong
    const char16_t* family;
};
DxCompat DxCompatFind(uint32_t vendor, uint32_t chip, uint64_t driver, uint32_t version = 9);
