#include <gtest/gtest.h>

#include "Engine/Model/MdlFile.h"
#include "sample/pack/Content.h"
#include "sample/pack/Model.h"
#include "test/Engine/Model/ModelArchive.h"

namespace {

TEST(Model, SaysWhichLineMakesNoSense) {
    std::string tooLong;
    for (int i = 0; i < 36; ++i) tooLong += "sequence 1 600\n";
    const struct {
        const char* source;
        const char* error;
    } cases[] = {
        {"box 0 0 0 1 1 1", "line 1: a line with \"use\" comes first"},
        {"# fine\nuse wood", "line 2: no such material: wood"},
        {"material wood 12 shiny", "line 1: no such word here: shiny"},
        {"material wood 12x", "line 1: no such number: 12x"},
        {"material sea 12 shader 13\nmaterial wood 12", "line 2: materials with a shader come after all others"},
        {"material bell 12 mirrors", "line 1: only a shader can mirror"},
        {"bone hand 0 0 0 arm", "line 1: no such bone: arm"},
        {"bone root 0 0 0", "line 1: this bone already exists"},
        {"sequence 1 1\nturn root 2 0 0 0", "line 2: the sequence is shorter"},
        {"turn root 2 0 0 0", "line 1: a line with \"sequence\" comes first"},
        {"material wood 12\nuse wood\nbox 0 0 0 1 1", "line 3: something is missing on this line"},
        {"material wood 12\nuse wood\nface 0 0 0 1 1 1", "line 3: a face has three corners, or four"},
        {"emitter sphere root 0 0 0", "line 1: a line with \"particles\" comes first"},
        {"material wood 0", "line 1: no file can have the number 0"},
        {"footfall 4000000000", "line 1: no file can have the number 4000000000"},
        {"material spark 12\nparticles spark life 2 1", "line 2: the smaller number comes first"},
        {"material spark 12\nparticles spark life 0 1", "line 2: particles need a size and a life above 0"},
        {"material spark 12\nparticles spark size -1", "line 2: particles need a size and a life above 0"},
        {"material spark 12\nparticles spark\nemitter ring root 0 0 0 every 0",
         "line 3: an emitter needs a time above 0 between two particles"},
        {"material spark 12\nparticles spark\nemitter ring root 0 0 0 radius 5 4",
         "line 3: the smaller number comes first"},
        {"material spark 12\nparticles spark", "the last particles have no emitter"},
        {"material spark 12\nparticles spark\nparticles spark", "line 3: the last particles have no emitter"},
        {"material wool 12\ncloth wool root 0 0 9 0 9 2 2", "line 2: cloth needs a width and a height"},
        {"material wood 12\nuse wood\nbox 3e38 0 0 2 2 2", "line 3: a shape is too large, or too far away"},
        {"material wood 12\nuse wood\nball 0 0 9 -5", "no shape of this material has a face: wood"},
        {"material wood 12\nuse wood\nloft 2", "line 3: a loft has 3 to 64 sides"},
        {"material wood 12\nuse wood\nloft 3\nloft 3", "line 4: the last loft needs two rings"},
        {"sequence 1 601", "line 1: a time is from 0 to 600 seconds"},
        {tooLong.c_str(), "line 36: all sequences together are longer than 21,000 seconds"},
        {"motion rest 1 2", "line 1: a line with \"bone\" comes first"},
        {"bone hip 0 0 9\nmotion rest 1 0", "line 2: a motion takes more than 0 seconds"},
        {"bone hip 0 0 9\nmotion rest 1 2 lop", "line 2: no such word here: lop"},
        {"outline 0 0 0 0 lnik 1 1 9 0 0 9 9 0", "line 1: no such word here: lnik"},
        {"material wood 12\ninclude part", "line 2: part.txt, line 2: something is missing on this line"},
    };
    const ModelReadFile readFile = [](const std::string& name) {
        return name == "part.txt" ? "use wood\nbox" : "include again";
    };
    EXPECT_THROW(ModelParse("include again", readFile), std::exception);
    for (const auto& [source, error] : cases) try {
            ModelParse(source, readFile);
            ADD_FAILURE() << source;
        } catch (const std::exception& found) {
            EXPECT_STREQ(found.what(), error);
        }
}

TEST(Model, ShowsTheFrontOfItsShapes) {
    const ModelRecords model = ModelParse(R"(
        material wood 12
        use wood
        box 0 0 0 4 4 4
        ball 9 0 0 3
        face 20 0 0 24 0 0 24 0 4 20 0 4
    )");
    const MdlMesh& mesh = model.geometry.meshes[0];
    struct Vertex {
        Vec3 position, normal;
        Vec2 texture;
    };
    std::vector<Vertex> vertices(mesh.vertexCount);
    ASSERT_EQ(mesh.vertices.size(), vertices.size() * sizeof(Vertex));
    std::memcpy(vertices.data(), mesh.vertices.data(), mesh.vertices.size());
    for (size_t i = 0; i < mesh.levels[0].size(); i += 3) {
        const Vertex &a = vertices[mesh.levels[0][i]], &b = vertices[mesh.levels[0][i + 1]],
                     &c = vertices[mesh.levels[0][i + 2]];
        const Vec3 front = Vec3Cross(b.position - a.position, c.position - a.position);
        EXPECT_GT(Vec3Dot(front, a.normal), 0) << i;
    }
    EXPECT_EQ(vertices.back().normal, (Vec3{0, -1, 0})) << "faces viewers who see its corners counter-clockwise";
    EXPECT_EQ(model.anim.bounds[0].top, 6);
}

TEST(Model, MirrorsWhatItsOwnerHasAroundIt) {
    ModelArchive archive;
    const FileName name =
        archive.Put(1, ModelCompile("material wood 12\nmaterial bell 12 shader 13 mirrors\nuse bell\nbox 0 0 0 4 4 4"));
    const ModelFiles file = ModelFileLoad(name);
    ASSERT_EQ(file.geometry->shaderMaterials.size(), 1u);
    const std::vector<MdlStage>& stages = file.geometry->shaderMaterials[0].stages;
    ASSERT_EQ(stages.size(), 2u);
    EXPECT_FALSE(stages[0].isCube);
    EXPECT_TRUE(stages[1].isCube);
    EXPECT_EQ(stages[1].slot, 4u) << "where props put the nearest cube map";
}

TEST(Model, MarksWhenEachFootComesDown) {
    constexpr uint32_t kLeftStep = 2, kRightStep = 6;
    std::string source = "bone hips 0 0 38\n";
    for (const std::string side : {"left-", "right-"})
        source += "bone " + side + "thigh 0 0 37 hips\nbone " + side + "shin 0 0 20 " + side + "thigh\nbone " + side +
                  "foot 0 0 3 " + side + "shin\nleg " + side + "ankle " + side + "foot 0 1 0\n";
    source +=
        "motion walk 1 1\ngait 0 80 0.5 3 40\nstep left-ankle 0.75\nstep right-ankle 0.25\nkey 0\n"
        "motion hop 2 1\ngait 0 80 0.5 3 40\nstep right-ankle 0.5\nkey 0\n";
    const ModelRecords model = ModelParse(source);

    std::vector<std::pair<uint32_t, float>> cues;
    for (const MdlSequence& sequence : model.anim.sequences)
        for (const ModelCue& cue : sequence.cues) cues.push_back({cue.value, cue.seconds});
    EXPECT_EQ(cues,
              (std::vector<std::pair<uint32_t, float>>{{kLeftStep, 0.75f}, {kRightStep, 0.25f}, {kRightStep, 0.5f}}));
}

TEST(Model, OfTheSampleWorldCanBeLoaded) {
    ModelArchive archive;
    std::vector<FileName> names;
    for (const ContentFile& file : ContentFind(SampleFolder() / "content"))
        if (file.path.extension() == ".model") names.push_back(archive.Put(file.id, ContentCompile(file)));
    for (const FileName& name : names) EXPECT_FALSE(ModelFileLoad(name).anim->sequences.empty());
    EXPECT_EQ(archive.log, std::vector<std::string>());
    EXPECT_FALSE(names.empty());
}

}  // namespace
