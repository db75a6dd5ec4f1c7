// Sheets: textures that hold many small pictures. Each picture has a texture object. When that is destroyed, the
// picture's area is free again, even if the sheet's handle was closed long before.
#pragma once

#include "Engine/Graphics/GrTexData.h"

// Divides a rectangle into smaller ones, and joins them again when they are freed.
class GrRectPacker {
public:
    explicit GrRectPacker(ImgSize size);
    ~GrRectPacker();

    struct Node;
    Node* Alloc(ImgSize size);  // null: no room
    void Free(Node* node);
    bool CanFit(ImgSize size);
    uint32_t FreeArea() const { return m_freeArea; }

private:
    std::unique_ptr<Node> m_root;
    uint32_t m_area;
    uint32_t m_freeArea;
};

class GrTextureSheet : public HandleObject {
public:
    GrTextureSheet(ImgSize size, ImgFormat format, uint32_t textureFlags);

    GrRef<CIGrTexture> Alloc(ImgSize size, ImgRect& rect);  // null: no room
    // Allocates an area, and fills it with the top left part of the picture.
    GrRef<CIGrTexture> AllocImage(const ImgView& picture, ImgSize size, ImgRect& rect);
    const GrRef<CIGrTexture>& Texture() const { return m_texture; }
    GrRectPacker& Packer() const { return *m_packer; }

private:
    std::shared_ptr<GrRectPacker> m_packer;
    GrRef<CIGrTexture> m_texture;
};
