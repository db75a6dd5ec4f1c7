// Compact texture files have only their largest level. They are expanded to all levels before they are first used. This
// takes so long that it can be spread over several frames.

#include <memory>

#include "Engine/Image/Vtex.h"

struct ImgVtexBloatState {
    ImgPicture blocks;
    ImgPicture colors;
    uint32_t scaled;   // how many levels `colors` has
    uint32_t encoded;  // how many levels `blocks` has
};

namespace {

ImgVtexBloatState* Load(ImgBytes file) {
    ImgFileInfo info;
    // Files with kVttxTag are textures of the ground, which MapBloatMemoryTexture expands.
    if (ImgReadAt<uint32_t>(file, 0) != kVtexTag || !ImgVtexProbe(file, info)) return nullptr;
    auto state = std::make_unique<ImgVtexBloatState>(
        ImgVtexBloatState{ImgPicture(info.format, info.size), {}, info.levelCount, info.levelCount});
    ImgView loaded = state->blocks;
    loaded.levelCount = info.levelCount;
    return ImgVtexRead(file, loaded) ? state.release() : nullptr;
}

// Does one step of the expansion. Returns false once all levels are there.
bool Step(ImgVtexBloatState& state) {
    const ImgPicture& blocks = state.blocks;
    if (!state.colors && state.scaled < blocks.levelCount) {
        state.colors = ImgPicture(kImgArgb8888, blocks.size);
        ImgView loaded = blocks;
        loaded.levelCount = state.scaled;
        ImgBltConvert(state.colors, loaded);
    } else if (state.scaled < blocks.levelCount) {
        ImgView to = ImgGetLevel(state.colors, state.scaled);
        ImgView from = ImgGetLevel(state.colors, state.scaled - 1);
        ImgScaleResample(to.levels[0], to.size, from.levels[0], from.size);
        ++state.scaled;
    } else if (state.encoded < blocks.levelCount) {
        ImgBltConvert(ImgGetLevel(blocks, state.encoded), ImgGetLevel(state.colors, state.encoded));
        ++state.encoded;
    } else {
        return false;
    }
    return true;
}

}  // namespace

bool ImgVtexBloat(ImgBytes file, Array<uint8_t>& expanded, ImgVtexBloatState** state) {
    std::unique_ptr<ImgVtexBloatState> job(state ? *state : nullptr);
    bool isFirst = !job;
    if (isFirst) job.reset(Load(file));
    if (!job) return false;
    if (state) {
        bool goesOn = isFirst || Step(*job);  // the first call only reads the file
        *state = goesOn ? job.release() : nullptr;
        if (goesOn) return true;
    } else {
        while (Step(*job)) continue;
    }
    return ImgVtexWrite(job->blocks, expanded);
}
