#include "Engine/Graphics/GrFvf.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <iterator>

#include "Base/rtl/Mem.h"
#include "Engine/Graphics/GrMatrix.h"

namespace {

// The fields of a vertex, in their order in memory. Texture coordinates follow them.
struct Field {
    uint32_t bit;
    uint32_t size;
};
constexpr Field kFields[] = {
    {kGrFvfPosition, 12}, {kGrFvfBone, 4},      {kGrFvfNormal, 12}, {kGrFvfColor, 4},
    {kGrFvfTangent, 12},  {kGrFvfBinormal, 12}, {kGrFvfFrame, 12},
};
constexpr uint32_t kMostTextureSets = 8;
constexpr uint32_t kDirections = kGrFvfNormal | kGrFvfTangent | kGrFvfBinormal;

// The offset of the field with this bit. All fields with lower bits come before it.
constexpr uint32_t OffsetOf(GrFvf format, uint32_t bit) {
    const uint32_t before = format & (bit - 1);
    uint32_t offset = uint32_t(sizeof(Vec2)) * uint32_t(std::popcount(before & kGrFvfTextures));
    for (const Field& field : kFields)
        if (before & field.bit) offset += field.size;
    return offset;
}

Vec3 ReadVector(const uint8_t* from) {
    Vec3 v;
    std::memcpy(&v, from, sizeof v);
    return v;
}
void Write(uint8_t* to, const Vec3& v) { std::memcpy(to, &v, sizeof v); }

uint32_t PackComponent(float c) {
    float clamped = c >= -1 ? std::min(c, 1.0f) : -1;  // NaN gives -1
    // Moves the value into the range from 1 to 2, where the top 8 bits of the mantissa grow evenly from 0 to 255.
    constexpr float kAlmostHalf = 0.49999952f;  // 0.5 would move 1 to 2, which has another exponent
    return std::bit_cast<uint32_t>(clamped * kAlmostHalf + 1.5f) >> 15 & 0xFF;
}

// How one field of the destination is filled. `to` and `from` are offsets in the vertices.
struct Step {
    uint32_t bit;
    uint32_t size;
    uint32_t to;
    int32_t from;  // -1: the source lacks this field
};

}  // namespace

uint32_t GetFvfVertexSize(GrFvf format) {
    constexpr uint32_t kEnd = 0x10000;  // above the bits of all fields
    return OffsetOf(format, kEnd);
}

uint32_t GetFvfTextureCount(GrFvf format) {
    return uint32_t(std::bit_width((format & kGrFvfTextures) / kGrFvfTexture0));
}

GrFvf MakeFvf(bool hasNormal, uint32_t textureSets, uint32_t bones) {
    EdCheck(textureSets <= kMostTextureSets);
    GrFvf format = kGrFvfPosition | ((1u << textureSets) - 1) * kGrFvfTexture0;
    if (hasNormal) format |= kGrFvfNormal;
    if (bones > 1) format |= kGrFvfBone;
    return format;
}

uint32_t GrFvfPackVector(const Vec3& unit) {
    return PackComponent(unit.x) << 16 | PackComponent(unit.y) << 8 | PackComponent(unit.z);
}

void ConvertFvf(void* toVertices, uint32_t first, GrFvf toFormat, const void* fromVertices, GrFvf fromFormat,
                uint32_t count, const GrMatrix* palette, bool transform) {
    uint32_t toSize = GetFvfVertexSize(toFormat), fromSize = GetFvfVertexSize(fromFormat);
    auto* to = static_cast<uint8_t*>(toVertices) + size_t(first) * toSize;
    auto* from = static_cast<const uint8_t*>(fromVertices);
    if (toFormat == fromFormat && !transform) {
        MemCopy(to, from, size_t(count) * toSize);
        return;
    }
    const bool losesBones = fromFormat & kGrFvfBone && !(toFormat & kGrFvfBone);
    const bool usesPalette = transform || losesBones;
    EdCheck(!usesPalette || (palette && !(toFormat & kGrFvfBone)));

    Step steps[std::size(kFields) + kMostTextureSets];
    uint32_t stepCount = 0;
    auto addStep = [&](uint32_t bit, uint32_t size) {
        if (toFormat & bit)
            steps[stepCount++] = {bit, size, OffsetOf(toFormat, bit),
                                  fromFormat & bit ? int32_t(OffsetOf(fromFormat, bit)) : -1};
    };
    for (const Field& field : kFields) addStep(field.bit, field.size);
    for (uint32_t set = 0; set < kMostTextureSets; ++set) addStep(kGrFvfTexture0 << set, sizeof(Vec2));

    const bool canPackFrame = (fromFormat & kDirections) == kDirections;
    const uint32_t frameFrom[3] = {OffsetOf(fromFormat, kGrFvfNormal), OffsetOf(fromFormat, kGrFvfTangent),
                                   OffsetOf(fromFormat, kGrFvfBinormal)};
    for (uint32_t i = 0; i < count; ++i, to += toSize, from += fromSize) {
        const GrMatrix* matrix = nullptr;
        if (usesPalette) {
            const uint32_t bone = fromFormat & kGrFvfBone ? from[kGrFvfBoneOffset] : 0;  // only its lowest byte counts
            matrix = &palette[bone];
        }
        auto readDirection = [&](uint32_t offset) {
            Vec3 v = ReadVector(from + offset);
            return matrix ? GrMatrixTransformVector(*matrix, v) : v;
        };
        for (uint32_t s = 0; s < stepCount; ++s) {
            const Step& step = steps[s];
            uint8_t* out = to + step.to;
            if (step.from < 0 && step.bit == kGrFvfFrame && canPackFrame) {
                uint32_t words[3];
                for (int w = 0; w < 3; ++w) words[w] = GrFvfPackVector(readDirection(frameFrom[w]));
                std::memcpy(out, words, sizeof words);
            } else if (step.from < 0) {
                std::memset(out, 0, step.size);
            } else if (matrix && step.bit == kGrFvfPosition) {
                Write(out, GrTransForwardPoint(*matrix, ReadVector(from + step.from)));
            } else if (matrix && step.bit & kDirections) {
                Write(out, readDirection(uint32_t(step.from)));
            } else {
                std::memcpy(out, from + step.from, step.size);
            }
        }
    }
}

void TransformFvfTexCoords(void* vertices, uint32_t first, GrFvf format, uint32_t textureSet, uint32_t count,
                           const GrMatrix& matrix) {
    EdCheck(textureSet < GetFvfTextureCount(format));
    const auto& m = matrix.m;
    if (matrix.flags == 0 && m[0][3] == 0 && m[1][3] == 0) return;
    uint32_t size = GetFvfVertexSize(format);
    auto* at = static_cast<uint8_t*>(vertices) + size_t(first) * size + OffsetOf(format, kGrFvfTexture0 << textureSet);
    for (uint32_t i = 0; i < count; ++i, at += size) {
        Vec2 uv;
        std::memcpy(&uv, at, sizeof uv);
        if (matrix.flags == 0)
            uv = {uv.x + m[0][3], uv.y + m[1][3]};
        else if (matrix.flags == kGrMatrixScale)
            uv = {uv.x * m[0][0] + m[0][3], uv.y * m[1][1] + m[1][3]};
        else
            uv = {m[0][0] * uv.x + m[0][1] * uv.y + m[0][3], m[1][0] * uv.x + m[1][1] * uv.y + m[1][3]};
        std::memcpy(at, &uv, sizeof uv);
    }
}

void DdiFvfPlaneDistances(float* out, const void* vertices, GrFvf format, uint32_t count, const GrPlane* planes) {
    uint32_t size = GetFvfVertexSize(format);
    auto* vertex = static_cast<const uint8_t*>(vertices);
    for (uint32_t i = 0; i < count; ++i, vertex += size) {
        uint32_t bone = 0;  // the whole word, though ConvertFvf reads only its lowest byte
        if (format & kGrFvfBone) std::memcpy(&bone, vertex + kGrFvfBoneOffset, sizeof bone);
        Vec3 p = ReadVector(vertex);
        out[i] = planes[bone].a * p.x + planes[bone].b * p.y + planes[bone].c * p.z + planes[bone].d;
    }
}
