#include <fstream>

#include "Engine/Graphics/GrModelData.h"
#include "Engine/Model/MdlEffects.h"
#include "Engine/Model/MdlRec.h"
#include "sample/pack/Blob.h"
#include "sample/pack/Effects.h"
#include "test/Engine/Model/ModelStage.h"

namespace {

constexpr uint32_t kPaint = 1000001, kGlass = 1000002, kIce = 1000003, kFrost = 1000004, kEffects = 206255;

class MdlEffectFiles : public ModelStage {
protected:
    MdlEffectFiles() { PutTexture(kPaint, 0xFFFF0000); }
    ~MdlEffectFiles() override { ModelEffectsStartup(0); }

    void Start(const std::string& file) {
        files.Put(kEffects, {reinterpret_cast<const uint8_t*>(file.data()), file.size()});
        ModelEffectsStartup(kEffects);
    }
    HModel MakeBox() {
        return Keep(
            ModelCreate(PutModel(5000, ModelParse("material paint 1000001 unlit\nuse paint\nbox 0 0 0 20 20 20")), {}));
    }
};

TEST_F(MdlEffectFiles, ChangeHowModelsLook) {
    Start(EffectsCompile(R"(
        effect 7
        stage replace color 00FF00
        effect 9 colored
        stage replace color FFFFFF tinted
        effect 0x0709
        stage replace color 0000FF
    )"));
    HModel box = MakeBox();
    ModelAddEffect(box, 7);
    EXPECT_EQ(Look(box), 0x00FF00u);
    ModelAddEffect(box, 9);
    EXPECT_EQ(Look(box), 0x0000FFu) << "two effects together can have a look of their own";
    ModelRemoveEffect(box, 7);
    ModelSetEffectParam(box, ModelParam::kEffectColor, {1, 1, 0, 1});
    EXPECT_EQ(Look(box), 0xFFFF00u);
    ModelSetAlpha(box, 100);
    EXPECT_EQ(Look(box), 0xFFFF00u) << "the effect sets its own blending";
    ModelSetAlpha(box, 255);
    ModelRemoveEffect(box, 9);
    EXPECT_EQ(Look(box), 0xFF0000u);
    EXPECT_TRUE(files.log.empty());

    ModelAddEffect(box, 8);
    EXPECT_EQ(Look(box) & 0xF0F0F0, 0xF0F0F0u) << "white wires cross in the middle";
    EXPECT_EQ(files.log, std::vector<std::string>{"no effect found for 0x8"});
}

TEST_F(MdlEffectFiles, ReplaceTheMaterialFilesOfAModel) {
    PutTexture(kFrost, 0xFF0000FF);
    PutMaterial(kGlass, "textures 1\norder opaque\nstage replace texture 0");
    PutMaterial(kIce, "textures 2\norder opaque\nstage replace texture 0\nstage add texture 1");
    Start(EffectsCompile(R"(
        effect 7
        replace 1000002 with 1000003
        texture picture 1000004
        texture own 0
        effect 1
    )"));
    ModelRecords box = ModelParse("material paint 1000001\nuse paint\nbox 0 0 0 20 20 20");
    box.geometry.materials.clear();
    box.geometry.shaderMaterials.emplace_back().stages = {{.texture = 0}};
    box.geometry.materialNames = {std::u16string(FileIdToName(kGlass))};
    HModel model = Keep(ModelCreate(PutModel(5000, box), {}));
    EXPECT_EQ(Look(model), 0xFF0000u);
    ModelAddEffect(model, 7);
    EXPECT_EQ(Look(model), 0xFF00FFu);
    // The log names effect 1, which is used for fading.
    EXPECT_EQ(files.log, std::vector<std::string>{"binary material 0xf4242 lacks effect entry for for 0x1"});
    files.log.clear();
    ModelAddEffect(model, 8);
    EXPECT_EQ(files.log, std::vector<std::string>{"no effect found for 0x708"});
}

TEST_F(MdlEffectFiles, FourEffectsAreKeptTheLargestFirst) {
    HModel box = MakeBox();
    const struct {
        bool isAdded;
        uint32_t id;
        std::array<uint8_t, 4> effects;
    } steps[] = {{true, 5, {5}},          {true, 9, {9, 5}},       {true, 7, {9, 7, 5}},
                 {true, 7, {9, 7, 5}},    {true, 3, {9, 7, 5, 3}}, {true, 2, {9, 7, 5, 3}},
                 {true, 8, {9, 8, 7, 5}}, {false, 7, {9, 8, 5}},   {false, 4, {9, 8, 5}}};
    for (const auto& [isAdded, id, effects] : steps) {
        if (isAdded)
            ModelAddEffect(box, id);
        else
            ModelRemoveEffect(box, id);
        EXPECT_EQ(ModelGet(box).effects, effects) << id;
    }
}

TEST_F(MdlEffectFiles, StayOnABodyWhateverItIsPutTogetherFrom) {
    Start(EffectsCompile("effect 7 projected\nstage replace color 00FF00"));
    const std::string piece = "skeleton 1\nbone arm 0 0 0\nmaterial paint 1000001 unlit\nuse paint arm\nbox 0 0 0 ";
    files.Put(5001, ModelCompile(piece + "20 20 20"));
    files.Put(5002, ModelCompile(piece + "30 30 30"));
    HModel body = Keep(ModelCreateCombined(files.Put(5000, ModelCompile("skeleton 1\nbone arm 0 0 0\nsequence 1 9")),
                                           {}, kModelShowsAtOnce));
    ModelAddEffect(body, 7);
    ModelSetAlpha(body, 100);
    for (uint32_t pieces : {5001, 5002}) {
        ModelCombineFileIds(body, std::array{pieces});
        EXPECT_EQ(GrModelGet(ModelGet(body).model).textureTransforms.Count(), 1u);
        Look(body);
        EXPECT_EQ(ModelGet(body).alpha, 100);
        ModelSetAlpha(body, 255);
        EXPECT_EQ(Look(body), 0x00FF00u);
        ModelSetAlpha(body, 100);
    }
    ModelRemoveEffect(body, 7);
    EXPECT_NE(Look(body), 0x00FF00u);
}

// Impostors use this effect to find the pixels that the model covers.
TEST_F(MdlEffectFiles, TheSecondEffectDrawsTheAlphaAlone) {
    HModel box = MakeBox();
    ModelAddEffect(box, 2);
    EXPECT_EQ(Look(box), kNothing);
    EXPECT_TRUE(files.log.empty());
}

// Whatever a file holds, a look-up finds a whole entry, or none.
TEST_F(MdlEffectFiles, SurviveAnyDamage) {
    const std::string whole = EffectsCompile(R"(
        effect 7
        stage replace picture 1000001
        replace 1000002 with 1000003
        texture picture 1000001
        texture own 0
        animated glow 1
        constant shine 1 2 3 4
    )");
    const std::u16string glass(FileIdToName(kGlass));
    auto find = [&] {
        const std::optional<MdlMaterialEffect> effect = MdlGetArchiveEffects().FindEffect(7, 0);
        const std::optional<MdlReplacementMaterial> material = MdlGetArchiveEffects().FindMaterial(7, glass);
        return std::pair(effect.has_value(), material.has_value());
    };
    Start(whole);
    EXPECT_EQ(find(), std::pair(true, true));
    const std::optional<MdlReplacementMaterial> material = MdlGetArchiveEffects().FindMaterial(7, glass);
    EXPECT_EQ(material->file, std::u16string(FileIdToName(kIce)));
    EXPECT_EQ(material->textures.size(), 2u);
    EXPECT_EQ(material->fixedConstants.at(0).value.z, 3);
    EXPECT_EQ(material->animatedConstants, std::vector<uint32_t>{1});
    EXPECT_TRUE(files.log.empty());

    for (size_t size = 0; size < whole.size(); size += 4) {
        Start(whole.substr(0, size));
        EXPECT_NE(find(), std::pair(true, true)) << size;
    }
    for (uint32_t word : {0xFFFFFFFFu, 0x80000000u, 0x7FFFFFFFu, 0x10u})
        for (size_t at = 0; at + 4 <= whole.size(); at += 4) {
            std::string damaged = whole;
            std::memcpy(&damaged[at], &word, sizeof word);
            Start(damaged);
            find();
        }
}

// Artists try out files that the archive doesn't have yet, so these files refer to others by their paths.
TEST_F(MdlEffectFiles, OfLocalArtNameFilesByPaths) {
    const std::filesystem::path art = std::filesystem::temp_directory_path() / ("art-" + std::to_string(getpid()));
    std::filesystem::create_directories(art);
    setenv("ArtRoot", art.c_str(), 1);
    Blob file;
    auto addPath = [&](std::u16string_view path) {
        for (char16_t letter : path) file.bytes += {char(letter), char(letter >> 8)};
        file.bytes += {0, 0};
    };
    constexpr uint32_t kHeaderWords = 19, kEffectWords = 7, kEntryWords = 8;
    file.Add(std::vector<uint32_t>(kHeaderWords));
    file.Set(0, ByteCursorTag("VMET"));
    file.Set(4, 1);
    file.Set(16, 1);
    file.PointHere(20);
    file.Add(7u);
    file.PointToNewTable(28, 1, [&](size_t) { file.Add(std::vector<uint32_t>(kEffectWords)); });
    file.Set(32, 1);
    file.PointToNewTable(36, 1, [&](size_t) { addPath(u"glass.mat"); });
    file.PointToNewTable(40, 1, [&](size_t) {
        const uint32_t entry = file.Size();
        file.Add(std::vector<uint32_t>(kEntryWords));
        file.PointHere(entry);
        addPath(u"ice.mat");
    });
    std::ofstream(art / "looks.effects", std::ios::binary) << file.bytes;
    ModelEffectsStartup(0, (art / "looks.effects").u16string().c_str());
    const std::optional<MdlReplacementMaterial> ice =
        MdlGetLocalEffects().FindMaterial(7, (art / "Glass.mat").u16string());
    ASSERT_TRUE(ice);
    EXPECT_EQ(ice->file, (art / "ice.mat").u16string());
    std::filesystem::remove_all(art);
}

}  // namespace
