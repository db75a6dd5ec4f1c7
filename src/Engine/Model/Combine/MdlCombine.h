// One body from pieces that were made for the same skeleton. What has the same material becomes one part, the seams
// between pieces are welded, and the skeleton loses the bones that nothing needs.
#pragma once

#include <bitset>

#include "Engine/Model/Format/MdlFileGeometry.h"

using MdlFilledSlots = std::bitset<kModelTextureSlots>;

// A skeleton that can be changed without harm to the file's record.
std::shared_ptr<ModelFileAnim> MdlCopySkeleton(const ModelFileAnim& skeleton);

// `combined` is empty but for its flags, `skeleton` a copy. Gives the fileFlags of each piece, and 0 for one that
// doesn't fit and is left out. On a skeleton that is unfit, nothing is combined.
std::vector<uint32_t> MdlCombineGeometry(ModelFileGeometry& combined, std::span<const ModelFileGeometry* const> pieces,
                                         ModelFileAnim& skeleton, MdlFilledSlots slots);
