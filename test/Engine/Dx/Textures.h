#pragma once

#include "test/Engine/Dx/Stage.h"

// Textures of 256 x 256 with all mip levels. The graphics layer isn't there, so the test itself describes them to the
// device.
template <class Bench>
class TexturesOn : public Bench {
protected:
    using Bench::device;

    TexturesOn() {
        s_flags.assign(64, 0);
        s_formats = {kImgArgb8888};
        device.layer.idMarkCopied = [](GrDeviceId, GrIdType, uint32_t) {};
        device.layer.textureExists = [](GrTextureId) { return true; };
        device.layer.textureGetKind = [](GrTextureId) { return GrTextureKind::kFlat; };
        device.layer.textureRead = [](GrTextureId, uint32_t, const GrPixels&) {};
        device.layer.textureDescribe = [](GrTextureId id) { return GrTextureLayout{{256, 256}, 9, s_flags[id.value]}; };
        device.layer.textureGetFormat = [](GrTextureId, uint32_t attempt, ImgFormat& format, uint32_t& bits) {
            if (attempt >= s_formats.size()) return false;
            format = s_formats[attempt];
            bits = ImgFmtGetBitsPerPixel(format);
            return true;
        };
        DxAdapterGet(device.backEnd, 0, device.adapter);
        DxTextureRecreateMissing(device);  // finds out which formats the device supports
    }
    void Use(uint32_t id, float depth = 1) {
        const GrTextureId texture = {id};
        DxTextureSetStages(device, {&texture, 1}, depth);
        DxTextureResetStages(device);
    }
    uint32_t SkippedLevels(uint32_t id) { return device.textures.byId[id]->skippedLevels; }
    void EndFrame(uint64_t other = 0) {
        DxTextureAdjustDetailToBudget(device, other);
        device.textures.frameBytes = 0;
        ++device.frame;
    }

    static inline std::vector<uint32_t> s_flags;
    static inline std::vector<ImgFormat> s_formats;
};
