// One part of a player, or the item on it: a piece of geometry, and the textures that it paints on the two atlases.
#pragma once

#include <optional>

#include "View/Composite/CpsData.h"
#include "View/Composite/CpsTex.h"

class CompositeComponent {
public:
    using Dye = std::optional<GrColorChange>;

    // Changes the piece, but keeps the dyes. With kCpsTexMayLack, Paint leaves out missing textures until
    // TakeAnyArrivedFiles finds them. Without it, the canvas shows neither what Paint has drawn nor anything drawn
    // later, until they have arrived.
    void Set(CompositeId id, uint32_t sex, CpsSizeClass size, uint32_t cacheFlags = kCpsTexMayLack);
    void SetItemDye(uint32_t dye, uint32_t itemFlags, uint32_t tint);
    void SetDye(CpsAtlas atlas, const Dye& dye) { m_paints[atlas].dye = dye; }

    CompositeId Id() const { return m_id; }
    uint32_t Geometry() const { return m_waitsForGeometry ? 0 : m_geometry; }  // also 0 while the file is missing
    bool KeepsBody() const { return m_keepsBody; }  // the item is shown with the body part, not instead of it

    bool IsPending() const;      // returns true if some files are missing
    bool TakeAnyArrivedFiles();  // returns true if missing files have arrived
    void Paint(const CpsCanvas& canvas) const;

private:
    struct Source {
        uint32_t file = 0;
        CpsTexture cached;
    };
    struct AtlasPaint {
        Source picture, mask;
        bool takesDye = false;
        Dye dye;
    };

    CompositeId m_id = 0;
    uint32_t m_geometry = 0;
    bool m_waitsForGeometry = false, m_keepsBody = false;
    uint32_t m_cacheFlags = 0;
    std::array<AtlasPaint, 2> m_paints;  // indexed by CpsAtlas
};
