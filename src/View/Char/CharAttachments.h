// Models that are attached to a character, or appear around it for a while. Those whose file can't be shown are left
// out.
#pragma once

#include "Base/rtl/Owned.h"
#include "View/Char/CharTimers.h"
#include "View/Marks/AvGhost.h"

enum class CharAttachment {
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

enum CharAttachmentFlags : uint32_t {
    kCharAttachmentFits = 0x1,     // scaled to the character's width
    kCharAttachmentIsBrief = 0x2,  // left out instead of delayed if its file isn't loaded yet
};

// Objects in a character's hands or on its body. After Remove, they stay until their particles are gone.
class CharAttachments {
public:
    explicit CharAttachments(AvCharView& view) : m_view(view) {}

    // Does nothing if there is an object of this kind with the same key already.
    void AttachIfMissing(CharAttachment kind, uint32_t file, uint32_t key = 0, uint32_t flags = 0);
    void Remove(CharAttachment kind, uint32_t key = 0);
    void Clear() { ClearExcept({}); }  // removes all objects at once
    void ClearExcept(std::optional<CharAttachment> kept);
    // Detaches all objects from a body that is about to be replaced. AttachLoaded attaches them to the new one.
    void DetachFromBody();
    bool Has(CharAttachment kind) const;  // also false while the object's file is missing

    void ShowMarker(uint32_t row);  // for ConstNpcMarkerGet
    void HideMarkers();
    bool HasMarker() const { return m_hasMarker; }

    void SetHitFlash(bool isOn);
    void AttachLoaded();  // attaches the objects whose files have arrived

private:
    struct Object {
        struct Piece {
            Owned<HModel> model;
            uint32_t point;
        };
        CharAttachment kind;
        uint32_t key, file, flags;
        uint32_t fadeId = 0;             // not 0: removed, but stays until its particles are gone
        std::vector<Piece> pieces = {};  // empty until the object is attached
    };
    bool AttachModels(Object& object);
    void DetachModels(Object& object);
    template <class Test>
    void FadeIf(Test test);
    template <class Test>
    void DropIf(Test test);

    AvCharView& m_view;
    std::vector<Object> m_objects;
    uint32_t m_lastFadeId = 0;
    bool m_hasMarker = false, m_isFlashing = false;
};

// Effects play once and then disappear, except for wakes and dance partners, which stay until End. An effect whose file
// is still being read appears afterwards.
struct CharEffectModel {
    enum class Role { kPassing, kWake, kDancePartner };  // at most one wake and one partner per character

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
class CharEffectModels {
public:
    explicit CharEffectModels(AvCharView& view) : m_view(view) {}
    ~CharEffectModels();

    void Play(uint32_t file, AgentId other = 0);
    void Show(const CharEffectModel& effect);
    void RetryPending();
    void End(CharEffectModel::Role role);

private:
    void Create(const CharEffectModel& effect);
    bool AttachToBody(HModel model, const CharEffectModel& effect, uint32_t flags);

    AvCharView& m_view;
    std::vector<CharEffectModel> m_pending;
    AvVfx m_dancePartner;
};
