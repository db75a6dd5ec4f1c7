// Materials without shaders of their own are drawn with texture stages. This turns the stages into states of the
// device.
#pragma once

#include <algorithm>
#include <optional>

#include "Engine/Dx/DxDev.h"

// The colour of the haze in a pass. A pass that adds light fades to black.
enum class DxHazeColor : uint32_t { kOwn, kBlack, kGray, kWhite };

struct DxStage {
    int32_t texture = -1;  // index in the material's textures; -1: none
    DxStateList states, samplerStates;
};
struct DxStagePass {
    std::vector<DxStage> stages;
    DxStateList states;
    DxHazeColor hazeColor = DxHazeColor::kOwn;
};
void DxSetPlainStates(DxDevice& device);  // for drawing without a material
void DxApplyStages(DxDevice& device, const DxStagePass& pass);
// Call this after everything else that sets the haze's colour.
void DxApplyHazeColor(DxDevice& device, DxHazeColor hazeColor);

// Turns the records of a pass into states. The last record ends the pass. Returns false if the device can't draw it.
bool DxCompileStages(const DxDevice& device, std::span<const GrStageRecord> records, uint32_t descFlags,
                     DxStagePass& pass);
inline bool DxIsProjected(const GrStageRecord& record) {
    const bool isGenerated = record.coordSet < 0;
    return record.flags & kGrStageProjected && isGenerated;
}
// Returns the index of the stage's texture transform, perhaps with the flag kDxTransformBump; -1: none.
int32_t DxTextureTransformIndexOf(const GrStageRecord& record);

// Turns a material into passes. `compile` makes a pass from a number of records, or returns nothing if the device can't
// draw so many at once. The pass is then tried with fewer records. Returns no passes if the material can't be drawn.
template <class Pass, class Compile>
std::vector<Pass> DxCompileMaterial(DxDevice& device, GrMaterialDescId material, Compile compile) {
    constexpr uint32_t kMostPasses = 8, kMostRecords = 7;
    std::vector<Pass> passes;
    // How many records each pass has. materialGetPass finds the limit for a new pass here, and replaces it by the
    // number.
    uint32_t counts[kMostPasses] = {};
    for (bool isLast = false; !isLast;) {
        uint32_t index = uint32_t(passes.size());
        if (index == kMostPasses) return {};
        std::optional<Pass> pass;
        // One record more than there are stages, because the last record ends the pass.
        for (uint32_t limit = std::min(device.adapter.textureStages + 1, kMostRecords); !pass; --limit) {
            if (limit == 0 || device.isLost) return {};
            GrStageRecord records[kMostRecords];
            counts[index] = limit;
            const GrPassInfo info = device.layer.materialGetPass(material, index, counts, records);
            if (!info.isValid) return {};
            isLast = info.isLast;
            pass = compile(std::span<const GrStageRecord>(records, counts[index]), info.descFlags, index);
        }
        passes.push_back(std::move(*pass));
    }
    return passes;
}
