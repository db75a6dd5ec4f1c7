#include <gtest/gtest.h>

#include "Base/rtl/Riff.h"
#include "Engine/Model/Format/MdlFormat.h"
#include "Engine/Model/Format/MdlRead.h"
#include "Engine/Model/MdlFile.h"
#include "test/Engine/Model/ModelFixture.h"

namespace {

template <class T>
std::vector<T> ToVector(std::span<const T> span) {
    return {span.begin(), span.end()};
}

TEST(ModelFile, GivesBackItsAnimation) {
    const ReadBack read(ModelWriteExpandedFile(MakeTestModel()));
    const ModelFileAnim& anim = read.anim;
    ASSERT_EQ(read.animFailure, MdlFailure::kNone);
    EXPECT_EQ(anim.flags, kMdlAnimIsAnimated);
    EXPECT_EQ(anim.bounds[2].top, 50);

    // The root, an arm with a hand on it, and a foot.
    ASSERT_EQ(anim.bones.size(), 4u);
    const uint32_t parents[] = {0, 1, 2, 1}, levelsUp[] = {0, 0, 0, 2};
    for (int i = 0; i < 4; ++i) {
        EXPECT_EQ(anim.bones[i].parent, parents[i]) << i;
        EXPECT_EQ(anim.bones[i].levelsUp, levelsUp[i]) << i;
    }
    EXPECT_EQ(anim.lastBoneDepth, 2u);
    EXPECT_EQ(anim.bones[2].flags, kMdlBoneHasLight);
    EXPECT_EQ(anim.bones[2].linkPoints, 2u);
    EXPECT_EQ(anim.linkPoints[0].key, 0x8EBFu);
    EXPECT_EQ(anim.linkPoints[0].position, (Vec3{2, 0, 0}));

    // The arm rests during the first sequence. In the second one, the arm has risen after one second.
    const MdlTrack<Vec3>& move = anim.bones[1].translation;
    EXPECT_EQ(ToVector(move.times), (std::vector{0, 100000, 200000, 300000, 400000}));
    EXPECT_EQ(move.values[1], Vec3{});
    EXPECT_EQ(move.values[3], (Vec3{0, 0, -5}));

    EXPECT_EQ(anim.sequences[0].id, 3u);
    EXPECT_EQ(anim.sequences[0].start, 200000);
    ASSERT_EQ(anim.sequences[0].cues.size(), 2u);
    EXPECT_FLOAT_EQ(anim.sequences[0].cues[1].seconds, 0.5f);
    EXPECT_TRUE(anim.sequences[1].cues.empty());
    EXPECT_EQ(anim.boneSets[0].bones, (std::vector<uint32_t>{1, 2}));
    EXPECT_EQ(anim.soundKeys[0].offset, (Vec3{1, -2, 3}));
    EXPECT_EQ(anim.textureAnims[0].id, 6u);
    EXPECT_EQ(anim.textureAnims[0].translation.values[1], (Vec3{1, 0, 0}));
    EXPECT_TRUE(anim.visibilityTracks[0].isOnAtFirst);
    EXPECT_EQ(anim.colorTracks[0].values[1], 0xFFFF0000u);
    EXPECT_EQ(anim.floatTracks[0].id, 8u);
    EXPECT_EQ(anim.sizeTracks[0].values[1], 2);
    EXPECT_EQ(anim.events[0].time, kMdlAlways);
}

TEST(ModelFile, GivesBackItsGeometry) {
    const ModelRecords model = MakeTestModel();
    const ReadBack read(ModelWriteExpandedFile(model));
    const ModelFileGeometry& geometry = read.geometry;
    ASSERT_EQ(read.geometryFailure, MdlFailure::kNone);
    EXPECT_EQ(geometry.flags, uint32_t(kMdlHasFreeEffects | kMdlHasEffects));
    EXPECT_EQ(geometry.slotCount, 3u);

    const MdlMaterial& wood = geometry.materials[0];
    EXPECT_EQ(wood.createFlags, kGrMaterialTwoSided);
    EXPECT_EQ(wood.stages[0].flags, model.geometry.materials[0].stages[0].flags);
    EXPECT_EQ(wood.stages[0].slot, kModelTextureSlots);
    EXPECT_EQ(geometry.materials[1].stages[0].op, 3u);
    EXPECT_EQ(geometry.materials[1].sortOrder, 15u) << "the material of particles";
    const MdlShaderMaterial& glass = geometry.shaderMaterials[0];
    EXPECT_EQ(glass.stages[0].slot, 2u);
    EXPECT_EQ(glass.transforms[0].textureAnim, 6u);
    EXPECT_EQ(geometry.constants[0].constant, GrMaterialConstGet("shine"));
    EXPECT_EQ(geometry.constants[0].kind, MdlConstantKind::kFloat);

    const MdlMesh& mesh = geometry.meshes[0];
    EXPECT_EQ(mesh.format, MakeFvf(true, 1, 2));
    EXPECT_EQ(ToVector(mesh.groups.slotCounts), (std::vector{1u, 2u}));
    EXPECT_EQ(ToVector(mesh.groups.slots), (std::vector{0u, 1u, 2u}));
    EXPECT_TRUE(std::ranges::equal(mesh.vertices, model.geometry.meshes[0].vertices));
    EXPECT_EQ(mesh.levels[2].data(), mesh.levels[0].data());

    const MdlCloth& cloth = geometry.cloth[0];
    EXPECT_EQ(cloth.particleCount, 9u);
    EXPECT_EQ(cloth.constraints.lengths.size(), 14u);
    EXPECT_EQ(cloth.groups.slots[0], 1u);
    EXPECT_EQ(geometry.lights[0].color.red, 255);
    EXPECT_EQ(geometry.lightAnims[0].intensity.times[1], 50000);
    EXPECT_EQ(geometry.collisions[0].vertices[1].x, 9);
    EXPECT_EQ(geometry.visibilityLists[0][1].kind, MdlSwitchableKind::kLinkPoint);

    EXPECT_EQ(geometry.clouds[0].life.min, 0.5f);
    EXPECT_EQ(geometry.clouds[0].planes[0].response, GrPlaneResponse::kSlide);
    ASSERT_EQ(geometry.emitters.size(), 2u);
    EXPECT_EQ(geometry.emitters[0].kind, GrEmitterKind::kRectangle);
    EXPECT_EQ(geometry.emitters[1].number, 1u);
    EXPECT_EQ(geometry.emitters[1].place.linkPoint, 2u);
    EXPECT_EQ(geometry.lightning[0].sources[0].interval, 0.5f);
    EXPECT_EQ(geometry.lightning[0].targets[0].linkPoint, 1u);
    EXPECT_EQ(geometry.streaks[0].ribbons[0].drift[1].z, 7);
}

constexpr uint32_t kOne[] = {1}, kTwo[] = {2}, kFive[] = {5}, kZeros[5] = {}, kFar[] = {0, 70000, 0},
                   kGroups[] = {0, 200, 0};
constexpr uint16_t kBeyondMesh[] = {0, 1, 48}, kBeyondFloor[] = {0, 1, 3}, kLine[] = {0, 1}, kPair[] = {0, 9};
constexpr float kLength[] = {1};
constexpr GrClothCollider kUnknownShape = {GrClothShape(3)};

// Values for which the graphics layer or the animation would stop the program.
TEST(ModelFile, RefusesGeometryThatCantBeDrawn) {
    using Geometry = ModelFileGeometry;
    const struct {
        const char* what;
        MdlFailure failure;
        void (*change)(Geometry&);
    } cases[] = {
        {"a corner that doesn't exist", MdlFailure::kMeshes,
         [](Geometry& g) { std::ranges::fill(g.meshes[0].levels, kBeyondMesh); }},
        {"two bones, but one is named", MdlFailure::kMeshes,
         [](Geometry& g) {
             g.meshes[0].groups = {kTwo, kOne};
         }},
        {"five bones at once", MdlFailure::kMeshes,
         [](Geometry& g) {
             g.meshes[0].groups = {kFive, kZeros};
         }},
        {"fewer groups than vertices name", MdlFailure::kMeshes,
         [](Geometry& g) {
             g.meshes[0].groups = {kOne, kOne};
         }},
        {"a bone that no skeleton has", MdlFailure::kMeshes, [](Geometry& g) { g.meshes[0].groups.slots = kFar; }},
        {"a missing material", MdlFailure::kMeshes, [](Geometry& g) { g.meshes[0].material = 3; }},
        {"a floor without a corner", MdlFailure::kMeshes, [](Geometry& g) { g.collisions[0].indices = kBeyondFloor; }},
        {"a triangle of two corners", MdlFailure::kMeshes, [](Geometry& g) { g.collisions[0].indices = kLine; }},
        {"a material without a stage", MdlFailure::kMaterials, [](Geometry& g) { g.materials[0].stages.clear(); }},
        {"sixteen stages", MdlFailure::kMaterials, [](Geometry& g) { g.materials[0].stages.resize(16); }},
        {"a missing texture", MdlFailure::kMaterials, [](Geometry& g) { g.materials[0].stages[0].texture = 2; }},
        {"an unknown kind of layering", MdlFailure::kMaterials, [](Geometry& g) { g.materials[0].layering = 3; }},
        {"a fourth kind of generated coordinates", MdlFailure::kMaterials,
         [](Geometry& g) { g.materials[0].stages[0].coordSet = -4; }},
        {"a missing material file", MdlFailure::kMaterials, [](Geometry& g) { g.shaderMaterials[0].file = 1; }},
        {"cloth in a group that doesn't exist", MdlFailure::kCloth,
         [](Geometry& g) { g.cloth[0].particleGroups = kGroups; }},
        {"cloth without weight", MdlFailure::kCloth, [](Geometry& g) { g.cloth[0].mass = 0; }},
        {"too many iterations for the cloth", MdlFailure::kCloth, [](Geometry& g) { g.cloth[0].iterations = 32; }},
        {"a thread to a missing particle", MdlFailure::kCloth,
         [](Geometry& g) {
             g.cloth[0].constraints = {kPair, kLength};
         }},
        {"a collider of unknown shape", MdlFailure::kCloth,
         [](Geometry& g) {
             g.cloth[0].colliders = {&kUnknownShape, 1};
         }},
        {"33 sources", MdlFailure::kLightning, [](Geometry& g) { g.lightning[0].sources.resize(33); }},
        {"33 targets", MdlFailure::kLightning, [](Geometry& g) { g.lightning[0].targets.resize(33); }},
        {"a life from 2 to 1", MdlFailure::kLightning,
         [](Geometry& g) {
             g.lightning[0].life = {2, 1};
         }},
        {"a trail without life", MdlFailure::kStreaks, [](Geometry& g) { g.streaks[0].ribbons[0].life = 0; }},
        {"a trail without interval", MdlFailure::kStreaks, [](Geometry& g) { g.streaks[0].ribbons[0].interval = 0; }},
        {"a trail on a missing bone", MdlFailure::kStreaks, [](Geometry& g) { g.streaks[0].transformSlot = 70000; }},
        {"particles without life", MdlFailure::kParticles, [](Geometry& g) { g.clouds[0].life.min = 0; }},
        {"particles of negative size", MdlFailure::kParticles, [](Geometry& g) { g.clouds[0].size = -1; }},
        {"particles on a missing bone", MdlFailure::kParticles, [](Geometry& g) { g.clouds[0].transformSlot = 70000; }},
        {"all particles at once", MdlFailure::kParticles, [](Geometry& g) { g.emitters[0].interval = 0; }},
        {"weightless particles", MdlFailure::kParticles, [](Geometry& g) { g.emitters[0].mass.min = 0; }},
        {"a radius that isn't a number", MdlFailure::kParticles, [](Geometry& g) { g.emitters[0].radius.max = NAN; }},
        {"an animation for a missing light", MdlFailure::kLights, [](Geometry& g) { g.lightAnims[0].light = 1; }},
        {"a visibility list with a missing mesh", MdlFailure::kVisibilityLists,
         [](Geometry& g) { g.visibilityLists[0][0].index = 1; }},
    };
    for (const auto& [what, failure, change] : cases) {
        ModelRecords model = MakeTestModel();
        change(model.geometry);
        EXPECT_EQ(ReadBack(ModelWriteExpandedFile(model)).geometryFailure, failure) << what;
    }
}

TEST(ModelFile, RefusesAnimationThatCantBePlayed) {
    using Anim = ModelFileAnim;
    static constexpr int32_t kBack[] = {5, 4, 3, 2, 1}, kOnce[] = {5};
    const struct {
        const char* what;
        MdlFailure failure;
        void (*change)(Anim&);
    } cases[] = {
        {"no sequence", MdlFailure::kSequences, [](Anim& a) { a.sequences.clear(); }},
        {"a sequence that ends before it starts", MdlFailure::kSequences, [](Anim& a) { a.sequences[0].end = 0; }},
        {"a sequence of a file that isn't merged", MdlFailure::kSequences, [](Anim& a) { a.sequences[0].file = 1; }},
        {"no bone", MdlFailure::kBones, [](Anim& a) { a.bones.clear(); }},
        {"more levels closed than open", MdlFailure::kBones, [](Anim& a) { a.bones[3].levelsUp = 4; }},
        {"a chain of 26 bones", MdlFailure::kBones, [](Anim& a) { a.bones.resize(a.bones.size() + 24); }},
        {"more link points than the table has", MdlFailure::kBones, [](Anim& a) { a.bones[0].linkPoints = 1; }},
        {"keys that go back in time", MdlFailure::kBones, [](Anim& a) { a.bones[1].translation.times = kBack; }},
        {"33 visibility tracks", MdlFailure::kVisibility, [](Anim& a) { a.visibilityTracks.resize(33); }},
        {"a switch with one key", MdlFailure::kVisibility, [](Anim& a) { a.visibilityTracks[0].times = kOnce; }},
        {"a missing sound", MdlFailure::kSounds, [](Anim& a) { a.soundKeys[0].sound = 1; }},
        {"a missing model", MdlFailure::kEvents, [](Anim& a) { a.events[0].value = 1; }},
        {"a set of missing bones", MdlFailure::kBoneSets, [](Anim& a) { a.boneSets[0].bones[0] = 4; }},
    };
    for (const auto& [what, failure, change] : cases) {
        ModelRecords model = MakeTestModel();
        change(model.anim);
        EXPECT_EQ(ReadBack(ModelWriteExpandedFile(model)).animFailure, failure) << what;
    }
    ModelRecords deepest = MakeTestModel();
    deepest.anim.bones.resize(deepest.anim.bones.size() + 23);
    EXPECT_EQ(ReadBack(ModelWriteExpandedFile(deepest)).animFailure, MdlFailure::kNone);
}

TEST(ModelFile, MakesUseOfOddValues) {
    ModelRecords model = MakeTestModel();
    static constexpr int32_t kTime[] = {500};
    static constexpr Vec3 kPlace[] = {{1, 2, 3}};
    model.anim.bones[0].translation = {kTime, kPlace};
    model.anim.sequences[0].loopOffset = 900000;
    model.geometry.materials[0].stages[0].slot = 4;  // the slot for cube textures
    const ReadBack read(ModelWriteExpandedFile(model));
    const MdlTrack<Vec3>& track = read.anim.bones[0].translation;
    ASSERT_EQ(track.times.size(), 2u) << "evaluating a track needs two keys";
    EXPECT_EQ(track.values[1], kPlace[0]);
    EXPECT_EQ(read.anim.sequences[0].loopOffset, 199999) << "the model stands still at the end";
    EXPECT_EQ(read.geometry.materials[0].stages[0].slot, kModelTextureSlots);
}

TEST(ModelFile, KnowsTheParentsInSkeletonsToBeCombined) {
    ModelRecords model = MakeTestModel();
    model.anim.flags = kMdlAnimCombines;
    const ReadBack read(ModelWriteExpandedFile(model));
    ASSERT_EQ(read.animFailure, MdlFailure::kNone);
    EXPECT_EQ(read.anim.bones[3].levelsUp, 2u);
    EXPECT_EQ(read.anim.bones[3].parent, 1u);
    model.anim.bones[3].parent = 4;  // the number of the bone itself
    EXPECT_EQ(ReadBack(ModelWriteExpandedFile(model)).animFailure, MdlFailure::kBones);
}

TEST(ModelFile, TakesItsFirstBoundsForKindsOutOfOrder) {
    std::string file = ModelWriteExpandedFile(MakeTestModel());
    const uint32_t chunk = kMdlAnimChunk;
    const size_t at = file.find({reinterpret_cast<const char*>(&chunk), 4}) + 8 + sizeof(MdlAnimHeader);
    const MdlBoundsRecord records[] = {{2, {10, 20, 0}}, {0, {30, 40, 0}}, {1, {50, 60, 0}}};
    std::memcpy(&file[at], records, sizeof records);
    const ReadBack read(file);
    for (const ModelBounds& bounds : read.anim.bounds) EXPECT_EQ(bounds.radius, 10);
}

TEST(ModelFile, CantSwitchCloudsThatItOnlyAnnounces) {
    ModelRecords model = ModelParse("material red 100\nuse red\nbox 0 0 0 1 1 1");
    model.geometry.visibilityLists = {{{MdlSwitchableKind::kCloud, 0}}};
    std::string file = ModelWriteExpandedFile(model);
    const uint32_t chunk = kMdlGeometryChunk;
    const size_t header = file.find({reinterpret_cast<const char*>(&chunk), 4}) + 8;
    file[header + offsetof(MdlGeometryHeader, sections)] |= kMdlClouds;
    file[header + offsetof(MdlGeometryHeader, clouds)] = 1;  // cloudBytes stays 0
    EXPECT_EQ(ReadBack(file).geometryFailure, MdlFailure::kVisibilityLists);
}

TEST(ModelFile, FlagsOfStagesNeverContradictEachOther) {
    const struct {
        uint32_t file, flags;
    } cases[] = {
        {0x6, 0x2 | kGrStageColorFromTint},
        {0x3 | 0x4, 0},        // a stage can't both add and modulate, so it does neither
        {0x2 | 0x4 | 0x8, 0},  // the colour can't come from two sources, so it comes from none
        {0x4, 0},              // a source that is neither added nor modulated
        {0x40, kGrStageHasTransform},
        {0x10000, kGrStageLit},  // only the flags of effects have this many bits
    };
    for (const auto& [file, flags] : cases) EXPECT_EQ(MdlStageFlags(file), flags) << std::hex << file;
}

TEST(ModelFile, DoesNoHarmWhenItIsDamaged) {
    const std::string file = ModelWriteExpandedFile(MakeTestModel());
    for (size_t size = 5; size < file.size(); size += 7) ReadBack(file.substr(0, size));
    for (size_t at = 5; at + 4 <= file.size(); at += 4) {
        std::string damaged = file;
        damaged.replace(at, 4, "\xFF\xFF\xFF\xFF");
        ReadBack{damaged};
    }
}

}  // namespace
