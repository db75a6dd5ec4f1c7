#include "test/Engine/Dx/Textures.h"
#include "test/Engine/Dx9/Stage9.h"

namespace {

using Textures = TexturesOn<Bench>;

TEST_F(Textures, TheFirstFormatThatTheDeviceTakesIsUsed) {
    s_formats = {kImgRgb888, kImgRgb565};
    Use(1);
    EXPECT_EQ(g_fake.Find("CreateTexture").back(), "CreateTexture 256x256 9 levels usage 0 format 23");
    s_flags[2] = kGrTextureIsTarget;
    s_formats = {kImgRgb565, kImgXrgb8888};
    Use(2);
    EXPECT_EQ(g_fake.Find("CreateTexture").back(), "CreateTexture 256x256 9 levels usage 1 format 22");
    s_formats = {kImgDxtA};  // no format that the device supports: a placeholder
    Use(3);
    EXPECT_EQ(g_fake.Find("CreateTexture").back(), "CreateTexture 4x4 1 levels usage 0 format 26");
}

// Describing a texture may load it, and then all devices that hold the texture drop it.
TEST_F(Textures, AreHeldOnlyAfterTheyWereDescribed) {
    static std::string s_calls;
    s_calls.clear();
    device.layer.idMarkCopied = [](GrDeviceId, GrIdType, uint32_t) { s_calls += "hold "; };
    device.layer.textureDescribe = [](GrTextureId) {
        s_calls += "describe ";
        return GrTextureLayout{{256, 256}, 9, 0};
    };
    Use(1);
    EXPECT_EQ(s_calls, "describe hold ");
}

// The card has 600 MB. A texture in full detail takes a third of a megabyte.
TEST_F(Textures, FarTexturesLoseDetailFirstAndGetItBackLater) {
    device.adapter.videoMemory = 600u << 20;
    // The device reduces textures only while everything else needs less than 7/8 of the card's memory. `nearlyAll` is
    // just below this limit.
    const uint64_t nearlyAll = uint64_t{522} << 20;
    auto useAll = [&] {
        for (uint32_t id = 1; id <= 6; ++id) Use(id, float(id));
    };
    auto reductions = [&] {
        uint32_t sum = 0;
        for (uint32_t id = 1; id <= 6; ++id) sum += SkippedLevels(id);
        return sum;
    };
    useAll();
    device.textures.frameBytes += 77u << 20;  // the memory that other textures take
    EndFrame(nearlyAll);
    EXPECT_EQ(SkippedLevels(6), 1u);
    EXPECT_EQ(SkippedLevels(1), 0u);
    EXPECT_EQ(reductions(), 4u);  // at most four per frame

    for (int frame = 0; frame < 600; ++frame) EndFrame();
    for (uint32_t left : {3u, 2u}) {
        useAll();
        EndFrame();
        EXPECT_EQ(reductions(), left);
    }
    EXPECT_EQ(SkippedLevels(6), 1u);
}

TEST_F(Textures, ThePlayersDetailSettingHasExceptions) {
    s_flags[2] = kGrTextureHasFullDetail;
    s_flags[3] = kGrTextureIsFiner;
    Use(1);
    Use(2);
    Use(3);
    DxTextureSetDetail(device, 2);
    Use(4);
    EXPECT_EQ((std::vector{SkippedLevels(1), SkippedLevels(2), SkippedLevels(3), SkippedLevels(4)}),
              (std::vector{2u, 0u, 1u, 2u}));
    DxTextureSetDetail(device, 0);
    EXPECT_EQ(SkippedLevels(1), 0u);
}

}  // namespace
