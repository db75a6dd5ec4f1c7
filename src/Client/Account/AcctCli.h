// What belongs to the account, not to a character: its features, and the heroes, skills and PvP upgrades that it has
// unlocked. AcctCliTemplate.h has the saved builds, and Friend.h the friends.
#pragma once

#include "Base/rtl/BitArray.h"
#include "Client/Item/ItCli.h"

void AcctCliRegister();
void AcctCliGameEnd();  // forgets the features, which the server sends again for each map; keeps the unlocks

constexpr UiEventCode<CodedString> kAccountNotice{0x100000C3};  // a text from the server

// `amount` is how many of this feature the account has, and `used` is how many are in use.
struct AcctFeature {
    uint32_t id, amount, used;
};
uint32_t AcctCliFeatureGetAmount(uint32_t feature);
uint32_t AcctCliFeatureGetFree(uint32_t feature);
constexpr UiEventCode<AcctFeature> kAccountFeatureChanged{0x10000001};

// What the account has unlocked: a bit for each hero, skill or PvP upgrade. Ignore bits past the end of its table: the
// server may set those, too.
const BitArray& AcctCliHeroUnlockBits();
const BitArray& AcctCliSkillUnlockBits();
const BitArray& AcctCliUpgradeUnlockBits();
bool AcctCliUpgradeListReady();  // the server has sent the list at least once

// Describes an upgrade with the modifiers that the account has unlocked. A locked upgrade has its usual modifiers.
// `flags` are ItTextFlags.
ItTexts AcctCliUpgradeDescribe(uint32_t upgrade, uint32_t flags);

// New unlocks, to show to the player. The server can also unlock something without a notice.
struct AcctHeroUnlocked {
    uint32_t hero;
    uint32_t value;  // as the server sent it
    uint32_t modelFile, geometryFile;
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
// The server has replaced the whole list of unlocked heroes, skills or upgrades.
constexpr UiEventCode<> kAccountHeroesTold{0x100000BC}, kAccountSkillsTold{0x100000C1},
    kAccountUpgradesTold{0x100000F9};
