#include "test/Engine/Dx/Bench.h"

namespace {

// Textures that a graphics layer of the test describes: 256 x 256, with all levels.
class Textures : public Bench {
protected:
    Textures() {
        s_flags.assign(64, 0);
        s_formats = {kImgArgb8888};
        device.layer.idMark = [](GrDeviceId, GrIdType, uint32_t) {};
        device.layer.textureExists = [](GrTextureId) { return true; };
        device.layer.textureGetKind = [](GrTextureId) { return GrTextureKind::kFlat; };
        device.layer.textureBlt = [](GrTextureId, uint32_t, const GrPixels&) {};
        device.layer.textureDescribe = [](GrTextureId id) { return GrTextureLayout{{256, 256}, 9, s_flags[id.value]}; };
        device.layer.textureGetFormat = [](GrTextureId, uint32_t attempt, ImgFormat& format, uint32_t& bits) {
            if (attempt >= s_formats.size()) return false;
            format = s_formats[attempt];
            bits = ImgFmtGetBitsPerPixel(format);
            return true;
        };
        DxAdapterGet(Dx9GetVersion(), 0, device.adapter);
        DxTextureRecreate(device);  // finds the formats
    }
    void Use(uint32_t id, float depth = 1) {
        const GrTextureId texture = {id};
        DxTextureSetStages(device, {&texture, 1}, depth);
        DxTextureResetStages(device);
    }
    uint32_t Detail(uint32_t id) { return device.textures.byId[id]->detail; }
    void EndFrame(uint64_t other = 0) {
        DxTextureBudget(device, other);
        device.textures.frameBytes = 0;
        ++device.frame;
    }

    static inline std::vector<uint32_t> s_flags;
    static inline std::vector<ImgFormat> s_formats;
};

TEST_F(Textures, TheFirstFormatThatTheDeviceTakesIsUsed) {
    s_formats = {kImgRgb888, kImgRgb565};
    Use(1);
    EXPECT_EQ(g_fake.Find("CreateTexture").back(), "CreateTexture 256x256 9 levels usage 0 format 23");
    s_flags[2] = kGrTextureIsTarget;
    s_formats = {kImgRgb565, kImgXrgb8888};
    Use(2);
    EXPECT_EQ(g_fake.Find("CreateTexture").back(), "CreateTexture 256x256 9 levels usage 1 format 22");
    s_formats = {kImgDxtA};  // nothing that it knows: a placeholder
    Use(3);
    EXPECT_EQ(g_fake.Find("CreateTexture").back(), "CreateTexture 4x4 1 levels usage 0 format 26");
}

// 600 MB, of which each texture with all its detail takes a third of a megabyte.
TEST_F(Textures, WhatIsFarLosesDetailFirstAndGetsItBackLater) {
    device.adapter.videoMemory = 600u << 20;
    const uint64_t nearlyAll = uint64_t{522} << 20;  // just within what textures may be reduced for
    auto useAll = [&] {
        for (uint32_t id = 1; id <= 6; ++id) Use(id, float(id));
    };
    auto reductions = [&] {
        uint32_t sum = 0;
        for (uint32_t id = 1; id <= 6; ++id) sum += Detail(id);
        return sum;
    };
    useAll();
    device.textures.frameBytes += 77u << 20;  // of others
    EndFrame(nearlyAll);
    EXPECT_EQ(Detail(6), 1u);
    EXPECT_EQ(Detail(1), 0u);
    EXPECT_EQ(reductions(), 4u);  // no more in one frame

    for (int frame = 0; frame < 600; ++frame) EndFrame();
    for (uint32_t left : {3u, 2u}) {
        useAll();
        EndFrame();
        EXPECT_EQ(reductions(), left);
    }
    EXPECT_EQ(Detail(6), 1u);
}

TEST_F(Textures, ThePlayersDetailAppliesToAllButSome) {
    s_flags[2] = kGrTextureHasFullDetail;
    s_flags[3] = kGrTextureIsFiner;
    Use(1), Use(2), Use(3);
    DxTextureSetDetail(device, 2);
    Use(4);
    EXPECT_EQ((std::vector{Detail(1), Detail(2), Detail(3), Detail(4)}), (std::vector{2u, 0u, 1u, 2u}));
    DxTextureSetDetail(device, 0);
    EXPECT_EQ(Detail(1), 0u);
}

}  // namespace
