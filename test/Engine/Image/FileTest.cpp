#include <gtest/gtest.h>

#include <random>

#include "Engine/Image/File.h"
#include "test/Engine/Image/TestImage.h"

namespace {

struct FileKind {
    const char* name;
    ImgProbe* probe;
    ImgReader* read;
    ImgWriter* write;
    std::vector<ImgFormat> formats;  // those that are read back unchanged
    bool hasLevels;
};

const FileKind kKinds[] = {
    {"tga",
     ImgTgaProbe,
     ImgTgaRead,
     ImgTgaWrite,
     {kImgArgb8888, kImgArgb1555, kImgRgb555, kImgRgb888, kImgL8, kImgA8, kImgP8},
     false},
    {"bmp", ImgBmpProbe, ImgBmpRead, ImgBmpWrite, {kImgXrgb8888, kImgRgb888, kImgRgb565, kImgRgb555, kImgP8}, false},
    {"rle", ImgBmpProbe, ImgBmpRead, ImgBmpWriteRle, {kImgP8}, false},
    {"pcx", ImgPcxProbe, ImgPcxRead, ImgPcxWrite, {kImgRgb888, kImgL8, kImgP8}, false},
    {"dcx", ImgDcxProbe, ImgDcxRead, ImgDcxWrite, {kImgRgb888, kImgL8, kImgP8}, true},
    {"psd", ImgPsdProbe, ImgPsdRead, ImgPsdWrite, {kImgArgb8888, kImgRgb888, kImgL8, kImgP8}, false},
    {"dds",
     ImgDdsProbe,
     ImgDdsRead,
     ImgDdsWrite,
     {kImgArgb8888, kImgXrgb8888, kImgArgb4444, kImgArgb1555, kImgRgb888, kImgRgb565, kImgRgb555,
      kImgAl88,     kImgAl44,     kImgAl8,      kImgL8,       kImgA8,     kImgVu88,   kImgDxt1,
      kImgDxt2,     kImgDxt3,     kImgDxt4,     kImgDxt5,     kImgDxtA,   kImgDxtL,   kImgDxtN},
     true},
    {"vtex",
     ImgVtexProbe,
     ImgVtexRead,
     ImgVtexWrite,
     {kImgDxt1, kImgDxt2, kImgDxt3, kImgDxt4, kImgDxt5, kImgDxtA, kImgDxtL, kImgDxtN},
     true},
};

ImgBytes Bytes(const Array<uint8_t>& file) { return {file.Data(), file.Count()}; }

// Fills the image with noise, stripes of equal pixels, or both. So run-length coding sometimes pays, and runs end at
// every place.
void Fill(const TestImage& image, int pattern, std::mt19937& random) {
    for (uint32_t level = 0; level < image.levelCount; ++level)
        for (size_t i = 0; i < image.Bytes(level); ++i) {
            bool isNoise = pattern == 0 || (pattern == 2 && i / 97 % 2);
            image.levels[level][i] = pattern == 3 ? "abb"[i % 3] : isNoise ? uint8_t(random()) : uint8_t(i / 300);
        }
    for (uint32_t i = 0; image.palette && i < 256; ++i) image.palette[i] = 0xFF000000 | uint32_t(random());
}

TEST(ImgFile, BringsPicturesBackAsTheyWere) {
    std::mt19937 random(1);
    for (const FileKind& kind : kKinds)
        for (ImgFormat format : kind.formats)
            for (ImgSize size : {ImgSize{64, 64}, ImgSize{5, 3}, ImgSize{300, 7}, ImgSize{2, 64}, ImgSize{1, 1}})
                for (int pattern = 0; pattern < 4; ++pattern) {
                    if (kind.write == ImgVtexWrite && pattern != 0) continue;  // this format may shift uniform colours
                    SCOPED_TRACE(std::string(kind.name) + " format " + std::to_string(format) + " width " +
                                 std::to_string(size.width) + " pattern " + std::to_string(pattern));
                    TestImage image(format, size,
                                    kind.hasLevels ? std::bit_width(std::max(size.width, size.height)) : 1);
                    Fill(image, pattern, random);
                    Array<uint8_t> file;
                    ASSERT_TRUE(kind.write(image, file));

                    ImgFileInfo info;
                    ASSERT_TRUE(kind.probe(Bytes(file), info));
                    ASSERT_EQ(info.format, format);
                    ASSERT_EQ(info.size, size);
                    ASSERT_EQ(info.levelCount, image.levelCount);
                    TestImage back(format, size, image.levelCount);
                    ASSERT_TRUE(kind.read(Bytes(file), back));
                    ASSERT_TRUE(back.HasSameBytes(image));
                    for (uint32_t i = 0; image.palette && i < 256; ++i) ASSERT_EQ(back.palette[i], image.palette[i]);
                }
}

// Neither damaged headers nor cuts do any harm: the file is refused, or read without going beyond its end.
TEST(ImgFile, SurvivesBrokenFiles) {
    std::mt19937 random(1);
    for (const FileKind& kind : kKinds)
        for (ImgFormat format : kind.formats) {
            TestImage image(format, {20, 12}, kind.hasLevels ? 0 : 1);
            Fill(image, 2, random);
            Array<uint8_t> whole;
            ASSERT_TRUE(kind.write(image, whole));
            for (int round = 0; round < 300; ++round) {
                // The memory block has the file's exact size, so that reading past the end is detected.
                size_t size = round % 3 ? whole.Count() : random() % whole.Count();
                auto file = std::make_unique<uint8_t[]>(size);
                std::copy_n(whole.Data(), size, file.get());
                for (uint32_t change = random() % 4; change > 0 && size; --change)
                    file[random() % std::min<size_t>(size, random() % 2 ? 140 : size)] =
                        uint8_t(random() % 4 ? random() : 255);
                ImgFileInfo info;
                if (!kind.probe({file.get(), size}, info) || uint64_t(info.size.width) * info.size.height > 1 << 20)
                    continue;
                TestImage read(info.format, info.size);
                ImgView levels = read;
                levels.levelCount = info.levelCount;
                kind.read({file.get(), size}, levels);
            }
        }
}

template <class T>
void Set(Array<uint8_t>& file, uint32_t at, T value) {
    ImgStore(file.Data() + at, value);
}

TEST(ImgFile, RefusesSizesThatCannotBe) {
    struct {
        ImgWriter* write;
        ImgProbe* probe;
        ImgFormat format;
        uint32_t widthAt, heightAt, bytes;
        bool isHighFirst;
    } cases[] = {
        {ImgVtexWrite, ImgVtexProbe, kImgDxt5, 8, 10, 2, false},
        {ImgTgaWrite, ImgTgaProbe, kImgL8, 12, 14, 2, false},
        {ImgDdsWrite, ImgDdsProbe, kImgDxt1, 16, 12, 4, false},
        {ImgBmpWrite, ImgBmpProbe, kImgRgb888, 18, 22, 4, false},
        {ImgPsdWrite, ImgPsdProbe, kImgRgb888, 18, 14, 4, true},
    };
    for (const auto& [write, probe, format, widthAt, heightAt, bytes, isHighFirst] : cases)
        for (uint32_t side : {0u, 0xFFFFu, 0x80000000u}) {
            TestImage image(format, {4, 4}, 1);
            Array<uint8_t> file;
            ASSERT_TRUE(write(image, file));
            for (uint32_t at : {widthAt, heightAt}) {
                uint32_t value = isHighFirst ? __builtin_bswap32(side) : side;
                std::memcpy(file.Data() + at, &value, bytes);
            }
            ImgFileInfo info;
            EXPECT_FALSE(probe(Bytes(file), info)) << "format " << format << " side " << side;
        }
}

TEST(ImgTga, WritesRunsAndFooter) {
    TestImage image(kImgArgb8888, {2, 2}, 1);
    std::fill_n(&image.At(0, 0), 4, 0x40302010);
    Array<uint8_t> file;
    ASSERT_TRUE(ImgTgaWrite(image, file));
    uint8_t expected[] = {0,   0,    10,   0,    0,    0,    0,   0,   0,   0,   0,   0,   2,   0,   2,   0,   32,
                          8,   0x83, 0x10, 0x20, 0x30, 0x40, 0,   0,   0,   0,   0,   0,   0,   0,   'T', 'R', 'U',
                          'E', 'V',  'I',  'S',  'I',  'O',  'N', '-', 'X', 'F', 'I', 'L', 'E', '.', 0};
    EXPECT_EQ(std::vector<uint8_t>(file.begin(), file.end()), std::vector<uint8_t>(expected, std::end(expected)));
}

TEST(ImgTga, ReadsRowsFromAnySide) {
    TestImage image(kImgRgb555, {2, 2}, 1);
    uint8_t file[] = {0, 0, 2, 0, 0, 0, 0, 0, 0, 0, 0, 0, 2, 0, 2, 0, 16, 0, 1, 0, 2, 0, 3, 0, 4, 0};
    for (auto [descriptor, expected] :
         {std::pair{0x00, std::array<uint16_t, 4>{3, 4, 1, 2}}, std::pair{0x20, std::array<uint16_t, 4>{1, 2, 3, 4}},
          std::pair{0x30, std::array<uint16_t, 4>{2, 1, 4, 3}}}) {
        file[17] = uint8_t(descriptor);
        ImgFileInfo info;
        ASSERT_TRUE(ImgTgaProbe(file, info));
        EXPECT_EQ(info.format, kImgRgb555);
        ASSERT_TRUE(ImgTgaRead(file, image));
        EXPECT_EQ(std::memcmp(image.levels[0], expected.data(), 8), 0) << descriptor;
    }
}

TEST(ImgBmp, DecodesRunLengthsRowByRow) {
    struct {
        std::vector<uint8_t> coded;
        std::string rows;  // the pixels as digits, the bottom row first; 9 stands for 255
    } cases[] = {
        {{3, 1, 0, 0, 6, 2, 0, 0, 1, 3, 0, 1}, "1119 2222 3999"},  // short and long rows
        {{0, 0, 4, 1, 0, 0, 4, 2, 0, 0}, "9999 1111 2222"},        // an empty row
        {{1, 1, 0, 2, 2, 1, 1, 4, 0, 1}, "1000 0004 9999"},        // a jump leaves zeros
        {{0, 3, 1, 2, 3, 0, 0, 6, 4, 5, 6, 7, 8, 8, 0, 1}, "1234 9999 9999"},
        {{0, 2, 255, 255, 1, 1}, "0000 0000 0000"},  // a jump too far
        // After a full row, a jump by 0 stays at the row's end. So the next two pixels are lost.
        {{4, 1, 0, 2, 0, 0, 2, 2, 0, 0, 4, 3, 0, 1}, "1111 3333 9999"},
        {{2, 1}, "1199 9999 9999"},  // data that ends early
    };
    for (const auto& [coded, rows] : cases) {
        TestImage image(kImgP8, {4, 3}, 1);
        std::fill_n(image.palette, 256, 0xFF000000);
        Array<uint8_t> file;
        ASSERT_TRUE(ImgBmpWrite(image, file));
        file.SetCount(1080);
        file.Append(coded.data(), uint32_t(coded.size()));
        Set(file, 2, file.Count());
        Set(file, 30, 1u);
        Set(file, 34, 0u);
        ASSERT_TRUE(ImgBmpRead(Bytes(file), image));
        std::string result;
        for (int y = 2; y >= 0; --y) {
            for (int x = 0; x < 4; ++x) {
                uint8_t value = image.levels[0][y * 4 + x];
                result += char(value == 255 ? '9' : '0' + value);
            }
            if (y) result += ' ';
        }
        EXPECT_EQ(result, rows);
    }
}

TEST(ImgBmp, ReadsOtherForms) {
    TestImage image(kImgRgb888, {1, 2}, 1);
    image.levels[0][0] = 1;
    Array<uint8_t> file;
    ASSERT_TRUE(ImgBmpWrite(image, file));
    Set(file, 22, -2);  // the top row first
    ASSERT_TRUE(ImgBmpRead(Bytes(file), image));
    EXPECT_EQ(image.levels[0][0], 0);
    EXPECT_EQ(image.levels[0][3], 1);

    Set(file, 28, uint16_t(32));  // four bytes per pixel, without masks
    ImgFileInfo info;
    ASSERT_TRUE(ImgBmpProbe(Bytes(file), info));
    EXPECT_EQ(info.format, kImgRgb888);
    for (auto [at, value] : {std::pair{28, 4}, std::pair{30, 2}, std::pair{30, 1}, std::pair{18, -1}}) {
        Array<uint8_t> broken = file;
        Set(broken, uint32_t(at), uint16_t(value));
        if (at == 18) Set(broken, 20, uint16_t(value));
        EXPECT_FALSE(ImgBmpProbe(Bytes(broken), info)) << at;
    }
}

TEST(ImgDcx, RefusesPagesThatAreNoLevels) {
    TestImage dot(kImgL8, {1, 1}, 1);
    uint8_t* levels[20];
    std::fill_n(levels, 20, dot.levels[0]);
    Array<uint8_t> file;
    ASSERT_TRUE(ImgDcxWrite({kImgL8, {1, 1}, 20, levels}, file));
    ImgFileInfo info;
    EXPECT_FALSE(ImgDcxProbe(Bytes(file), info));
}

TEST(ImgPsd, ReadsWhatOthersWrite) {
    // Two grey channels with run lengths, of which only the first is read. A run length of 128 repeats the value 129
    // times.
    std::vector<uint8_t> file = {'8', 'B', 'P', 'S', 0, 1, 0, 0, 0,   0, 0, 0, 0,   2, 0,   0, 0,   2, 0, 0,
                                 0,   130, 0,   8,   0, 1, 0, 0, 0,   0, 0, 0, 0,   0, 0,   0, 0,   0, 0, 1,
                                 0,   4,   0,   2,   0, 2, 0, 2, 128, 7, 0, 9, 129, 8, 129, 1, 129, 1};
    ImgFileInfo info;
    ASSERT_TRUE(ImgPsdProbe(file, info));
    EXPECT_EQ(info.format, kImgL8);
    TestImage image(kImgL8, {130, 2}, 1);
    ASSERT_TRUE(ImgPsdRead(file, image));
    EXPECT_EQ(image.levels[0][128], 7);
    EXPECT_EQ(image.levels[0][129], 9);
    EXPECT_EQ(image.levels[0][130], 8);
    EXPECT_EQ(image.levels[0][259], 0);  // the rest of a short row
    file.resize(26);
    EXPECT_FALSE(ImgPsdProbe(file, info));
}

TEST(ImgDds, ReadsCutFilesAndCubes) {
    TestImage image(kImgDxt1, {256, 256});
    Array<uint8_t> file;
    ASSERT_TRUE(ImgDdsWrite(image, file));
    ImgFileInfo info;
    Set(file, 28, 0xFFFFFFFFu);
    ASSERT_TRUE(ImgDdsProbe(Bytes(file), info));
    EXPECT_EQ(info.levelCount, 9u);
    ASSERT_TRUE(ImgDdsProbe(Bytes(file).first(128 + 32768 + 8192 + 10), info));
    EXPECT_EQ(info.levelCount, 2u);
    EXPECT_FALSE(ImgDdsProbe(Bytes(file).first(128 + 32767), info));

    ImgView level = image;
    level.levelCount = 1;
    ASSERT_TRUE(ImgDdsWrite(level, file));
    EXPECT_EQ(file.Count(), 128u + 32768);
    EXPECT_EQ(ImgReadAt<uint32_t>(Bytes(file), 8), 0x81007u);
    EXPECT_EQ(ImgReadAt<uint32_t>(Bytes(file), 20), 32768u);
    EXPECT_EQ(ImgReadAt<uint32_t>(Bytes(file), 108), 0x1000u);

    TestImage small(kImgL8, {1, 1}, 1);
    ASSERT_TRUE(ImgDdsWrite(small, file));
    Set(file, 112, 0xFE00u);
    for (uint8_t face = 1; face < 6; ++face) file.Add(face);
    ASSERT_TRUE(ImgDdsProbe(Bytes(file), info));
    EXPECT_EQ(info.kind, kImgFileCube);
    ImgCube cube;
    for (ImgPicture& face : cube) face = ImgPicture(info.format, info.size);
    ASSERT_TRUE(ImgDdsReadCube(Bytes(file), cube));
    for (uint8_t face = 0; face < 6; ++face) EXPECT_EQ(cube[face].levels[0][0], face);
    EXPECT_FALSE(ImgDdsProbe(Bytes(file).first(file.Count() - 1), info));
    Set(file, 112, 0x7E00u);
    EXPECT_FALSE(ImgDdsProbe(Bytes(file), info));
}

TEST(ImgJpeg, TakesOnlyTheFormatOfScreenshots) {
    Array<uint8_t> file;
    EXPECT_TRUE(ImgJpegWrite(TestImage(kImgXrgb8888, {5, 3}, 1), file));
    constexpr uint8_t kThreeRowsOfFive[] = {0xFF, 0xC0, 0, 17, 8, 0, 3, 0, 5};
    EXPECT_FALSE(std::ranges::search(Bytes(file), kThreeRowsOfFive).empty());
    EXPECT_FALSE(ImgJpegWrite(TestImage(kImgArgb8888, {4, 4}, 1), file));
    EXPECT_FALSE(ImgJpegWrite(TestImage(kImgXrgb8888, {4, 4}), file));
}

}  // namespace
