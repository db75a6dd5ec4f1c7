// What the game state tells the 3D world to show. The views of the agents read the state by its plain getters; this is
// the one way in the other direction:
//
//     Views().AvQueueCharAction(agent, AvAction::Cast{target, skill});
//
// Until the views fill it in nothing happens, so the game state runs without a window. Numbers come as the server sent
// them, and any agent may be without a view.
#pragma once

#include <span>
#include <variant>
#include <vector>

#include "Engine/Agent/Agent.h"
#include "Engine/Graphics/GrTypes.h"

// What a character does, one thing after the other.
namespace AvAction {
struct AttackHits {};    // type 0
struct AttackMisses {};  // 1
struct AttackStops {};   // 2
struct Attack {          // 3
    AgentId target;
    uint32_t value;
};
struct Animate {  // 5
    uint32_t sequence, flags, variant;
};
struct Emote {  // 6; this and the next two come with an effect model, by their grade
    uint32_t sequence, grade;
};
struct RankEmote {  // 7
    uint32_t sequence, grade;
};
struct TitleEmote {  // 8
    uint32_t sequence, grade;
};
struct Equip {  // 9
    uint32_t viewSlot, item;
};
struct Launch {  // 11: a projectile
    AgLocation target;
    float flightTime;
    uint32_t effect, key;
};
struct Impact {  // 12: the projectile with the key arrives
    uint32_t key, value;
};
struct PickUp {  // 13
    AgentId item;
};
struct Relink {};       // 15: the pieces of its body
struct SkillHits {};    // 17
struct SkillMisses {};  // 18
struct SkillStops {};   // 19
struct UseSkill {       // 21: one that is an attack
    AgentId target;
    uint32_t skill;
};
struct CastEnds {};         // 22
struct CastInterrupted {};  // 23
struct NextCastTime {       // 24
    float seconds;
};
struct Cast {  // 25
    AgentId target;
    uint32_t skill;
};
struct Unequip {  // 27
    uint32_t viewSlot;
};
}  // namespace AvAction
using AvCharAction =
    std::variant<AvAction::AttackHits, AvAction::AttackMisses, AvAction::AttackStops, AvAction::Attack,
                 AvAction::Animate, AvAction::Emote, AvAction::RankEmote, AvAction::TitleEmote, AvAction::Equip,
                 AvAction::Launch, AvAction::Impact, AvAction::PickUp, AvAction::Relink, AvAction::SkillHits,
                 AvAction::SkillMisses, AvAction::SkillStops, AvAction::UseSkill, AvAction::CastEnds,
                 AvAction::CastInterrupted, AvAction::NextCastTime, AvAction::Cast, AvAction::Unequip>;

enum AvMeterKind : uint32_t { kAvEnergy, kAvHealth };

// What happens to a character. Amounts of a meter are fractions of its maximum.
namespace AvEffect {
struct Aura {  // type 0
    uint32_t aura;
    bool isOn;
};
struct Quake {};    // 1: the camera shakes near it
struct Indicator {  // 3
    uint32_t value;
};
struct Experience {  // 4
    uint32_t points;
};
struct Standing {  // 5
    uint32_t kind, points;
};
struct Avoided {  // 7: blocked, evaded and so on
    AgentId other;
    uint32_t how;
};
struct Allegiance {  // 8
    uint32_t allegiance;
};
struct Model {  // 9
    AgentId source;
    uint32_t effect;
};
struct InWorld {  // 10: nobody's; queued for agent 0
    AgLocation location;
    uint32_t effect, value, scale, extra;
};
struct Number {  // 13
    uint32_t value;
};
struct KnockDown {  // 19
    float seconds;
};

// These are remembered for a character that has no view.
struct Damage {  // 2
    enum Flags : uint32_t { kCritical = 1, kOnlyShown = 2 };
    AgentId source;
    float delta;
    uint32_t skill, flags;
};
struct MeterChange {  // 11
    AgentId source;
    AvMeterKind meter;
    float delta;
    uint32_t skill;
    bool isOnlyShown;
};
struct MeterReport {  // 12
    AvMeterKind meter;
    float value, rate;
};
struct MeterMax {  // 14
    AvMeterKind meter;
    uint32_t maximum;
};
struct MeterRate {  // 15
    AvMeterKind meter;
    float rate;
};
struct EnergyChange {  // 16
    float delta;
};
struct StatusReport {  // 17
    uint32_t status;
};
struct StatusChange {  // 18
    uint32_t status;
};
}  // namespace AvEffect
using AvCharEffect = std::variant<AvEffect::Aura, AvEffect::Quake, AvEffect::Indicator, AvEffect::Experience,
                                  AvEffect::Standing, AvEffect::Avoided, AvEffect::Allegiance, AvEffect::Model,
                                  AvEffect::InWorld, AvEffect::Number, AvEffect::KnockDown>;
using AvCharChange =
    std::variant<AvEffect::Damage, AvEffect::MeterChange, AvEffect::MeterReport, AvEffect::MeterMax,
                 AvEffect::MeterRate, AvEffect::EnergyChange, AvEffect::StatusReport, AvEffect::StatusChange>;

struct AvMannequinItem {
    uint32_t composite, dye, colour;
};

struct HSoundRec;

class AgentViews {
public:
    virtual ~AgentViews() = default;

    // Characters come and go.
    virtual void AvCreateCharacter(AgentId, uint32_t /*ownerCode*/) {}
    virtual void AvCreatePlayerCharacter(AgentId, uint32_t /*ownerCode*/, uint32_t /*player*/) {}
    virtual void AvDestroyCharacter(AgentId) {}
    virtual void AvResetCharacterData(AgentId) {}

    // How they look.
    virtual void AvRebuildModel(AgentId) {}  // from the getters of the character client
    virtual void AvReloadAppearance(AgentId) {}
    virtual void AvBeginTransformation(AgentId, uint32_t /*ownerCode*/) {}
    virtual void AvEndTransformation(AgentId) {}
    virtual void AvSetCapeShown(AgentId, bool /*isShown*/) {}
    virtual void AvSetGlow(AgentId, uint32_t /*row*/) {}
    virtual void AvSetGuild(AgentId, uint32_t /*guild*/) {}
    virtual void AvRefreshGuild(AgentId, uint32_t /*guild*/) {}
    virtual void AvSetLevel(AgentId, uint32_t /*level*/) {}
    virtual void AvShowLevelUp(AgentId, uint32_t /*level*/) {}
    virtual void AvSetProfessions(AgentId, uint32_t /*primary*/, uint32_t /*secondary*/) {}
    virtual void AvSetTeamColor(AgentId, uint32_t /*team*/) {}
    virtual void AvSetSpecialIdle(AgentId, uint32_t /*index*/) {}
    virtual void AvShowMarker(AgentId, uint32_t /*row*/) {}
    virtual void AvHideMarkers(AgentId) {}
    virtual void AvUpdateAgentAllyFlag(AgentId) {}
    virtual void AvUpdateAllAllyFlags() {}
    virtual void AvPreloadModel(uint32_t /*fileId*/) {}  // it will be needed soon

    // What they do, and what happens to them.
    virtual void AvQueueCharAction(AgentId, const AvCharAction&) {}
    virtual void AvQueueCharEffect(AgentId, const AvCharEffect&) {}
    virtual void AvQueueCharEffectOrRecord(AgentId, const AvCharChange&) {}
    virtual void AvSetMeterValue(AgentId, AvMeterKind, float /*fraction*/) {}
    virtual void AvAlternateNextAttack(AgentId) {}
    virtual void AvSetAttackTiming(AgentId, float /*time*/, float /*speed*/) {}
    virtual void AvPlayAgentSound(AgentId, uint32_t /*fileId*/, uint32_t /*flags*/) {}
    virtual void AvDefer(void (*callback)()) { callback(); }  // until all that is queued has been shown

    // The camera, the selection and the music.
    virtual void AvSetControlledAgent(AgentId) {}
    virtual void AvFollowMapMarker(uint32_t /*marker*/) {}
    virtual void AvSelectSetTarget(AgentId) {}
    virtual AgentId AvSelectGetExplicitTarget() { return 0; }
    virtual void AvSetMusicTheme(uint32_t /*theme*/) {}

    // Cinematics. When one ends, all characters stop what it had them do, and hold their items again.
    virtual void AvBeginCinematic() {}
    virtual void AvEndCinematic() {}
    virtual bool AvAgentIsValid(AgentId) { return false; }  // it has a view; the next two need one
    virtual Vec3 AvGetAgentPosition(AgentId) { return {}; }
    virtual float AvGetAgentHeight(AgentId) { return 0; }
    virtual void AvCharacterFadeTo(AgentId, uint32_t /*ms*/, float /*opacity*/) {}
    virtual void AvCharacterHideHeldItems(AgentId, bool /*isHidden*/) {}
    virtual void AvCharacterAnimate(AgentId, uint32_t /*animation*/, bool /*loops*/, uint32_t /*offset*/) {}
    virtual void AvCharacterAnimateStop(AgentId) {}
    virtual void AvCharacterPlaySequence(AgentId, uint32_t /*sequence*/, bool /*isVariant*/) {}
    virtual void AvCharacterStopSequence(AgentId, uint32_t /*sequence*/) {}
    virtual void AvCharacterSetSequencePosition(AgentId, uint32_t /*sequence*/, float /*fraction*/) {}
    virtual void AvCharacterAttachSpeech(AgentId, HSoundRec*) {}  // the sound stays the caller's
    virtual void AvCharacterDetachSpeech(AgentId) {}

    // Gadgets.
    virtual void AvCreateGadget(AgentId, uint32_t /*type*/) {}
    virtual void AvDestroyGadget(AgentId) {}
    virtual void AvGadgetPlayActivate(AgentId, uint32_t /*flags*/) {}
    virtual void AvGadgetPlayIdle(AgentId, uint32_t /*flags*/) {}
    virtual void AvGadgetLaunch(AgentId) {}
    virtual void AvGadgetQueueProjectile(AgentId, const AvAction::Launch&) {}
    virtual void AvGadgetQueueEffect(AgentId, const AvAction::Impact&) {}
    virtual void AvGadgetSetTeamColor(AgentId, uint32_t /*team*/) {}
    virtual void AvGadgetSetAppearance(AgentId, uint32_t /*member*/) {}
    virtual void AvGadgetSetUntargetable(AgentId, bool /*isUntargetable*/) {}

    // Items on the ground, by their agents.
    virtual void AvCreateItem(AgentId, uint32_t /*item*/) {}
    virtual void AvDestroyItem(AgentId) {}
    virtual void AvItemRebuild(AgentId) {}
    virtual void AvItemSetReservedFor(AgentId, AgentId /*owner*/) {}
    virtual void AvItemPickUp(AgentId, AgentId /*picker*/) {}
    virtual void AvItemDropFrom(AgentId, AgentId /*holder*/) {}

    // Mannequins, and the composites that bodies are made of.
    virtual void AvMannequinSet(uint32_t /*mannequin*/, uint32_t /*appearance*/, std::span<const AvMannequinItem>) {}
    virtual void AvMannequinPlace(uint32_t /*mannequin*/, const AgLocation&, Vec2 /*facing*/) {}
    virtual void AvMannequinClear(uint32_t /*mannequin*/) {}
    virtual void CpsItemChanged(uint32_t /*item*/) {}
    virtual void CpsCollectAllFiles(std::vector<uint32_t>& /*files*/) {}  // appends, as does the next
    virtual void CpsCollectManifestFiles(std::span<const uint32_t> /*composites*/, std::vector<uint32_t>& /*files*/) {}
    virtual bool CpsApplyMemberEmblem(HGrTexture, uint32_t /*member*/) { return false; }  // that side has none
    virtual uint32_t CpsGetOwnAppearance() { return 0; }
};

AgentViews& Views();
void SetViews(AgentViews* views);  // null: there are none
