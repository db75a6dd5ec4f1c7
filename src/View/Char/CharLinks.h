// What hangs on a character or appears around it for a while. Whatever has no file to show is left out.
#pragma once

#include "Base/rtl/Owned.h"
#include "View/Char/CharTriggers.h"
#include "View/Marks/AvGhost.h"

enum class CharLink {
    kArrow,  // that it is about to shoot
    kAura,
    kArenaSign,
    kMarker,
    kProp,  // of a gesture, in both hands
    kStatusSign,
    kBothHands,
    kLeftHand,
    kRightHand,
    kLeftArm,
};

enum CharLinkFlags : uint32_t {
    kCharLinkFits = 0x1,     // as large as the character is wide
    kCharLinkIsBrief = 0x2,  // left out if its file isn't there yet. Others appear when it is
};

// Linked objects stay until they are removed, and then until their particles are gone.
class CharLinks {
public:
    explicit CharLinks(AvCharView& view) : m_view(view) {}

    void Attach(CharLink kind, uint32_t file, uint32_t key = 0, uint32_t flags = 0);  // one of a kind for each key
    void Remove(CharLink kind, uint32_t key = 0);
    void Clear(std::optional<CharLink> kept = {});  // at once
    void LetGo();                                   // of a body whose place another takes: Poll links them to that
    bool Has(CharLink kind) const;                  // it is seen

    void ShowMarker(uint32_t row);
    void HideMarkers();
    bool HasMarker() const { return m_hasMarker; }

    void SetHitFlash(bool isOn);
    void Poll();  // links what isn't yet and has its file

private:
    struct Object {
        struct Piece {
            Owned<HModel> model;
            uint32_t point;
        };
        CharLink kind;
        uint32_t key, file, flags;
        bool isFading = false;
        std::vector<Piece> pieces = {};  // none until it is linked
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

// Effects play once and go by themselves, but for wakes and partners. One whose file is still being read appears when
// that is done.
struct CharEffectModel {
    enum class Role { kPassing, kWake, kPartner };  // a character has one of either of the last two

    uint32_t file = 0;
    uint32_t ghostFlags = 0;
    AgentId other = 0;          // whom a beam reaches, or the effect faces
    std::optional<Vec3> place;  // else at the character
    Role role = Role::kPassing;
    uint32_t sequence = 0;  // a wake has its own
    float scale = 0;
    uint32_t team = 0;
};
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
    AvGhost m_partner;
};
