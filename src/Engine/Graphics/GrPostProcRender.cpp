// Draws the post-processing effects (GrPostProcData.h).
#include <algorithm>
#include <vector>

#include "Base/rtl/Assign.h"
#include "Engine/Archive/File.h"
#include "Engine/Graphics/GrBuild.h"
#include "Engine/Graphics/GrDevice.h"
#include "Engine/Graphics/GrGeoset.h"
#include "Engine/Graphics/GrInt.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrMaterialFiles.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrPostProcData.h"
#include "Engine/Graphics/GrTrans.h"

namespace {

constexpr uint32_t kWaveCells = 39;  // 40 corners along each side

// Set when the device refuses a render target, or a material is missing. From then on, the scene is drawn without
// effects.
bool s_isRefused = false;

// A rectangle with enough corners for the shader to bend it in waves.
HGrGeoset MakeGrid(uint32_t cells) {
    std::vector<Vec3> corners;
    std::vector<uint16_t> indices;
    for (uint32_t y = 0; y <= cells; ++y)
        for (uint32_t x = 0; x <= cells; ++x) {
            corners.push_back({float(x) / float(cells), float(y) / float(cells), 0});
            if (x == cells || y == cells) continue;
            const uint32_t at = y * (cells + 1) + x, below = at + cells + 1;
            for (uint32_t index : {at, at + 1, below, below, at + 1, below + 1}) indices.push_back(uint16_t(index));
        }
    return GrGeosetCreate(kGrFvfPosition, uint32_t(corners.size()), corners.data(), indices);
}

// Makes a model that fills the screen, and closes both handles.
HGrModel MakeScreenModel(HGrGeoset geoset, HGrMaterial material) {
    const GrModelPartDesc part = {geoset, material};
    HGrModel model = GrModelCreate({&part, 1});
    HandleClose(geoset);
    HandleClose(material);
    for (GrStack stack : {kGrStackProjection, kGrStackView, kGrStackWorld}) {
        GrTransPush(stack);
        GrTransLoadIdentity(stack);
    }
    GrTransOrtho(kGrStackProjection, {0, 0, 1, 1}, 1);
    GrModelSetTransform(model, 0);
    GrModelBindView(model);
    for (GrStack stack : {kGrStackProjection, kGrStackView, kGrStackWorld}) GrTransPop(stack);
    return model;
}

// Whether a debug view replaces the materials by flat colours.
bool DebugViewHasFlatColors() {
    constexpr uint32_t kPerformanceDisplay = 1;  // the only view that leaves the materials as they are
    return GrDeviceGetDebugView(nullptr) > kPerformanceDisplay;
}

ImgSize QuarterOf(ImgSize size) { return {std::max(size.width / 4, 1u), std::max(size.height / 4, 1u)}; }

}  // namespace

struct PostProcPainter::PassDesc {
    static constexpr Target kNone = kScreen;  // no pass reads the screen

    GrBuiltInMaterial material;
    Target from, blurred;  // the pass reads one or two textures
    Target to;
    uint32_t cells = 1;  // see MakeGrid
};
const PostProcPainter::PassDesc PostProcPainter::kPasses[] = {
    {kGrFileMotionBlur, kFull, PassDesc::kNone, kScreen},
    {kGrFileBlurAcross, kSmall, PassDesc::kNone, kOtherSmall},
    {kGrFileBlurDown, kOtherSmall, PassDesc::kNone, kSmall},
    {kGrFileCopy, kFull, PassDesc::kNone, kScreen},
    {kGrFileShrink, kFull, PassDesc::kNone, kSmall},
    {kGrFileGlow, kFull, kSmall, kScreen},
    {kGrFileSoftGlow, kFull, kSmall, kScreen},
    {kGrFileGlowAndGray, kFull, kSmall, kScreen},
    {kGrFileGlowAndTint, kFull, kSmall, kScreen},
    {kGrFileGlowAndWaves, kFull, kSmall, kScreen, kWaveCells},
};

PostProcPainter::PostProcPainter() = default;
PostProcPainter::~PostProcPainter() {
    for (HGrModel pass : m_passes) HandleCloseSafe(pass);
    for (HGrTexture target : m_targets) HandleCloseSafe(target);
    HandleCloseSafe(m_plainGlow);
}

void PostProcPainter::Draw(const PostProcLook& look, std::span<const HGrModel> models,
                           std::span<const HGrModel> overlay, uint32_t clearFlags, GrArgb color) {
    const bool canUseShaders = GrDeviceGetSetting(nullptr, GrDevSetting::kShaderLevel) && !DebugViewHasFlatColors();
    if (!look.passes || !canUseShaders || !PrepareTargets() || !CreateMissingPasses())
        return DrawWithoutPasses(look, models, clearFlags, color);

    // The scene is drawn into a texture. Anti-aliasing and motion blur need the back buffer; with these, the scene
    // is drawn there and then copied.
    const bool hasMotionBlur = look.passes & kPostProcMotion;
    const bool isCopied = hasMotionBlur || GrDeviceGetSetting(nullptr, GrDevSetting::kAntiAliasing);
    Bind(isCopied ? kScreen : kFull);
    GrDeviceClear(nullptr, clearFlags, color);
    GrDeviceRenderModels(nullptr, models);
    if (hasMotionBlur) {
        // The last picture, which kFull still holds, grows from the middle: the shader multiplies texture coordinates
        // by the constant's y, and then adds its x.
        GrDeviceSetShaderConstant("MotionBlur",
                                  {(look.motionBlur.y - 1) * 0.5f, 2 - look.motionBlur.y, 0, look.motionBlur.x});
        DrawPass(kMotionBlur);
    }
    if (isCopied) {
        GrDeviceFlush(nullptr);
        GrDeviceCopyBackBuffer(nullptr, m_targets[kFull]);
    }

    if (look.passes & (kPostProcGlow | kPostProcTint)) {  // a distortion alone shows nothing
        // Keeps values a little away from 0 and 1.
        auto narrow = [](float x) { return x * 0.98f + 0.008f; };
        const float amount = narrow(look.amount), saturation = narrow(look.tint.y);
        const auto& [r, g, b] = look.tintColor;
        GrDeviceSetShaderConstant("BloomAmount", {amount, amount, amount, amount});
        GrDeviceSetShaderConstant("PostProcSaturation", {saturation, saturation, saturation, saturation});
        GrDeviceSetShaderConstant("PostProcTintColor", {r, g, b, look.tint.x});
        GrDeviceSetShaderConstant("PostProcTintColorComp", {1 - r, 1 - g, 1 - b, look.tint.x});
        GrDeviceSetShaderConstant("DistortAFT", look.distortion);
        // Blurs twice, for a softer glow.
        for (Pass pass : {kShrink, kBlurAcross, kBlurDown, kBlurAcross, kBlurDown}) DrawPass(pass);
        const bool isTinted = look.passes & kPostProcTint;
        if (isTinted && !look.isDistorted) EdCheck(!look.mode);  // no pass combines the softer glow with a tint
        Pass glow = look.mode ? kSoftGlow : kGlow;
        if (isTinted) glow = look.tint.x > 0 ? kGlowAndTint : kGlowAndGray;
        if (look.isDistorted) glow = kGlowAndWaves;  // tints, too
        DrawPass(glow);
    } else if (!isCopied) {
        DrawPass(kCopy);
    }
    Bind(kScreen);
    GrDeviceRenderModels(nullptr, overlay, kGrRenderOnlyOverlay);
    GrDeviceFlush(nullptr);
}

// Without shaders, a bright layer over the picture stands in for the glow.
void PostProcPainter::DrawWithoutPasses(const PostProcLook& look, std::span<const HGrModel> models, uint32_t clearFlags,
                                        GrArgb color) {
    Bind(kScreen);
    GrDeviceClear(nullptr, clearFlags, color);
    GrDeviceRenderModels(nullptr, models);
    if (look.amount > 0 && !DebugViewHasFlatColors()) {
        if (!m_plainGlow) {
            constexpr uint32_t kByColor = kGrStageModulates | kGrStageColorFromTint | kGrStageAlphaFromTint;
            const GrMaterialStage stage = {GrTextureCreateSolid(0xFFFFFFFF), kGrBlendModulateTwice, kByColor,
                                           kGrStageCoordsFromPosition};
            m_plainGlow = MakeScreenModel(MakeGrid(1), GrMaterialCreate({&stage, 1}, kGrMaterialOnScreen, kGrSortLate));
            HandleClose(stage.texture);
        }
        // kGrBlendModulateTwice leaves the picture as it is at 128, and makes it brighter above.
        const uint32_t gray = uint32_t(std::min((look.mode ? 0.125f : 0.25f) * look.amount * 255 + 128, 255.0f));
        GrModelSetColor(m_plainGlow, gray * 0x01010101);
        GrDeviceRenderModels(nullptr, {&m_plainGlow, 1});
    }
    GrDeviceFlush(nullptr);
}

// Keeps the targets at the window's size. They are tested whenever the device may have lost them.
bool PostProcPainter::PrepareTargets() {
    if (s_isRefused) return false;
    const ImgSize size = {GrDeviceGetSetting(nullptr, GrDevSetting::kWidth),
                          GrDeviceGetSetting(nullptr, GrDevSetting::kHeight)};
    if (!size.width || !size.height) return false;
    const uint32_t resets = GrDeviceGetFrameCount(nullptr);
    const bool isNewSize = size != m_size;
    if (!isNewSize && resets == m_testedAt) return true;
    if (isNewSize) {
        for (Target target : {kFull, kSmall, kOtherSmall}) {
            const ImgSize wanted = target == kFull ? size : QuarterOf(size);
            if (m_targets[target])
                GrTextureResizeRenderTarget(m_targets[target], wanted, kImgXrgb8888);
            else
                m_targets[target] = GrTextureCreateRenderTargetEx(wanted, kImgXrgb8888);
        }
        m_size = size;
    }
    bool isGood = true;
    for (Target target : {kFull, kSmall, kOtherSmall}) {
        Bind(target);
        isGood = isGood && GrDeviceFlush(nullptr);
    }
    Bind(kScreen);
    if (isGood) m_testedAt = resets;
    s_isRefused = isNewSize && !isGood;  // targets that worked before may work again later
    if (s_isRefused)
        for (HGrTexture& target : m_targets) HandleCloseSafe(std::exchange(target, nullptr));
    return isGood;
}

bool PostProcPainter::CreateMissingPasses() {
    for (uint32_t i = 0; i < kPassCount; ++i) {
        if (m_passes[i]) continue;
        const PassDesc& pass = kPasses[i];
        const HGrTexture textures[] = {m_targets[pass.from], m_targets[pass.blurred]};
        HGrMaterial material =
            GrMaterialCreateFromFile(FileIdToName(pass.material), {textures, pass.blurred == PassDesc::kNone ? 1u : 2u},
                                     {}, kGrMaterialIgnoresDepth | kGrMaterialKeepsDepth);
        if (!GrMaterialGetDescIfDrawable(material)) {
            HandleClose(material);
            s_isRefused = true;
            return false;
        }
        m_passes[i] = MakeScreenModel(MakeGrid(pass.cells), material);
    }
    return true;
}

void PostProcPainter::Bind(Target target) {
    if (!Assign(m_bound, target)) return;
    GrDeviceFlush(nullptr);
    GrDeviceSetRenderTarget(nullptr, m_targets[target]);
}

void PostProcPainter::DrawPass(Pass index) {
    const PassDesc& pass = kPasses[index];
    Bind(pass.to);
    const ImgSize size = pass.from == kFull ? m_size : QuarterOf(m_size);
    const float width = 1 / float(size.width), height = 1 / float(size.height);
    GrDeviceSetShaderConstant("ScreenDimsInv", {width, height, 0, 0});
    GrDeviceSetShaderConstant("BlurParams", {width, height, 0, 1});
    GrDeviceRenderModels(nullptr, {&m_passes[index], 1});
}
