#include "Host/D3D/D3DTexture.h"

#include <algorithm>
#include <bit>
#include <utility>

namespace {

constexpr int32_t kBlock = 4;  // compressed formats have blocks of 4 x 4 pixels

}  // namespace

D3DResult D3DTexture::Create(const D3DTextureDesc& desc, D3DRef<D3DTexture>& texture) {
    const D3DFormatInfo* format = D3DFindFormat(desc.format);
    GLint maxSize = 0;
    glGetIntegerv(desc.isCube ? GL_MAX_CUBE_MAP_TEXTURE_SIZE : GL_MAX_TEXTURE_SIZE, &maxSize);
    if (!format || !desc.width || !desc.height || std::max(desc.width, desc.height) > uint32_t(maxSize))
        return D3DERR_INVALIDCALL;
    if (desc.usage & D3DUSAGE_RENDERTARGET && !format->isTarget) return D3DERR_INVALIDCALL;
    D3DTextureDesc real = desc;
    uint32_t allLevels = uint32_t(std::bit_width(std::max(desc.width, desc.height)));
    real.levels = desc.levels ? std::min(desc.levels, allLevels) : allLevels;
    auto made = D3DRef<D3DTexture>::Take(new D3DTexture(real, *format));
    if (desc.pool != D3DPOOL_SYSTEMMEM && !made->CreateGlTexture()) return D3DERR_OUTOFVIDEOMEMORY;
    texture = std::move(made);
    return D3D_OK;
}

D3DTexture::D3DTexture(const D3DTextureDesc& desc, const D3DFormatInfo& format)
    : m_desc(desc), m_format(format), m_videoMemory(desc.pool), m_images(desc.levels * (desc.isCube ? 6 : 1)) {}

D3DTexture::~D3DTexture() {
    if (m_name) D3DGlDeleteTexture(m_name);
}

bool D3DTexture::CreateGlTexture() {
    D3DGlForgetErrors();
    glGenTextures(1, &m_name);
    D3DGlEditTexture(GetGlKind(), m_name);
    glTexParameteri(GetGlKind(), GL_TEXTURE_MAX_LEVEL, GLint(m_desc.levels) - 1);
    glTexParameteriv(GetGlKind(), GL_TEXTURE_SWIZZLE_RGBA, m_format.swizzle);
    const bool beginsBlack = IsTarget();  // other textures get their first content later
    std::vector<uint8_t> black;
    if (beginsBlack) black.resize(size_t(m_format.GetPitch(m_desc.width)) * m_desc.height);
    if (m_desc.format == D3DFMT_X8R8G8B8)  // this format's alpha counts as 1, and is never written
        for (size_t alpha = 3; alpha < black.size(); alpha += 4) black[alpha] = 0xFF;
    for (uint32_t i = 0; i < m_images.size(); ++i) {
        uint32_t face = i / m_desc.levels, level = i % m_desc.levels;
        glTexImage2D(GetGlFace(face), GLint(level), m_format.internal, GLsizei(GetWidth(level)),
                     GLsizei(GetHeight(level)), 0, m_format.order, m_format.type, beginsBlack ? black.data() : nullptr);
        m_images[i].isFilled = beginsBlack;
    }
    return glGetError() == GL_NO_ERROR;
}

void D3DTexture::UploadMissingLevels() {
    if (std::exchange(m_hasAllLevels, true)) return;
    for (uint32_t i = 0; i < m_images.size(); ++i) {
        if (m_images[i].isFilled) continue;
        uint32_t face = i / m_desc.levels, level = i % m_desc.levels;
        // Uploads the level as it is in memory. Bytes that were never written are 0.
        D3DLockedRect locked;
        LockRect(face, level, locked, 0);
        UnlockRect(face, level);
    }
}

D3DTexture::Image* D3DTexture::FindImage(uint32_t face, uint32_t level) {
    uint32_t index = face * m_desc.levels + level;
    return level < m_desc.levels && index < m_images.size() ? &m_images[index] : nullptr;
}

D3DResult D3DTexture::LockRect(uint32_t face, uint32_t level, D3DLockedRect& locked, uint32_t flags) {
    Image* image = FindImage(face, level);
    if (!image) return D3DERR_INVALIDCALL;
    image->skipsUpload = flags & (D3DLOCK_NO_DIRTY_UPDATE | D3DLOCK_READONLY);
    if (image->skipsUpload) m_keepsImages = true;
    if (image->bytes.empty()) {
        image->bytes.resize(size_t(m_format.GetPitch(GetWidth(level))) * m_format.GetRows(GetHeight(level)));
        if (image->isFilled) Fetch(face, level);
    }
    locked = {image->bytes.data(), int32_t(m_format.GetPitch(GetWidth(level)))};
    return D3D_OK;
}

D3DResult D3DTexture::UnlockRect(uint32_t face, uint32_t level) {
    Image* image = FindImage(face, level);
    if (!image || image->bytes.empty()) return D3DERR_INVALIDCALL;
    if (image->skipsUpload) return D3D_OK;
    if (IsInSystemMemory()) {
        m_dirty = GetWhole(0);
        return D3D_OK;
    }
    Upload(face, level, image->bytes.data(), GetWhole(level));
    if (!m_keepsImages) image->bytes = std::vector<uint8_t>();  // frees the memory, unlike clear()
    return D3D_OK;
}

D3DResult D3DTexture::AddDirtyRect(const D3DRect& part) {
    if (IsInSystemMemory()) {
        bool isEmpty = m_dirty.left >= m_dirty.right;
        m_dirty = isEmpty ? part
                          : D3DRect{std::min(m_dirty.left, part.left), std::min(m_dirty.top, part.top),
                                    std::max(m_dirty.right, part.right), std::max(m_dirty.bottom, part.bottom)};
        return D3D_OK;
    }
    for (uint32_t level = 0; level < m_desc.levels; ++level)
        if (!m_images[level].bytes.empty()) Upload(0, level, m_images[level].bytes.data(), ScaleToLevel(level, part));
    return D3D_OK;
}

D3DResult D3DTexture::Update(D3DTexture& from) {
    if (!from.IsInSystemMemory() || IsInSystemMemory() || from.m_desc.format != m_desc.format ||
        from.m_desc.width != m_desc.width || from.m_desc.height != m_desc.height || from.m_desc.levels != m_desc.levels)
        return D3DERR_INVALIDCALL;
    for (uint32_t level = 0; level < m_desc.levels; ++level)
        if (!from.m_images[level].bytes.empty())
            Upload(0, level, from.m_images[level].bytes.data(), ScaleToLevel(level, from.m_dirty));
    from.m_dirty = {};
    return D3D_OK;
}

void D3DTexture::Fetch(uint32_t face, uint32_t level) {
    D3DGlEditTexture(GetGlKind(), m_name);
    uint8_t* bytes = FindImage(face, level)->bytes.data();
    if (m_format.isCompressed)
        glGetCompressedTexImage(GetGlFace(face), GLint(level), bytes);
    else
        glGetTexImage(GetGlFace(face), GLint(level), m_format.order, m_format.type, bytes);
}

void D3DTexture::Upload(uint32_t face, uint32_t level, const uint8_t* bytes, D3DRect part) {
    Image& image = *FindImage(face, level);
    if (!image.isFilled) part = GetWhole(level);  // the rest of the level has no content yet
    image.isFilled = true;
    if (part.left >= part.right || part.top >= part.bottom) return;
    D3DGlEditTexture(GetGlKind(), m_name);
    uint32_t pitch = m_format.GetPitch(GetWidth(level));
    GLsizei height = part.bottom - part.top;
    if (m_format.isCompressed) {
        // OpenGL 3.3 can't take a part of each row from compressed data, so this uploads whole rows.
        uint32_t row = uint32_t(part.top / kBlock);
        glCompressedTexSubImage2D(GetGlFace(face), GLint(level), 0, part.top, GLsizei(GetWidth(level)), height,
                                  GLenum(m_format.internal), GLsizei(m_format.GetRows(uint32_t(height)) * pitch),
                                  bytes + size_t(row) * pitch);
    } else {
        glPixelStorei(GL_UNPACK_ROW_LENGTH, GLint(GetWidth(level)));
        glTexSubImage2D(GetGlFace(face), GLint(level), part.left, part.top, part.right - part.left, height,
                        m_format.order, m_format.type,
                        bytes + size_t(part.top) * pitch + size_t(part.left) * m_format.bytes);
        glPixelStorei(GL_UNPACK_ROW_LENGTH, 0);
    }
}

D3DRect D3DTexture::ScaleToLevel(uint32_t level, const D3DRect& part) const {
    int32_t unit = m_format.isCompressed ? kBlock : 1;
    auto roundDown = [&](int32_t edge) { return std::max(edge >> level, 0) / unit * unit; };
    auto roundUp = [&](int32_t edge, uint32_t end) {
        // The caller can pass any edge, so the sums may need 64 bits.
        const int64_t ceiling = (edge + (int64_t(1) << level) - 1) >> level;
        return int32_t(std::min<int64_t>((ceiling + unit - 1) / unit * unit, end));
    };
    return {roundDown(part.left), roundDown(part.top), roundUp(part.right, GetWidth(level)),
            roundUp(part.bottom, GetHeight(level))};
}

D3DResult D3DTexture::GetSurfaceLevel(uint32_t level, IDirect3DSurface*& surface) {
    if (m_desc.isCube || level >= m_desc.levels) return D3DERR_INVALIDCALL;
    surface = new D3DSurface(*this, level);
    return D3D_OK;
}

void D3DTexture::SetLOD(uint32_t finestLevel) {
    if (IsInSystemMemory()) return;
    D3DGlEditTexture(GetGlKind(), m_name);
    glTexParameteri(GetGlKind(), GL_TEXTURE_BASE_LEVEL, GLint(std::min(finestLevel, m_desc.levels - 1)));
}

D3DSurface::D3DSurface(D3DTexture& texture, uint32_t level)
    : m_desc{texture.GetFormat().format, texture.GetWidth(level), texture.GetHeight(level)},
      m_videoMemory(D3DPOOL_MANAGED),  // not counted, because the texture is
      m_texture(&texture),
      m_level(level) {}

D3DSurface::D3DSurface(const D3DSurfaceDesc& desc, uint32_t samples) : m_desc(desc), m_videoMemory(D3DPOOL_DEFAULT) {
    // Even D3DFMT_D16 gets a stencil, because D3DGlSetFramebuffer always attaches both.
    GLenum internal = D3DIsDepthFormat(desc.format) ? GL_DEPTH24_STENCIL8 : GL_RGBA8;
    glGenRenderbuffers(1, &m_renderbuffer);
    glBindRenderbuffer(GL_RENDERBUFFER, m_renderbuffer);
    glRenderbufferStorageMultisample(GL_RENDERBUFFER, GLsizei(samples), internal, GLsizei(desc.width),
                                     GLsizei(desc.height));
}

D3DSurface::~D3DSurface() {
    if (m_renderbuffer) D3DGlDeleteRenderbuffer(m_renderbuffer);
}

D3DResult D3DSurface::CreateBuffer(uint32_t width, uint32_t height, D3DFormat format, uint32_t samples,
                                   D3DRef<D3DSurface>& surface) {
    GLint maxSize = 0;
    glGetIntegerv(GL_MAX_RENDERBUFFER_SIZE, &maxSize);
    if (!width || !height || std::max(width, height) > uint32_t(maxSize)) return D3DERR_INVALIDCALL;
    D3DGlForgetErrors();
    auto made = D3DRef<D3DSurface>::Take(new D3DSurface({format, width, height}, samples));
    if (glGetError() != GL_NO_ERROR) return D3DERR_OUTOFVIDEOMEMORY;
    surface = std::move(made);
    return D3D_OK;
}

D3DResult D3DSurface::GetDesc(D3DSurfaceDesc& desc) {
    desc = m_desc;
    return D3D_OK;
}

D3DResult D3DSurface::LockRect(D3DLockedRect& locked, uint32_t flags) {
    if (!m_texture || !m_texture->IsInSystemMemory()) return D3DERR_INVALIDCALL;
    return m_texture->LockRect(0, m_level, locked, flags);
}

D3DResult D3DSurface::UnlockRect() { return m_texture ? m_texture->UnlockRect(0, m_level) : D3DERR_INVALIDCALL; }

D3DGlAttachment D3DSurface::GetAttachment() const {
    return {.texture = m_texture ? m_texture->GetName() : 0, .renderbuffer = m_renderbuffer, .level = GLint(m_level)};
}
