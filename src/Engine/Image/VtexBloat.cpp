// Compact texture files hold only their largest level. Before first use they are expanded to the whole chain, which
// takes long enough to be spread over frames.

#include <optional>

#include "Engine/Image/Vtex.h"

namespace {

struct ImageDeleter {
    void operator()(ImgImage image) const { MemFree(image); }
};
// With room for every level.
class OwnedImage {
public:
    OwnedImage(ImgFormat format, ImgSize size)
        : m_image(ImgMemAlloc(format, size)), m_view{format, size, ImgCalcLevelCount(size), m_image.get()} {}
    const ImgView& View() const { return m_view; }
    ImgView Level(uint32_t level) const {
        return {m_view.format, ImgCalcLevelSize(m_view.size, level), 1, m_view.levels + level};
    }

private:
    std::unique_ptr<uint8_t*, ImageDeleter> m_image;
    ImgView m_view;
};

}  // namespace

struct ImgVtexBloatState {
    OwnedImage blocks;
    std::optional<OwnedImage> colors;
    uint32_t scaled;  // levels that are there, in colours and in blocks
    uint32_t encoded;
};

namespace {

ImgVtexBloatState* Load(ImgBytes file) {
    ImgFileInfo info;
    if (ImgReadAt<uint32_t>(file, 0) != kVtexTag || !ImgVtexProbe(file, info)) return nullptr;
    auto state = std::make_unique<ImgVtexBloatState>(
        ImgVtexBloatState{OwnedImage(info.format, info.size), {}, info.levelCount, info.levelCount});
    ImgView loaded = state->blocks.View();
    loaded.levelCount = info.levelCount;
    return ImgVtexRead(file, loaded) ? state.release() : nullptr;
}

// Does one step; false when only the saving is left.
bool Step(ImgVtexBloatState& state) {
    const ImgView& blocks = state.blocks.View();
    if (!state.colors && state.scaled < blocks.levelCount) {
        state.colors.emplace(kImgArgb8888, blocks.size);
        ImgView loaded = blocks;
        loaded.levelCount = state.scaled;
        ImgBltConvert(state.colors->View(), loaded);
    } else if (state.scaled < blocks.levelCount) {
        ImgView to = state.colors->Level(state.scaled);
        ImgView from = state.colors->Level(state.scaled - 1);
        ImgScaleResample(to.levels[0], to.size, from.levels[0], from.size);
        ++state.scaled;
    } else if (state.encoded < blocks.levelCount) {
        ImgBltConvert(state.blocks.Level(state.encoded), state.colors->Level(state.encoded));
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
        if (isFirst || Step(*job)) {
            *state = job.release();
            return true;
        }
        *state = nullptr;
    } else {
        while (Step(*job)) continue;
    }
    return ImgVtexWrite(job->blocks.View(), expanded);
}
