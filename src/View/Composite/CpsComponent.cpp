#include "View/Composite/CpsComponent.h"

#include <algorithm>

#include "Const/ConstColor.h"
#include "Engine/Archive/File.h"

void CompositeComponent::Set(CompositeId id, uint32_t sex, CpsSizeClass size, uint32_t cacheFlags) {
    const CompositeRecord* record = CpsDataGetRecord(id);
    EdCheck(record);
    m_id = id;
    m_geometry = record->File(sex, kCpsSlotGeometry);
    m_waitsForGeometry = m_geometry && !FileExists(m_geometry);
    m_keepsBody = record->word & CompositeRecord::kKeepsBody;
    m_cacheFlags = cacheFlags | (size == kCpsHalfSize ? kCpsTexHalfSize : kCpsTexFromOtherSize);

    auto load = [&](CpsFileSlot slot) {
        const uint32_t file = record->File(sex, slot);
        return Source{file, file ? CpsTexCacheGet(file, m_cacheFlags) : CpsTexture{}};
    };
    const bool isBodyPart = record->Class() < kCpsFirstItemClass;
    auto set = [&](CpsAtlas atlas, CpsFileSlot picture, CpsFileSlot mask, bool isDyedWhole) {
        AtlasPaint& paint = m_paints[atlas];
        paint.picture = load(picture);
        paint.mask = load(mask);
        paint.takesDye = paint.mask.file || isDyedWhole || isBodyPart;
    };
    const bool isSkinDyedWhole = record->word & CompositeRecord::kDyesSkinWhole, areClothesDyedWhole = false;
    set(kCpsAtlasClothes, kCpsSlotClothes, kCpsSlotClothesMask, areClothesDyedWhole);
    set(kCpsAtlasSkin, kCpsSlotSkin, kCpsSlotSkinMask, isSkinDyedWhole);
}

void CompositeComponent::SetItemDye(uint32_t dye, uint32_t itemFlags, uint32_t tint) {
    for (AtlasPaint& paint : m_paints)
        paint.dye = ConstItemColorIsDefault(dye, itemFlags) ? Dye() : ConstItemColorGet(dye, itemFlags, tint);
}

bool CompositeComponent::IsPending() const {
    return m_waitsForGeometry || std::ranges::any_of(m_paints, [](const AtlasPaint& paint) {
               return paint.picture.cached.isPending || paint.mask.cached.isPending;
           });
}

bool CompositeComponent::TakeAnyArrivedFiles() {
    bool isNew = m_waitsForGeometry && FileExists(m_geometry);
    if (isNew) m_waitsForGeometry = false;
    for (AtlasPaint& paint : m_paints)
        for (Source* source : {&paint.picture, &paint.mask}) {
            if (!source->cached.isPending) continue;
            CpsTexture now = CpsTexCacheGet(source->file, m_cacheFlags);
            const bool isNewStandIn = now.texture && !source->cached.texture;  // the enlarged half-size texture
            if (now.isPending && !isNewStandIn) continue;
            source->cached = std::move(now);
            isNew = true;
        }
    return isNew;
}

// Skin textures are blended over earlier ones, so that armour can leave some skin bare.
void CompositeComponent::Paint(const CpsCanvas& canvas) const {
    for (CpsAtlas atlas : {kCpsAtlasSkin, kCpsAtlasClothes}) {
        const AtlasPaint& paint = m_paints[atlas];
        const HGrTexture picture = paint.picture.cached.texture, mask = paint.mask.cached.texture;
        if (!picture) continue;
        const uint32_t bltFlags = atlas == kCpsAtlasSkin ? uint32_t(kImgBltBlend) : 0;
        const bool isMaskMissing = paint.mask.file && !mask;
        if (paint.takesDye && paint.dye && !isMaskMissing)
            CpsTexBlitDyed(canvas, atlas, picture, bltFlags, *paint.dye, mask);
        else
            CpsTexBlit(canvas, atlas, picture, bltFlags);
    }
}
