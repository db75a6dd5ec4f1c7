// WaterLook.h: the materials.
#include "Engine/Archive/File.h"
#include "Engine/Graphics/GrDevice.h"
#include "Engine/Graphics/GrMaterialFiles.h"
#include "Engine/Graphics/GrProgram.h"
#include "Engine/Graphics/GrStage.h"
#include "Engine/Map/Water/WaterLook.h"
#include "Engine/Services/MapSortOrder.h"

namespace {

constexpr int32_t kFromPlace = kGrStageCoordsFromPosition;
constexpr uint32_t kMoves = kGrStageHasTransform, kClamps = kGrStageClampU | kGrStageClampV;
constexpr uint32_t kOnScreen = kMoves | kGrStageProjected | kClamps;
constexpr uint32_t kTinted = kGrStageModulates | kGrStageColorFromTint | kGrStageAlphaFromTint;
constexpr uint32_t kTextureInput = kGrInputTextureColor | kGrInputTextureAlpha;

HGrMaterial MakePlain(const WaterTextures& textures) {
    const GrMaterialStage stage = {textures.pattern, kGrBlendByAlpha, kMoves | kTinted, kFromPlace, kWaterPattern};
    return GrMaterialCreate({&stage, 1}, 0, kMapSortWater);
}

GrDeviceStage Mirror(const WaterTextures& textures) {
    return {textures.reflection, kTextureInput, kGrBlendReplace, kGrStageKeep, kOnScreen, kFromPlace, kWaterMirror};
}

// The texture's alpha says how much the colour covers the reflection, and also how much the water covers the ground.
GrDeviceStage Color(const WaterTextures& textures) {
    return {textures.color, kTextureInput, kGrBlendByAlpha, kGrBlendReplace, 0, kFromPlace};
}

// Draws the surface, then the pattern over it. The pattern takes its colour from the model's part.
HGrMaterial MakeWithPattern(std::span<const GrDeviceStage> surface, const WaterTextures& textures) {
    constexpr uint32_t kPartColor = GrAsSecondArgument(kGrInputTintColor | kGrInputTintAlpha);
    const GrDeviceStage pattern = {
        textures.pattern, kTextureInput | kPartColor, kGrBlendModulate, kGrBlendModulate, kMoves, kFromPlace,
        kWaterPattern};
    const GrMaterialPass passes[] = {{kGrBlendByAlpha, surface}, {kGrBlendByAlpha, {&pattern, 1}}};
    return GrMaterialCreateWithStates(passes, 0, kMapSortWater);
}

HGrMaterial MakeFrame(const WaterTextures& textures, HGrTexture frame) {
    const GrDeviceStage waves = {frame,      kTextureInput, kGrBlendModulateTwice, kGrStageKeep, kMoves,
                                 kFromPlace, kWaterWaves};
    return MakeWithPattern(std::array{Mirror(textures), Color(textures), waves}, textures);
}

HGrMaterial MakeBump(const WaterTextures& textures) {
    const GrDeviceStage waves = {textures.waves, kTextureInput, kGrStageBumpOp, kGrStageKeep,
                                 kMoves,         kFromPlace,    kWaterWaves};
    return MakeWithPattern(std::array{waves, Mirror(textures), Color(textures)}, textures);
}

// These programs are only for Direct3D 8. Direct3D 9 uses those in the material file kGrFileWater, so change both.
// grTexTrans0T0 is the first row of the texture transform of stage 0, and so on. grZhot.z is 1.
constexpr std::string_view kPlaceVertex = R"(
    dp4 oPos.x, position, grWorldViewProjT0
    dp4 oPos.y, position, grWorldViewProjT1
    dp4 oPos.z, position, grWorldViewProjT2
    dp4 oPos.w, position, grWorldViewProjT3
    dp4 r2.x, position, grWorldViewT0
    dp4 r2.y, position, grWorldViewT1
    dp4 r2.z, position, grWorldViewT2
    mov r2.w, grZhot.z
    dp4 r3.z, position, grWorldT2
    haze oFog
    dp4 oT0.x, r2, grTexTrans0T0
    dp4 oT0.y, r2, grTexTrans0T1
)";
// The coordinate of the Fresnel ramp says how steeply the eye looks down: the height above the water divided by the
// distance.
constexpr std::string_view kSurfaceVertex = R"(
    dp4 oT1.x, r2, grTexTrans1T0
    dp4 oT1.y, r2, grTexTrans1T1
    dp4 oT1.zw, r2, grTexTrans1T2
    add oT2.xy, r3.z, -grCamera.z
    mov oT2.zw, r2.z
    dp4 oT3.x, r2, grTexTrans3T0
    dp4 oT3.y, r2, grTexTrans3T1
)";
// t0 are the waves, t1 is the reflection, t2 the Fresnel ramp, and t3 the pattern.
constexpr std::string_view kSurfacePixel = R"(
    tex t0
    texbem t1, t0
    texbem t2, t0
    texbem t3, t0
    mul_x4_sat r1, t2.a, waterAbsorption.a
    mul r1, r1, waterFresnel
    lrp r0.rgb, r1, t1, waterAbsorption
    + mad r0.a, 1-r1, waterAbsorption, r1
    mul t3, t3, waterPattern
    lrp r0.rgb, t3.a, t3, r0
    + mad r0.a, 1-r0, t3, r0
)";
constexpr std::string_view kGlintVertex = R"(
    dp4 oT1.x, r2, grTexTrans1T0
    dp4 oT1.y, r2, grTexTrans1T1
    dp4 oT1.zw, r2, grTexTrans1T2
)";
constexpr std::string_view kGlintPixel = R"(
    tex t0
    texbem t1, t0
    mul r0, t1, waterSpecularColor
)";

HGrMaterial MakeFromPrograms(const WaterTextures& textures) {
    auto vertex = [](std::string_view rest) {
        return Owned(GrProgramAssemble(GrProgramKind::kVertex, std::string(kPlaceVertex) + std::string(rest)));
    };
    auto pixel = [](std::string_view text) { return Owned(GrProgramAssemble(GrProgramKind::kPixel, text)); };
    const Owned surfacePixel = pixel(kSurfacePixel), surfaceVertex = vertex(kSurfaceVertex);
    const Owned glintPixel = pixel(kGlintPixel), glintVertex = vertex(kGlintVertex);
    const GrMaterialStage waves = {textures.waves, 0, kMoves, kFromPlace, kWaterWaves};
    const GrMaterialStage surface[] = {waves,
                                       {textures.reflection, 0, kOnScreen | kGrStageBump, kFromPlace, kWaterMirror},
                                       {textures.fresnel, 0, kOnScreen | kGrStageBump, kFromPlace, kWaterMirror},
                                       {textures.pattern, 0, kMoves | kGrStageBump, kFromPlace, kWaterPattern}};
    const GrMaterialStage glint[] = {waves, {textures.glint, 0, kOnScreen | kGrStageBump, kFromPlace, kWaterGlint}};
    const GrMaterialProgramPass passes[] = {{surfacePixel, surfaceVertex, kGrBlendByAlpha, surface},
                                            {glintPixel, glintVertex, kGrBlendAdd, glint}};
    const size_t passCount = textures.glint ? 2 : 1;
    return GrMaterialCreateFromPrograms({passes, passCount}, 0, kMapSortWater);
}

// The file's material draws the glittering sunlight without a texture.
HGrMaterial MakeFromFile(const WaterTextures& textures) {
    const HGrTexture all[] = {textures.waves, textures.reflection, textures.fresnel, textures.pattern};
    constexpr uint32_t kTransforms[] = {kWaterPattern, kWaterMirror, kWaterWaves, kWaterGlint};
    return GrMaterialCreateFromFile(FileIdToName(kGrFileWater), all, kTransforms);
}

HGrMaterial MakeFirst(WaterTechnique technique, const WaterTextures& textures) {
    switch (technique) {
        case WaterTechnique::kPlain: return MakePlain(textures);
        case WaterTechnique::kFrames: return MakeFrame(textures, textures.frames[0]);
        case WaterTechnique::kBump: return MakeBump(textures);
        default: return GrDeviceHasCaps(kGrCapsNeedsPrograms) ? MakeFromPrograms(textures) : MakeFromFile(textures);
    }
}

}  // namespace

std::vector<Owned<HGrMaterial>> WaterMakeMaterials(WaterTechnique technique, const WaterTextures& textures) {
    std::vector<Owned<HGrMaterial>> materials;
    const HGrMaterial first = materials.emplace_back(MakeFirst(technique, textures));
    const bool isUsable =
        technique == WaterTechnique::kPlain || (GrMaterialIsValid(first) && GrDevicePrepareMaterial(nullptr, first));
    if (!isUsable) return {};
    for (size_t i = 1; i < textures.frames.size(); ++i) materials.emplace_back(MakeFrame(textures, textures.frames[i]));
    return materials;
}
