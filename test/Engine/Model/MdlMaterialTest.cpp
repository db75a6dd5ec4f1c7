#include "Engine/Dx8/Dx8Ddi.h"
#include "Engine/Graphics/GrBuild.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrStage.h"
#include "Engine/Graphics/GrTexture.h"
#include "Engine/Model/MdlMaterialSet.h"
#include "sample/pack/Content.h"
#include "test/Engine/Model/ModelStage.h"

namespace {

constexpr uint32_t kRed = 1000001, kGray = 1000002;
constexpr uint32_t kLit = 0x2 | kGrStageColorFromLight | kGrStageAlphaFromLight;

class MdlMaterials : public ModelStage {
protected:
    MdlMaterials() {
        PutTexture(kRed, 0xFFFF0000);
        PutTexture(kGray, 0xFF808080);
        box.anim.bounds[0] = {20, 20, 0};
        box.geometry.materials[0].stages[0].slot = 0;
    }
    HModel Make(uint32_t flags = 0, std::span<const HGrTexture> textures = {}) {
        return Keep(ModelCreate(PutModel(5000, box), {}, flags, textures));
    }
    HGrTexture Solid(GrArgb color) { return Keep(GrTextureCreateSolidEx(color, kGrTextureIsWritable)); }

    ModelRecords box = ModelParse("material paint 1000001 unlit\nuse paint\nbox 0 0 0 20 20 20");
};

TEST_F(MdlMaterials, ShowTheFilesTexturesOrTheModelsOwn) {
    HModel model = Make(), other = Make();
    EXPECT_EQ(Look(model), 0xFF0000u);
    ModelSetTexture(model, 0, Solid(0xFF00FF00));
    EXPECT_EQ(Look(model), 0x00FF00u);
    EXPECT_EQ(Look(other), 0xFF0000u);
    ModelSetTexture(model, 0, nullptr);
    EXPECT_EQ(Look(model), 0xFF0000u);

    const ModelTextures textures = ModelGetTexture(model, 0);
    GrTextureBltAll(Keep(textures.own), {0, 0}, Solid(0xFF0000FF));
    EXPECT_EQ(Look(model), 0x0000FFu);
    EXPECT_EQ(Look(other), 0xFF0000u) << "painting one model must not change another";
    ModelResetTexture(model, 0);
    EXPECT_EQ(Look(model), 0xFF0000u);
    EXPECT_TRUE(files.log.empty());
}

TEST_F(MdlMaterials, HandOutTheirMasksForDyeing) {
    box.geometry.textureNames.push_back(std::u16string(FileIdToName(kGray)));
    box.geometry.materials[0].stages[0].hasMask = true;
    HModel model = Make(kModelIgnoresFileTextures);
    const ModelTextures textures = ModelGetTexture(model, 0);
    EXPECT_FALSE(textures.own) << "the model uses the file's texture";
    ModelSetTexture(model, 0, Keep(textures.mask));
    EXPECT_EQ(Look(model), 0x808080u);
}

TEST_F(MdlMaterials, AreSharedByModelsThatLookAlikeAndStayForTenSeconds) {
    HGrTexture own = Solid(0xFF00FF00);
    HModel plain = Make(), first = Make(0, {&own, 1});
    HModel second = ModelCreate(FileIdToName(5000), {}, 0, {&own, 1});
    const std::weak_ptr<const MdlMaterialSet> set = ModelGet(second).opaque;
    EXPECT_EQ(set.lock(), ModelGet(first).opaque);
    EXPECT_NE(set.lock(), ModelGet(plain).opaque);

    ModelSetTexture(first, 0, Solid(0xFF0000FF));
    HandleClose(second);
    ModelAdvanceTime(9.9f);
    EXPECT_FALSE(set.expired());
    ModelSetTexture(first, 0, own);
    EXPECT_EQ(set.lock(), ModelGet(first).opaque);
    ModelAdvanceTime(10);
    EXPECT_FALSE(set.expired()) << "the material is in use";
    ModelSetTexture(first, 0, nullptr);
    ModelAdvanceTime(10);
    EXPECT_TRUE(set.expired());
}

TEST_F(MdlMaterials, TakeTheColorOfTheirModel) {
    PutTexture(kRed, 0xFFFFFFFF);
    box.geometry.materials[0].stages[0].flags = 0x2 | kGrStageColorFromTint | kGrStageAlphaFromTint;
    HModel model = Make();
    EXPECT_EQ(Look(model), 0x66667Fu);
    ModelSetEffectParam(model, ModelParam::kColor, {0, 1, 0, 1});
    EXPECT_EQ(Look(model), 0x00FF00u);
}

TEST_F(MdlMaterials, CanComeFromFiles) {
    constexpr uint32_t kSecond = 1000010, kNowhere = 1000011;
    PutMaterial(kSecond, "textures 2\norder opaque\nstage replace texture 1");
    box.geometry.textureNames.push_back(std::u16string(FileIdToName(kGray)));
    box.geometry.materialNames = {std::u16string(FileIdToName(kSecond)), std::u16string(FileIdToName(kNowhere))};
    box.geometry.materials.clear();
    MdlShaderMaterial& material = box.geometry.shaderMaterials.emplace_back();
    material.stages = {{.texture = 0}, {.texture = 1}};
    EXPECT_EQ(Look(Make()), 0x808080u);
    EXPECT_TRUE(files.log.empty());

    material.file = 1;
    HModel lacking = Keep(ModelCreate(PutModel(5001, box), {}));
    EXPECT_EQ(Look(lacking) & 0xF0F0F0, 0xF0F0F0u) << "white wires cross in the middle";
    EXPECT_EQ(files.log.at(0), "Model: '0x001389' can't use material '0x0f424b'");
}

TEST_F(MdlMaterials, WaitForTheTexturesThatAModelAppearsWith) {
    constexpr uint32_t kLate = 1000004;
    MdlSuspendReadiness(false);
    box.geometry.textureNames = {std::u16string(FileIdToName(kLate))};
    HModel model = Make();
    EXPECT_EQ(Look(model, 1), kNothing);
    PutTexture(kLate, 0xFFFF0000);
    GrArgb seen = kNothing;
    for (int frame = 0; frame < 100 && seen != 0xFF0000; ++frame) seen = Look(model, 1);
    EXPECT_EQ(seen, 0xFF0000u);
    MdlSuspendReadiness(true);
}

// All the ways in which a material can let light through, and a material that lets none through.
TEST_F(MdlMaterials, LetWhatIsBehindThemShineThrough) {
    const struct {
        const char* name;
        std::vector<MdlStage> stages;
        bool isLayered;
        GrArgb whole, faint;
    } cases[] = {
        {"in one pass", {{.op = 0, .flags = kLit}, {.texture = 1, .op = 13}}, false, 0x800000, 0x2C1824},
        {"a pair", {{.op = 0}, {.texture = 1, .op = 5, .flags = kLit}}, false, 0xFF8080, 0x4C3844},
        {"glows", {{.op = 3}, {.texture = 1, .op = 3}}, false, 0xFFA0B0, 0x704050},
        {"layered", {{.op = 0}, {.texture = 1, .op = 7, .flags = kLit}}, true, 0xFFFFFF, 0x889098},
        {"layered, in passes",
         {{.op = 0}, {.texture = 1, .op = 7, .flags = kLit}, {.op = 4}},
         true,
         0xFF8080,
         0xFF8080},
        {"layered, with a gap in its coordinates",
         {{.op = 0}, {.texture = 1, .op = 5, .flags = kLit, .coordSet = 1}},
         true,
         0xFF8080,
         0x4C3844},
        {"opaque", {{.op = 0}, {.texture = 1, .op = 8, .flags = kLit}}, false, 0xFF0000, 0xFF0000},
    };
    box.geometry.textureNames.push_back(std::u16string(FileIdToName(kGray)));
    for (bool hasShaders : {true, false}) {
        if (!hasShaders) GrDeviceClearCaps(device, 0x8000);
        for (const auto& c : cases) {
            box.geometry.materials[0].stages = c.stages;
            box.geometry.materials[0].layering = c.isLayered;
            HModel model = ModelCreate(PutModel(5000, box), {});
            EXPECT_EQ(Look(model), c.whole) << c.name;
            ModelSetAlpha(model, 64);
            EXPECT_EQ(Look(model), c.faint) << c.name;
            HandleClose(model);
        }
    }
    EXPECT_TRUE(files.log.empty());
}

// A shader of the game draws the two textures, and the light on them.
TEST_F(MdlMaterials, WithLayersHaveShadersOfTheirOwn) {
    for (const ContentFile& file : ContentFind(SampleFolder() / "content/materials"))
        files.Put(file.id, ContentCompile(file));
    box.geometry.textureNames.push_back(std::u16string(FileIdToName(kGray)));
    box.geometry.materials[0].stages = {{.op = 0}, {.texture = 1, .op = 7, .flags = kLit}};
    box.geometry.materials[0].layering = 1;
    const struct {
        bool isBright;
        GrArgb whole, faint;
    } cases[] = {{false, 0xD8D8D8, 0x424E5A}, {true, 0xFFFFFF, 0x4C5864}};
    for (uint32_t sortOrder : {2, 11})
        for (const auto& [isBright, whole, faint] : cases) {
            MdlSetMaterialVariant(isBright);
            box.geometry.materials[0].sortOrder = sortOrder;
            HModel model = ModelCreate(PutModel(5000, box), {});
            EXPECT_EQ(Look(model), whole) << sortOrder;
            ModelSetAlpha(model, 64);
            EXPECT_EQ(Look(model), faint) << sortOrder;
            HandleClose(model);
        }
    EXPECT_TRUE(files.log.empty());
}

TEST_F(MdlMaterials, WithLayersAreOneProgramInDirect3D8) {
    HandleClose(device);
    GrBackEndRegister(GrBackEndKind::kDx8, Dx8DdiExecute);
    device = CreateTestDevice(GrBackEndKind::kDx8, kScreen);
    PutTexture(2001, 0xFFFF0000);
    PutTexture(2002, 0x400000FF);
    box.geometry.textureNames = {std::u16string(FileIdToName(2001)), std::u16string(FileIdToName(2002))};
    box.geometry.materials[0] = {{.stages = {{.op = 0}, {.texture = 1, .op = 7, .flags = kLit}}}, kGrSortOpaque, 1};
    MdlSetMaterialVariant(false);
    HModel model = Keep(ModelCreate(PutModel(5000, box), {}));
    EXPECT_EQ(Look(model) | 0x010000, 0xBF0040u) << "a quarter of the second texture, in full light";
    ModelSetAlpha(model, 64);
    EXPECT_NEAR(Look(model) >> 16, 0x10 + (0xBF - 0x10) / 4, 2);
    EXPECT_TRUE(files.log.empty());
}

}  // namespace
