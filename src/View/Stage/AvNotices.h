// The notices that the views send to the interface when the player sees an event in the 3D world. Texts in notices are
// valid until the frame ends.
#pragma once

#include "Client/Agent/Agent.h"
#include "Client/Char/ChCli.h"
#include "Engine/Frame/FrNotice.h"
#include "Engine/Text/Text.h"

// Characters. For a new one, kChCliAgentDressed is sent.
constexpr UiEventCode<AgentId> kAvCharacterRemoved{0x10000008};
constexpr UiEventCode<AgentId> kAvControlledAgentChanged{0x10000022};
constexpr UiEventCode<> kAvControlledAgentDied{0x1000008A};  // sent when the character lies still
constexpr UiEventCode<> kAvControlledAgentRevived{0x1000008B};

struct AvStatusChange {
    static constexpr uint32_t kShownStatuses =  // the statuses that windows show; changes of others aren't reported
        kStatusAiling | kStatusDead | kStatusBlessed | kStatusCursed | kStatusWeaponSpell;
    AgentId agent;
    uint32_t status, changed;
};
struct AvAgentValue {
    AgentId agent;
    uint32_t value;
};
struct AvProfessions {
    AgentId agent;
    uint32_t primary, secondary;
};
constexpr UiEventCode<AvStatusChange> kAvStatusChanged{0x10000009};
constexpr UiEventCode<AvAgentValue> kAvComboStateChanged{0x1000000A};
constexpr UiEventCode<AvAgentValue> kAvLevelChanged{0x10000014};
constexpr UiEventCode<AvProfessions> kAvProfessionsChanged{0x1000001D};

// Fights.
struct AvDamageToOwnSide {  // damage to the player or to somebody on the player's side
    int32_t amount;
    uint32_t skill;
};
struct AvScreenFlash {  // sent when the player is hit while the character is invisible, as in first person
    uint32_t color;
    uint32_t kind;  // unused
};
struct AvSkillUse {
    AgentId agent;
    uint32_t skill;
};
struct AvSkillStart {
    AgentId agent;
    uint32_t skill;
    float seconds;  // until the skill takes effect
    float animationSeconds;
};
constexpr UiEventCode<AvDamageToOwnSide> kAvDamageToOwnSide{0x1000000B};
constexpr UiEventCode<AvScreenFlash> kAvScreenFlash{0x1000001F};
constexpr UiEventCode<AvSkillUse> kAvSkillFinished{0x10000024};
constexpr UiEventCode<AvSkillUse> kAvSkillInterrupted{0x10000026};
constexpr UiEventCode<AvSkillStart> kAvSkillStarted{0x10000027};

// The target, and the camera.
struct AvTargetChange {
    AgentId target;
    bool hasTargetChanged;
    AgentId automatic;
    bool hasAutomaticChanged;
    AgentId chosen;  // the explicit target
    bool hasChosenChanged;
};
struct AvCameraMarker {
    uint32_t marker;
    AgLocation location;
};
constexpr UiEventCode<AvTargetChange> kAvTargetChanged{0x10000020};
constexpr UiEventCode<AvCameraMarker> kAvMapMarkerFollowed{0x1000006F};

// Names over heads, sent by AvAgentView::NotifyOverhead. AvCharName.cpp chooses characters' names and colours. A colour
// with an alpha of 0 stands for the font's own colour.
struct AvNamePlate {
    AgentId agent;
    bool hasBackground, isInteractive;
    CodedString name;
    int32_t sortKey;
    uint32_t nameColor, nameFont, nameTextFlags;
    CodedString description;  // the second line, or null
    uint32_t descriptionColor, descriptionFont;
};
constexpr UiEventCode<AvNamePlate> kAvNameShown{0x10000019};
constexpr UiEventCode<AgentId> kAvNameHidden{0x1000001A};
constexpr UiEventCode<AvNamePlate> kAvNameChanged{0x1000001B};

// Texts and numbers that rise from an agent's head.
struct AvFloatingText {
    AgentId agent;
    uint32_t word;  // unused
    CodedString text;
    uint32_t color, font;
    bool isFast;
};
// How a number looks. Critical hits look like numbers that are neither damage nor healing: kAvFloatOther.
enum AvFloatKind : int32_t { kAvFloatOrdinary, kAvFloatOther, kAvFloatGain };
enum AvFloatIcon : uint32_t { kAvFloatNoIcon, kAvFloatIcon, kAvFloatIconAndName };
struct AvModelFloat {  // a number, perhaps with its skill; in kAvFloatingMessage, only a text
    AgentId agent = 0;
    int32_t kind = kAvFloatOrdinary;
    CodedString text = nullptr;
    uint32_t color = 0, font = 0;
    uint32_t skill = 0;
    AvFloatIcon iconMode = kAvFloatNoIcon;
    AgentId relatedAgent = 0;
    int32_t value = 0;
};
constexpr UiEventCode<AvFloatingText> kAvFloatingText{0x1000000D};
constexpr UiEventCode<AvModelFloat> kAvFloatingNumber{0x1000000F};
constexpr UiEventCode<AvModelFloat> kAvFloatingMessage{0x10000011};
