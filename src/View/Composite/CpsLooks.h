// Finds the body parts and colours that an appearance word stands for, in the composite file and the palettes.
#pragma once

#include <optional>

#include "Engine/Graphics/GrTexture.h"
#include "View/Composite/CpsData.h"

// Identifies a kind of body. A build from CpsPlayerFindAssets has all its parts. If a build comes from elsewhere, only
// call Skeleton and First, because some parts may be missing.
struct CpsBuild {
    uint32_t Skeleton(CpsList list = kCpsSkeletons) const;  // returns the skeleton's file, or 0
    CompositeId First(CpsList list) const;                  // returns the first composite in the list, or 0
    CompositeId Face(AppearanceWord word) const;
    CompositeId Hair(AppearanceWord word) const;
    GrColorChange SkinColor(AppearanceWord word) const;
    GrColorChange HairColor(AppearanceWord word) const;
    float Scale(AppearanceWord word) const;
    bool operator==(const CpsBuild&) const = default;

    uint32_t race = 0, sex = 0, profession = 0;
};

// Returns the build that the word describes. If the composite file lacks parts of this build, returns a similar one
// that is complete, or nothing.
std::optional<CpsBuild> CpsPlayerFindAssets(AppearanceWord word, CpsList skeletons);
