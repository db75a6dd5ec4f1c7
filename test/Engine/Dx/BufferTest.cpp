#include <cmath>
#include <cstring>

#include "test/Engine/Dx9/Stage9.h"

namespace {

class Buffers : public Bench {
protected:
    DxBufferAlloc& Vertices(uint32_t stride, uint32_t count, bool isPerFrame = false) {
        return *DxBufferAllocVertices(device, D3DFVF_XYZ, stride, count, isPerFrame);
    }
    void EndFrames(uint32_t count) {
        while (count--) DxBufferEndFrame(device);
    }
};

TEST_F(Buffers, SmallOnesShareABufferAndKeepTheirStride) {
    DxBufferAlloc &first = Vertices(20, 5), &second = Vertices(24, 10), &perFrame = Vertices(24, 10, true);
    EXPECT_EQ(second.owner, first.owner);
    EXPECT_EQ(second.offset, 120u);
    EXPECT_EQ(DxBufferGetRange(second).first, 5u);
    EXPECT_NE(perFrame.owner, first.owner);
    EXPECT_EQ(Vertices(1, 174'761).owner->size, 262'144u);
    EXPECT_EQ(Vertices(1, 174'762).owner->size, 174'762u);
}

TEST_F(Buffers, AFrameDiscardsThePreviousContentOnce) {
    DxBufferAlloc *first = &Vertices(12, 10, true), *second = &Vertices(12, 10, true), *kept = &Vertices(12, 10);
    for (DxBufferAlloc* alloc : {first, second, kept}) DxBufferLock(device, *alloc);
    EXPECT_EQ(g_fake.Find("Lock"),
              (std::vector<std::string>{"Lock 0 120 2800", "Lock 120 120 1800", "Lock 0 120 1800"}));
    EndFrames(1);
    EXPECT_EQ(Vertices(12, 10, true).offset, 0u);
}

TEST_F(Buffers, IdleAndFragmentedBuffersAreReleased) {
    DxBufferAlloc &large = Vertices(100, 1'400), &small = Vertices(100, 600);  // 140,000 and 60,000 bytes
    DxBufferBindVertices(device, small);
    DxBufferReleaseAfterFrame(device, large);
    EndFrames(1);
    EXPECT_EQ(small.owner, nullptr);  // the vertices have to be written again

    DxBufferAlloc& other = Vertices(100, 10);
    DxBufferBindVertices(device, other);
    EndFrames(601);
    EXPECT_NE(other.owner, nullptr);
    EndFrames(1);
    EXPECT_EQ(other.owner, nullptr);
}

TEST_F(Stage, AGeosetWithoutMemoryIsDrawnInTheNextFrame) {
    HGrModel model = Model(Triangle(), Plain());
    GrDeviceClear(device, kGrClearColor, 0);
    GrDeviceFlush(device);
    g_fake.refusedBuffers = 3;  // every attempt to make the block fails
    Render({model});
    EXPECT_EQ(g_fake.Count("Draw"), 0u);
    Render({model});
    EXPECT_EQ(g_fake.Count("DrawIndexed"), 1u);
}

TEST_F(Stage, VerticesGetTheFieldsThatTheirMaterialNeeds) {
    HGrGeoset geoset = Triangle(kGrFvfPosition);
    Render({Model(geoset, Plain(0))});
    EXPECT_EQ(g_fake.Find("SetFVF").back(), "SetFVF 2");
    Render({Model(geoset, Plain(kGrInputLightColor))});
    EXPECT_EQ(g_fake.Find("SetFVF").back(), "SetFVF 12");
}

TEST_F(Stage, TrianglesWithoutADepthAreStillDrawn) {
    std::vector<Vec3> vertices(600);
    std::vector<uint16_t> indices;
    for (uint16_t i = 0; i < 600; ++i) {
        vertices[i] = {0, 0, float(i * 7 % 100 + 5)};
        indices.push_back(i);
    }
    vertices[300].z = NAN;
    HGrGeoset geoset = Keep(GrGeosetCreate(kGrFvfPosition, 600, vertices.data(), indices));
    const GrDeviceStage state = {nullptr, kGrInputTintColor, 0, 0};
    const GrMaterialPass pass = {7, {&state, 1}};
    HGrMaterial material = Keep(GrMaterialCreateWithStates({&pass, 1}, kGrMaterialSortsByNearest));
    Render({Model(geoset, material)});
    ASSERT_EQ(g_fake.Count("DrawIndexed"), 1u);
    std::vector<uint16_t> drawn(indices.size());
    ASSERT_EQ(g_fake.written[0].size(), drawn.size() * sizeof(uint16_t));
    std::memcpy(drawn.data(), g_fake.written[0].data(), g_fake.written[0].size());
    EXPECT_EQ(drawn.back(), 302u);  // the triangle without a depth comes last
    EXPECT_TRUE(std::ranges::is_permutation(drawn, indices));
}

TEST_F(Stage, AGeosetThatReusesAnIdHasItsOwnFormat) {
    const HGrMaterial material = Plain(0);
    const HGrModel first = Model(Triangle(kGrFvfPosition), material);
    GrDeviceClear(device, kGrClearColor, 0);
    GrDeviceFlush(device);
    g_fake.refusedBuffers = 3;  // the device never gets the first geoset's vertices
    Render({first});
    GrDeviceEndFrame(device);
    for (int modelAndGeoset = 0; modelAndGeoset < 2; ++modelAndGeoset, handles.pop_back()) HandleClose(handles.back());
    Render({Model(Triangle(kGrFvfPosition | kGrFvfTexture0), material)});
    EXPECT_EQ(g_fake.Find("SetFVF").back(), "SetFVF 102");
}

}  // namespace
