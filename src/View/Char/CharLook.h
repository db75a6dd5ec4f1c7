// A character's body: its own, or that of what it is turned into; and the colours that it wears.
#pragma once

#include "Client/Char/ChCli.h"
#include "View/Char/CharAnimSet.h"
#include "View/Char/CharTriggers.h"
#include "View/Composite/Cps.h"

class CharLook {
public:
    explicit CharLook(AvCharView& view) : m_view(view) {}

    void Build();   // from what the character client knows now; it keeps its equipment
    void Arrive();  // the files of what is shown have come. What hangs on it stays
    void BeginTransformation(OwnerCode into);
    void EndTransformation();
    void Relink();
    CpsCreated<HComposite> MakeCopy() const;

    bool IsWhole() const { return CpsIsWhole(Shown().made.composite); }  // else it can't be seen yet
    bool IsTransformed() const { return m_form.has_value(); }
    CharAnimSet& AnimSet() const { return *Shown().animSet; }
    uint32_t Generation() const { return m_generation; }  // changes with the model

    void SetItem(uint32_t slot, uint32_t item);
    Owned<HModel> HeldModel() const;  // in the main hand; or null
    uint32_t HitMaterial(uint32_t slot) const;

    void ComeIntoSight();
    void ApplyColors();
    void SetGlow(uint32_t row);
    bool Glows() const { return m_glow.has_value(); }
    void SetCapeShown(bool isShown);
    void AttachSigns();  // that the map and its status ask for

private:
    struct Body {
        CpsCreated<HComposite> made;
        std::shared_ptr<CharAnimSet> animSet;
        OwnerCode owner = 0;
    };
    const Body& Shown() const { return m_form ? *m_form : m_body; }
    Body MakeBody(CpsCreated<HComposite> made, OwnerCode owner) const;
    CpsCreated<HComposite> MakePlayer(AppearanceWord appearance);
    void PutOnPieces(HModel model);
    void BuildBody();
    void BuildForm(OwnerCode owner);
    void Show();

    AvCharView& m_view;
    Body m_body;
    HCompositePlayer m_player = nullptr;  // the body's composite, if it is one of a player
    std::optional<Body> m_form;
    uint32_t m_generation = 0;

    std::optional<Vec4> m_glow;
    bool m_showsCape = true, m_hasBeenInSight = false;
};
