// Keys, and the commands that they give. Codes 0 to 115 are keys (OsKeyCode), 116 is no key, and codes from 128 on are
// commands of the game.
#pragma once

#include <array>

#include "Engine/Text/Text.h"
#include "Platform/OsInput.h"

using CommandsByKey = std::array<uint32_t, kKeyCount>;  // the command of each key
const CommandsByKey& ConstKeyGetTable();                // the default bindings

enum KeyCommand : uint32_t {
    kCmdAct = 128,
    kCmdWeaponSet = 129,  // the first of 4
    kCmdCloseWindows = 133,
    kCmdNextWeaponSet = 134,
    kCmdLogOut = 135,
    kCmdChat = 136,
    kCmdShowOthers = 137,
    kCmdAttributes = 138,
    kCmdInventory = 139,
    kCmdWorldMap = 140,
    kCmdOptions = 141,
    kCmdQuestLog = 142,
    kCmdDeckBuilder = 143,
    kCmdLookBack = 144,
    kCmdStepLeft = 145,
    kCmdStepRight = 146,
    kCmdNearestFoe = 147,
    kCmdShowFoes = 148,
    kCmdNextFoe = 149,
    kCmdPartyMember = 150,  // the first of 8
    kCmdPreviousFoe = 158,
    kCmdCalledTarget = 159,
    kCmdTargetSelf = 160,
    kCmdToggleChat = 161,
    kCmdTurnLeft = 162,
    kCmdTurnRight = 163,
    kCmdSkill = 164,  // the first of 8
    kCmdBack = 172,
    kCmdForward = 173,
    kCmdScreenshot = 174,
    kCmdCancel = 175,
    kCmdFreeLook = 176,
    kCmdAboutFace = 177,
    kCmdBag = 178,  // the first of 4
    kCmdMapWindow = 182,
    kCmdAutoRun = 183,
    kCmdAllBags = 184,
    kCmdFriends = 185,
    kCmdGuild = 186,
    kCmdEnglish = 187,  // shows English texts while it is held
    kCmdNearestAlly = 188,
    kCmdScoreChart = 189,
    kCmdReply = 190,
    kCmdParty = 191,
    kCmdSlash = 192,
    kCmdInterfaceOptions = 193,
    kCmdObserve = 194,
    kCmdNearestItem = 195,
    kCmdNextItem = 196,
    kCmdPreviousItem = 197,
    kCmdPartyMember9 = 198,  // the first of 4
    kCmdNextMember = 202,
    kCmdPreviousMember = 203,
    kCmdFollow = 204,
    kCmdDropBundle = 205,
    kCmdZoomIn = 206,
    kCmdZoomOut = 207,
    kCmdSelectOnly = 208,
    kCmdLoadEquipment = 209,
    kCmdLoadSkills = 210,
    kCmdManageTemplates = 211,
    kCmdSaveEquipment = 212,
    kCmdSaveSkills = 213,
    kCmdFlag = 214,  // the first of 4
    kCmdItemCreation = 218,
    kCmdClearFlags = 219,
    kCmdHero = 220,  // the first of 3
    kCmdPet = 223,
    kCmdHeroPet = 224,  // the first of 3
    kCmdClearTarget = 227,
    kCmdHelp = 228,
    kCmdHeroSkill = 229,  // the first of 24: 8 for each of 3 heroes
    kCmdMinions = 253,
    kCmdHeroPet4 = 254,        // the first of 4
    kCmdHero4 = 258,           // the first of 4
    kCmdNone = kCmdHero4 + 4,  // new commands go above
};
constexpr uint32_t kConstFirstCommand = kCmdAct, kConstKeyCodes = kCmdNone;

CodedString ConstKeyGetName(uint32_t code);          // a key's name in the user's layout, or a command's
CodedString ConstKeyGetShortName(uint32_t command);  // a shorter text, which describes a command in the options
