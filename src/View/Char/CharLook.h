// A character's body with its equipment and colours. While the character is transformed, its new form is shown instead.
#pragma once

#include "Client/Char/ChCli.h"
#include "View/Char/CharAnimSet.h"
#include "View/Char/CharTimers.h"
#include "View/Composite/Cps.h"

class CharLook {
public:
    explicit CharLook(AvCharView& view) : m_view(view) {}

    void Build();                      // makes the body from the character client's current data; keeps the equipment
    void RebuildKeepingAttachments();  // called when missing files have arrived; keeps the attached objects
    void BeginTransformation(OwnerCode into);
    void EndTransformation();
    void RecombineNpcBody();  // without the pieces that are hidden now
    CpsCreated<HComposite> MakeCopy() const;

    // Returns false if the body can't be shown yet.
    bool CanBeDrawn() const { return CpsCanBeDrawn(ShownBody().made.composite); }
    bool IsTransformed() const { return m_transformedBody.has_value(); }
    CharAnimSet& AnimSet() const { return *ShownBody().animSet; }
    uint32_t Generation() const { return m_generation; }  // changes whenever the model does

    void SetItem(uint32_t slot, uint32_t item);
    Owned<HModel> MainHandModel() const;        // or null
    uint32_t HitMaterial(uint32_t slot) const;  // a mask, as in AvHit::materials

    void ApplyColorsOnFirstSight();
    void ApplyColors();          // the guild's cape, the team's colour and the glow
    void SetGlow(uint32_t row);  // for ConstGlowGet
    bool Glows() const { return m_glow.has_value(); }
    void SetCapeShown(bool isShown);
    void RefreshSigns();  // shows the signs that the map and the status ask for, and marks used corpses

private:
    struct Body {
        CpsCreated<HComposite> made;
        std::shared_ptr<CharAnimSet> animSet;
        OwnerCode owner = 0;
    };
    const Body& ShownBody() const { return m_transformedBody ? *m_transformedBody : m_body; }
    Body MakeBody(CpsCreated<HComposite> made, OwnerCode owner) const;
    CpsCreated<HComposite> MakePlayer(AppearanceWord appearance);
    void PutOnPieces(HModel body);
    void BuildBody();
    void BuildTransformedBody(OwnerCode into);
    void ReplaceViewModel();

    AvCharView& m_view;
    Body m_body;
    HCompositePlayer m_player = nullptr;  // the composite in `m_body`, if it is a player's; otherwise null
    std::optional<Body> m_transformedBody;
    uint32_t m_generation = 0;

    std::optional<Vec4> m_glow;
    bool m_showsCape = true, m_hasBeenInSight = false;
};
