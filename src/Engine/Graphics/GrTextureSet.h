// The textures of a material, in order. A back-end refers to them by a single id.
#pragma once

#include <vector>

#include "Engine/Graphics/GrIntern.h"
#include "Engine/Graphics/GrTexData.h"

class GrTextureSet : public GrIdObject, public GrInterned<GrTextureSet> {
public:
    explicit GrTextureSet(std::vector<GrRef<CIGrTexture>> textures);
    static GrRef<GrTextureSet> Make(std::vector<GrRef<CIGrTexture>> textures);

    std::span<const GrTextureId> Ids();  // the current ids; the span is valid until the next call
    bool IsReady() const;
    uint32_t Count() const { return uint32_t(m_textures.size()); }
    uint32_t CubeMask() const { return m_cubeMask; }  // bit i is set if texture i is a cube

private:
    std::vector<GrRef<CIGrTexture>> m_textures;
    std::vector<GrTextureId> m_ids;
    uint32_t m_idsVersion = 0;
    uint32_t m_cubeMask = 0;
    mutable bool m_isReady = false;  // never becomes false again
};
