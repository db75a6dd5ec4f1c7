#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "Engine/Graphics/GrImage.h"
#include "Engine/Graphics/GrInt.h"
#include "Engine/Graphics/GrTextureFile.h"
#include "Engine/Graphics/GrTextureSheet.h"
#include "test/Engine/Graphics/Recorder.h"
#include "test/Engine/Image/TestImage.h"

namespace {

class GrTextures : public RecorderTest {
protected:
    ~GrTextures() override {
        for (HandleRec* handle : handles) HandleClose(handle);
        GrTextureSetBudget(true);
    }
    template <class H>
    H Keep(H handle) {
        handles.push_back(handle);
        return handle;
    }

    static CIGrTextureData& DataOf(HGrTexture texture) { return GrTextureFromHandle(texture)->Data(); }
    // Returns a pixel of a level, as the back-end gets it.
    static uint32_t PixelOf(HGrTexture texture, uint32_t x, uint32_t y, uint32_t level = 0) {
        GrTextureLayout layout = DataOf(texture).Describe();
        ImgSize size = ImgCalcLevelSize(layout.size, level);
        std::vector<uint32_t> pixels(size.width * size.height);
        DataOf(texture).CopyLevelTo(0, level, {pixels.data(), kImgArgb8888, size, size.width * 4});
        return pixels[y * size.width + x];
    }
    HGrTexture Make(ImgFormat format, ImgSize size, uint32_t flags = 0, uint32_t color = 0xFFFF0000) {
        TestImage picture(kImgArgb8888, size, 1);
        for (uint32_t i = 0; i < size.width * size.height; ++i) (&picture.At(0, 0))[i] = color;
        TestImage converted(format, size, 1);
        ImgBltConvert(converted, picture);
        return Keep(GrTextureCreate(converted, flags));
    }

    // Writes a picture into the test's own folder.
    std::u16string Write(const char* name, const ImgView& picture) {
        std::filesystem::path path = folder.path / name;
        Array<uint8_t> file;
        EXPECT_TRUE(GrImageSaveMemory(file, path.extension().u16string().c_str() + 1, picture));
        std::ofstream(path, std::ios::binary).write(reinterpret_cast<char*>(file.Data()), file.Count());
        return path.u16string();
    }
    struct Folder {
        std::filesystem::path path = std::filesystem::temp_directory_path() / ("textures-" + std::to_string(getpid()));
        Folder() { create_directory(path); }
        ~Folder() { remove_all(path); }
    } folder;
    std::vector<HandleRec*> handles;
};

TEST_F(GrTextures, HaveTheLevelsThatTheirFlagsAskFor) {
    struct {
        ImgFormat format;
        uint32_t given, flags, expected;
    } cases[] = {
        {kImgArgb8888, 1, 0, 7},
        {kImgArgb8888, 7, kGrTextureHasOneLevel, 1},
        {kImgArgb8888, 3, kGrTextureHasOwnLevels, 3},
        {kImgDxtN, 1, 0, 7},  // a format whose levels can't be made directly
    };
    for (const auto& c : cases) {
        TestImage picture(c.format, {64, 64});
        ImgView given = picture;
        given.levelCount = c.given;
        HGrTexture texture = Keep(GrTextureCreate(given, c.flags));
        EXPECT_EQ(DataOf(texture).Describe().levels, c.expected);
        PixelOf(texture, 0, 0, c.expected - 1);
    }
    HGrTexture texture = Make(kImgArgb8888, {64, 64});
    EXPECT_EQ(PixelOf(texture, 0, 0, 6), 0xFFFF0000u);
}

// The longest side decides how many mip levels there are. A copy needs room for all of them while it is edited.
TEST_F(GrTextures, CanBeLongAndThin) {
    HGrTexture texture = Make(kImgArgb8888, {4096, 4}, kGrTextureIsWritable);
    HGrTexture copy = Keep(GrTextureDuplicate(texture));
    GrTextureRemoveLevel(copy);
    EXPECT_EQ(DataOf(texture).Describe().levels, 13u);
    EXPECT_EQ(PixelOf(texture, 0, 0, 12), 0xFFFF0000u);
    EXPECT_EQ(DataOf(copy).Describe().levels, 12u);
    EXPECT_EQ(PixelOf(copy, 0, 0, 11), 0xFFFF0000u);
}

TEST_F(GrTextures, HaveTheirAlphaOnEveryLevel) {
    HGrTexture texture = Make(kImgDxt5, {4, 4}, 0, 0x80FFFFFF);
    for (uint32_t level : {0, 2, 99}) EXPECT_EQ(GrTextureSampleAlpha(texture, {1, 1}, level), 0x80u) << level;
}

TEST_F(GrTextures, TellTheDeviceWhatChanged) {
    HGrTexture texture = Make(kImgArgb8888, {64, 64}, kGrTextureIsWritable), source = Make(kImgArgb8888, {16, 16});
    DataOf(texture).Describe();
    GrIdMark(GrDeviceGetCurrentId(), GrIdType::kTexture, DataOf(texture).Id());
    Forget();
    GrTextureBlt(texture, {0, 0}, source, {0, 0, 4, 4});
    GrTextureBlt(texture, {8, 8}, source, {0, 0, 8, 8});
    GrDeviceClear(device, kGrClearColor, 0);
    GrDeviceEndFrame(device);
    auto updates = Recorded<GrCmdUpdateTexture>();
    ASSERT_EQ(updates.size(), 1u);
    EXPECT_EQ(updates[0]->left, 0);
    EXPECT_EQ(updates[0]->bottom, 16);
    GrTextureRemoveLevel(texture);
    GrDeviceClear(device, kGrClearColor, 0);
    GrDeviceEndFrame(device);
    EXPECT_EQ(Recorded<GrCmdReleaseObject>().size(), 1u);
    EXPECT_EQ(DataOf(texture).Describe().size, (ImgSize{32, 32}));
}

TEST_F(GrTextures, AreClearWhereNothingWasDrawn) {
    HGrTexture texture = Keep(GrTextureCreateEmpty(kImgArgb8888, {64, 64}, 0, 0));
    EXPECT_EQ(DataOf(texture).Describe().size, (ImgSize{4, 4}));
    GrTextureBltAll(texture, {32, 48}, Make(kImgArgb8888, {64, 64}));
    EXPECT_EQ(PixelOf(texture, 31, 63), 0u);
    EXPECT_EQ(PixelOf(texture, 32, 47), 0u);
    EXPECT_EQ(PixelOf(texture, 32, 48), 0xFFFF0000u);
    EXPECT_EQ(PixelOf(texture, 15, 31, 1), 0u);
    EXPECT_EQ(PixelOf(texture, 16, 24, 1), 0xFFFF0000u);
}

TEST_F(GrTextures, LeaveOutEditsThatTheirFormatsDontAllow) {
    HGrTexture blocks = Make(kImgDxt3, {64, 64}, kGrTextureIsWritable);
    HGrTexture blue = Make(kImgDxt3, {64, 64}, 0, 0xFF0000FF);
    GrTextureUnpack(blocks, kImgUnpackLower);
    GrTextureBlt(blocks, {0, 0}, blue, {0, 0, 50, 64});   // ignored: 50 pixels aren't whole blocks
    GrTextureBlt(blocks, {64, 0}, blue, {0, 0, 64, 64});  // ignored: outside the texture
    GrTextureBlt(blocks, {0, 0}, blue, {0, 0, 64, 64}, 7);
    EXPECT_EQ(PixelOf(blocks, 0, 0), 0xFFFF0000u);
    GrTextureBlt(blocks, {0, 0}, blue, {0, 0, 48, 64});
    EXPECT_EQ(PixelOf(blocks, 47, 0), 0xFF0000FFu);
    HGrTexture small = Make(kImgDxt1, {4, 4}, kGrTextureIsWritable);
    GrTextureRemoveLevel(small);
    EXPECT_EQ(DataOf(small).Describe().levels, 3u);
}

TEST_F(GrTextures, ChangeInTheOrderOfTheirEdits) {
    // A frame has time for six large blends. The others wait, and so do the edits after them.
    HGrTexture target = Make(kImgArgb8888, {128, 128}, kGrTextureIsWritable);
    HGrTexture second = Make(kImgArgb8888, {128, 128}, kGrTextureIsWritable);
    HGrTexture green = Make(kImgArgb8888, {128, 128}, 0, 0xFF00FF00),
               blue = Make(kImgArgb8888, {128, 128}, 0, 0xFF0000FF);
    GrDeviceEndFrame(device);
    for (int i = 0; i < 6; ++i) GrTextureBltAll(target, {0, 0}, green, kImgBltBlend);
    EXPECT_TRUE(DataOf(target).IsLoaded());
    GrTextureBltAll(target, {0, 0}, blue, kImgBltBlend);
    GrTextureBltAll(second, {0, 0}, target);
    GrTextureBltAll(target, {0, 0}, green, kImgBltBlend);
    EXPECT_FALSE(DataOf(target).IsLoaded());
    EXPECT_FALSE(DataOf(second).IsLoaded());
    EXPECT_EQ(PixelOf(second, 0, 0), 0xFF0000FFu);  // a caller that needs the pixels now doesn't have to wait
    GrDeviceClear(device, kGrClearColor, 0);
    GrDeviceEndFrame(device);
    EXPECT_TRUE(DataOf(target).IsLoaded());
    EXPECT_EQ(PixelOf(target, 0, 0), 0xFF00FF00u);

    GrTextureSetBudget(false);
    for (int i = 0; i < 20; ++i) GrTextureBltAll(target, {0, 0}, blue, kImgBltBlend);
    EXPECT_TRUE(DataOf(target).IsLoaded());
}

TEST_F(GrTextures, ThatAreNeededAtOnceDontChangeTheOrderOfEdits) {
    HGrTexture wanted = Make(kImgArgb8888, {128, 128}, kGrTextureIsWritable);
    HGrTexture cloth = Make(kImgArgb8888, {128, 128}), blue = Make(kImgArgb8888, {128, 128}, 0, 0xFF0000FF);
    HGrTexture dyed = Make(kImgArgb8888, {128, 128}, kGrTextureIsWritable);
    HGrTexture other = Make(kImgArgb8888, {128, 128}, kGrTextureIsWritable);
    GrDeviceEndFrame(device);
    for (int i = 0; i < 7; ++i) GrTextureBltAll(wanted, {0, 0}, cloth, kImgBltBlend);  // too much for a frame
    GrTextureBltAll(other, {0, 0}, cloth);
    GrTextureBltAll(dyed, {0, 0}, blue);
    GrTextureBltAll(other, {0, 0}, dyed);
    GrTextureBltAll(wanted, {0, 0}, cloth);
    PixelOf(wanted, 0, 0);
    EXPECT_EQ(PixelOf(other, 0, 0), 0xFF0000FFu);
}

TEST_F(GrTextures, WithPendingEditsAreDestroyedWhenNobodyNeedsThem) {
    HGrTexture source = Make(kImgArgb8888, {128, 128});
    HGrTexture target = GrTextureCreateEmpty(kImgArgb8888, {128, 128}, 0, 0);
    HGrTexture copy = GrTextureDuplicate(target);
    GrTextureId id = {DataOf(target).Id()};
    for (int i = 0; i < 8; ++i) GrTextureBltAll(target, {0, 0}, source, kImgBltBlend);
    EXPECT_NE(DataOf(copy).Id(), DataOf(target).Id());
    HandleClose(target);
    HandleClose(copy);
    EXPECT_FALSE(GrIdExists(GrIdType::kTexture, id.value));
    EXPECT_TRUE(DataOf(source).IsLoaded());
}

TEST_F(GrTextures, OfOneFileAreSharedUntilTheyAreEdited) {
    TestImage picture(kImgArgb8888, {8, 8}, 1);
    std::u16string name = Write("shared.tga", picture);
    auto load = [&](uint32_t flags) { return Keep(GrTextureLoad(name.c_str(), flags)); };
    HGrTexture first = load(0), second = load(0), single = load(kGrTextureHasOneLevel);
    HGrTexture own = load(kGrTextureIsWritable);
    EXPECT_EQ(GrTextureFromHandle(first), GrTextureFromHandle(second));
    EXPECT_NE(DataOf(first).Id(), DataOf(single).Id());
    EXPECT_EQ(DataOf(first).Id(), DataOf(own).Id());
    EXPECT_EQ(DataOf(first).Describe().levels, 4u);
    EXPECT_EQ(DataOf(single).Describe().levels, 1u);
    uint32_t version = GrTextureIdsVersion();
    GrTextureBltAll(own, {0, 0}, Make(kImgArgb8888, {8, 8}));
    EXPECT_GT(GrTextureIdsVersion(), version);
    EXPECT_EQ(PixelOf(own, 0, 0), 0xFFFF0000u);
    EXPECT_EQ(PixelOf(first, 0, 0), 0u);
}

TEST_F(GrTextures, OfOneFileAreSharedByCursors) {
    const std::u16string name = Write("cursor.tga", TestImage(kImgArgb8888, {32, 32}, 1));
    auto load = [&] { return Keep(GrTextureLoad(name.c_str(), kGrTextureIsCursor | kGrTextureIsWritable)); };
    const HGrTexture first = load(), second = load();
    EXPECT_EQ(DataOf(first).Id(), DataOf(second).Id());
}

TEST_F(GrTextures, CanBeAwaited) {
    const std::u16string name = Write("awaited.tga", TestImage(kImgArgb8888, {8, 8}, 1));
    HGrTexture texture = Keep(GrTextureLoad(name.c_str()));
    GrTextureFile::WaitBrieflyForAll();
    EXPECT_TRUE(DataOf(texture).IsLoaded());
}

TEST_F(GrTextures, CanBeSaved) {
    const std::u16string name = (folder.path / "saved.tga").u16string();
    EXPECT_TRUE(DataOf(Make(kImgArgb8888, {8, 8}, kGrTextureHasOneLevel, 0x80FF8040)).SaveFile(name.c_str()));
    EXPECT_EQ(PixelOf(Keep(GrTextureLoad(name.c_str())), 7, 7), 0x80FF8040u);
}

TEST_F(GrTextures, StayClearWithoutAGoodFile) {
    std::u16string name = Write("texture.tga", TestImage(kImgArgb8888, {8, 8}, 1));
    std::u16string odd = Write("odd.tga", TestImage(kImgArgb8888, {12, 8}, 1));
    HGrTexture bad = Keep(GrTextureLoad(odd.c_str()));
    HGrTexture missing = Keep(GrTextureLoad((name + u"x").c_str(), kGrTextureIsWritable));
    HGrTexture discarded = Keep(GrTextureLoad(name.c_str(), kGrTextureIsDiscardable));
    EXPECT_EQ(DataOf(discarded).Describe().size, (ImgSize{8, 8}));
    GrIdMark(GrDeviceGetCurrentId(), GrIdType::kTexture, DataOf(discarded).Id());
    DataOf(discarded).DiscardImages();
    // This reads the file again, but the texture doesn't count as changed.
    EXPECT_EQ(DataOf(discarded).GetFormat(), kImgArgb8888);
    GrDeviceFlush(device);
    EXPECT_TRUE(Recorded<GrCmdReleaseObject>().empty());
    DataOf(discarded).DiscardImages();
    std::filesystem::remove(name);
    for (HGrTexture texture : {bad, missing, discarded}) {
        EXPECT_EQ(DataOf(texture).Describe().size, (ImgSize{4, 4}));
        EXPECT_EQ(PixelOf(texture, 3, 3) >> 24, 0u);
        DataOf(texture).DiscardImages();
    }
    GrTextureAdjustColor(missing, {.brightness = 1});  // no effect
    for (int i = 0; i < 12; ++i) GrTextureProcessPending();
    Write("texture.tga", TestImage(kImgArgb8888, {16, 16}, 1));
    HGrTexture again = Keep(GrTextureLoad(name.c_str()));
    EXPECT_EQ(DataOf(again).Describe().size, (ImgSize{16, 16}));
}

TEST_F(GrTextures, CanBeCubes) {
    ImgCube faces;
    for (uint32_t i = 0; i < 6; ++i) {
        TestImage face(kImgL8, {4, 4}, 1);
        MemFill(face.levels[0], int(i * 40), 16);
        faces[i] = std::move(face);
    }
    HGrTextureCube cube = Keep(GrTextureCubeCreate(std::move(faces)));
    EXPECT_EQ(DataOf(cube).GetKind(), GrTextureKind::kCube);
    uint8_t pixel;
    DataOf(cube).CopyLevelTo(5, 2, {&pixel, kImgL8, {1, 1}, 1});
    EXPECT_EQ(pixel, 200);

    // If the faces in a file aren't square, a clear cube replaces them.
    TestImage tall(kImgL8, {4, 64}, 1);
    std::u16string name = Write("cube.dds", tall);
    std::fstream file(std::filesystem::path(name), std::ios::in | std::ios::out | std::ios::binary);
    file.seekp(112).write("\0\xFE\0\0", 4);
    file.seekp(0, std::ios::end).write(std::string(5 * 256, 1).data(), 5 * 256);
    file.close();
    HGrTextureCube bad = Keep(GrTextureCubeLoad(name.c_str()));
    GrTextureLayout layout = DataOf(bad).Describe();
    EXPECT_EQ(layout.size, (ImgSize{4, 4}));
    EXPECT_EQ(layout.levels, 3u);
}

TEST(GrTextureFallback, OffersTheNearestFormat) {
    const struct {
        ImgFormat format;
        std::vector<ImgFormat> chain;
    } kCases[] = {
        {kImgRgb888, {kImgArgb8888, kImgRgb565, kImgRgb555, kImgArgb1555, kImgArgb4444}},
        {kImgXrgb8888, {kImgRgb565, kImgRgb555, kImgArgb1555, kImgArgb4444, kImgRgb888, kImgArgb8888}},
        {kImgDxt1, {kImgDxt3, kImgArgb1555, kImgArgb4444, kImgArgb8888}},
        {kImgDxtA, {kImgDxt5, kImgArgb4444, kImgArgb8888}},
        {kImgA8, {kImgArgb4444, kImgArgb8888}},
        {kImgL8,
         {kImgAl88, kImgRgb565, kImgRgb555, kImgArgb1555, kImgArgb4444, kImgRgb888, kImgXrgb8888, kImgArgb8888}},
        {kImgAl88, {kImgAl88, kImgArgb4444, kImgArgb8888}},
        {kImgArgb8888, {kImgArgb4444}},
        {kImgVu88, {}},
    };
    for (const auto& c : kCases) {
        std::vector<ImgFormat> chain;
        for (uint32_t attempt = 1; GrTextureFallback(c.format, attempt) != kImgNoFormat; ++attempt)
            chain.push_back(GrTextureFallback(c.format, attempt));
        EXPECT_EQ(chain, c.chain) << c.format;
    }
}

TEST_F(GrTextures, ShareASheetUntilTheyClose) {
    HGrTextureSheet sheet = GrTextureSheetCreate({64, 64});
    ImgRect strip, half, rest;
    HGrTexture first = GrTextureSheetAlloc(sheet, {64, 32}, strip);
    HGrTexture second = GrTextureSheetAlloc(sheet, {32, 32}, half);
    HGrTexture third = GrTextureSheetAlloc(sheet, {32, 32}, rest);
    EXPECT_EQ(strip.bottom, 32u);
    EXPECT_EQ(half.top, 32u);
    EXPECT_EQ(rest.left, 32u);
    EXPECT_EQ(DataOf(first).Id(), DataOf(third).Id());
    EXPECT_TRUE(GrTextureSheetIsFull(sheet));
    EXPECT_FALSE(GrTextureSheetAlloc(sheet, {4, 4}, rest));
    EXPECT_FALSE(GrTextureSheetCanFit(sheet, {4, 4}));
    HandleClose(first);
    EXPECT_TRUE(GrTextureSheetCanFit(sheet, {8, 8}));
    HandleClose(second);
    HandleClose(third);
    HGrTexture whole = GrTextureSheetAlloc(sheet, {64, 64}, rest);
    EXPECT_TRUE(whole);
    HandleClose(sheet);
    HandleClose(whole);  // a texture may outlive its sheet
}

}  // namespace
