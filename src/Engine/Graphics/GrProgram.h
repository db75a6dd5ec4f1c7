// The program's own shaders, for devices that can't use material files. They are written in version 1.1 assembly, like
// those in the content's materials.
//
//     if (GrDeviceHasCaps(kGrCapsNeedsPrograms)) program = GrProgramAssemble(GrProgramKind::kPixel, R"(
//         tex t0
//         mul r0.rgb, t0, 1-myTint.a
//         + mov r0.a, t0)");
//
// A vertex has position, normal, color and texcoord0 to texcoord7. Any name that isn't a register is a constant. It
// belongs either to the back-end, such as grWorldViewProjT0 to grWorldViewProjT3, grFogColor, grHalf and grOne, or to
// the game. Four lines stand for code that the back-end inserts, without changing the program's temporaries:
// "worldposition r0", "worldnormal r1", "haze oFog" and "coords".
#pragma once

#include <string_view>

#include "Engine/Graphics/GrMaterial.h"

enum GrCaps : uint32_t {
    kGrCapsHardwareTransform = 0x100,
    kGrCapsNeedsPrograms = 0x200,  // the device is too weak for material files
    kGrCapsAnyTextureSize = 0x4000,
    kGrCapsPixelShaders = 0x8000,
    kGrCapsRenderTargets = 0x80000,
    kGrCapsTargetsWithAlpha = 0x100000,
    kGrCapsVertexShaders = 0x800000,
};
bool GrDeviceHasCaps(uint32_t caps);  // whether the current device has all these capabilities

HGrMaterialProgram GrProgramAssemble(GrProgramKind kind, std::string_view text);  // a mistake in it is fatal
