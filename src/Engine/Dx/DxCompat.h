// Known properties of graphics chips and their drivers: their quirks, and how powerful they are.
#pragma once

#include "Base/rtl/Types.h"

enum DxQuirks : uint32_t {
    kDxNoClipPlanes = 0x1,  // clip planes aren't used, on any adapter; instead, the first is built into the projection
    kDxNoHazeHeight = 0x8,
    kDxNoAnisotropy = 0x10,
    kDxSoftwareVertices = 0x40,  // the device has to process all vertices in software
    kDxNoSync = 0x80,            // can't wait for frames by reading pixels back (Dx8Sync.h)
    kDxPlainLocks = 0x100,       // buffers have to be locked without any flags
    kDxNoMultisample = 0x200,
    kDxNoBumpStage = 0x400,
    kDxNoTargetFormats = 0x1000,  // asking for the formats of render targets isn't safe
    kDxShallowDepth = 0x4000,     // in a window, the depth buffer has only 16 bits
    kDxNoTrueColorTextures = 0x8000,
    kDxSkinInSoftware = 0x20000,  // vertices with bones are transformed before they are uploaded
    kDxBadDxt1Alpha = 0x200000,
    kDxNotUsable = 0x400000,
    kDxTargetsNeedDepth = 0x800000,
    kDxAssumeVertexShaders = 0x4000000,
    kDxMemory16 = 0x8000000,   // 16 MB of video memory; the driver reports a wrong number
    kDxMemory64 = 0x10000000,  // 64 MB of video memory; the driver reports a wrong number
};

struct DxCompat {
    uint32_t quirks;
    // How strong the chip is, from 0 (weak) to 2 (strong).
    uint32_t effectRating;  // for screen effects and filtering
    uint32_t shadowRating;  // for reflections and shadows
    const char16_t* family;
};
DxCompat DxCompatFind(uint32_t vendor, uint32_t chip, uint64_t driverVersion, uint32_t direct3DVersion = 9);
