#include "Engine/Dx/DxTex.h"

#include <algorithm>
#include <limits>

#include "Base/rtl/Assign.h"
#include "Base/rtl/Log.h"
#include "Engine/Dx/DxDev.h"

namespace {

// Direct3D's name for each ImgFormat.
constexpr D3DFormat kFormats[] = {
    D3DFMT_A8R8G8B8, D3DFMT_X8R8G8B8, D3DFMT_A4R4G4B4, D3DFMT_A1R5G5B5, D3DFMT_R8G8B8,  D3DFMT_R5G6B5,
    D3DFMT_X1R5G5B5, D3DFMT_R32F,     D3DFMT_A8L8,     D3DFMT_A4L4,     D3DFMT_UNKNOWN, D3DFMT_L8,
    D3DFMT_A8,       D3DFMT_UNKNOWN,  D3DFMT_V8U8,     D3DFMT_DXT1,     D3DFMT_DXT2,    D3DFMT_DXT3,
    D3DFMT_DXT4,     D3DFMT_DXT5,     D3DFMT_UNKNOWN,  D3DFMT_DXT5,     D3DFMT_DXT5,    D3DFMT_UNKNOWN,
};
static_assert(std::size(kFormats) == kImgNoFormat + 1);

constexpr uint32_t Bit(ImgFormat format) { return 1u << format; }
constexpr uint32_t kWithAlpha = Bit(kImgArgb8888) | Bit(kImgArgb4444) | Bit(kImgArgb1555) | Bit(kImgAl88) |
                                Bit(kImgAl44) | Bit(kImgA8) | Bit(kImgDxt1) | Bit(kImgDxt2) | Bit(kImgDxt3) |
                                Bit(kImgDxt4) | Bit(kImgDxt5) | Bit(kImgDxtA);
constexpr uint32_t kTrueColor = Bit(kImgArgb8888) | Bit(kImgXrgb8888) | Bit(kImgRgb888);

constexpr uint32_t kFaces = 6;

bool IsTarget(const DxTexture& texture) { return texture.flags & kGrTextureIsTarget; }

// Whether the texture omits more levels than the player's setting says.
bool IsReduced(const DxTextures& textures, const DxTexture& texture) {
    return texture.skippedLevels > textures.skippedLevels;
}

// Returns the size of the levels that are left without the `skipped` largest. A cube counts like one face.
uint32_t BytesAt(const DxTexture& texture, uint32_t skipped) {
    if (texture.levels == 1) skipped = 0;
    uint32_t width = std::max(texture.size.width >> skipped, 1u), height = std::max(texture.size.height >> skipped, 1u);
    uint32_t bytes = uint32_t(uint64_t{width} * height * texture.bitsPerPixel / 8);
    // All smaller levels together need a third of the largest.
    return texture.levels > 1 ? uint32_t(uint64_t{bytes} * 4 / 3) : bytes;
}

void FindFormats(DxDevice& device) {
    DxTextures& textures = device.textures;
    uint32_t& caps = device.adapter.caps;
    caps &= ~(kDxRenderTargets | kDxRenderTargetsWithAlpha);
    textures.formats = textures.targetFormats = 0;
    IDirect3D& direct3D = *device.backEnd.direct3D;
    const bool hasFloats = device.backEnd.version == 9;
    auto isOffered = [&](D3DResult result) {
        if (result != D3DERR_NOTAVAILABLE) DxAssertOk(result);
        return result == D3D_OK;
    };
    for (uint32_t i = 0; i < kImgNoFormat; ++i) {
        const D3DFormat format = kFormats[i];
        if (format == D3DFMT_UNKNOWN || (format == D3DFMT_R32F && !hasFloats)) continue;
        if (kTrueColor >> i & 1 && device.adapter.quirks & kDxNoTrueColorTextures) continue;
        if (isOffered(direct3D.CheckDeviceFormat(device.adapter.ordinal, 0, format))) textures.formats |= 1u << i;
        if (device.adapter.quirks & kDxNoTargetFormats) continue;
        if (!isOffered(direct3D.CheckDeviceFormat(device.adapter.ordinal, D3DUSAGE_RENDERTARGET, format)) ||
            !isOffered(direct3D.CheckDepthStencilMatch(device.adapter.ordinal, format, device.depthFormat)))
            continue;
        textures.targetFormats |= 1u << i;
        caps |= kDxRenderTargets;
        if (kWithAlpha >> i & 1) caps |= kDxRenderTargetsWithAlpha;
    }
}

DxTexture* Find(const DxDevice& device, GrTextureId id) {
    const auto& table = device.textures.byId;
    return id.value < table.Count() ? table[id.value].get() : nullptr;
}

// With Direct3D 8, a render target without alpha must have the back buffer's format.
bool SuitsScreen(const DxDevice& device, const DxTexture& texture, ImgFormat wanted, ImgFormat format) {
    return device.backEnd.version == 9 || !IsTarget(texture) || kWithAlpha >> wanted & 1 ||
           kFormats[format] == device.backBuffer.format;
}

void ChooseFormat(DxDevice& device, DxTexture& texture) {
    const DxTextures& textures = device.textures;
    const uint32_t accepted = IsTarget(texture) ? textures.targetFormats : textures.formats;
    bool avoidsDxt1 = texture.flags & kGrTextureAvoidsDxt1 && device.adapter.quirks & kDxBadDxt1Alpha;
    ImgFormat wanted = kImgNoFormat;  // the texture's own format, which is tried first
    for (uint32_t attempt = 0;; ++attempt) {
        ImgFormat format;
        uint32_t bits;
        if (!device.layer.textureGetFormat(texture.id, attempt, format, bits) || format >= kImgNoFormat) return;
        if (attempt == 0) wanted = format;
        if (!(accepted & Bit(format)) || (format == kImgDxt1 && avoidsDxt1)) continue;
        if (!SuitsScreen(device, texture, wanted, format)) continue;
        texture.format = format;
        texture.bitsPerPixel = bits;
        return;
    }
}

D3DPtr<IDirect3DTexture> CreateObject(DxDevice& device, const DxTexture& texture, D3DPool pool) {
    const uint32_t usage = pool == D3DPOOL_DEFAULT ? D3DUSAGE_RENDERTARGET : 0u;  // no other textures use this pool
    const D3DFormat format = kFormats[texture.format];
    auto [width, height] = texture.size;
    IDirect3DTexture* made = nullptr;
    D3DResult result = texture.kind == GrTextureKind::kCube
                           ? device.direct3D->CreateCubeTexture(width, texture.levels, usage, format, pool, made)
                           : device.direct3D->CreateTexture(width, height, texture.levels, usage, format, pool, made);
    return D3DPtr<IDirect3DTexture>(D3DFailed(result) ? nullptr : made);
}

D3DPtr<IDirect3DSurface> SurfaceOf(IDirect3DTexture& object) {
    IDirect3DSurface* level = nullptr;
    DxAssertOk(object.GetSurfaceLevel(0, level));
    return D3DPtr<IDirect3DSurface>(level);
}

// Creates a few transparent pixels, in place of a texture that the device can't show.
void CreatePlaceholder(DxDevice& device, DxTexture& texture) {
    texture.flags &= ~uint32_t(kGrTextureIsTarget);  // nothing can be drawn into the placeholder
    DxTexture small{.id = texture.id, .kind = texture.kind, .size = {4, 4}, .levels = 1, .format = kImgArgb4444};
    texture.object = CreateObject(device, small, D3DPOOL_MANAGED);
}

void Fill(DxDevice& device, DxTexture& texture) {
    const bool isCube = texture.kind == GrTextureKind::kCube;
    const uint32_t faceCount = isCube ? kFaces : 1;
    for (uint32_t face = 0; face < faceCount; ++face)
        for (uint32_t level = 0; level < texture.levels; ++level) {
            D3DLockedRect locked;
            if (D3DFailed(texture.object->LockRect(face, level, locked, 0))) continue;
            const GrPixels to = {locked.bits, texture.format, ImgCalcLevelSize(texture.size, level),
                                 uint32_t(locked.pitch)};
            if (isCube)
                device.layer.textureReadCube(texture.id, face, level, to);
            else
                device.layer.textureRead(texture.id, level, to);
            texture.object->UnlockRect(face, level);
        }
    if (texture.flags & kGrTextureIsDiscardable) device.layer.textureDiscardImages(texture.id);
}

bool CanLoseDetail(const DxTexture& texture) {
    constexpr uint32_t kSmallest = 4;  // a single block of the DXT formats
    return texture.object && !IsTarget(texture) && !(texture.flags & kGrTextureHasFullDetail) &&
           (texture.size.width > kSmallest || texture.size.height > kSmallest);
}
// How many of this texture's levels the player's setting omits.
uint32_t LevelsToSkip(const DxDevice& device, const DxTexture& texture) {
    uint32_t skipped = device.textures.skippedLevels;
    if (skipped && texture.flags & kGrTextureIsFiner) --skipped;
    return std::min(skipped, texture.levels - 1);
}

bool SkipLevels(DxDevice& device, DxTexture& texture, uint32_t skipped) {
    skipped = std::min(skipped, texture.levels - 1);
    if (!CanLoseDetail(texture) || skipped == texture.skippedLevels) return false;
    DxTextures& textures = device.textures;
    if (IsReduced(textures, texture)) --textures.reducedCount;
    texture.skippedLevels = skipped;
    if (IsReduced(textures, texture)) ++textures.reducedCount;
    texture.object->SetLOD(skipped);
    texture.bytes = BytesAt(texture, skipped);
    return true;
}

void MakeRoom(DxDevice& device) {
    device.direct3D->EvictManagedResources();
    if (device.batchView.isInBatch) return;
    DxBufferDestroyAll(device);
    if (device.backEnd.version == 8) device.ReleaseMaterialsAndShaders();
}

DxTexture& Create(DxDevice& device, GrTextureId id) {
    DxTextures& textures = device.textures;
    EdCheck(!Find(device, id));
    auto owned = std::make_unique<DxTexture>();
    DxTexture& texture = *owned;
    const GrTextureLayout layout = device.layer.textureDescribe(id);
    texture.id = id;
    texture.kind = device.layer.textureGetKind(id);
    texture.flags = layout.flags;
    texture.size = layout.size;
    texture.levels = std::max(layout.levels, 1u);
    texture.depth = std::numeric_limits<float>::infinity();
    if (texture.kind == GrTextureKind::kCube && !(device.adapter.caps & kDxCubeMipLevels)) texture.levels = 1;

    ChooseFormat(device, texture);
    if (texture.format == kImgNoFormat) {
        CreatePlaceholder(device, texture);
    } else if (IsTarget(texture)) {
        // With Direct3D 8, memory is freed before the texture is created; with Direct3D 9, only if the first attempt
        // fails.
        if (device.backEnd.version == 9) texture.object = CreateObject(device, texture, D3DPOOL_DEFAULT);
        if (!texture.object) {
            MakeRoom(device);
            texture.object = CreateObject(device, texture, D3DPOOL_DEFAULT);
        }
    } else {
        texture.object = CreateObject(device, texture, D3DPOOL_MANAGED);
        if (texture.object) {
            if (texture.flags & kGrTextureHasDepth) {  // here, where no texture is a target, it means: important
                texture.object->SetPriority(1);
                texture.object->PreLoad();
            }
            SkipLevels(device, texture, LevelsToSkip(device, texture));
            Fill(device, texture);
        }
    }
    texture.bytes = texture.object ? BytesAt(texture, texture.skippedLevels) : 0;
    // Not earlier: textureDescribe may load the texture, and a device that already holds it would have to drop it.
    DxFindOrAddEntry(device, textures.byId, id) = std::move(owned);
    textures.byUse.InsertLast(&texture);
    return texture;
}

DxTexture& Get(DxDevice& device, GrTextureId id) {
    DxTexture* texture = Find(device, id);
    return texture ? *texture : Create(device, id);
}

void Destroy(DxDevice& device, DxTexture& texture) {
    if (IsReduced(device.textures, texture)) --device.textures.reducedCount;
    device.textures.byId[texture.id.value] = nullptr;
}

// Marks a texture as used. Its bytes are counted once per frame.
void Touch(DxDevice& device, DxTexture& texture, float depth) {
    if (texture.lastUse == device.frame) {
        texture.depth = std::min(texture.depth, depth);
    } else {
        texture.lastUse = device.frame;
        texture.depth = depth;
        device.textures.frameBytes += texture.bytes;
    }
    device.textures.byUse.InsertLast(&texture);
}

}  // namespace

void DxTextureMark(DxDevice& device, const GrCmdMarkTextures& command) {
    if (!device.direct3D || device.isLost) return;
    const auto* words = GrTail<uint32_t>(command);
    for (uint32_t word = 0; word < command.count; ++word)
        for (uint32_t bit = 32; bit-- > 0;) {  // backwards, so that the lowest id ends up as the most recently used
            const GrTextureId id = {32 * word + bit};
            // Skips textures that were destroyed after they had been marked.
            if (words[word] >> bit & 1 && (Find(device, id) || device.layer.textureExists(id)))
                Touch(device, Get(device, id), std::numeric_limits<float>::infinity());
        }
}

void DxTextureUpdateRect(DxDevice& device, const GrCmdUpdateTexture& command) {
    // A lost device can't change the texture. It will get the new pixels when it is created again.
    if (device.isLost) return DxTextureDestroy(device, command.texture);
    DxTexture* texture = Find(device, command.texture);
    const bool isPlaceholder = texture && texture->format == kImgNoFormat;
    if (!texture || !texture->object || isPlaceholder) return;
    EdCheck(texture->kind == GrTextureKind::kFlat);
    if (IsTarget(*texture) && !texture->staging) {
        texture->staging = CreateObject(device, *texture, D3DPOOL_SYSTEMMEM);
        if (!texture->staging) return;
    }
    const int32_t left = std::max(command.left, 0), top = std::max(command.top, 0);
    const int32_t right = std::min(command.right, int32_t(texture->size.width));
    const int32_t bottom = std::min(command.bottom, int32_t(texture->size.height));
    if (left >= right || top >= bottom) return;

    IDirect3DTexture& object = texture->staging ? *texture->staging : *texture->object;
    GrPixels levels[kImgMaxLevels];
    for (uint32_t level = 0; level < texture->levels; ++level) {
        D3DLockedRect locked;
        DxAssertOk(object.LockRect(0, level, locked, D3DLOCK_NO_DIRTY_UPDATE));
        levels[level] = {locked.bits, texture->format, ImgCalcLevelSize(texture->size, level), uint32_t(locked.pitch)};
    }
    device.layer.textureReadRect(texture->id, {levels, texture->levels}, {left, top, right, bottom});
    for (uint32_t level = 0; level < texture->levels; ++level) object.UnlockRect(0, level);
    DxAssertOk(object.AddDirtyRect({left, top, right, bottom}));
    if (texture->staging) DxAssertOk(device.direct3D->UpdateTexture(&object, texture->object.get()));
}

void DxTextureDestroy(DxDevice& device, GrTextureId id) {
    DxTexture* texture = Find(device, id);
    if (!texture) return;
    EdCheck(device.target.texture != id);
    Destroy(device, *texture);
}

void DxTextureSetStages(DxDevice& device, std::span<const GrTextureId> textures, float drawDepth) {
    Array<GrTextureId>& stages = device.textures.stages;
    EdCheck(textures.size() <= kD3DStages);
    if (stages.Count() < textures.size()) stages.SetCount(uint32_t(textures.size()));
    for (uint32_t stage = stages.Count(); stage-- > 0;) {  // backwards, as in DxTextureMark
        const GrTextureId id = stage < textures.size() ? textures[stage] : GrTextureId{};
        if (stages[stage] == id) continue;
        stages[stage] = id;
        IDirect3DTexture* object = nullptr;
        if (id) {
            DxTexture& texture = Get(device, id);
            Touch(device, texture, drawDepth);
            object = texture.object.get();
        }
        DxAssertOk(device.direct3D->SetTexture(stage, object));
    }
}

void DxTextureResetStages(DxDevice& device) {
    DxTextureSetStages(device, {}, 0);
    device.textures.stages.Clear();
}

bool DxTextureGetSize(const DxDevice& device, GrTextureId id, ImgSize& size) {
    const DxTexture* texture = Find(device, id);
    size = texture ? texture->size : ImgSize{};
    return texture != nullptr;
}

GrDdiResult DxTextureGetTargetSurface(DxDevice& device, GrTextureId id, const DxTexture*& found,
                                      D3DPtr<IDirect3DSurface>& surface) {
    DxTexture& texture = Get(device, id);
    found = &texture;
    if (!IsTarget(texture)) return GrDdiResult::kFailed;
    EdCheck(texture.kind == GrTextureKind::kFlat);
    if (!texture.object) return GrDdiResult::kOutOfVideoMemory;
    surface = SurfaceOf(*texture.object);
    return GrDdiResult::kOk;
}

GrDdiResult DxTextureReadBack(DxDevice& device, GrTextureId id, const DxTexture*& found,
                              D3DPtr<IDirect3DSurface>& surface) {
    D3DPtr<IDirect3DSurface> target;
    const GrDdiResult targetResult = DxTextureGetTargetSurface(device, id, found, target);
    if (targetResult != GrDdiResult::kOk) return targetResult;
    DxTexture& texture = Get(device, id);
    if (!texture.staging) texture.staging = CreateObject(device, texture, D3DPOOL_SYSTEMMEM);
    if (!texture.staging) return GrDdiResult::kOutOfVideoMemory;
    auto copy = SurfaceOf(*texture.staging);
    const D3DResult result = device.ReadPicture(target.get(), copy.get());
    switch (result) {
        case D3DERR_DRIVERINTERNALERROR: DxDeviceRequestReset(device); return GrDdiResult::kDriverError;
        case D3DERR_DEVICELOST: return GrDdiResult::kDeviceLost;
        case D3DERR_NOTAVAILABLE: return GrDdiResult::kFailed;
        default: DxAssertOk(result);
    }
    surface = std::move(copy);
    return GrDdiResult::kOk;
}

void DxTextureSetDetail(DxDevice& device, uint32_t skippedLevels) {
    if (!Assign(device.textures.skippedLevels, skippedLevels)) return;
    if (!device.isLost)
        for (DxTexture* texture : device.textures.byUse) SkipLevels(device, *texture, LevelsToSkip(device, *texture));
    // Counts again, because IsReduced depends on the setting that has changed.
    device.textures.reducedCount = 0;
    for (DxTexture* texture : device.textures.byUse)
        if (IsReduced(device.textures, *texture)) ++device.textures.reducedCount;
}

void DxTextureReleaseDefaultPool(DxDevice& device) {
    for (DxTexture* texture : device.textures.byUse)
        if (IsTarget(*texture)) {
            texture->object.reset();
            texture->staging.reset();
        }
}

void DxTextureDestroyAll(DxDevice& device) {
    device.textures.byId.Free();
    device.textures.reducedCount = 0;
    device.textures.stages.Clear();
}

// If the textures of a frame need more than the budget, a few of them lose their largest mip level: first those with
// the most detail, and of these the farthest. After a while below the budget, one texture per frame gets a level back.
void DxTextureAdjustDetailToBudget(DxDevice& device, uint64_t otherBytes) {
    constexpr uint32_t kMostReductions = 4, kQuietFrames = 600, kReserve = 1u << 20;
    DxTextures& textures = device.textures;
    const uint64_t budget = device.adapter.videoMemory;
    uint64_t used = textures.frameBytes + otherBytes;
    if (!budget || otherBytes >= budget * 7 / 8) return;  // too little is left for smaller textures to help

    static Array<DxTexture*> s_candidates(64);
    s_candidates.Clear();
    auto gather = [&](auto isWanted) {
        for (DxTexture* texture : textures.byUse)
            if (texture->lastUse == device.frame && CanLoseDetail(*texture) &&
                !(texture->flags & kGrTextureHasOneLevel) && isWanted(*texture))
                s_candidates.Add(texture);
    };
    if (used > budget) {
        textures.lastReduction = device.frame;
        gather([](const DxTexture& texture) { return texture.skippedLevels + 1 < texture.levels; });
        std::ranges::stable_sort(s_candidates, [](const DxTexture* a, const DxTexture* b) {
            return a->skippedLevels != b->skippedLevels ? a->skippedLevels < b->skippedLevels : a->depth > b->depth;
        });
        uint32_t reductions = 0;
        for (DxTexture* texture : s_candidates) {
            if (used <= budget || reductions == kMostReductions) break;
            const uint32_t before = texture->bytes;
            if (!SkipLevels(device, *texture, texture->skippedLevels + 1)) continue;
            used -= before - texture->bytes;
            ++reductions;
        }
    } else if (textures.reducedCount && device.frame - textures.lastReduction > kQuietFrames &&
               used + kReserve < budget) {
        gather([&](const DxTexture& texture) { return IsReduced(textures, texture); });
        std::ranges::stable_sort(s_candidates, [](const DxTexture* a, const DxTexture* b) {
            return a->skippedLevels != b->skippedLevels ? a->skippedLevels > b->skippedLevels : a->depth < b->depth;
        });
        for (DxTexture* texture : s_candidates) {
            if (used - texture->bytes + BytesAt(*texture, texture->skippedLevels - 1) + kReserve >= budget) continue;
            SkipLevels(device, *texture, texture->skippedLevels - 1);
            break;
        }
    }
}

void DxTextureRecreateMissing(DxDevice& device) {
    FindFormats(device);
    Array<DxTexture*> missing;
    for (DxTexture* texture : device.textures.byUse)
        if (!texture->object) missing.Add(texture);
    // Creates the render targets first, because they can only be in video memory. They begin with those that have a
    // depth buffer. Apart from that, larger textures come before smaller ones.
    std::ranges::stable_sort(missing, [](const DxTexture* a, const DxTexture* b) {
        const bool hasDepthA = a->flags & kGrTextureHasDepth, hasDepthB = b->flags & kGrTextureHasDepth;
        if (IsTarget(*a) != IsTarget(*b)) return IsTarget(*a);
        if (hasDepthA != hasDepthB) return hasDepthA;
        return a->bytes > b->bytes;
    });
    for (DxTexture* texture : missing) {
        const GrTextureId id = texture->id;
        Destroy(device, *texture);
        if (device.layer.textureExists(id)) Create(device, id);
    }
}
