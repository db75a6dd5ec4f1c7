#include "Engine/Model/MdlStates.h"

#include <algorithm>

#include "Engine/Archive/File.h"
#include "Engine/Graphics/GrDevice.h"
#include "Engine/Graphics/GrMaterialFiles.h"
#include "Engine/Graphics/GrProgram.h"
#include "Engine/Model/MdlMaterial.h"

namespace {

// Operations of texture stages that GrBlend doesn't name. "Earlier" stands for the result of the earlier stages.
constexpr uint32_t kAddOver = 5;               // this colour + this alpha * earlier colour
constexpr uint32_t kAddUnder = 19;             // earlier colour + earlier alpha * this colour
constexpr uint32_t kBlendByEarlierAlpha = 21;  // as kGrBlendByAlpha, but with the earlier alpha

// More blend codes without a name in GrBlend.
constexpr uint32_t kReplaceWhereAlphaLow = 2, kBlendByInvertedAlpha = 8;

// The inputs that a stage can read.
constexpr uint32_t kTexture = kGrInputTextureColor | kGrInputTextureAlpha;
constexpr uint32_t kLight = kGrInputLightColor | kGrInputLightAlpha,
                   kLightWithModelAlpha = kGrInputLightColor | kGrInputTintAlpha;  // with the model's own alpha

uint32_t LightOp() {
    const bool isBright = MdlGetMaterialVariant();
    return isBright ? kGrBlendModulateTwice : kGrBlendModulate;
}

HGrMaterial IfDrawable(HGrMaterial material) {
    if (!GrDeviceExists() || GrDevicePrepareMaterial(nullptr, material)) return material;
    HandleClose(material);
    return nullptr;
}

struct Pass {
    uint32_t blend;
    std::vector<GrDeviceStage> states;
};
HGrMaterial MakeFromStates(const std::vector<Pass>& passes, uint32_t flags, uint32_t sortOrder) {
    std::vector<GrMaterialPass> shown;
    uint32_t coordSets = 0;
    for (const Pass& pass : passes) {
        shown.push_back({pass.blend, pass.states});
        for (const GrDeviceStage& state : pass.states)
            if (state.coordSet >= 0) coordSets |= 1u << state.coordSet;
    }
    // The device can't draw a material with gaps between its sets of texture coordinates.
    if (coordSets & (coordSets + 1)) return nullptr;
    return IfDrawable(GrMaterialCreateWithStates(shown, flags, sortOrder));
}

GrDeviceStage StateOf(const GrMaterialStage& stage, uint32_t inputs, uint32_t colorOp, uint32_t alphaOp,
                      uint32_t moreFlags = 0) {
    return {stage.texture, inputs, colorOp, alphaOp, stage.flags | moreFlags, stage.coordSet, stage.transform};
}

// Replaces the material files for two textures, on devices that need shader programs instead. The program lays the
// second texture over the first one, by its alpha. The result is lit, and fades with the model.
HGrMaterial MakeFromProgram(const MdlStages& stages, uint32_t flags, uint32_t sortOrder) {
    const bool isBright = MdlGetMaterialVariant();
    const Owned program(GrProgramAssemble(GrProgramKind::kPixel, std::string(R"(
        tex t0
        tex t1
        lrp r0.rgb, t1.a, t1, t0
        + mad r0.a, t0, 1-t1, t1
        )") + (isBright ? "mul_x2" : "mul") + R"( r0.rgb, r0, v0
        + mul r0.a, r0, grConstColor)"));
    const uint32_t blend = sortOrder == kGrSortOpaque ? kGrBlendReplace : kGrBlendByAlpha;
    const GrMaterialProgramPass pass = {program, nullptr, blend, stages};
    return GrMaterialCreateFromPrograms({&pass, 1}, flags | kGrMaterialReadsTint | kGrMaterialLit, sortOrder);
}

HGrMaterial MakeFromShader(const MdlStages& stages, uint32_t flags, uint32_t sortOrder) {
    if (!GrDeviceHasCaps(kGrCapsPixelShaders)) return nullptr;
    if (GrDeviceHasCaps(kGrCapsNeedsPrograms))
        return stages.size() == 2 ? MakeFromProgram(stages, flags, sortOrder) : nullptr;
    if (flags & kGrMaterialOnlyAlpha) return nullptr;  // material files can't draw only alpha
    const bool isSolid = sortOrder == kGrSortOpaque;
    const bool isBright = MdlGetMaterialVariant();
    uint32_t file;
    if (stages.size() == 2 && isSolid)
        file = isBright ? kGrFileModelPairSolidBright : kGrFileModelPairSolid;
    else if (stages.size() == 2)
        file = isBright ? kGrFileModelPairBright : kGrFileModelPair;
    else if (stages.size() == 3 && stages[2].op == kGrBlendModulateTwice && isBright)
        file = kGrFileModelTriple;  // there is no other file for three textures
    else
        return nullptr;
    std::vector<HGrTexture> textures;
    for (const GrMaterialStage& stage : stages) textures.push_back(stage.texture);
    return IfDrawable(GrMaterialCreateFromFile(FileIdToName(file), textures, {}, flags));
}

// Without a suitable shader, the first texture is left out. One pass lights the second texture, and the third and the
// fourth get a pass of their own.
HGrMaterial MakeInPasses(const MdlStages& stages, uint32_t flags, uint32_t sortOrder, bool takesModelColor) {
    constexpr size_t kMostTextures = 4;
    if (stages.size() < 2) return nullptr;
    const uint32_t firstBlend = sortOrder == kGrSortOpaque ? kGrBlendReplace : kGrBlendByAlpha;
    // The light of a single texture is always doubled, whatever LightOp says.
    if (stages.size() == 2)
        return MakeFromStates({{firstBlend,
                                {StateOf(stages[1], kTexture | GrAsSecondArgument(kLightWithModelAlpha),
                                         kGrBlendModulateTwice, kGrBlendModulateTwice)}}},
                              flags, sortOrder);
    std::vector<Pass> passes = {
        {firstBlend, {StateOf(stages[1], kTexture | GrAsSecondArgument(kLight), LightOp(), kGrBlendModulateTwice)}}};
    const size_t end = std::min(stages.size(), kMostTextures);
    for (size_t i = 2; i < end; ++i) {
        const uint32_t op = stages[i].op;
        const uint32_t blend = op == kGrBlendAdd ? uint32_t(kGrBlendAddByAlpha) : op;
        uint32_t inputs = kTexture, colorOp = kGrBlendReplace;
        if (takesModelColor && i + 1 == end) {
            inputs |= GrAsSecondArgument(kGrInputTintColor | kGrInputTintAlpha);
            colorOp = kGrBlendModulate;
        }
        const uint32_t alphaOp = op == kGrBlendByAlpha ? kBlendByEarlierAlpha : kGrStageKeep;
        // The alpha of the second texture also applies here, so that this one doesn't show where that one is clear.
        passes.push_back(
            {blend,
             {StateOf(stages[i], inputs, colorOp, alphaOp, kGrStageLit),
              StateOf(stages[1], kGrInputTextureAlpha, kGrStageKeep, kGrBlendModulateTwice, kGrStageLit)}});
    }
    return MakeFromStates(passes, flags, sortOrder);
}

// Translucent materials, which are made in one of three ways.

// The flags by which a stage takes the tint or the light. States have `inputs` for this instead.
constexpr uint32_t kInputFlags = kGrStageAdds | kGrStageModulates | kGrStageColorFromTint | kGrStageAlphaFromTint |
                                 kGrStageColorFromLight | kGrStageAlphaFromLight;

bool IsIn(uint32_t op, std::initializer_list<uint32_t> ops) { return std::ranges::count(ops, op); }

// Draws all stages in one pass. The first stage has to replace the picture or to blend with it by alpha, and the others
// have to modulate the first.
HGrMaterial MakeInOnePass(const MdlStages& stages, uint32_t flags, uint32_t sortOrder) {
    constexpr size_t kMost = 4;
    constexpr uint32_t kOnlyLights = kMdlStageIsLit | kGrStageHidesTexture;  // shows no texture
    const uint32_t op = stages[0].op;
    const bool isSolid = op == kGrBlendReplace;
    const bool isSuitable = stages.size() <= kMost &&
                            IsIn(op, {kGrBlendReplace, kMdlReplaceWhereAlphaHigh, kReplaceWhereAlphaLow,
                                      kGrBlendByAlpha, kBlendByInvertedAlpha}) &&
                            std::all_of(stages.begin() + 1, stages.end(), [](const GrMaterialStage& stage) {
                                return IsIn(stage.op, {kGrBlendModulate, kGrBlendModulateTwice});
                            });
    if (!isSuitable) return nullptr;
    // The first state lights the whole pass, so stages that only light are left out.
    const bool isLit = std::ranges::any_of(stages, MdlIsLit);
    const uint32_t alpha = isSolid ? kGrInputLightAlpha : kGrInputTextureAlpha,
                   light = isLit ? kLightWithModelAlpha : kGrInputTintAlpha;
    Pass pass = {kGrBlendByAlpha,
                 {StateOf(stages[0], kGrInputTextureColor | alpha | GrAsSecondArgument(light),
                          isLit ? LightOp() : kGrBlendReplace, kGrBlendModulate)}};
    for (size_t i = 1; i < stages.size(); ++i)
        if ((stages[i].flags & kOnlyLights) != kOnlyLights)
            pass.states.push_back(StateOf(stages[i], kGrInputTextureColor, stages[i].op, kGrStageKeep));
    for (GrDeviceStage& state : pass.states) state.flags &= ~(kInputFlags | kGrStageOpaque);
    return MakeFromStates({pass}, flags, isSolid ? sortOrder : uint32_t(kGrSortLate));
}

// For a lit texture that is added over another one. Draws them in the opposite order, because only the first state of a
// pass can be lit.
HGrMaterial MakePair(const MdlStages& stages, uint32_t flags, uint32_t sortOrder) {
    if (stages.size() != 2 || stages[0].op != kGrBlendReplace || stages[1].op != kAddOver || !MdlIsLit(stages[1]))
        return nullptr;
    Pass pass = {kGrBlendByAlpha,
                 {StateOf(stages[1], kTexture | GrAsSecondArgument(kLight), LightOp(), kGrBlendReplace),
                  StateOf(stages[0], kGrInputTextureColor | kGrInputTintAlpha, kAddUnder, kGrBlendReplace)}};
    for (GrDeviceStage& state : pass.states) state.flags &= ~kInputFlags;  // kGrStageOpaque stays
    return MakeFromStates({pass}, flags, sortOrder);
}

// For stages that all glow: each adds its colours to the picture behind the model.
HGrMaterial MakeOfGlows(MdlStages stages, uint32_t flags, uint32_t sortOrder) {
    for (GrMaterialStage& stage : stages) {
        if (stage.op != kGrBlendAdd || stage.flags & kGrStageSelector) return nullptr;
        stage.op = kGrBlendAddByAlpha;
        stage.flags |= kGrStageModulates | kGrStageAlphaFromTint;
    }
    return GrMaterialCreate(stages, flags, sortOrder);
}

}  // namespace

HGrMaterial MdlMakeLayered(const MdlStages& stages, uint32_t flags, uint32_t sortOrder, bool takesModelColor) {
    const HGrMaterial made = MakeFromShader(stages, flags, sortOrder);
    return made ? made : MakeInPasses(stages, flags, sortOrder, takesModelColor);
}

HGrMaterial MdlMakeTranslucent(MdlStages stages, uint32_t flags, uint32_t sortOrder, bool isLayered) {
    // What is always translucent still comes after what only fades now.
    const uint32_t order = sortOrder == kGrSortTranslucent ? kGrSortLate : kGrSortTranslucent;
    // Layered materials always come late.
    HGrMaterial made = isLayered ? MdlMakeLayered(stages, flags, kGrSortLate) : nullptr;
    if (!made) made = MakeInOnePass(stages, flags, order);
    if (!made) made = MakePair(stages, flags, order);
    return made ? made : MakeOfGlows(std::move(stages), flags, order);
}
