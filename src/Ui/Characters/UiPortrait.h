// A picture of a character that is drawn anew for every frame, to be shown on a card.
#pragma once

#include <optional>
#include <span>

#include "Base/rtl/Owned.h"
#include "Engine/Image/Image.h"
#include "Ui/Characters/UiCardModels.h"

class UiPortrait {
public:
    static std::optional<UiPortrait> Create(ImgSize size);  // none: the device can't draw into pictures
    static Owned<HGrModel> MakeBackground(uint32_t file);

    struct View {
        Vec3 eye, target;
        float angle;  // from the picture's top to its bottom
    };
    void Draw(std::span<const HGrModel> models, HGrModel background, const View& view) const;
    HGrMaterial Material() const { return m_material; }

private:
    float m_aspect = 1;
    Owned<HGrTexture> m_target;
    Owned<HGrMaterial> m_material;
};
