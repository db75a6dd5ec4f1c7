// What an appearance word picks from the composite file and the palettes.
#pragma once

#include <optional>

#include "Engine/Graphics/GrTexture.h"
#include "View/Composite/CpsData.h"

// Identifies a kind of body. If it doesn't come from CpsPlayerFindAssets, some parts may be missing: only call Skeleton
// and First then.
struct CpsBuild {
    uint32_t Skeleton(CpsList list = kCpsSkeletons) const;  // the skeleton's file, or 0
    CompositeId First(CpsList list) const;                  // the first composite of the list, or 0
    CompositeId Face(AppearanceWord word) const;
    CompositeId Hair(AppearanceWord word) const;
    GrColorChange SkinColor(AppearanceWord word) const;
    GrColorChange HairColor(AppearanceWord word) const;
    float Scale(AppearanceWord word) const;
    bool operator==(const CpsBuild&) const = default;

    uint32_t race = 0, sex = 0, profession = 0;
};

// Returns the build that `word` describes or, if the composite file lacks parts of it, the next complete one.
std::optional<CpsBuild> CpsPlayerFindAssets(AppearanceWord word, CpsList skeletons);
