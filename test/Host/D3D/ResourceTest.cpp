#include <malloc.h>

#include "test/Host/D3D/Studio.h"

extern "C" [[gnu::weak]] size_t __sanitizer_get_current_allocated_bytes();

namespace {

size_t BytesInUse() {
    return __sanitizer_get_current_allocated_bytes ? __sanitizer_get_current_allocated_bytes()
                                                   : mallinfo2().uordblks + mallinfo2().hblkhd;
}

// Writes one pixel into every level and marks it as changed, as the game does when it updates a part of a texture.
void ChangePixel(IDirect3DTexture& texture, uint32_t levels, int32_t x, int32_t y, uint32_t color) {
    for (uint32_t level = 0; level < levels; ++level) {
        D3DLockedRect locked;
        ASSERT_EQ(texture.LockRect(0, level, locked, D3DLOCK_NO_DIRTY_UPDATE), D3D_OK);
        std::memcpy(locked.bits + (y >> level) * locked.pitch + (x >> level) * 4, &color, 4);
        texture.UnlockRect(0, level);
    }
    ASSERT_EQ(texture.AddDirtyRect({x, y, x + 1, y + 1}), D3D_OK);
}

class Gallery : public Studio {
public:
    Gallery() : Studio(8, 8) {
        device->SetTextureStageState(0, D3DTSS_COLOROP, D3DTOP_SELECTARG1);
        device->SetSamplerState(0, D3DSAMP_MIPFILTER, D3DTEXF_POINT);
    }
    std::vector<uint32_t> Show(IDirect3DTexture& texture, float size = 8) {
        device->SetTexture(0, &texture);
        device->Clear(D3DCLEAR_TARGET | D3DCLEAR_ZBUFFER, 0);
        DrawRectangle(0, 0, size, size, 0xFFFFFFFF, 0.5f, 0.01f);
        return Read();
    }
};

TEST(D3DTexture, ChangesInPartsOnEveryLevel) {
    Gallery gallery;
    IDirect3DTexture* made = nullptr;
    ASSERT_EQ(gallery.device->CreateTexture(8, 8, 0, 0, D3DFMT_A8R8G8B8, D3DPOOL_MANAGED, made), D3D_OK);
    D3DPtr<IDirect3DTexture> texture(made);
    for (uint32_t level = 0; level < 4; ++level) {
        D3DLockedRect locked;
        ASSERT_EQ(texture->LockRect(0, level, locked, 0), D3D_OK);
        std::memset(locked.bits, 0xFF, size_t(locked.pitch) * (8 >> level));
        texture->UnlockRect(0, level);
    }
    ChangePixel(*texture, 4, 5, 2, 0xFF0000FF);
    ChangePixel(*texture, 4, 0, 7, 0xFF00FF00);
    auto whole = gallery.Show(*texture);
    EXPECT_EQ(whole[2 * 8 + 5], 0xFF0000FF);
    EXPECT_EQ(whole[7 * 8], 0xFF00FF00);
    EXPECT_EQ(std::count(whole.begin(), whole.end(), 0xFFFFFFFF), 62);
    auto half = gallery.Show(*texture, 4);
    EXPECT_EQ(half[1 * 8 + 2], 0xFF0000FF);
    EXPECT_EQ(half[3 * 8], 0xFF00FF00);
    texture->SetLOD(3);  // the level with a single pixel
    EXPECT_EQ(gallery.Show(*texture)[4 * 8 + 4], 0xFF00FF00);
}

// Without a graphics card, the driver keeps textures in main memory. A copy of our own would double this.
TEST(D3DTexture, IsNotKeptASecondTime) {
    constexpr uint32_t kSide = 2048;
    constexpr size_t kSize = size_t(kSide) * kSide * 4;
    Gallery gallery;
    const size_t before = BytesInUse();
    IDirect3DTexture* made = nullptr;
    ASSERT_EQ(gallery.device->CreateTexture(kSide, kSide, 1, 0, D3DFMT_A8R8G8B8, D3DPOOL_MANAGED, made), D3D_OK);
    const D3DPtr<IDirect3DTexture> texture(made);
    D3DLockedRect locked;
    ASSERT_EQ(texture->LockRect(0, 0, locked, 0), D3D_OK);
    std::memset(locked.bits, 0xFF, kSize);
    texture->UnlockRect(0, 0);
    gallery.Show(*texture);
    EXPECT_LT(BytesInUse() - before, kSize * 3 / 2);
}

TEST(D3DTexture, ChangesCompressedPicturesByWholeBlocks) {
    Gallery gallery;
    IDirect3DTexture* made = nullptr;
    ASSERT_EQ(gallery.device->CreateTexture(8, 8, 0, 0, D3DFMT_DXT1, D3DPOOL_MANAGED, made), D3D_OK);
    D3DPtr<IDirect3DTexture> texture(made);
    constexpr uint8_t kRedBlock[] = {0x00, 0xF8, 0x00, 0xF8, 0, 0, 0, 0};
    for (uint32_t level = 0; level < 4; ++level) {
        D3DLockedRect locked;
        ASSERT_EQ(texture->LockRect(0, level, locked, D3DLOCK_NO_DIRTY_UPDATE), D3D_OK);
        std::memcpy(locked.bits + (level == 0 ? locked.pitch : 0), kRedBlock, sizeof kRedBlock);
        texture->UnlockRect(0, level);
    }
    texture->AddDirtyRect({1, 5, 3, 6});
    auto whole = gallery.Show(*texture);
    EXPECT_EQ(whole[4 * 8], 0xFFFF0000);
    EXPECT_EQ(whole[7 * 8 + 3], 0xFFFF0000);
    EXPECT_EQ(std::count(whole.begin(), whole.end(), 0xFFFF0000), 16);
    EXPECT_EQ(gallery.Show(*texture, 2)[0], 0xFFFF0000);

    D3DLockedRect locked;
    ASSERT_EQ(texture->LockRect(0, 0, locked, D3DLOCK_NO_DIRTY_UPDATE), D3D_OK);
    std::memcpy(locked.bits, kRedBlock, sizeof kRedBlock);
    texture->UnlockRect(0, 0);
    texture->AddDirtyRect({0, 0, INT32_MAX, INT32_MAX});
    whole = gallery.Show(*texture);
    EXPECT_EQ(std::count(whole.begin(), whole.end(), 0xFFFF0000), 32);
}

// The copy in memory is older than the texture. An update only replaces the part that has changed in the copy.
TEST(D3DTexture, TakesPartsFromMemory) {
    Gallery gallery;
    auto target = gallery.MakeTarget(8, 8);
    auto surface = gallery.GetSurface(*target);
    gallery.device->SetRenderTarget(surface.get());
    gallery.device->Clear(D3DCLEAR_TARGET, 0xFF654321);
    gallery.UseBackBuffer();
    IDirect3DTexture* made = nullptr;
    ASSERT_EQ(gallery.device->CreateTexture(8, 8, 1, 0, D3DFMT_A8R8G8B8, D3DPOOL_SYSTEMMEM, made), D3D_OK);
    D3DPtr<IDirect3DTexture> copy(made);
    EXPECT_EQ(gallery.device->GetRenderTargetData(surface.get(), gallery.GetSurface(*copy).get()), D3D_OK);
    gallery.device->SetRenderTarget(surface.get());
    gallery.device->Clear(D3DCLEAR_TARGET, 0xFF123456);
    gallery.UseBackBuffer();
    ChangePixel(*copy, 1, 3, 4, 0xFF0000FF);
    EXPECT_EQ(gallery.device->UpdateTexture(copy.get(), target.get()), D3D_OK);
    auto pixels = gallery.Read(*surface);
    EXPECT_EQ(pixels[4 * 8 + 3], 0xFF0000FF);
    EXPECT_EQ(std::count(pixels.begin(), pixels.end(), 0xFF123456), 63);
}

TEST(D3DTexture, ShowsTheFaceOfACubeThatIsLookedAt) {
    Gallery gallery;
    IDirect3DTexture* made = nullptr;
    ASSERT_EQ(gallery.device->CreateCubeTexture(4, 1, 0, D3DFMT_X8R8G8B8, D3DPOOL_MANAGED, made), D3D_OK);
    D3DPtr<IDirect3DTexture> cube(made);
    for (uint32_t face = 0; face < 6; ++face) {
        D3DLockedRect locked;
        ASSERT_EQ(cube->LockRect(face, 0, locked, 0), D3D_OK);
        for (uint32_t i = 0; i < 16; ++i) std::memcpy(locked.bits + i * 4, &face, 4);
        cube->UnlockRect(face, 0);
    }
    // clang-format off
    constexpr uint32_t kShader[] = {
        kVs11,
        kD3DOpDcl, Usage(D3DDECLUSAGE_POSITION), To(kInput, 0),
        kD3DOpMov, To(kRaster, 0), From(kInput, 0),
        kD3DOpMov, To(kTextureOut, 0), From(kConstant, 0),
        kEnd,
    };
    // clang-format on
    auto shader = gallery.MakeVertexShader(kShader);
    gallery.device->SetVertexShader(shader.get());
    for (uint32_t face = 0; face < 6; ++face) {
        float direction[4]{};
        direction[face / 2] = face % 2 ? -1.0f : 1.0f;
        gallery.device->SetVertexShaderConstantF(0, direction);
        EXPECT_EQ(gallery.Show(*cube)[9], 0xFF000000 | face);
    }
}

// The game resets the device when the player changes the window's size or the number of samples.
TEST(D3DDevice, KeepsTexturesAndShadersOverAReset) {
    Gallery gallery;
    auto texture = gallery.MakeTexture<uint32_t>(1, 1, D3DFMT_A8R8G8B8, {0xFF123456});
    gallery.Show(*texture);
    gallery.device->SetRenderState(D3DRS_COLORWRITEENABLE, 0);
    gallery.parameters.width = 16;
    EXPECT_EQ(gallery.device->Reset(gallery.parameters), D3D_OK);
    gallery.device->Clear(D3DCLEAR_TARGET | D3DCLEAR_ZBUFFER, 0);
    gallery.UsePlainShader();
    gallery.DrawRectangle(0, 0, 8, 8, 0xFF00FF00);  // no texture is bound any more
    auto pixels = gallery.Read();
    ASSERT_EQ(pixels.size(), 16u * 8);
    EXPECT_EQ(pixels[0], 0xFF00FF00);
    gallery.device->SetTexture(0, texture.get());
    gallery.device->SetTextureStageState(0, D3DTSS_COLOROP, D3DTOP_SELECTARG1);
    gallery.DrawRectangle(0, 0, 8, 8);
    EXPECT_EQ(gallery.Read()[0], 0xFF123456);
}

TEST(D3DDevice, ShowsNothingUntilAResetSucceeds) {
    Studio studio(8, 8);
    D3DPresentParameters tooLarge = studio.parameters;
    tooLarge.width = 1 << 30;
    EXPECT_TRUE(D3DFailed(studio.device->Reset(tooLarge)));
    EXPECT_EQ(studio.device->BeginScene(), D3DERR_DEVICELOST);
    EXPECT_EQ(studio.device->Present(), D3DERR_DEVICELOST);
    EXPECT_EQ(studio.device->Reset(studio.parameters), D3D_OK);
    EXPECT_EQ(studio.device->Present(), D3D_OK);
}

// The overlay's text has positions in pixels, whatever the viewport.
TEST(D3DDevice, DrawsVerticesThatAreInPixels) {
    Studio studio(16, 8);
    studio.device->SetVertexShader(nullptr);
    studio.device->SetFVF(D3DFVF_XYZRHW | D3DFVF_DIFFUSE);
    studio.device->SetViewport({4, 2, 12, 6});
    studio.device->Clear(D3DCLEAR_TARGET | D3DCLEAR_ZBUFFER, 0);
    struct Corner {
        float x, y, z, w;
        D3DColor color;
    };
    const Corner line[] = {{5, 3, 0, 1, 0xFF0000FF}, {9, 3, 0, 1, 0xFF0000FF}, {9, 6, 0, 1, 0xFF0000FF}};
    EXPECT_EQ(studio.device->DrawPrimitiveUP(D3DPT_LINESTRIP, 2, line, sizeof(Corner)), D3D_OK);
    auto pixels = studio.Read();
    for (int at : {3 * 16 + 5, 3 * 16 + 8, 4 * 16 + 9, 5 * 16 + 9}) EXPECT_EQ(pixels[at], 0xFF0000FF) << at;
    EXPECT_EQ(std::count(pixels.begin(), pixels.end(), 0xFF0000FF), 7);
}

// The player's brightness applies only to the full screen, even if a smaller picture is stretched over it.
TEST(D3DDevice, BrightensTheFullScreen) {
    Studio studio(8, 8);
    D3DGammaRamp ramp;
    for (int i = 0; i < 256; ++i) {
        ramp.red[i] = ramp.blue[i] = uint16_t(i * 257);
        ramp.green[i] = uint16_t(0xFFFF - i * 257);
    }
    studio.device->SetGammaRamp(ramp);
    studio.parameters.width = studio.parameters.height = 4;
    for (bool isWindowed : {true, false}) {
        studio.parameters.windowed = isWindowed;
        studio.device->Reset(studio.parameters);
        studio.device->Clear(D3DCLEAR_TARGET, 0xFF102030);
        studio.device->Present();
        for (int at : {0, 7}) EXPECT_EQ(ReadWindow(at, at), isWindowed ? 0xFF102030 : 0xFF10DF30);
    }
}

// With anisotropic filtering in software, a single frame with a view along a road could take a minute.
TEST(D3DDevice, IsAskedForNoFilteringAtFlatAnglesInSoftware) {
    setenv("SDL_VIDEODRIVER", "offscreen", 0);
    setenv("LIBGL_ALWAYS_SOFTWARE", "1", 1);
    const D3DPtr<IDirect3D9> direct3D(Direct3DCreate9());
    D3DCaps caps{};
    EXPECT_EQ(direct3D->GetDeviceCaps(0, caps), D3D_OK);
    EXPECT_EQ(caps.maxAnisotropy, 1u);
}

}  // namespace
