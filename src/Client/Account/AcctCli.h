// What belongs to the account, whichever character is played: its features, and the heroes, skills and PvP upgrades
// that it has unlocked. Beside it are the saved builds (AcctCliTemplate.h) and the friends (Friend.h).
#pragma once

#include "Base/rtl/BitArray.h"
#include "Client/Item/ItCli.h"

void AcctCliRegister();
void AcctCliGameEnd();  // the features come again with the next map; the unlocks stay

constexpr UiEventCode<CodedString> kAccountNotice{0x100000C3};

// Features can be counted. One that the account lacks has 0.
struct AcctFeature {
    uint32_t id, amount, used;
};
uint32_t AcctCliFeatureGetAmount(uint32_t feature);
uint32_t AcctCliFeatureGetFree(uint32_t feature);
constexpr UiEventCode<AcctFeature> kAccountFeatureChanged{0x10000001};

// Unlocks, by the rows of their tables. The server may set bits past a table's end: stop there.
const BitArray& AcctCliHeroUnlockBits();
const BitArray& AcctCliSkillUnlockBits();
const BitArray& AcctCliUpgradeUnlockBits();
bool AcctCliUpgradeListReady();  // the server has told them at least once

// The texts of an upgrade, with the modifiers that the account has unlocked it with.
ItTexts AcctCliUpgradeDescribe(uint32_t upgrade, uint32_t flags);

// A new unlock that the player is to be shown. The server can also give them quietly.
struct AcctHeroUnlocked {
    uint32_t hero, value;
    uint32_t modelFile, secondFile;
};
struct AcctUpgradeUnlocked {
    uint32_t upgrade;
    ItTexts texts;
    uint32_t imageFile;
};
constexpr UiEventCode<AcctHeroUnlocked> kAccountHeroUnlocked{0x100000BB};
constexpr UiEventCode<AcctUpgradeUnlocked> kAccountUpgradeUnlocked{0x100000BD};
constexpr UiEventCode<uint32_t> kAccountSkillUnlocked{0x100000C0};

constexpr UiEventCode<uint32_t> kAccountHeroLocked{0x100000A4}, kAccountUpgradeLocked{0x100000A5},
    kAccountSkillLocked{0x100000A6};
// A whole set is another now.
constexpr UiEventCode<> kAccountHeroesTold{0x100000BC}, kAccountSkillsTold{0x100000C1},
    kAccountUpgradesTold{0x100000F9};
