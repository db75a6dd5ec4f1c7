#include <unistd.h>

#include <cstring>
#include <filesystem>
#include <fstream>
#include <vector>

#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrMaterialData.h"
#include "Engine/Graphics/GrMaterialFile.h"
#include "test/Engine/Graphics/Recorder.h"

namespace {

class GrMaterials : public RecorderTest {
protected:
    // Makes a material with a pass for each blend code. Each pass has a single stage, which takes the light's colour.
    HGrMaterial Make(std::initializer_list<uint32_t> blends, uint32_t sortOrder = 0, uint32_t flags = 0) {
        static const GrDeviceStage kState = {nullptr, kGrInputLightColor, 0, 0};
        std::vector<GrMaterialPass> passes;
        for (uint32_t blend : blends) passes.push_back({blend, {&kState, 1}});
        HGrMaterial material = GrMaterialCreateWithStates(passes, flags, sortOrder);
        materials.push_back(material);
        return material;
    }
    GrMaterialInfo InfoOf(HGrMaterial material) { return GrMaterialGetInfo(*GrMaterialFromHandle(material)); }
    ~GrMaterials() override {
        for (HGrMaterial material : materials) HandleClose(material);
    }
    std::vector<HGrMaterial> materials;
};

TEST_F(GrMaterials, AreOneObjectWhenTheyAreEqual) {
    HGrMaterial a = Make({3}), b = Make({3}), c = Make({13});
    EXPECT_EQ(GrMaterialFromHandle(a), GrMaterialFromHandle(b));
    EXPECT_NE(GrMaterialFromHandle(a), GrMaterialFromHandle(c));
}

TEST_F(GrMaterials, AreSortedByWhatShowsThroughThem) {
    struct {
        std::initializer_list<uint32_t> blends;
        uint32_t asked, sortOrder;
        bool isTranslucent, isOrderDependent;
    } cases[] = {
        {{0}, 0, 2, false, false},    {{3}, 0, 11, true, false},    {{3, 3}, 0, 11, true, false},
        {{3, 13}, 0, 11, true, true}, {{3, 0}, 0, 2, false, false}, {{3}, 2, 11, true, false},
        {{0}, 5, 2, false, false},    {{3}, 15, 15, true, false},
    };
    for (const auto& c : cases) {
        GrMaterialInfo info = InfoOf(Make(c.blends, c.asked));
        EXPECT_EQ(info.sortOrder, c.sortOrder);
        EXPECT_EQ(bool(info.descFlags & kGrDescTranslucent), c.isTranslucent);
        EXPECT_EQ(bool(info.descFlags & kGrDescOrderDependent), c.isOrderDependent);
    }
}

// A file with a header and one stage.
std::vector<uint8_t> MakeFile() {
    std::vector<uint32_t> words = {0x54414D56, 4,  0x544D5247, 24, 0x00000001, 0,    0,  0,
                                   0,          0,  0x4E535247, 44, 1,          20,   20, 20,
                                   20,         20, 0,          0,  0xFFFFFFFF, 0x31, 0};
    std::vector<uint8_t> file(words.size() * 4);
    std::memcpy(file.data(), words.data(), file.size());
    return file;
}

TEST_F(GrMaterials, SurviveDamagedFiles) {
    uint32_t drawn = 0;
    auto load = [&](std::span<const uint8_t> file) {
        HGrMaterial material = GrMaterialCreateFromData(file, {});
        uint32_t counts[8] = {4, 4, 4, 4, 4, 4, 4, 4};
        GrStageRecord records[4];
        GrMaterialDescId desc = InfoOf(material).desc;
        GrPassInfo pass = GrDdiGetCallbacks().materialGetPass(desc, 0, counts, records);
        drawn += pass.isValid;
        HandleClose(material);
        return pass.isValid;
    };
    const std::vector<uint8_t> whole = MakeFile();
    EXPECT_TRUE(load(whole));
    for (size_t size = 1; size < whole.size(); ++size) EXPECT_FALSE(load({whole.data(), size})) << size;
    for (size_t at = 0; at < whole.size(); at += 4) {
        std::vector<uint8_t> damaged = whole;
        std::memset(&damaged[at], 0xFF, 4);
        load(damaged);
    }
    EXPECT_GT(drawn, 1u);  // some damage is harmless
}

TEST_F(GrMaterials, LookForAMissingFileAgain) {
    const std::filesystem::path path =
        std::filesystem::temp_directory_path() / ("material." + std::to_string(getpid()));
    auto isValid = [&] {
        HGrMaterial material = GrMaterialCreateFromFile(path.u16string().c_str(), {});
        return GrMaterialIsValid(materials.emplace_back(material));
    };
    EXPECT_FALSE(isValid());
    const std::vector<uint8_t> file = MakeFile();
    std::ofstream(path, std::ios::binary).write(reinterpret_cast<const char*>(file.data()), int64_t(file.size()));
    EXPECT_TRUE(isValid());
    std::filesystem::remove(path);
}

TEST_F(GrMaterials, FromFilesTakeTheTransformsOfTheirModel) {
    constexpr size_t kTransform = 80;
    const uint32_t transforms[] = {5};
    for (uint32_t number : {0x100, 0x101}) {  // only the low byte is the transform's number
        std::vector<uint8_t> file = MakeFile();
        std::memcpy(&file[kTransform], &number, sizeof number);
        HGrMaterial material = materials.emplace_back(GrMaterialCreateFromData(file, {}, transforms));
        uint32_t count = 4;
        GrStageRecord records[4];
        const GrPassInfo pass = GrDdiGetCallbacks().materialGetPass(InfoOf(material).desc, 0, &count, records);
        EXPECT_EQ(pass.isValid, number == 0x100);
        EXPECT_EQ(records[0].transform, number == 0x100 ? 5 : -1);
    }
}

// A table finds this material by the address of its first description. If that description were destroyed, another one
// could get the same address, and with it the material's place in the table.
TEST_F(GrMaterials, KeepTheDescriptionThatTheyAreFiledUnder) {
    std::vector<uint8_t> file = MakeFile();
    file[20] = 0x80;  // makes the material translucent, so it is drawn with another description
    const auto before =
        GrMaterialFile::Find(GrContentKey().Add('d').AddAll(file), [&] { return new GrMaterialFile(file); });
    const GrMaterialDescId filedUnder = {GrDescFromFile(before, GrDescFlagsOfFileMaterial(0), {})->Id()};
    const GrMaterialDescId resolved = InfoOf(materials.emplace_back(GrMaterialCreateFromData(file, {}))).desc;
    ASSERT_NE(resolved, filedUnder);
    EXPECT_TRUE(GrIdExists(GrIdType::kMaterialDesc, filedUnder.value));
}

}  // namespace
