// The materials that the program itself draws with, by their numbers in the data archive. People write them as text, in
// the folder "materials" of the content.
#pragma once

#include "Base/rtl/Types.h"

enum GrBuiltInMaterial : uint32_t {
    kGrFileMotionBlur = 1200001,
    kGrFileBlurAcross,
    kGrFileBlurDown,
    kGrFileCopy,
    kGrFileShrink,
    kGrFileGlow,
    kGrFileSoftGlow,
    kGrFileGlowAndGray,
    kGrFileGlowAndTint,
    kGrFileGlowAndWaves,
};
