#include "Client/Account/AcctCliContext.h"
#include "Client/Item/ItCli.h"
#include "Const/ConstItem.h"
#include "Const/ConstSkill.h"

namespace {

using namespace MsgTable;
using Upgrade = Below<kConstPvpUpgrades, U16>;
using Modifiers = Repeat<64, U32>;

AcctCliContext& State() { return AcctCliState::Get(); }

AcctFeature FeatureOf(uint32_t id) {
    const AcctFeature* feature = ServiceFind(State().features, id);
    return feature ? *feature : AcctFeature{};
}

void OnFeature(uint32_t id, uint32_t amount, uint32_t used) {
    AcctFeature& feature = State().features[id];
    feature = {id, amount, used};
    FrameBroadcast(kAccountFeatureChanged, feature);
}

template <BitArray AcctCliContext::*Set, const UiEventCode<uint32_t>& Notice>
void OnLock(uint32_t id) {
    (State().*Set).Reset(id);
    FrameBroadcast(Notice, id);
}

template <BitArray AcctCliContext::*Set, const UiEventCode<>& Notice>
void OnWholeSet(std::span<const uint32_t> words) {
    (State().*Set).AssignBytes(words.data(), uint32_t(words.size_bytes()));
    FrameBroadcast(Notice);
}

void OnHeroUnlock(uint32_t hero, uint32_t value, uint32_t modelFile, uint32_t geometryFile, bool isQuiet) {
    State().heroes.Set(hero);
    if (!isQuiet) FrameBroadcast(kAccountHeroUnlocked, {hero, value, modelFile, geometryFile});
}

void OnSkillUnlock(uint32_t skill, bool isQuiet) {
    State().skills.Set(skill);
    if (!isQuiet) FrameBroadcast(kAccountSkillUnlocked, skill);
}

void Unlock(AcctCliContext::Upgrades& upgrades, uint32_t upgrade, Modifiers::Type modifiers) {
    upgrades.unlocked.Set(upgrade);
    std::vector<uint32_t>& kept = upgrades.modifiers[upgrade];
    kept.clear();
    for (auto [modifier] : modifiers) kept.push_back(modifier);
}

void OnUpgradeUnlock(uint32_t upgrade, bool isQuiet, Modifiers::Type modifiers) {
    Unlock(State().upgrades, upgrade, modifiers);
    if (!isQuiet)
        FrameBroadcast(kAccountUpgradeUnlocked, {upgrade, AcctCliUpgradeDescribe(upgrade, kItTextsColored),
                                                 ConstItemPvpGetUpgrade(upgrade).file});
}

void OnUpgradeRemove(uint32_t upgrade) {
    const bool wasUnlocked = State().upgrades.modifiers.erase(upgrade) != 0;
    if (!wasUnlocked) return;
    State().upgrades.unlocked.Reset(upgrade);
    FrameBroadcast(kAccountUpgradeLocked, upgrade);
}

// The server sends the upgrades one by one. The new list takes effect when it is complete.
void OnArrivingUpgrade(uint32_t upgrade, Modifiers::Type modifiers) {
    Unlock(State().arrivingUpgrades, upgrade, modifiers);
}

void OnUpgradesComplete() {
    State().upgrades = std::exchange(State().arrivingUpgrades, {});
    State().hasUpgrades = true;
    FrameBroadcast(kAccountUpgradesTold);
}

constexpr MsgRecvDef kReceives[] = {
    R<16, OnFeature, U16, U16, U16>,
    R<17, OnLock<&AcctCliContext::heroes, kAccountHeroLocked>, U8>,
    R<18, OnUpgradeRemove, U16>,
    R<19, OnLock<&AcctCliContext::skills, kAccountSkillLocked>, U16>,
    R<20, GameMsgIgnore, U8>,
    R<21, GameMsgIgnore, U8, U32, U32>,
    R<22, GameMsgIgnore, U8, U32>,
    R<23, GameMsgToNotice<kAccountNotice>, Str<122>>,
    R<24, OnHeroUnlock, Below<kConstHeroes, U8>, U8, U32, U32, U8>,
    R<25, OnWholeSet<&AcctCliContext::heroes, kAccountHeroesTold>, U32s<8>>,
    R<26, OnUpgradeUnlock, Upgrade, U8, Modifiers>,
    R<27, OnArrivingUpgrade, Upgrade, Modifiers>,
    R<28, OnUpgradesComplete>,
    R<29, OnSkillUnlock, Below<kConstSkills, U16>, U8>,
    R<30, OnWholeSet<&AcctCliContext::skills, kAccountSkillsTold>, U32s<128>>,
};

}  // namespace

void AcctCliRegister() {
    AcctCliState::RegisterSlot();
    GameMsgJoin({}, kReceives);
    ServiceAddMapReset(ServiceResetTurn::kAccount, AcctCliGameEnd);
}

void AcctCliGameEnd() {
    State().features.clear();
    State().arrivingUpgrades = {};  // an unfinished list
}

uint32_t AcctCliFeatureGetAmount(uint32_t feature) { return FeatureOf(feature).amount; }

uint32_t AcctCliFeatureGetFree(uint32_t id) {
    const AcctFeature feature = FeatureOf(id);
    return feature.amount - std::min(feature.used, feature.amount);
}

const BitArray& AcctCliHeroUnlockBits() { return State().heroes; }
const BitArray& AcctCliSkillUnlockBits() { return State().skills; }
const BitArray& AcctCliUpgradeUnlockBits() { return State().upgrades.unlocked; }
bool AcctCliUpgradeListReady() { return State().hasUpgrades; }

ItTexts AcctCliUpgradeDescribe(uint32_t upgrade, uint32_t flags) {
    const auto* unlocked = ServiceFind(State().upgrades.modifiers, upgrade);
    return ItCliPvpUpgradeGetTexts(upgrade, flags, unlocked ? *unlocked : ConstItemPvpGetUpgrade(upgrade).modifiers);
}
