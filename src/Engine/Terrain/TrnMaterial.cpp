// Makes a chunk's material from the built-in files. On devices that can't use these, makes the best one that they
// support.

#include "Engine/Archive/File.h"
#include "Engine/Graphics/GrBuild.h"
#include "Engine/Graphics/GrDevice.h"
#include "Engine/Graphics/GrMaterialFiles.h"
#include "Engine/Graphics/GrProgram.h"
#include "Engine/Graphics/GrStage.h"
#include "Engine/Graphics/GrTexture.h"
#include "Engine/Terrain/TrnTex.h"

namespace {

// Comes with kGrCapsVertexShaders, but can be cleared alone. Only the basic material depends on it.
constexpr uint32_t kCapsUsesVertexShaders = 0x400000;
// From this TrnPref::kDetail on, ground is filtered anisotropically, and wet ground has a normal map.
constexpr int32_t kFineDetail = 3;
constexpr uint32_t kClamped = kGrStageClampU | kGrStageClampV;
constexpr uint32_t kLitByVertices = kGrStageModulates | kGrStageColorFromLight | kGrStageAlphaFromLight;
constexpr uint32_t kProgramFlags = kGrMaterialLit | kGrMaterialTwoLights;

// The pixel programs of the ground. v0 is the full light, v1 the light without the sun; the light texture blends them.
constexpr std::string_view kHighDetailPixelProgram = R"(
    tex t0
    tex t1
    tex t2
    tex t3
    lrp r0, t1.a, t1, t0
    lrp r0, t2.a, t2, r0
    lrp r1, t3.a, v1, v0
    mul r0, r0, r1)";
constexpr std::string_view kTwiceAsBright = R"(
    add r0, r0, r0)";
constexpr std::string_view kLowDetailPixelProgram = R"(
    tex t0
    tex t1
    lrp r1, t1.a, v1, v0
    mul r0, t0, r1)";

// The vertex program of the second pass, which adds the shine. Its output colour says how wet the ground is: the
// shine's strength times 1 - x * x * (3 - 2 * x), where x goes from 0 to 1 as the ground rises. r0 is the position, r1
// the direction to the eye.
constexpr std::string_view kWetnessVertexCode = R"(
    dp4 oPos.x, position, grWorldViewProjT0
    dp4 oPos.y, position, grWorldViewProjT1
    dp4 oPos.z, position, grWorldViewProjT2
    dp4 oPos.w, position, grWorldViewProjT3
    haze oFog
    worldposition r0
    mul r2.x, r0.z, trnShinyHeight.x
    add r2.x, r2.x, trnShinyStep.x
    mul r2.x, r2.x, trnShinyStep.y
    max r2.x, r2.x, grZhot.x
    min r2.x, r2.x, grZhot.z
    mad r2.y, r2.x, trnShinyStep.z, trnShinyStep.w
    mul r2.x, r2.x, r2.x
    mad r2.x, -r2.x, r2.y, trnConst0.x
    mul oD0, r2.x, trnShinyStrength
    add r1.xyz, grCamera, -r0
    dp3 r1.w, r1, r1
    rsq r1.w, r1.w
    mul r1.xyz, r1, r1.w)";
// The rest of the vertex program, and the pixel program: first for smooth shine, then for shine with a normal map.
constexpr std::string_view kSmoothShineVertexCode = R"(
    worldnormal r3
    dp3 r3.w, r3, r3
    rsq r3.w, r3.w
    mul r3.xyz, r3, r3.w
    dp3 r3.w, r1, r3
    add r3.w, r3.w, r3.w
    mad oT0.xyz, r3, r3.w, -r1)";
constexpr std::string_view kSmoothShinePixelProgram = R"(
    tex t0
    mul r0, t0, v0)";
// r4, r3 and the normal are the axes that rotate the normal map into the world.
constexpr std::string_view kBumpyShineVertexCode = R"(
    mul oT0.xy, r0, trnShinyScale
    mov r3.x, -normal.z
    mov r3.y, normal.y
    mov r3.z, grZhot.x
    dp3 r3.w, r3, r3
    rsq r3.w, r3.w
    mul r3.xyz, r3, r3.w
    mul r4.xyz, normal.yzx, r3.yzx
    mad r4.xyz, -r3, normal.zxy, r4
    mov r5.xy, trnNScale.x
    mov r5.z, grZhot.z
    mul oT1.xyz, r4, r5
    mul oT2.xyz, r3.zxy, r5
    mul oT3.xyz, normal, r5
    mov oT1.w, r1.x
    mov oT2.w, r1.y
    mov oT3.w, r1.z)";
constexpr std::string_view kBumpyShinePixelProgram = R"(
    tex t0
    texm3x3pad t1, t0_bx2
    texm3x3pad t2, t0_bx2
    texm3x3vspec t3, t0_bx2
    mul r0, t3, v0)";

class Recipes {
public:
    Recipes(TrnTexState& state, const TrnChunk& chunk, HGrTexture ground)
        : m_state(state),
          m_isHigh(chunk.detail == TrnDetail::kHigh),
          m_ground(ground),
          m_light(chunk.lightTexture),
          m_groundFlags(kClamped | (state.detail >= kFineDetail ? kGrStageAnisotropic : 0u)) {}

    HGrMaterial Basic() {
        if (!GrDeviceHasCaps(kGrCapsNeedsPrograms))
            return FromFile({kGrFileGroundNear, kGrFileGroundNearBright}, {kGrFileGroundFar, kGrFileGroundFarBright});
        HGrMaterial material = nullptr;
        if (GrDeviceHasCaps(kGrCapsPixelShaders | kCapsUsesVertexShaders))
            material =
                Try(m_isHigh ? m_state.takesHighProgram : m_state.takesLowProgram, [&] { return FromPrograms(); });
        // The materials below ignore the light texture, so they show no shadows on the ground.
        if (!material && m_isHigh) material = Try(m_state.takesHighStates, [&] { return FromStates(); });
        return material ? material : GrMaterialCreate(GroundStages(kLitByVertices));
    }

    HGrMaterial Plain() const {
        return FromFile({kGrFileGroundNearPlain, kGrFileGroundNearPlainBright},
                        {kGrFileGroundFarPlain, kGrFileGroundFarPlainBright});
    }

    HGrMaterial Shining(HGrTextureCube around) {
        if (!around || !GrDeviceHasCaps(kGrCapsPixelShaders | kGrCapsVertexShaders)) return Basic();
        if (m_state.detail >= kFineDetail)
            if (Owned bumpy(Bumpy(around)); GrMaterialIsValid(bumpy)) return bumpy.Release();
        Owned smooth(Smooth(around));
        return GrMaterialIsValid(smooth) ? smooth.Release() : Basic();
    }

    HGrMaterial Overview() const {
        EdCheck(m_state.overview);
        return GrMaterialCreate(StagesUnder(m_state.overview, kGrBlendAdd, kGrStageHasTransform));
    }

    HGrMaterial Wireframe() const {
        return GrMaterialCreate(StagesUnder(Owned(GrTextureCreateSolid(0)), kGrBlendModulate, kGrStageWireframe));
    }

private:
    using Stages = std::vector<GrMaterialStage>;

    int32_t LayerCount() const { return m_isHigh ? 3 : 1; }  // how often the ground's texture is drawn over a cell
    Stages GroundStages(uint32_t flags = 0) const {
        Stages stages;
        for (int32_t layer = 0; layer < LayerCount(); ++layer)
            stages.push_back({m_ground, layer ? kGrBlendByAlpha : kGrBlendReplace, m_groundFlags | flags, layer});
        return stages;
    }
    // Adds a texture that covers the whole chunk.
    Stages StagesUnder(HGrTexture texture, uint32_t op, uint32_t flags) const {
        Stages stages = GroundStages();
        const int32_t chunkCoords = m_isHigh ? 3 : 0;  // the vertices' coordinates within the chunk (TrnGeometry.h)
        stages.push_back({texture, op, kClamped | flags, chunkCoords});
        return stages;
    }

    using Pair = std::array<GrBuiltInMaterial, 2>;  // the second is twice as bright
    HGrMaterial FromFile(const Pair& high, const Pair& low, std::initializer_list<HGrTexture> shine = {}) const {
        const auto& [plain, bright] = m_isHigh ? high : low;
        std::vector<HGrTexture> textures(size_t(LayerCount()), m_ground);
        textures.push_back(m_light);
        textures.insert(textures.end(), shine);
        return GrMaterialCreateFromFile(FileIdToName(m_state.isBright ? bright : plain), textures, {},
                                        shine.size() ? kGrMaterialLit : 0u);
    }

    HGrMaterial FromPrograms(const GrMaterialProgramPass* shine = nullptr) const {
        std::string text(m_isHigh ? kHighDetailPixelProgram : kLowDetailPixelProgram);
        if (m_state.isBright) text += kTwiceAsBright;
        const Owned program(GrProgramAssemble(GrProgramKind::kPixel, text));
        const Stages stages = StagesUnder(m_light, kGrBlendReplace, 0);
        std::vector<GrMaterialProgramPass> passes = {{program, nullptr, kGrBlendReplace, stages}};
        if (shine) passes.push_back(*shine);
        return GrMaterialCreateFromPrograms(passes, kProgramFlags);
    }

    HGrMaterial WithShinePass(std::string_view vertices, std::string_view pixels, const Stages& stages) const {
        const Owned vertex(GrProgramAssemble(GrProgramKind::kVertex, std::string(kWetnessVertexCode).append(vertices)));
        const Owned pixel(GrProgramAssemble(GrProgramKind::kPixel, pixels));
        const GrMaterialProgramPass pass = {pixel, vertex, kGrBlendAdd, stages};
        return FromPrograms(&pass);
    }

    // Blends the layers first, and lights them once. With stages, each layer would be lit in a separate pass.
    HGrMaterial FromStates() const {
        std::vector<GrDeviceStage> states;
        for (const GrMaterialStage& stage : GroundStages())
            states.push_back({m_ground, kGrInputTextureColor | kGrInputTextureAlpha, stage.op, kGrStageKeep,
                              stage.flags, stage.coordSet});
        states.push_back({nullptr, kGrInputLightColor, kGrBlendModulate, kGrStageKeep});
        const GrMaterialPass pass = {kGrBlendReplace, states};
        return GrMaterialCreateWithStates({&pass, 1}, kGrMaterialLit);
    }

    HGrMaterial Smooth(HGrTexture around) const {
        if (!GrDeviceHasCaps(kGrCapsNeedsPrograms))
            return FromFile({kGrFileGroundNearMirror, kGrFileGroundNearMirrorBright},
                            {kGrFileGroundFarMirror, kGrFileGroundFarMirrorBright}, {around});
        return WithShinePass(kSmoothShineVertexCode, kSmoothShinePixelProgram, {{around}});
    }

    HGrMaterial Bumpy(HGrTexture around) {
        constexpr GrArgb kFlatNormal = 0xFF8080FF;  // a normal map without any slopes
        Owned<HGrTexture>& slopes = m_state.shineTexture;
        const std::u16string& name = m_state.shineTextureName;
        if (!slopes) slopes.Reset(name.empty() ? GrTextureCreateSolid(kFlatNormal) : GrTextureLoad(name.c_str()));
        if (!GrDeviceHasCaps(kGrCapsNeedsPrograms))
            return FromFile({kGrFileGroundNearShine, kGrFileGroundNearShineBright},
                            {kGrFileGroundFarShine, kGrFileGroundFarShineBright}, {slopes, around});
        // Of the three stages with the normal map, the program reads only the first.
        return WithShinePass(kBumpyShineVertexCode, kBumpyShinePixelProgram, {{slopes}, {slopes}, {slopes}, {around}});
    }

    // Returns the material if the device supports it. Each kind is only tried once.
    template <class Make>
    static HGrMaterial Try(std::optional<bool>& isTaken, Make make) {
        if (isTaken == false) return nullptr;  // refused before
        Owned material(make());
        if (!isTaken.has_value()) isTaken = GrDevicePrepareMaterial(nullptr, material);
        return *isTaken ? material.Release() : nullptr;
    }

    TrnTexState& m_state;
    bool m_isHigh;
    HGrTexture m_ground, m_light;
    uint32_t m_groundFlags;
};

}  // namespace

HGrMaterial TrnTexMakeMaterial(TrnTexState& state, const TrnMap& map, const TrnChunk& chunk, HGrTexture ground) {
    const float lowestGround = map.bounds[map.ChunkIndex(chunk.place)].maxZ;
    const bool shines = state.shine.strength != 0 && lowestGround >= -state.shine.height;
    Recipes recipes(state, chunk, ground);
    switch (state.mode) {
        case TrnTextureMode::kNormal: break;
        case TrnTextureMode::kOverview: return recipes.Overview();
        case TrnTextureMode::kShowShine: return shines ? recipes.Wireframe() : recipes.Basic();
        case TrnTextureMode::kWireframe: return recipes.Wireframe();
        case TrnTextureMode::kPlain: return recipes.Plain();
    }
    if (!shines || !state.cubeMapSource) return recipes.Basic();
    const Vec2 corner = map.Place(chunk.place.FirstColumn(), chunk.place.FirstRow());
    return recipes.Shining(state.cubeMapSource({corner.x, corner.y, lowestGround}));
}
