// The sum of all post-processing effects in a frame, and the painter that draws them.
#pragma once

#include <span>

#include "Engine/Graphics/GrTexture.h"

enum PostProcPasses : uint32_t {
    kPostProcGlow = 1,
    kPostProcOverlay = 2,
    kPostProcMotion = 4,
    kPostProcTint = 8,
};

struct PostProcLook {
    uint32_t passes = 0;       // PostProcPasses
    uint32_t mode = 0;         // 0: the normal glow; 1: a softer one
    float amount = 0;          // the glow's strength
    Vec2 motionBlur = {0, 1};  // how much of the last picture stays, and by what factor it grows
    Vec2 tint = {0, 1};        // how much shows of `tintColor`, and of the picture's own colours
    Vec3 tintColor = {1, 1, 1};
    bool isDistorted = false;
    Vec4 distortion = {};  // the waves' strength, their number times pi, and their phase
};
const PostProcLook& PostProcGetLook();  // the result of the last PostProcUpdate

class PostProcPainter {
public:
    PostProcPainter();
    ~PostProcPainter();
    PostProcPainter(const PostProcPainter&) = delete;

    void Draw(const PostProcLook& look, std::span<const HGrModel> models, std::span<const HGrModel> overlay,
              uint32_t clearFlags, GrArgb color);

    enum Target { kScreen, kSmall, kOtherSmall, kFull, kTargetCount };
    bool PrepareTargets();
    HGrTexture GetTarget(uint32_t target) const { return target < kTargetCount ? m_targets[target] : nullptr; }

private:
    enum Pass {
        kMotionBlur,
        kBlurAcross,
        kBlurDown,
        kCopy,
        kShrink,
        kGlow,
        kSoftGlow,
        kGlowAndGray,
        kGlowAndTint,
        kGlowAndWaves,
        kPassCount
    };
    struct PassDesc;
    static const PassDesc kPasses[kPassCount];

    bool CreateMissingPasses();
    void DrawWithoutPasses(const PostProcLook& look, std::span<const HGrModel> models, uint32_t clearFlags,
                           GrArgb color);
    void Bind(Target target);
    void DrawPass(Pass pass);

    HGrModel m_passes[kPassCount] = {};
    HGrTexture m_targets[kTargetCount] = {};
    ImgSize m_size;
    uint32_t m_testedAt = 0;  // GrDeviceGetFrameCount when the targets were last tested
    Target m_bound = kScreen;
    HGrModel m_plainGlow = nullptr;  // the bright layer that replaces the glow on devices without shaders
};
