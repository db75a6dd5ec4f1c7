// What windows ask about a skill: whether it can be used here, how well somebody knows it, and how it is described.
#pragma once

#include "Const/ConstSkill.h"
#include "Engine/Agent/Agent.h"
#include "Engine/Frame/FrNotice.h"

uint32_t UiSkillGetImageFile(uint32_t skill);  // some regions have pictures of their own
float GmSkGetActivationTime(uint32_t skill);
uint32_t GmSkGetAttributeRank(uint32_t skill, AgentId agent);  // in its attribute, or by its title

bool GmSkIsUsableHere(uint32_t skill);  // on this map; true for skill 0
uint32_t GmSkGetSealedSeed();           // 0: there is no sealed deck on this map
bool GmSkIsInSealedDeck(uint32_t skill, uint32_t seed);
uint32_t GmSkGetUsualForm(uint32_t skill);  // of the form that it has where players fight each other
uint32_t GmSkGetPvpForm(uint32_t skill);

CodedString GmSkGetName(uint32_t skill);
CodedString GmSkGetAttributeLabel(uint32_t skill);
TextId GmSkGetTypeCaptionId(uint32_t skill, bool isPlain);  // plain: without "Elite", "Touch" and the like
CodedString GmSkGetTypeCaptionText(uint32_t skill);         // the plain one

// Marked up. The first two are as concise as the player likes them.
CodedString GmSkGetDescriptionText(uint32_t skill);  // with its numbers from the lowest rank to the highest
CodedString GmSkGetDescriptionTextAtRank(uint32_t skill, uint32_t rank);
CodedString GmSkGetDescriptionTextRange(uint32_t skill, bool isConcise);
CodedString GmSkGetDescriptionTextFor(uint32_t skill, AgentId agent);  // at its rank; agent 0: at all ranks

// Has `refresh` called whenever the description of what is `shown` then may have changed.
struct GmSkOfAgent {
    uint32_t skill;
    AgentId agent;
};
void GmSkFollowDescription(NoticeListener& listener, std::function<GmSkOfAgent()> shown, std::function<void()> refresh);

CodedString GmSkColorText(const char16_t* tag, CodedString text);  // such as "<c=@Label>"
CodedString GmSkFormatSeconds(float seconds);                      // in quarters
constexpr uint32_t GmSkGetStrikes(uint32_t adrenaline) { return (adrenaline + 24) / 25; }
