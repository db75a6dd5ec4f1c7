// Materials that bring no shaders are drawn from their texture stages: each becomes states of the device.
#pragma once

#include <algorithm>
#include <optional>

#include "Engine/Dx/DxDev.h"

// Which colour the haze has for a pass: one that adds light fades to black.
enum class DxPassHaze : uint32_t { kOwn, kBlack, kGray, kWhite };

struct DxStage {
    int32_t texture = -1;  // its place in the material's textures
    DxStateList states, samplerStates;
};
struct DxStagePass {
    std::vector<DxStage> stages;
    DxStateList states;
    DxPassHaze haze = DxPassHaze::kOwn;
};
void DxSetPlainStates(DxDevice& device);  // for what the back-end draws by itself
void DxApplyStages(DxDevice& device, const DxStagePass& pass);
void DxApplyPassHaze(DxDevice& device, DxPassHaze haze);  // after all else that sets its colour

// The records of a pass, the one that ends it last. False: the device can't do this.
bool DxCompileStages(const DxDevice& device, std::span<const GrStageRecord> records, uint32_t descFlags,
                     DxStagePass& pass);
inline bool DxIsProjected(const GrStageRecord& record) {
    return record.flags & kGrStageProjected && record.coordSet < 0;
}
int32_t DxTransformOf(const GrStageRecord& record);  // with kDxTransformBump; -1: none

// Compile makes a pass of its records, or nothing when they are too much for the device: the graphics layer then splits
// the material further. No passes: it can't be drawn.
template <class Pass, class Compile>
std::vector<Pass> DxCompileMaterial(DxDevice& device, GrMaterialDescId material, Compile compile) {
    constexpr uint32_t kMostPasses = 8, kMostRecords = 7;
    std::vector<Pass> passes;
    uint32_t counts[kMostPasses] = {};  // of the records in each pass
    const uint32_t mostStages = device.adapter.textureStages;
    for (bool isLast = false; !isLast;) {
        uint32_t index = uint32_t(passes.size());
        if (index == kMostPasses) return {};
        std::optional<Pass> pass;
        for (uint32_t limit = std::min(mostStages + 1, kMostRecords); !pass; --limit) {
            if (limit == 0 || device.isLost) return {};
            GrStageRecord records[kMostRecords + 1];
            counts[index] = limit;
            const GrPassInfo info = device.layer.materialGetPass(material, index, counts, records);
            if (!info.isWhole) return {};
            isLast = info.isLast;
            if (counts[index] - 1 <= mostStages)
                pass = compile(std::span<const GrStageRecord>(records, counts[index]), info.descFlags, index);
        }
        passes.push_back(std::move(*pass));
    }
    return passes;
}
