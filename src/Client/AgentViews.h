// How the game state tells the 3D world what to show. The agents' views read the state through its getters. This
// interface is the only way in the other direction:
//
//     Views().AvQueueCharAction(agent, AvAction::Cast{target, skill});
//
// Until SetViews is called, these functions do nothing, so the game state runs without a window. Numbers are passed on
// as the server sent them, and any agent may be without a view.
#pragma once

#include <span>
#include <variant>
#include <vector>

#include "Client/Agent/Agent.h"
#include "Engine/Graphics/GrTypes.h"

// The actions of a character, which are shown one after another.
namespace AvAction {
struct AttackHits {};
struct AttackMisses {};
struct AttackStops {};
struct Attack {
    AgentId target;
    uint32_t special;  // 0: an ordinary attack
};
struct Animate {
    uint32_t sequence, flags, variant;  // flags: whether it loops, and what goes with it (CharGestures.cpp)
};
// Emotes with an effect model, which depends on `grade`: the profession's own emote, and those that show off a rank or
// a title.
struct Emote {
    uint32_t sequence, grade;
};
struct RankEmote {
    uint32_t sequence, grade;
};
struct TitleEmote {
    uint32_t sequence, grade;
};
struct Equip {
    uint32_t viewSlot, item;
};
struct Launch {  // launches a projectile
    AgLocation target;
    float flightTime;
    uint32_t effect, key;
};
struct Impact {  // the projectile with this key arrives
    uint32_t key, damageType;
};
struct PickUp {
    AgentId item;
};
struct ReattachComposites {};  // attaches the pieces of the body again, except those that are hidden now
struct SkillHits {};
struct SkillMisses {};
struct SkillStops {};
struct UseSkill {  // an attack skill; for spells, see Cast
    AgentId target;
    uint32_t skill;
};
struct CastEnds {};
struct CastInterrupted {};
struct NextCastDuration {
    float seconds;
};
struct Cast {
    AgentId target;
    uint32_t skill;
};
struct Unequip {
    uint32_t viewSlot;
};
}  // namespace AvAction
using AvCharAction =
    std::variant<AvAction::AttackHits, AvAction::AttackMisses, AvAction::AttackStops, AvAction::Attack,
                 AvAction::Animate, AvAction::Emote, AvAction::RankEmote, AvAction::TitleEmote, AvAction::Equip,
                 AvAction::Launch, AvAction::Impact, AvAction::PickUp, AvAction::ReattachComposites,
                 AvAction::SkillHits, AvAction::SkillMisses, AvAction::SkillStops, AvAction::UseSkill,
                 AvAction::CastEnds, AvAction::CastInterrupted, AvAction::NextCastDuration, AvAction::Cast,
                 AvAction::Unequip>;

enum AvMeterKind : uint32_t { kAvEnergy, kAvHealth };

// What happens to a character. Changes to energy and health are fractions of the maximum.
namespace AvEffect {
struct Aura {
    uint32_t aura;
    bool isOn;
};
struct Quake {};     // shakes the camera near the character
struct ComboState {  // how far the combo against the character has come
    uint32_t value;  // 0: no combo
};
struct Experience {
    uint32_t points;
};
struct StandingGain {       // the player's character has gained this many points
    uint32_t kind, points;  // kind: one of kStandings in ChCliOwnState.cpp
};
struct Avoided {  // an attack that was blocked, evaded and so on
    AgentId attacker;
    uint32_t how;  // 0: blocked; the others choose a text and a sound
};
struct Allegiance {
    uint32_t allegiance;
};
struct Model {  // an effect on the character, turned towards `source`
    AgentId source;
    uint32_t effect;
};
struct InWorld {  // an effect at a place, not on an agent; queued for agent 0
    AgLocation location;
    uint32_t effect, facedAgent, scale, team;
};
struct Number {  // shown over the character
    uint32_t value;
};
struct KnockDown {
    float seconds;
};

// These effects are recorded even if the character has no view.
struct Damage {
    enum Flags : uint32_t { kCritical = 1, kOnlyShown = 2 };  // kOnlyShown: the health doesn't change
    AgentId source;
    float delta;
    uint32_t skill, flags;
};
struct MeterChange {
    AgentId source;
    AvMeterKind meter;
    float delta;
    uint32_t skill;
    bool isOnlyShown;
};
struct MeterReport {
    AvMeterKind meter;
    float value, rate;
};
struct MeterMax {
    AvMeterKind meter;
    uint32_t maximum;
};
struct MeterRate {
    AvMeterKind meter;
    float rate;
};
struct EnergyChange {  // for example, the cost of a skill
    float delta;
};
struct StatusReport {  // describes the character; nothing has happened to it
    uint32_t status;
};
struct StatusChange {  // for example, the character has just died
    uint32_t status;
};
}  // namespace AvEffect
using AvCharEffect = std::variant<AvEffect::Aura, AvEffect::Quake, AvEffect::ComboState, AvEffect::Experience,
                                  AvEffect::StandingGain, AvEffect::Avoided, AvEffect::Allegiance, AvEffect::Model,
                                  AvEffect::InWorld, AvEffect::Number, AvEffect::KnockDown>;
using AvCharChange =
    std::variant<AvEffect::Damage, AvEffect::MeterChange, AvEffect::MeterReport, AvEffect::MeterMax,
                 AvEffect::MeterRate, AvEffect::EnergyChange, AvEffect::StatusReport, AvEffect::StatusChange>;

struct AvMannequinItem {
    uint32_t composite, dye, tint;  // tint: selects how dyes colour the piece; 0: it isn't dyed
};

struct HSoundRec;

class AgentViews {
public:
    virtual ~AgentViews() = default;

    // Creating and removing characters. An OwnerCode (ChCli.h) says which NPC or player a character belongs to.
    virtual void AvCreateCharacter(AgentId, uint32_t /*ownerCode*/) {}
    virtual void AvCreatePlayerCharacter(AgentId, uint32_t /*ownerCode*/, uint32_t /*player*/) {}
    virtual void AvDestroyCharacter(AgentId) {}
    virtual void AvResetCharacterData(AgentId) {}

    // Appearance.
    virtual void AvRebuildModel(AgentId) {}  // reads the new looks with the getters of the character client
    virtual void AvReloadAppearance(AgentId) {}
    virtual void AvBeginTransformation(AgentId, uint32_t /*ownerCode*/) {}
    virtual void AvEndTransformation(AgentId) {}
    virtual void AvSetCapeShown(AgentId, bool /*isShown*/) {}
    virtual void AvSetGlow(AgentId, uint32_t /*row*/) {}  // for ConstGlowGet
    virtual void AvSetGuild(AgentId, uint32_t /*guild*/) {}
    virtual void AvRefreshGuild(AgentId, uint32_t /*guild*/) {}  // repaints the cape even if the guild is the same
    virtual void AvSetLevel(AgentId, uint32_t /*level*/) {}
    virtual void AvShowLevelUp(AgentId, uint32_t /*level*/) {}
    virtual void AvSetProfessions(AgentId, uint32_t /*primary*/, uint32_t /*secondary*/) {}
    virtual void AvSetTeamColor(AgentId, uint32_t /*team*/) {}
    virtual void AvSetSpecialIdle(AgentId, uint32_t /*index*/) {}
    virtual void AvShowMarker(AgentId, uint32_t /*row*/) {}  // for ConstNpcMarkerGet
    virtual void AvHideMarkers(AgentId) {}
    virtual void AvUpdateAgentAllyFlag(AgentId) {}
    virtual void AvUpdateAllAllyFlags() {}
    virtual void AvPreloadModelFile(uint32_t /*fileId*/) {}  // the model will be needed soon

    // Actions and effects.
    virtual void AvQueueCharAction(AgentId, const AvCharAction&) {}
    virtual void AvQueueCharEffect(AgentId, const AvCharEffect&) {}
    virtual void AvQueueCharEffectOrRecord(AgentId, const AvCharChange&) {}
    virtual void AvSetMeterValue(AgentId, AvMeterKind, float /*fraction*/) {}
    virtual void AvAlternateNextAttack(AgentId) {}  // lets the next attack have two blows
    virtual void AvSetAttackTiming(AgentId, float /*seconds*/, float /*factor*/) {}  // an attack takes their product
    virtual void AvPlayAgentSound(AgentId, uint32_t /*fileId*/, uint32_t /*flags*/) {}
    virtual void AvDefer(void (*callback)()) { callback(); }  // calls back when everything queued so far has been shown

    // The camera, the selection and the music.
    virtual void AvSetControlledAgent(AgentId) {}
    virtual void AvFollowMapMarker(uint32_t /*marker*/) {}  // the observer's camera looks at the marker
    virtual void AvSelectSetTarget(AgentId) {}
    virtual AgentId AvSelectGetExplicitTarget() { return 0; }
    virtual void AvSetMusicTheme(uint32_t /*theme*/) {}

    // Cinematics. When one ends, all characters end their scripted animations and hold their items again.
    virtual void AvBeginCinematic() {}
    virtual void AvEndCinematic() {}
    // Whether the agent has a view. AvGetAgentPosition and AvGetAgentHeight need one.
    virtual bool AvAgentIsValid(AgentId) { return false; }
    virtual Vec3 AvGetAgentPosition(AgentId) { return {}; }
    virtual float AvGetAgentHeight(AgentId) { return 0; }
    virtual void AvCharacterFadeTo(AgentId, uint32_t /*ms*/, float /*opacity*/) {}
    virtual void AvCharacterHideHeldItems(AgentId, bool /*isHidden*/) {}
    virtual void AvCharacterAnimate(AgentId, uint32_t /*animation*/, bool /*loops*/, uint32_t /*variant*/) {}
    virtual void AvCharacterAnimateStop(AgentId) {}
    virtual void AvCharacterPlaySequence(AgentId, uint32_t /*sequence*/, bool /*runs*/) {}  // false: stands still
    virtual void AvCharacterStopSequence(AgentId, uint32_t /*sequence*/) {}
    virtual void AvCharacterSetSequencePosition(AgentId, uint32_t /*sequence*/, float /*fraction*/) {}
    virtual void AvCharacterAttachSpeech(AgentId, HSoundRec*) {}  // the caller still owns the sound
    virtual void AvCharacterDetachSpeech(AgentId) {}

    // Gadgets: usable objects, such as levers and chests.
    virtual void AvCreateGadget(AgentId, uint32_t /*type*/) {}
    virtual void AvDestroyGadget(AgentId) {}
    // `flags` is the state of the gadget, as the server sends it.
    virtual void AvGadgetPlayActivate(AgentId, uint32_t /*flags*/) {}
    virtual void AvGadgetPlayIdle(AgentId, uint32_t /*flags*/) {}
    virtual void AvGadgetLaunch(AgentId) {}
    virtual void AvGadgetQueueProjectile(AgentId, const AvAction::Launch&) {}
    virtual void AvGadgetQueueEffect(AgentId, const AvAction::Impact&) {}
    virtual void AvGadgetSetTeamColor(AgentId, uint32_t /*team*/) {}
    virtual void AvGadgetSetAppearance(AgentId, uint32_t /*side*/) {}  // shows the emblem of a side in a match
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
    // These two append to `files`.
    virtual void CpsCollectAllFiles(std::vector<uint32_t>& /*files*/) {}
    virtual void CpsCollectManifestFiles(std::span<const uint32_t> /*composites*/, std::vector<uint32_t>& /*files*/) {}
    // Paints the emblem of a side in a match. Returns false if the side has none.
    virtual bool CpsPaintSideEmblem(HGrTexture, uint32_t /*side*/) { return false; }
    virtual uint32_t CpsGetOwnAppearance() { return 0; }
};

AgentViews& Views();
void SetViews(AgentViews* views);  // null: no views
