// The composite of a player: eight body parts, and the items that cover or replace them.
#pragma once

#include "Const/ConstComposite.h"
#include "Engine/Model/ModelAhead.h"
#include "View/Composite/CpsBase.h"
#include "View/Composite/CpsComponent.h"
#include "View/Composite/CpsLooks.h"
#include "View/Composite/CpsTex.h"

class CICompositePlayer final : public CIComposite {
public:
    // If `build` is empty, the composite is shown as a pillar, whatever items it gets.
    CICompositePlayer(const std::optional<CpsBuild>& build, uint32_t flags, CpsSizeClass size,
                      AppearanceWord appearance, const Vec3& position);

    AppearanceWord Appearance() const { return m_appearance; }
    uint32_t Sex() const { return m_build.sex; }
    bool SetAppearance(AppearanceWord word, float* scale);
    void SetItem(CompositeId id, uint32_t dye, uint32_t itemFlags, uint32_t tint);
    void ClearItems();
    void TakeItems(CICompositePlayer& replaced);
    void ShowComponents(uint32_t showBody, uint32_t hideBody, uint32_t showItems, uint32_t hideItems);
    void SetTeamOrGuildCape(uint32_t team, const GuildCape* guildCape);
    void ClearCape();

    uint32_t GetItemClassFlags(uint32_t slot) const override;
    bool Update() override;
    bool CanBeDrawn() const override;
    bool IsUpdatedInSteps() const override;
    bool Step() override;

private:
    void OnSlotFilled(uint32_t slot) override;
    void OnSlotLookChanged(uint32_t slot) override;
    void OnSlotEmptied(uint32_t slot) override;
    bool AcceptsHeld(HModel model) const override { return !(m_flags & kCpsOnlyBuiltItems) || ModelIsBuilt(model); }
    uint32_t Profession() const override { return m_build.profession; }

    void SetBody(CpsComponent component, CompositeId id);
    void SetHead();
    void DyeSkin();
    void ClearItems(uint32_t components);
    void HideHeadUnderCostumes(CompositeId bodyCostume, CompositeId headCostume);
    void Hide(uint32_t components) { ShowComponents(0, components, 0, components); }
    void Unhide(uint32_t components) { ShowComponents(components, 0, components, 0); }
    void QueueRepaint(uint32_t components);
    void QueueRebuild(uint32_t components);  // also queues them for painting
    void PaintIfDirty(uint32_t component);
    struct Pieces {
        std::vector<uint32_t> files;
        // For each item that has a shape, the index of the shape's file in `files`.
        std::array<std::optional<size_t>, kConstComponents> ofItems;
    };
    Pieces ChoosePieces() const;
    void Assemble();

    const CpsBuild m_build;
    const bool m_isPillar;
    bool m_isBuilt = false;
    const uint32_t m_flags;
    const CpsSizeClass m_textureSize;
    AppearanceWord m_appearance;
    CpsAtlases m_atlases;  // the model's own textures; with `m_paintsCopies`, copies for its next shape
    bool m_paintsCopies = false;
    ModelAhead m_ahead;
    std::array<CompositeComponent, kConstComponents> m_body, m_items;
    std::array<uint32_t, kConstComponents> m_itemFileFlags = {};

    // A bit for each component.
    static constexpr uint32_t kAll = (1 << kConstComponents) - 1;
    uint32_t m_bodyShown = kAll, m_itemsShown = kAll;
    uint32_t m_geometryDirty = kAll, m_texturesDirty = kAll;
};

CICompositePlayer* CpsGetPlayerOrDefault(HCompositePlayer playerOrNull);  // null: there is no default composite

// Creates a skeleton with empty atlases; with kModelIgnoresFileTextures, only with the one for clothes.
HModel CpsPlayerBuildModel(uint32_t skeleton, CpsSizeClass size, const Vec3& position, uint32_t modelFlags);
