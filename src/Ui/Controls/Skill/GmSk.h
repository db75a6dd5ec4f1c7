// What windows ask about a skill: whether it can be used here, how good somebody is at it, and how it is described.
#pragma once

#include "Client/Agent/Agent.h"
#include "Const/ConstSkill.h"
#include "Engine/Frame/FrNotice.h"

uint32_t UiSkillGetImageFile(uint32_t skill);  // China has its own pictures for some skills
float GmSkGetActivationTime(uint32_t skill);
uint32_t GmSkGetAttributeRank(uint32_t skill, AgentId agent);  // the agent's rank in the skill's attribute or title

bool GmSkIsUsableHere(uint32_t skill);  // on this map; true for skill 0
uint32_t GmSkGetSealedSeed();           // 0: there is no sealed deck on this map
bool GmSkIsInSealedDeck(uint32_t skill, uint32_t seed);
uint32_t GmSkGetUsualForm(uint32_t skill);  // `skill` may be the PvP form
uint32_t GmSkGetPvpForm(uint32_t skill);

CodedString GmSkGetName(uint32_t skill);
CodedString GmSkGetAttributeLabel(uint32_t skill);
TextId GmSkGetTypeCaptionId(uint32_t skill, bool isPlain = false);  // `isPlain`: without "Elite", "Touch" and the like
CodedString GmSkGetTypeCaptionText(uint32_t skill);                 // the plain caption

// Descriptions with markup. Except for GmSkGetDescriptionTextRange, they are as concise as the player prefers.
CodedString GmSkGetDescriptionText(uint32_t skill);  // with ranges of numbers, from the lowest rank to the highest
CodedString GmSkGetDescriptionTextAtRank(uint32_t skill, uint32_t rank);
CodedString GmSkGetDescriptionTextRange(uint32_t skill, bool isConcise);
CodedString GmSkGetDescriptionTextFor(uint32_t skill, AgentId agent);  // at the agent's rank; agent 0: at all ranks

// Calls `refresh` whenever the description may have changed. `shown` returns the skill and the agent that are shown at
// that moment.
struct GmSkOfAgent {
    uint32_t skill;
    AgentId agent;
};
void GmSkFollowDescription(NoticeListener& listener, std::function<GmSkOfAgent()> shown, std::function<void()> refresh);

CodedString GmSkColorText(const char16_t* tag, CodedString text);  // `tag`: such as "<c=@Label>"
CodedString GmSkFormatSeconds(float seconds);                      // rounded to quarters of a second
constexpr uint32_t GmSkGetStrikes(uint32_t adrenaline) { return (adrenaline + 24) / 25; }
