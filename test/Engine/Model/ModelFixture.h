// A small model with one of everything that a file can hold, and model files as the game reads them.
#pragma once

#include "Base/rtl/Riff.h"
#include "Engine/Graphics/GrId.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrStage.h"
#include "Engine/Model/Format/MdlFormat.h"
#include "Engine/Model/Format/MdlRead.h"
#include "sample/pack/Model.h"

inline ModelRecords MakeTestModel() {
    ModelRecords model = ModelParse(R"(
        material wood 1000001 two-sided
        material spark 1000002 glowing
        colors spark 0 FFFFFF 0.5 FF0000
        bone arm 0 0 40
        bone hand 10 0 40 arm
        bone foot 0 0 5
        link 0x8EBF hand 12 0 40
        light hand FF8000 2 100
        use wood
        box 0 0 0 20 20 30
        use wood arm hand
        box 5 0 40 4 4 10
        cloth wood arm 0 5 40 10 8 2 2
        particles spark size 2 life 0.5 1
        emitter rectangle hand 12 0 40 every 0.1 radius 1 2
        emitter sphere foot 0 0 5 every 0.2
        sequence 7 1
        sequence 3 2
        turn hand 0 0 0 0
        turn hand 1 0 0 90
        move arm 1 0 0 5
    )");
    ModelFileAnim& anim = model.anim;
    ModelFileGeometry& geometry = model.geometry;
    static constexpr ModelCue kCues[] = {{4, 0.25f}, {9, 0.5f}};
    anim.sequences[0].cues = kCues;
    anim.soundNames = {u"creak.wav"};
    anim.modelNames = {u"smoke.mdl"};
    anim.soundKeys = {{.sequence = 1, .time = 100, .sound = 0, .radius = 300, .offset = {1, -2, 3}}};
    anim.keyedSounds = {{.key = 5, .sound = 0}};
    anim.events = {{.time = kMdlAlways, .kind = 0, .value = 0}};
    anim.boneSets = {{.sequence = 3, .set = 0, .bones = {1, 2}}};
    static constexpr int32_t kTimes[] = {0, 50000};
    static constexpr Vec3 kPlaces[] = {{0, 0, 0}, {1, 0, 0}};
    static constexpr float kNumbers[] = {1, 2};
    anim.textureAnims = {
        {.id = 6, .pivot = {0.5f, 0.5f, 0}, .flags = kMdlTextureAnimLoops, .translation = {kTimes, kPlaces}}};
    anim.visibilityTracks = {{.requiredTrack = 0, .isOnAtFirst = true, .times = kTimes}};
    anim.floatTracks = {{{kTimes, kNumbers}, 8}};
    anim.sizeTracks = {{{kTimes, kNumbers}, 9}};

    static constexpr Vec3 kCorners[] = {{0, 0, 0}, {9, 0, 0}, {0, 9, 0}};
    static constexpr uint16_t kTriangle[] = {0, 1, 2};
    static constexpr GrCloudPlane kFloor = {{0, 0, -1, 0}, GrPlaneResponse::kSlide, 0.5f};
    geometry.materialNames = {u"glass.mat"};
    geometry.constants = {{MdlConstantKind::kFloat, true, 8, 0, GrMaterialConstGet("shine")}};
    MdlShaderMaterial& glass = geometry.shaderMaterials.emplace_back();
    glass.stages.push_back({.texture = 1, .slot = 2});
    glass.endConstant = 1;
    glass.transforms = {{.takesGeneratedCoords = false, .textureAnim = 6, .transform = 0}};
    geometry.clouds[0].planes = {&kFloor, 1};
    geometry.collisions = {{kCorners, kTriangle}};
    geometry.lightAnims = {{.light = 0, .intensity = {kTimes, kNumbers}}};
    geometry.visibilityLists = {{{MdlSwitchableKind::kMesh, 0}, {MdlSwitchableKind::kLinkPoint, 0}}};

    MdlLightning& bolt = geometry.lightning.emplace_back();
    bolt.material = 1;
    bolt.sources.push_back({{{GrLightningEndShape::kBall, {0, 4}}, 0.5f, 1}, 0});
    bolt.targets.push_back({{GrLightningEndShape::kDisc, {}}, 1});
    MdlRibbon trail = {};
    trail.linkPoints[1] = 1;
    trail.drift[1] = {0, 0, 7};
    geometry.streaks.push_back({.material = 1, .transformSlot = kMdlNoBone, .ribbons = {trail}});
    return model;
}

struct ReadBack : ModelRecords {
    explicit ReadBack(const std::string& file) {
        HRiff riff = RiffOpen(0, {reinterpret_cast<const uint8_t*>(file.data()), file.size()});
        anim.soundNames = MdlReadNames(RiffGetChunk(riff, kMdlSoundNamesChunk));
        anim.modelNames = MdlReadNames(RiffGetChunk(riff, kMdlModelNamesChunk));
        geometry.textureNames = MdlReadNames(RiffGetChunk(riff, kMdlTextureNamesChunk));
        geometry.materialNames = MdlReadNames(RiffGetChunk(riff, kMdlMaterialNamesChunk));
        animFailure = MdlReadAnim(RiffGetChunk(riff, kMdlAnimChunk), 0, anim);
        geometryFailure = MdlReadGeometry(RiffGetChunk(riff, kMdlGeometryChunk), geometry);
        HandleClose(riff);
    }
    MdlFailure animFailure, geometryFailure;
};

// A file that serves as a body's skeleton, and also as a piece of the body that is put on it.
constexpr char kTestPiece[] = R"(
    skeleton 4
    material skin 1000001 slot 1
    material spark 1000002 glowing
    bone arm 0 0 40
    bone tail 0 -5 20
    link 0x8EBF arm 12 0 40
    seam 10
    use skin
    lathe 0 0 0 3  4 0  4 10
    use skin arm
    lathe 0 0 10 3  4 0  4 10
    cloth skin arm 0 5 40 10 8 2 1
    particles spark size 2 life 0.5 1
    emitter ring tail 0 -5 20 every 0.1
    sequence 1 1
    turn arm 1 0 0 90
)";
