#include <gtest/gtest.h>

#include "Engine/Graphics/GrImage.h"
#include "test/Engine/Image/TestImage.h"

namespace {

ImgBytes BytesOf(const Array<uint8_t>& file) { return {file.Data(), file.Count()}; }

TEST(GrImage, SavesByExtensionAndLoadsByContents) {
    TestImage picture(kImgArgb8888, {16, 8}, 1);
    DrawPicture(picture, false);
    for (const char16_t* extension : {u"tga", u"TGA", u"dds"}) {
        Array<uint8_t> file;
        ASSERT_TRUE(GrImageSaveMemory(file, extension, picture));
        ImgPicture loaded;
        ASSERT_TRUE(GrImageLoadMemory(BytesOf(file), loaded));
        EXPECT_EQ(loaded.size, picture.size);
        EXPECT_EQ(loaded.levelCount, 1u);
        EXPECT_TRUE(loaded.levels[4]);  // there is also memory for the smaller mip levels
    }
    Array<uint8_t> file;
    EXPECT_FALSE(GrImageSaveMemory(file, u"txt", picture));
    ImgPicture none;
    EXPECT_FALSE(GrImageLoadMemory({}, none));
    EXPECT_FALSE(none);
}

TEST(GrImage, IndicesBecomeColoursUnlessTheyAreWanted) {
    TestImage picture(kImgP8, {8, 8}, 1);
    for (uint32_t i = 0; i < 256; ++i) picture.palette[i] = 0xFF000000 | i << 8;
    picture.levels[0][5] = 77;
    Array<uint8_t> file;
    ASSERT_TRUE(GrImageSaveMemory(file, u"bmp", picture));
    ImgPicture loaded;
    ASSERT_TRUE(GrImageLoadMemory(BytesOf(file), loaded, true));
    EXPECT_EQ(loaded.format, kImgP8);
    ASSERT_TRUE(GrImageLoadMemory(BytesOf(file), loaded));
    EXPECT_EQ(loaded.format, kImgRgb888);
    EXPECT_EQ(loaded.levels[0][5 * 3 + 1], 77);
}

TEST(GrImage, MakesOnlyTheLevelsThatAreAskedFor) {
    TestImage picture(kImgRgb565, {16, 16});
    MemFill(picture.levels[0], 0xFF, picture.Bytes(0));
    GrImageGenerateMips(picture, 2);
    EXPECT_EQ(picture.levels[1][0], 0);  // level 1 isn't touched, and the next one is made from it
    MemFill(picture.levels[1], 0xFF, picture.Bytes(1));
    GrImageGenerateMips(picture, 2);
    EXPECT_EQ(picture.levels[4][0], 0xFF);
}

TEST(GrImage, ExpandsDownloadedTexturesStepByStep) {
    TestImage picture(kImgDxt5, {8, 8}, 1);
    Array<uint8_t> file, expanded;
    ASSERT_TRUE(GrImageSaveMemory(file, u"vtex", picture));
    void* job = nullptr;
    uint32_t steps = 0;
    do {
        ASSERT_TRUE(GrImageBloatTexture(1, BytesOf(file), expanded, &job));
        ++steps;
    } while (job);
    EXPECT_EQ(steps, 9u);
    ImgFileInfo info;
    ASSERT_TRUE(GrImageProbeMemory(BytesOf(expanded), info));
    EXPECT_EQ(info.levelCount, 4u);
}

}  // namespace
