// Combines pieces that were made for the same skeleton into one body. Meshes with the same material become one part,
// the seams between pieces are welded, and the skeleton loses the bones that nothing needs.
#pragma once

#include <bitset>

#include "Engine/Model/Format/MdlFileGeometry.h"

using MdlFilledSlots = std::bitset<kModelTextureSlots>;

// Copies the animation side of a file with its merged files, so that it can be changed without affecting the file's
// record.
std::shared_ptr<ModelFileAnim> MdlCopyAnim(const ModelFileAnim& anim);

// Combines the pieces into `combined`, which must be empty except for its flags. `skeleton` loses bones, so it must be
// a copy. `filledSlots` says in which slots the model has a texture, which matters only with kMdlIgnoresFileTextures.
// Returns the fileFlags of each piece, or 0 for a piece that doesn't fit and is left out. If the skeleton isn't made
// for combined models, nothing is combined.
std::vector<uint32_t> MdlCombineGeometry(ModelFileGeometry& combined, std::span<const ModelFileGeometry* const> pieces,
                                         ModelFileAnim& skeleton, MdlFilledSlots filledSlots);
