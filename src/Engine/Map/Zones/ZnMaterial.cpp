// ZnCluster.h: the materials of clusters.
#include <numbers>

#include "Engine/Archive/File.h"
#include "Engine/Graphics/GrDevice.h"
#include "Engine/Graphics/GrMaterialFiles.h"
#include "Engine/Graphics/GrProgram.h"
#include "Engine/Graphics/GrStage.h"
#include "Engine/Map/Zones/ZnCluster.h"

namespace IZones {
namespace {

constexpr uint32_t kFlags = kGrMaterialTwoSided | kGrMaterialTestsAlpha;

// The alpha of the light's texture says how much shadow there is.
constexpr std::string_view kPixel = R"(
    tex t0
    tex t1
    lrp r1.rgb, t1.a, lightAmbient, lightDiffusePlusAmbient
    mul r0.a, t0, grConstColor
)";
constexpr std::string_view kPixelPlain = "mul r0.rgb, t0, r1", kPixelBright = "mul_x2 r0.rgb, t0, r1";

// Bends each plant from its root, by a cosine of time and place. texcoord1 is the height of a vertex, texcoord2 the
// place of its plant's root.
constexpr std::string_view kSway = R"(
    mov r0.xy, texcoord2
    add r0.x, r0.x, r0.y
    mul r0.x, r0.x, znConst3.z
    mad r0.x, r0.x, znAfs.x, znAfs.w
    mad r0.xy, r0.x, znConst3.x, znConst3.y
    frc r0.xy, r0
    mad r0.x, r0.x, znConst1.x, znConst1.y
    mul r0.x, r0.x, r0.x
    mad r0.y, r0.x, znConst2.x, znConst2.y
    mad r0.y, r0.y, r0.x, znConst2.z
    mad r0.y, r0.y, r0.x, znConst2.w
    mad r0.y, r0.y, r0.x, znConst1.w
    mad r0.y, r0.y, r0.x, znConst1.z
    mul r0.y, r0.y, znAfs.y
    mov r1, position
    mad r1.xy, r0.y, texcoord1.x, r1
    dp4 oPos.x, r1, grViewProjT0
    dp4 oPos.y, r1, grViewProjT1
    dp4 oPos.z, r1, grViewProjT2
    dp4 oPos.w, r1, grViewProjT3
    dp4 r2.x, r1, grWorldViewT0
    dp4 r2.y, r1, grWorldViewT1
    dp4 r2.z, r1, grWorldViewT2
    mov r2.w, grZhot.z
    haze oFog
    mov oT0.xy, texcoord0
    dp4 oT1.x, r2, grTexTrans1T0
    dp4 oT1.y, r2, grTexTrans1T1
)";

// Sets the constants with which kSway brings an angle into the range from -pi to pi, and the coefficients of its
// cosine.
void SetCosineConstants() {
    GrDeviceSetShaderConstant("znConst1", {2 * std::numbers::pi_v<float>, -std::numbers::pi_v<float>, 1, -0.5f});
    GrDeviceSetShaderConstant("znConst2", {-2.5239851e-7f, 2.4760900e-5f, -0.0013888397f, 0.041666642f});
    // 1 / (2 pi), a quarter turn, and a scale for places.
    GrDeviceSetShaderConstant("znConst3", {0.15915494f, 0.25f, 0.001f, 0});
    GrDeviceSetShaderConstant(kSwayConstant, {});
}

HGrMaterial MakeFromFile(HGrTexture atlas, HGrTexture groundLight, bool sways, bool isBright) {
    const GrBuiltInMaterial still = isBright ? kGrFilePlantsBright : kGrFilePlants;
    const GrBuiltInMaterial swaying = isBright ? kGrFilePlantsInWindBright : kGrFilePlantsInWind;
    constexpr uint32_t kTransforms[] = {0};  // the light's texture uses the model's only texture transform
    const HGrTexture textures[] = {atlas, groundLight};
    return GrMaterialCreateFromFile(FileIdToName(sways ? swaying : still), textures, kTransforms);
}

}  // namespace

HGrMaterial ClusterMaterials::Make(HGrTexture atlas, HGrTexture groundLight, Cluster& cluster) {
    HGrMaterial material = nullptr;
    if (groundLight && GrDeviceHasCaps(kGrCapsPixelShaders | kGrCapsVertexShaders))
        material = GrDeviceHasCaps(kGrCapsNeedsPrograms) ? MakeFromPrograms(atlas, groundLight, cluster.sways)
                                                         : MakeFromFile(atlas, groundLight, cluster.sways, m_isBright);
    cluster.hasGroundLight = material;
    if (!material) cluster.sways = false;  // the plain material can't sway
    const GrMaterialStage plain = {atlas, kGrBlendByAlpha, kGrStageModulates | kGrStageAlphaFromTint};
    return material ? material : GrMaterialCreate({&plain, 1}, kFlags);
}

// Returns null if the device refuses the programs. It is asked only once.
HGrMaterial ClusterMaterials::MakeFromPrograms(HGrTexture atlas, HGrTexture groundLight, bool sways) {
    if (m_programs == Programs::kFail) return nullptr;
    if (m_programs == Programs::kUntried) {
        std::string pixel(kPixel);
        pixel += m_isBright ? kPixelBright : kPixelPlain;
        m_pixelProgram.Reset(GrProgramAssemble(GrProgramKind::kPixel, pixel));
        m_swayProgram.Reset(GrProgramAssemble(GrProgramKind::kVertex, kSway));
    }
    const GrMaterialStage stages[] = {
        {atlas}, {groundLight, 0, kGrStageHasTransform | kGrStageClampU | kGrStageClampV, kGrStageCoordsFromPosition}};
    const GrMaterialProgramPass pass = {m_pixelProgram, sways ? m_swayProgram.Get() : nullptr, kGrBlendByAlpha, stages};
    Owned material(GrMaterialCreateFromPrograms({&pass, 1}, kFlags | kGrMaterialReadsTint));
    if (m_programs == Programs::kUntried) {
        m_programs = GrDevicePrepareMaterial(nullptr, material) ? Programs::kWork : Programs::kFail;
        if (m_programs == Programs::kWork) SetCosineConstants();
    }
    return m_programs == Programs::kWork ? material.Release() : nullptr;
}

}  // namespace IZones
