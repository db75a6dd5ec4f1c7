// Models that are attached to a character, or appear around it for a while. Those whose file can't be shown are left
// out.
#pragma once

#include "Base/rtl/Owned.h"
#include "View/Char/CharTriggers.h"
#include "View/Marks/AvGhost.h"

enum class CharLink {
    kArrow,  // in the character's hand until the shot
    kAura,
    kArenaSign,
    kMarker,
    kProp,  // for a gesture, in both hands
    kStatusSign,
    kBothHands,
    kLeftHand,
    kRightHand,
    kLeftArm,
};

enum CharLinkFlags : uint32_t {
    kCharLinkFits = 0x1,     // scaled to the character's width
    kCharLinkIsBrief = 0x2,  // left out instead of delayed if its file isn't loaded yet
};

// Objects linked to a character. After Remove, they stay until their particles are gone.
class CharLinks {
public:
    explicit CharLinks(AvCharView& view) : m_view(view) {}

    // Does nothing if there is an object of this kind with the same key already.
    void Attach(CharLink kind, uint32_t file, uint32_t key = 0, uint32_t flags = 0);
    void Remove(CharLink kind, uint32_t key = 0);
    void Clear() { ClearExcept({}); }  // removes all objects at once
    void ClearExcept(std::optional<CharLink> kept);
    // Detaches all objects from a body that is about to be replaced. Poll attaches them to the new one.
    void DetachFromBody();
    bool Has(CharLink kind) const;  // also false while the object's file is missing

    void ShowMarker(uint32_t row);  // for ConstNpcMarkerGet
    void HideMarkers();
    bool HasMarker() const { return m_hasMarker; }

    void SetHitFlash(bool isOn);
    void Poll();  // attaches the objects whose files have arrived

private:
    struct Object {
        struct Piece {
            Owned<HModel> model;
            uint32_t point;
        };
        CharLink kind;
        uint32_t key, file, flags;
        bool isFading = false;
        std::vector<Piece> pieces = {};  // empty until the object is attached
    };
    bool Link(Object& object);
    void Unlink(Object& object);
    template <class Test>
    void FadeIf(Test test);
    template <class Test>
    void DropIf(Test test);

    AvCharView& m_view;
    std::vector<Object> m_objects;
    bool m_hasMarker = false, m_isFlashing = false;
};

// Effects play once and then disappear, except for wakes and partners, which stay until End. An effect whose file is
// still being read appears afterwards.
struct CharEffectModel {
    enum class Role { kPassing, kWake, kPartner };  // at most one wake and one partner per character

    uint32_t file = 0;
    uint32_t ghostFlags = 0;
    AgentId other = 0;          // whom a beam reaches, or whom the effect faces
    std::optional<Vec3> place;  // empty: at the character
    Role role = Role::kPassing;
    uint32_t sequence = 0;  // ignored for wakes
    float scale = 0;        // 0: unchanged
    uint32_t team = 0;      // tints the model; 0: none
};

// The effects of a character.
class CharSparks {
public:
    explicit CharSparks(AvCharView& view) : m_view(view) {}
    ~CharSparks();

    void Play(uint32_t file, AgentId other = 0);
    void Submit(const CharEffectModel& effect);
    void Poll();
    void End(CharEffectModel::Role role);

private:
    void Create(const CharEffectModel& effect);
    bool Hang(HModel model, const CharEffectModel& effect, uint32_t flags);

    AvCharView& m_view;
    std::vector<CharEffectModel> m_pending;
    AvVfx m_dancePartner;
};
