// The view of a character: a player, a companion, an NPC or a monster. Each of its parts, such as CharLook, handles one
// topic, and reaches the other parts through the view. The view itself knows who the character is, and whether it is
// alive.
#pragma once

#include "View/Char/CharAttachments.h"
#include "View/Char/CharCombat.h"
#include "View/Char/CharFeet.h"
#include "View/Char/CharGestures.h"
#include "View/Char/CharHeldItems.h"
#include "View/Char/CharLook.h"
#include "View/Char/CharMotion.h"
#include "View/Char/CharReports.h"
#include "View/Char/CharVitals.h"
#include "View/Char/CharVoice.h"
#include "View/Stage/AvManager.h"
#include "View/Stage/AvSound.h"

// More flags of a ChCliCharRecord, in addition to ChCliCharFlags.
constexpr uint32_t kCharHasProfession = 0x2000, kCharIsWary = 0x8000, kCharIsUnselectable = 0x10000;

constexpr bool kForText = true;  // for AvCharView::GetColor: a team has a lighter colour for texts

class AvCharView final : public AvAgentView {
public:
    static constexpr AvKind kKind = kAvKindCharacter;

    AvCharView();  // for AvCharGetForWorldEffects
    AvCharView(AgentId id, OwnerCode playerOrNpc, PlayerNumber player);
    ~AvCharView() override;

    AvMarkStyle GetMarkStyle(bool isTarget) const override;
    AvDescription Describe(bool withSecondLine) override;
    void Update(float seconds) override;
    void Flush() override { actions.Flush(); }
    bool IntersectRay(const AvRay& ray, float& distance) const override;
    void Draw(bool isCulled, float seconds, std::vector<HGrModel>& drawn) override;
    std::optional<AvRank> Filter(uint32_t mask) const override;
    void OnControlledAgentChanged() override;
    bool IsHostile() const override { return m_allegiance == kAllegianceHostile; }
    bool IsSelectable() const override { return !(Record().flags & kCharIsUnselectable); }

    // Identity.
    OwnerCode WhichPlayerOrNpc() const { return m_whichPlayerOrNpc; }
    const ChCliCharRecord& Record() const { return ChCliAgentGetOwnerRecord(m_whichPlayerOrNpc); }
    PlayerNumber Player() const { return m_player; }
    bool IsPlayer() const { return m_player; }
    bool IsOwn() const { return m_isOwn; }
    bool IsControlled() const { return m_isControlled; }  // the camera follows the character
    bool IsInParty() const { return m_isInParty; }        // in towns, true for all players and henchmen
    // Also decides which emotes, footprints and titles the character has.
    bool IsFemale() const { return CharDataUnpackField(kAppearanceBodyType, Record().appearance); }
    ChCliAllegiance Allegiance() const { return m_allegiance; }
    uint32_t GetProfession(uint32_t which) const;  // 0: the primary, 1: the secondary
    uint32_t GetColor(bool isForText = false) const;
    CodedString GetDisplayName() const;
    uint8_t ComboState() const { return m_comboState; }

    void SetAllegiance(ChCliAllegiance allegiance);
    void SetComboState(uint8_t value);
    void UpdateAllyFlag();             // updates IsInParty
    void RefreshIsFightingForParty();  // counts the character for AvIsBusy while it fights for the party

    // Life, death and status.
    bool IsDead() const { return m_isDead; }
    // Returns how far the health bar reaches above the feet, but at least the height of the head plus `leastGap`.
    float TopHeight(float leastGap) const;
    bool HasStatus(uint32_t bits) const { return vitals.Shown().status & bits; }
    void SetStatus(uint32_t status);  // also shows what has changed: for example, the character dies or is revived
    void SetIsDead(bool isDead);      // also aligns the body with the ground; for the death itself, see SetStatus
    void OnDyingEnded();              // called when a dying character has fallen
    void DropItemOnDeath(AgentId item) { m_loot.push_back(item); }

    // Appearance.
    void ReloadAppearance();
    void BeginTransformation(OwnerCode into);
    void EndTransformation();
    void FadeTo(float opacity, uint32_t ms);

    AvSoundPlace SoundPlace() const { return {Position(), m_isControlled}; }
    void Log(std::string_view message) const { AvLogAgent(ChCliAgentGetNameText(Id()), message); }

    CharTimers timers;
    CharVitals vitals;
    CharLook look{*this};
    CharHeldItems heldItems{*this};
    CharMotion motion{*this};
    CharAttachments attachments{*this};
    CharEffectModels effectModels{*this};
    CharFeet feet{*this};
    CharVoice voice{*this};
    CharActions actions{*this};
    CharEffects effects{*this};
    CharCombat combat{*this};
    CharGestures gestures{*this};

private:
    void RebuildModel() override;
    void PrepareCollapse();
    void Collapse();
    void Revive();
    void DropLoot();
    void RefreshNameAndMarks();
    void StepFade(float seconds);

    const OwnerCode m_whichPlayerOrNpc = 0;
    const PlayerNumber m_player = 0;
    const bool m_isOwn = false;
    bool m_isControlled = false, m_isInParty = false, m_isFightingForParty = false;
    ChCliAllegiance m_allegiance = kAllegianceNeutral;
    uint8_t m_comboState = 0;

    bool m_isDead = false;
    bool m_mustCollapse = false;  // has died, and falls with its next update
    std::vector<AgentId> m_loot;
    struct Fade {
        float opacity = 1, target = 1, rate = 0;
    } m_fade;
};

inline AvCharView* AvCharLookup(AgentId id) { return AvLookup<AvCharView>(id); }

template <class Visitor>
void AvForEachChar(Visitor visitor) {
    AvForEachView([&](AvAgentView& view) {
        if (view.Kind() == kAvKindCharacter) visitor(static_cast<AvCharView&>(view));
    });
}

void AvCharStartup();
void AvCharShutdown();  // call this after all views have been destroyed
// Updates what belongs to no single view, such as the meters of characters without one. Call it before AvManagerUpdate.
void AvCharUpdateShared(float seconds);
// A view without a body, which no lookup finds. It takes the reports that belong to no character: the impacts of
// gadgets' projectiles, and effects at a place.
AvCharView& AvCharGetForWorldEffects();
