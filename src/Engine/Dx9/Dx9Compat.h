// What is known of graphics chips and their drivers: which of them do something badly, and how strong they are.
#pragma once

#include "Base/rtl/Types.h"

enum Dx9Quirks : uint32_t {
    kDx9NoClipPlanes = 0x1,  // the first one is worked into the projection
    kDx9NoHazeHeight = 0x8,
    kDx9NoAnisotropy = 0x10,
    kDx9SoftwareVertices = 0x40,
    kDx9PlainLocks = 0x100,
    kDx9NoMultisample = 0x200,
    kDx9NoBumpStage = 0x400,
    kDx9NoTargetFormats = 0x1000,  // asking for them is not safe
    kDx9ShallowDepth = 0x4000,     // in a window
    kDx9NoTrueColorTextures = 0x8000,
    kDx9SkinInSoftware = 0x20000,
    kDx9BadDxt1Alpha = 0x200000,
    kDx9NotUsable = 0x400000,
    kDx9TargetsNeedDepth = 0x800000,
    kDx9AssumeVertexShaders = 0x4000000,
    kDx9Memory16 = 0x8000000,  // megabytes; what the driver tells is wrong
    kDx9Memory64 = 0x10000000,
};

struct Dx9Compat {
    uint32_t quirks;
    uint32_t classes[2];  // 0 weak to 2 strong
    const char16_t* family;
};
Dx9Compat Dx9CompatFind(uint32_t vendor, uint32_t chip, uint64_t driver);
