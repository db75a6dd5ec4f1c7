#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "Engine/Image/Image.h"
#include "sample/pack/Picture.h"

namespace {

namespace fs = std::filesystem;

class Picture : public ::testing::Test {
protected:
    Picture() {
        fs::create_directory(m_folder);
        std::ofstream(m_folder / "colors") << "# Names\nred FF0000\npale red/50\n";
    }
    ~Picture() override { fs::remove_all(m_folder); }

    std::string Compile(const std::string& source) const {
        const fs::path path = m_folder / "1.picture";
        std::ofstream(path) << source;
        return PictureCompile(path);
    }

    struct Point {
        uint32_t x, y, color;  // x and y are in pixels; colour 0: clear
    };
    void Expect(const std::string& source, std::initializer_list<Point> points) const {
        const std::string file = Compile(source);
        const ImgBytes bytes = {reinterpret_cast<const uint8_t*>(file.data()), file.size()};
        ImgFileInfo info;
        ASSERT_TRUE(ImgTgaProbe(bytes, info));
        ASSERT_EQ(info.size.width, 16u);
        ImgPicture picture(info.format, info.size, 1);
        ASSERT_TRUE(ImgTgaRead(bytes, picture));
        for (const Point& point : points) {
            const uint32_t seen = reinterpret_cast<const uint32_t*>(picture.levels[0])[point.y * 16 + point.x];
            EXPECT_EQ(point.color ? seen : seen >> 24, point.color) << point.x << ", " << point.y;
        }
    }

    const fs::path m_folder = fs::temp_directory_path() / ("picture." + std::to_string(getpid()));
};

TEST_F(Picture, DrawsShapesOverEachOther) {
    Expect(
        "size 8 4\nplate 0 0 4 4 0 0000FF  # left\nline 1 pale 0 0.5 8 0.5\nat 6 0\n"
        "arc 2 red 0 2 1 0 90\n",
        {{2, 5, 0xFF0000FF}, {2, 0, 0xFF800080}, {9, 0, 0x80FF0000}, {9, 5, 0}, {13, 5, 0xFFFF0000}, {10, 5, 0}});
}

TEST_F(Picture, DrawsLandscapes) {
    Expect("size 8 8\nland red 0000FF 6 0 0 0 2 8 2\n",
           {{7, 3, 0}, {7, 4, 0xFFEF0010}, {7, 11, 0xFF1000EF}, {7, 12, 0}});
    Expect("size 8 8\nglow red 4 4 4 2\n", {{7, 3, 0}, {7, 7, 0xF1FF0000}, {3, 7, 0x63FF0000}, {0, 0, 0}});
}

TEST_F(Picture, SaysWhichLineMakesNoSense) {
    const struct {
        const char* source;
        const char* error;
    } cases[] = {
        {"", "it has no size"},
        {"plate 0 0 1 1 0 red", "line 1: the size comes first, and once"},
        {"size 99999 8", "line 1: no such size"},
        {"size 8 8\nplate 0 0 1 1 0 blue", "line 2: no such colour: blue"},
        {"size 8 8\nplate 0 0 1 1 0 FF0000/half", "line 2: no such number"},
        {"color sky sky/50\nsize 8 8\nplate 0 0 1 1 0 sky", "line 3: this colour's name stands for itself: sky/50"},
        {"size 8 8\nline 1 red 0 0", "line 2: a line needs two points"},
        {"size 8 8\nrim 0 0 4 4 1 red red", "line 2: too much on this line: red"},
        {"size 8 8\ncircle 1", "line 2: no such line: circle"},
        {"size 8 8\ncourses 1e9 1 0 red red", "line 2: a picture can't show that many stones"},
        {"size 8 8\nstars red 4000000000 0 0 8 8", "line 2: a picture can't show that many stars"},
        {"size 8 8\nland red red 8 0 0 0 2", "line 2: a line needs two points"},
        {"size 8 8\nland red red 8 0 0 8 2 0 2", "line 2: a skyline goes from left to right"},
        {"size 8 8\nland red red 8 0 0 0 2 1e9 2", "line 2: a skyline goes from left to right"},
        {"size 12 8\npacked", "this picture's sides have to be powers of two, such as 64"},
    };
    for (const auto& [source, error] : cases) try {
            Compile(source);
            ADD_FAILURE() << source;
        } catch (const std::exception& found) {
            EXPECT_STREQ(found.what(), error);
        }
}

}  // namespace
