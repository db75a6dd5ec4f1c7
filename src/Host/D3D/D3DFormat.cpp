#include "Host/D3D/D3DFormat.h"

namespace {

constexpr GLint kR = GL_RED, kG = GL_GREEN, kB = GL_BLUE, kA = GL_ALPHA, k0 = GL_ZERO, k1 = GL_ONE;
constexpr GLint kDxt1 = GL_COMPRESSED_RGBA_S3TC_DXT1_EXT, kDxt3 = GL_COMPRESSED_RGBA_S3TC_DXT3_EXT,
                kDxt5 = GL_COMPRESSED_RGBA_S3TC_DXT5_EXT;
constexpr bool kPlain = false, kCompressed = true, kNoTarget = false, kTarget = true;

// D3DFMT_R5G6B5 takes more memory than it should, because OpenGL 3.3 has no GL_RGB565. D3DFMT_DXT2 and D3DFMT_DXT4 are
// stored like the formats after them. Only their colours are premultiplied.
constexpr D3DFormatInfo kFormats[] = {
    {D3DFMT_A8R8G8B8, 4, kPlain, kTarget, GL_RGBA8, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, {kR, kG, kB, kA}},
    {D3DFMT_X8R8G8B8, 4, kPlain, kTarget, GL_RGBA8, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, {kR, kG, kB, k1}},
    {D3DFMT_A4R4G4B4, 2, kPlain, kNoTarget, GL_RGBA4, GL_BGRA, GL_UNSIGNED_SHORT_4_4_4_4_REV, {kR, kG, kB, kA}},
    {D3DFMT_A1R5G5B5, 2, kPlain, kNoTarget, GL_RGB5_A1, GL_BGRA, GL_UNSIGNED_SHORT_1_5_5_5_REV, {kR, kG, kB, kA}},
    {D3DFMT_X1R5G5B5, 2, kPlain, kNoTarget, GL_RGB5_A1, GL_BGRA, GL_UNSIGNED_SHORT_1_5_5_5_REV, {kR, kG, kB, k1}},
    {D3DFMT_R5G6B5, 2, kPlain, kNoTarget, GL_RGB8, GL_RGB, GL_UNSIGNED_SHORT_5_6_5, {kR, kG, kB, k1}},
    {D3DFMT_R32F, 4, kPlain, kNoTarget, GL_R32F, GL_RED, GL_FLOAT, {kR, k1, k1, k1}},
    {D3DFMT_A8L8, 2, kPlain, kNoTarget, GL_RG8, GL_RG, GL_UNSIGNED_BYTE, {kR, kR, kR, kG}},
    {D3DFMT_L8, 1, kPlain, kNoTarget, GL_R8, GL_RED, GL_UNSIGNED_BYTE, {kR, kR, kR, k1}},
    {D3DFMT_A8, 1, kPlain, kNoTarget, GL_R8, GL_RED, GL_UNSIGNED_BYTE, {k0, k0, k0, kR}},
    {D3DFMT_V8U8, 2, kPlain, kNoTarget, GL_RG8_SNORM, GL_RG, GL_BYTE, {kR, kG, k1, k1}},
    {D3DFMT_DXT1, 8, kCompressed, kNoTarget, kDxt1, GL_RGBA, GL_UNSIGNED_BYTE, {kR, kG, kB, kA}},
    {D3DFMT_DXT2, 16, kCompressed, kNoTarget, kDxt3, GL_RGBA, GL_UNSIGNED_BYTE, {kR, kG, kB, kA}},
    {D3DFMT_DXT3, 16, kCompressed, kNoTarget, kDxt3, GL_RGBA, GL_UNSIGNED_BYTE, {kR, kG, kB, kA}},
    {D3DFMT_DXT4, 16, kCompressed, kNoTarget, kDxt5, GL_RGBA, GL_UNSIGNED_BYTE, {kR, kG, kB, kA}},
    {D3DFMT_DXT5, 16, kCompressed, kNoTarget, kDxt5, GL_RGBA, GL_UNSIGNED_BYTE, {kR, kG, kB, kA}},
};

}  // namespace

const D3DFormatInfo* D3DFindFormat(D3DFormat format) {
    for (const D3DFormatInfo& info : kFormats) {
        if (info.format != format) continue;
        const bool isSupported = !info.isCompressed || epoxy_has_gl_extension("GL_EXT_texture_compression_s3tc");
        return isSupported ? &info : nullptr;
    }
    return nullptr;
}

bool D3DIsDepthFormat(D3DFormat format) { return format == D3DFMT_D24S8 || format == D3DFMT_D16; }
