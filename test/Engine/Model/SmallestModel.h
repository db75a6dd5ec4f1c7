// The smallest files that a content tool can write. They are written field by field, without our own writer: a box of
// 72 units, and the same box with its upper half on a bone that makes a quarter turn and back within a second.
#pragma once

#include <algorithm>
#include <array>
#include <numeric>
#include <vector>

#include "Engine/Services/MsChunk.h"

constexpr uint32_t kSmallestTexture = 30011;

inline Array<uint8_t> MakeSmallestGeometry(uint32_t bones) {
    constexpr float L = -36, R = 36, B = -36, F = 36, T = -72, G = 0;
    using Words = std::array<uint16_t, 2>;
    static constexpr struct {
        Words normal;
        Vec3 corners[4];
    } kFaces[] = {{{0x8000, 0x0000}, {{L, B, T}, {R, B, T}, {R, B, G}, {L, B, G}}},
                  {{0xFFFF, 0x4000}, {{R, B, T}, {R, F, T}, {R, F, G}, {R, B, G}}},
                  {{0x8000, 0x7FFF}, {{R, F, T}, {L, F, T}, {L, F, G}, {R, F, G}}},
                  {{0x0000, 0x4000}, {{L, F, T}, {L, B, T}, {L, B, G}, {L, F, G}}},
                  {{0x8000, 0xC000}, {{L, F, T}, {R, F, T}, {R, B, T}, {L, B, T}}},
                  {{0x8000, 0x4000}, {{L, B, G}, {R, B, G}, {R, F, G}, {L, F, G}}}};
    static constexpr Words kTextures[] = {{0, 0}, {65535, 0}, {65535, 65535}, {0, 65535}};
    std::vector<int> order(24);
    std::iota(order.begin(), order.end(), 0);
    std::ranges::stable_sort(order, {}, [&](int k) { return bones == 2 && kFaces[k / 4].corners[k % 4].z < 0; });

    Array<uint8_t> bytes;
    MsWriter out(bytes);
    out.PutEach(std::array{38, 0, 8, 1, 0, 0}).U8(1).U8(0).U16(0).U8(1).U8(0).U16(0).PutEach(std::array{0, 0, 0, 0});
    out.U8(0).U8(0).U32(0).U8(0).U8(1).U16(0).U8(0).U32(0).U8(0).U8(0);  // the material and its stage
    out.U32(1).PutEach(std::array{0u, 0u, 36u, 24u, 1u, bones, bones, 0u});
    for (int face = 0; face < 6; ++face)
        for (int corner : {0, 1, 2, 0, 2, 3})
            out.U16(size_t(std::ranges::find(order, 4 * face + corner) - order.begin()));
    for (int k : order) out.Put(kFaces[k / 4].corners[k % 4]);
    for (int k : order) out.Put(kFaces[k / 4].normal);
    out.PutEach(std::array<uint16_t, 6>{1, 1, 24, 24, 0, 0});
    for (int k : order) out.Put(kTextures[k % 4]);
    for (uint32_t group = 0; group < bones; ++group) out.U16(24 / bones);
    for (uint32_t group = 0; group < bones; ++group) out.U8(1);
    for (uint32_t group = 0; group < bones; ++group) out.U8(group);
    return bytes;
}

inline Array<uint8_t> MakeSmallestModel(uint32_t bones) {
    static constexpr uint8_t kLidKeys[] = {0x40, 0xD0, 0x8D, 0x06, 0x40, 0x80, 0x80, 0x04, 0x80, 0x80, 0x04, 0x80,
                                           0x80, 0x04, 0x00, 0x00, 0xBF, 0xFF, 0x01, 0x00, 0x00, 0xFF, 0xFF, 0x01};
    Array<uint8_t> anim, names, file = {'f', 'f', 'v', 't', 2};
    MsWriter out(anim);
    out.PutEach(std::array{38, 0, 0x10, 1, 0, 0, 1, 0, 0, 0, 0}).U32(bones).U32(bones);
    out.Put(Vec3{}).U32(0).U16(0).U16(0).U16(0);
    if (bones == 2) out.Put(Vec3{0, 0, -36}).U32(0).U16(0).U16(3).U16(0).PutEach(kLidKeys);
    out.U32(1).U32(0).U32(100000 * (bones - 1)).U8(0).U8(0).U32(0).U32(0);
    MsWriter(names).U32(1).U32(1).U16(kSmallestTexture - 1 + 256).U16(256).U16(0);
    auto add = [&](uint32_t id, const Array<uint8_t>& chunk) {
        MsWriter(file).U32(id).U32(chunk.Count()).Bytes(chunk);
    };
    add(3000, MakeSmallestGeometry(bones));
    add(3001, anim);
    add(3003, names);
    return file;
}
