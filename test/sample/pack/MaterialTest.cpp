#include <gtest/gtest.h>

#include <cstring>

#include "sample/pack/Material.h"
#include "sample/pack/Shader.h"

namespace {

TEST(Shader, HasTheWordsThatDevicesRead) {
    ShaderAssembler pixel(ShaderKind::kPixel, "1.1");
    pixel.Add("define half 0.5 0.5 0.5 1");
    pixel.Add("tex t0");
    pixel.Add("mad_x2_sat r0.rgb, -t0.a, BloomAmount, 1-v0");
    pixel.Add("+ mul r0.a, t0_bx2, half");
    const Shader shader = pixel.Finish();
    const std::vector<uint32_t> expected = {
        0xFFFF0101,                                                              // the version
        81,         0xA00F0000, 0x3F000000, 0x3F000000, 0x3F000000, 0x3F800000,  // the definition of c0
        66,         0xB00F0000,                                                  //
        4,          0x81170000, 0xB1FF0000, 0xA0E40001, 0x96E40000,              // constants follow, from c1 on
        0x40000005, 0x80080000, 0xB4E40000, 0xA0E40000, 0x0000FFFF,
    };
    EXPECT_EQ(shader.words, expected);
    ASSERT_EQ(shader.constants.size(), 1u);
    EXPECT_EQ(shader.constants[0].first, 1u);

    ShaderAssembler vertex(ShaderKind::kVertex, "1.1");
    vertex.Add("m4x4 oPos, position, grWorldViewProj");
    vertex.Add("mul oT1.xy, texcoord1, Scale[2].w");
    const Shader moved = vertex.Finish();
    EXPECT_EQ(moved.constants[0].count, 4u);
    EXPECT_EQ(moved.constants[1].first, 4u);
    EXPECT_EQ(moved.constants[1].count, 3u);
}

TEST(Material, SaysWhichLineMakesNoSense) {
    const struct {
        const char* source;
        const char* error;
    } cases[] = {
        {"", "there is nothing to draw with"},
        {"textures", "line 1: something is missing on this line"},
        {"textures 16", "line 1: the highest number here is 15"},
        {"cubes 0 32", "line 1: the highest number here is 15"},
        {"# fine\nstage modulate\nstage melt", "line 3: no such word here: melt"},
        {"stage modulate texture 0 color 5", "line 1: no such word here: 5"},
        {"pass", "line 1: a pass belongs to a technique"},
        {"technique high\npass\nmov r0, t0", "line 3: no such line: mov"},
        {"technique high\npass\npixel 3.0", "line 3: no such version: 3.0"},
        {"technique high\npass\npixel 1.1\nmove r0, t0", "line 4: no such instruction: move"},
        {"technique high\npass\npixel 1.1\nmov r0.q, t0", "line 4: no such component: q"},
        {"technique high\npass\npixel 1.1\ninclude part", "line 4: part, line 2: no such component: q"},
        {"technique high\npass\npixel 1.1\nrcp r0, t0", "no device accepts this shader"},
        {"technique high\npass\nvertex 1.1\nmov oPos, position", "a pass needs a pixel shader"},
    };
    for (const auto& test : cases) {
        try {
            MaterialCompile(test.source, [](const std::string&) { return "tex t0\nmov r0.q, t0"; });
            ADD_FAILURE() << test.source;
        } catch (const std::exception& error) {
            EXPECT_STREQ(error.what(), test.error);
        }
    }
}

}  // namespace
