// Debug views draw everything in a few flat colours, to show overdraw, triangles, or the kinds of materials.
#pragma once

#include <memory>
#include <vector>

#include "Engine/Graphics/GrMaterialData.h"

class GrDebugView {
public:
    explicit GrDebugView(uint32_t view);

    // These views add up colours, so the picture has to be cleared first.
    bool ClearsColor() const { return m_view <= 3; }
    void ReplaceMaterial(GrMaterialInfo& info) const;

private:
    uint32_t m_view;
    std::vector<GrRef<CIGrMaterial>> m_materials;
};
std::unique_ptr<GrDebugView> GrDebugViewCreate(uint32_t view);  // null: no such view, or the back-end draws it
