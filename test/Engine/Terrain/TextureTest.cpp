// The files of the grounds, and the textures that are painted from them and from the light.

#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>

#include "Base/rtl/Log.h"
#include "Engine/Graphics/GrImage.h"
#include "Engine/Image/Dxt.h"
#include "sample/pack/Ground.h"
#include "test/Engine/Terrain/TerrainStage.h"

namespace {

using Bytes = std::vector<uint8_t>;

const std::string& Red() {
    static const std::string kFile = GroundCompileTexture("fill FF0000\nedge 0.3 0");
    return kFile;
}

TrnTexFileEntry EntryOf(const std::string& file) {
    Array<uint8_t> expanded;
    TrnTexFileEntry entry;
    EXPECT_TRUE(TrnTexFileBloat(BytesOf(file), expanded) && TrnTexFileRead(expanded, entry));
    return entry;
}

uint32_t PixelOf(const ImgView& picture, uint32_t x, uint32_t y) {
    const DxtLayout layout = ImgDxtLayout(picture.format);
    DxtPixels pixels;
    ImgDxtDecodeBlock(pixels, picture.levels[0] + (y / 4 * (picture.size.width / 4) + x / 4) * layout.BlockBytes(),
                      layout);
    return pixels[y % 4 * 4 + x % 4];
}

class TextureFiles : public testing::Test {
protected:
    TextureFiles() {
        s_log.clear();
        LogAddCallback(Note);
        Open(kFileRead | kFileWrite);
    }
    ~TextureFiles() override {
        LogRemoveCallback(Note);
        Close();
        std::filesystem::remove(m_path);
    }
    void Open(uint32_t flags) {
        m_archive.Reset(FileArchiveOpen(m_path.u16string().c_str(), flags));
        FileArchiveSetDefault(m_archive);
    }
    void Close() {
        FileArchiveFlush(m_archive);
        FileArchiveSetDefault(nullptr);
        m_archive.Reset();
    }
    static void Put(ByteCursor file) { FileSave(FileIdToName(7), file.data(), uint32_t(file.size())); }
    static uint16_t LoadColor() { return TrnTexFileEntryCreate(FileIdToName(7).text).averageColor; }
    static inline std::vector<std::u16string> s_log;

private:
    static void Note(int level, const char16_t* text) {
        if (level > 0) s_log.push_back(text);
    }
    std::filesystem::path m_path =
        std::filesystem::temp_directory_path() / ("grounds-" + std::to_string(getpid()) + ".dat");
    Owned<HArchive> m_archive;
};

TEST_F(TextureFiles, AreExpandedOnceAndKeepTheirBeginning) {
    const std::string file = GroundCompileTexture("fill FF0000\nblades 9 E00000 F01010 2 0.2");
    Put(BytesOf(file));
    const uint16_t color = LoadColor();
    EXPECT_GE(color >> 11, 29);
    EXPECT_EQ(LoadColor(), color);
    ASSERT_EQ(s_log.size(), 1u);
    EXPECT_TRUE(s_log[0].starts_with(u"Bloating terrain texture: '"));
    const Bytes stored = FileLoad(FileIdToName(7));
    // The stored file begins with the delivered one, because the server may send an update as changes to the delivered
    // file.
    EXPECT_TRUE(std::string(stored.begin(), stored.end()).starts_with(file));
}

TEST_F(TextureFiles, ShowFromAnArchiveThatTakesNoWriting) {
    Put(BytesOf(Red()));
    Close();
    Open(kFileRead);
    EXPECT_EQ(LoadColor(), 0xF800);
}

TEST_F(TextureFiles, ThatAreDamagedAreWhite) {
    Array<uint8_t> good, small;
    TrnTexFileBloat(BytesOf(Red()), good);
    ImgPicture picture(kImgDxt3, {128, 128});
    picture.ZeroPixels();
    GrImageSaveMemory(small, u"dds", picture);
    Array<uint8_t> farTrailer = good, noColor = good;
    farTrailer[good.Count() - 9] = 0x7F;
    noColor[good.Count() - 12 - 10] = 3;
    for (const Array<uint8_t>& file : {small, farTrailer, noColor}) {
        Put(file);
        s_log.clear();
        EXPECT_EQ(LoadColor(), 0xFFFF);
        EXPECT_TRUE(!s_log.empty() && s_log.back().ends_with(u"' failed to load.Solid texture substituted."));
    }
}

// Tries each set of a cell's corners, both in a painted texture and in one that is put together from the atlas.
TEST(TerrainTextures, AHigherGroundCoversJustItsCorners) {
    std::vector<TrnTexFileEntry> textures;
    textures.push_back(EntryOf(Red()));
    textures.push_back(EntryOf(GroundCompileTexture("fill 0000FF")));
    TrnMap map({32, 32}, {});
    map.typeLayers = {5, 2};
    map.types.Fill(1);
    for (uint32_t corners = 0; corners < 16; ++corners)
        for (uint32_t i = 0; i < 4; ++i) map.types.At(2 * corners + i % 2, i / 2) = !(corners >> i & 1);

    ImgPicture painting(kImgDxt1, {1024, 32}, 1);
    RandomPm variants = TrnTexVariantSeed({});
    TrnTexBlendLoRows(painting.levels[0], 0, 0, 1, map, {}, textures, variants);
    const TrnAtlas atlas(2);
    const ImgPicture slots = TrnTexPaintAtlas(atlas, textures);
    for (uint32_t corners = 0; corners < 16; ++corners) {
        const TrnCellCoords coords = TrnTexBlendHiCell(atlas, TrnTexCellLayers(map, 2 * corners, 0, variants));
        for (uint32_t i = 0; i < 4; ++i) {
            uint32_t drawn = 0;
            for (Vec2 at : coords[i]) {
                const uint32_t texel = PixelOf(slots, uint32_t(at.x * 512), uint32_t(at.y * 512));
                if (!drawn || ImgAlphaOf(texel) > 128) drawn = texel;
            }
            for (uint32_t color : {drawn, PixelOf(painting, 64 * corners + i % 2 * 31, i / 2 * 31)})
                EXPECT_EQ(color & 0xF0F0F0, corners >> i & 1 ? 0xF00000u : 0xF0u) << corners << " " << i;
        }
    }
}

TEST(TerrainTextures, CellsHaveThreeLayersAtMost) {
    TrnMap map({32, 32}, {});
    map.typeLayers = {0, 1, 2, 3, 1};
    map.cellVariants[0] = 2;
    auto layersOf = [&](const Bytes& types) {
        for (uint32_t i = 0; i < 4; ++i) map.types.At(i % 2, i / 2) = types[i];
        RandomPm variants = TrnTexVariantSeed({});
        const TrnCellLayers cell = TrnTexCellLayers(map, 0, 0, variants);
        Bytes layers;
        for (uint32_t i = 0; i < cell.count; ++i)
            layers.insert(layers.end(), {cell.layers[i].type, cell.layers[i].corners});
        return layers;
    };
    EXPECT_EQ(layersOf({3, 2, 1, 0}), (Bytes{0, 5, 1, 4, 2, 2}));
    EXPECT_EQ(layersOf({2, 1, 4, 0}), (Bytes{0, 5, 4, 6, 2, 1}));  // two types that share a layer count as one
}

TEST(TerrainTextures, BlocksAreEncodedBetweenDarkestAndBrightest) {
    TrnTexels texels;
    for (uint8_t i = 0; i < 16; ++i)
        texels[i] = {uint8_t(2 * (i % 4)), uint8_t(4 * (i % 4) + i / 4), uint8_t(2 * (i / 4))};
    EXPECT_EQ(TrnTexEncodeBC1(texels), 0x2B2FADBD000031E6u);
}

TEST(TerrainLight, IsSpreadOverTheTrianglesAndDarkenedByShadows) {
    TrnMap map({32, 32}, {});
    map.intensity.Fill(200);
    map.intensity.At(1, 0) = 100;
    map.intensity.At(0, 1) = 0;
    map.intensity.At(1, 1) = 255;
    map.shadows[0].darkCells.Set(9, 3);
    TrnShadowImage shadows;
    shadows.Set(8 + 5 * 8, 8 + 5 * 8);  // the first bit of cell (5, 5)
    auto texelsOf = [&](uint32_t level, const GridRect& rect) {
        TrnLightTexels light(level);
        TrnTexLightPass(light, 0, 32, map, {}, shadows);
        Bytes texels;
        rect.ForEach([&](uint32_t x, uint32_t y) { texels.push_back(light.At(x, y)); });
        return texels;
    };
    EXPECT_EQ(texelsOf(1, {0, 0, 4, 4}),
              (Bytes{200, 175, 150, 125, 150, 125, 100, 75, 100, 75, 50, 114, 50, 25, 89, 153}));
    EXPECT_EQ(texelsOf(0, {39, 39, 43, 41}), (Bytes{187, 175, 187, 200, 175, 150, 175, 200}));
    EXPECT_EQ(texelsOf(1, {19, 20, 22, 21}), (Bytes{193, 187, 193}));
    EXPECT_EQ(texelsOf(3, {4, 5, 7, 6}), (Bytes{200, 196, 200}));
    EXPECT_EQ(texelsOf(2, {17, 6, 21, 7}), (Bytes{200, 0, 0, 200}));
}

TEST(TerrainLight, IsStoredAsTheAlphaOfTheShadowsColor) {
    TrnLightTexels light(3);
    for (size_t i = 0; i < light.texels.size(); ++i) light.texels[i] = uint8_t(100 + i % 4 * 10);
    const ImgPicture picture = TrnTexLightEncode(light, 0x1082);
    EXPECT_EQ(Bytes(picture.levels[0], picture.levels[0] + 16),
              (Bytes{0x9B, 0x7D, 0x98, 0x83, 0x39, 0x98, 0x83, 0x39, 0x82, 0x10, 0x82, 0x10, 0, 0, 0, 0}));
    EXPECT_EQ(ImgAlphaOf(PixelOf(ImgGetLevel(picture, 2), 7, 7)), 255u - 115);
    EXPECT_EQ(TrnTexLimitShadowColor({.blue = 255, .green = 128, .red = 0}), 5 << 5 | 5);
}

}  // namespace
