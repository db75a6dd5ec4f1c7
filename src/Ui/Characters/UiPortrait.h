// A live picture of a character on a card. It is redrawn continuously.
#pragma once

#include <optional>
#include <span>

#include "Base/rtl/Owned.h"
#include "Engine/Image/Image.h"
#include "Ui/Characters/UiCardModels.h"

class UiPortrait {
public:
    static std::optional<UiPortrait> Create(ImgSize size);  // nullopt: the device can't draw into textures
    static Owned<HGrModel> MakeBackground(uint32_t file);

    struct View {
        Vec3 eye, target;
        float angle;  // the vertical field of view, in radians
    };
    void Draw(std::span<const HGrModel> models, HGrModel background, const View& view) const;
    HGrMaterial Material() const { return m_material; }

private:
    float m_aspect = 1;
    Owned<HGrTexture> m_target;
    Owned<HGrMaterial> m_material;
};
