// Textures, and the surfaces that can be drawn to or read.
#pragma once

#include <vector>

#include "Host/D3D/D3D9.h"
#include "Host/D3D/D3DCounted.h"
#include "Host/D3D/D3DFormat.h"

struct D3DTextureDesc {
    uint32_t width, height;
    uint32_t levels;  // 0: all, down to a single pixel
    D3DFormat format;
    D3DPool pool;  // D3DPOOL_SYSTEMMEM: in system memory, without an OpenGL texture
    uint32_t usage;
    bool isCube = false;
};

class D3DTexture final : public D3DCounted<IDirect3DTexture> {
public:
    static D3DResult Create(const D3DTextureDesc& desc, D3DRef<D3DTexture>& texture);

    D3DResult LockRect(uint32_t face, uint32_t level, D3DLockedRect& locked, uint32_t flags) override;
    D3DResult UnlockRect(uint32_t face, uint32_t level) override;
    D3DResult AddDirtyRect(const D3DRect& part) override;
    D3DResult GetSurfaceLevel(uint32_t level, IDirect3DSurface*& surface) override;
    void SetLOD(uint32_t finestLevel) override;
    // SetPriority and PreLoad do nothing: SetTexture uploads whatever is missing.
    void SetPriority(uint32_t) override {}
    void PreLoad() override {}

    D3DResult Update(D3DTexture& from);  // copies what has changed in `from`
    void UploadMissingLevels();          // uploads all levels that OpenGL doesn't have yet

    bool IsInSystemMemory() const { return !m_name; }
    GLuint GetName() const { return m_name; }
    bool IsTarget() const { return m_name && m_desc.usage & D3DUSAGE_RENDERTARGET; }
    bool HasMipmaps() const { return m_desc.levels != 1; }
    GLenum GetGlKind() const { return m_desc.isCube ? GL_TEXTURE_CUBE_MAP : GL_TEXTURE_2D; }
    const D3DFormatInfo& GetFormat() const { return m_format; }
    uint32_t GetWidth(uint32_t level) const { return std::max(m_desc.width >> level, 1u); }
    uint32_t GetHeight(uint32_t level) const { return std::max(m_desc.height >> level, 1u); }

private:
    struct Image {  // one level of one face
        std::vector<uint8_t> bytes;
        bool isFilled;     // OpenGL has the level's content
        bool skipsUpload;  // UnlockRect uploads nothing: the lock was only for reading, or AddDirtyRect will do it
    };

    D3DTexture(const D3DTextureDesc& desc, const D3DFormatInfo& format);
    ~D3DTexture() override;

    bool CreateGlTexture();
    void Fetch(uint32_t face, uint32_t level);
    void Upload(uint32_t face, uint32_t level, const uint8_t* bytes, D3DRect part);
    D3DRect ScaleToLevel(uint32_t level, const D3DRect& part) const;  // `part` is a rectangle in the first level
    D3DRect GetWhole(uint32_t level) const { return {0, 0, int32_t(GetWidth(level)), int32_t(GetHeight(level))}; }
    GLenum GetGlFace(uint32_t face) const {
        return m_desc.isCube ? GL_TEXTURE_CUBE_MAP_POSITIVE_X + face : GL_TEXTURE_2D;
    }
    Image* FindImage(uint32_t face, uint32_t level);

    D3DTextureDesc m_desc;
    const D3DFormatInfo& m_format;
    D3DVideoMemory m_videoMemory;
    GLuint m_name = 0;
    bool m_keepsImages = false;  // in memory, because parts are updated, or the pixels are read
    bool m_hasAllLevels = false;
    std::vector<Image> m_images;  // all levels of the first face, then those of the next one
    D3DRect m_dirty{};            // the part that Update will copy; only for textures in system memory
};

// A level of a texture, or a renderbuffer.
class D3DSurface final : public D3DCounted<IDirect3DSurface> {
public:
    D3DSurface(D3DTexture& texture, uint32_t level);
    static D3DResult CreateBuffer(uint32_t width, uint32_t height, D3DFormat format, uint32_t samples,
                                  D3DRef<D3DSurface>& surface);

    D3DResult GetDesc(D3DSurfaceDesc& desc) override;
    D3DResult LockRect(D3DLockedRect& locked, uint32_t flags) override;
    D3DResult UnlockRect() override;

    const D3DSurfaceDesc& GetDesc() const { return m_desc; }
    D3DTexture* GetTexture() const { return m_texture.Get(); }
    D3DGlAttachment GetAttachment() const;
    GLuint GetRenderbuffer() const { return m_renderbuffer; }
    bool IsTarget() const { return m_renderbuffer ? !D3DIsDepthFormat(m_desc.format) : m_texture->IsTarget(); }
    bool HasAlpha() const { return m_desc.format == D3DFMT_A8R8G8B8; }

private:
    D3DSurface(const D3DSurfaceDesc& desc, uint32_t samples);
    ~D3DSurface() override;

    D3DSurfaceDesc m_desc;
    D3DVideoMemory m_videoMemory;
    D3DRef<D3DTexture> m_texture;
    uint32_t m_level = 0;
    GLuint m_renderbuffer = 0;
};
