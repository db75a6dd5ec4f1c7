#include "Client/Char/ChCliRequests.h"

#include "Client/Char/ChCliContext.h"
#include "Client/Item/ItCli.h"

namespace {

template <uint16_t Id>
bool SendIf(bool fits, const auto&... values) {
    if (fits) CharMsgSend<Id>(values...);
    return fits;
}

bool IsAlive() { return CharAgentOwnAlive(); }

// Stops the player's character. Returns false if there is none.
bool StopIfExists(CharAgent* own) {
    if (own) own->mover.CancelMoveAndFollowServer();
    return own;
}
bool StopIfAlive() { return StopIfExists(CharAgentOwnAlive()); }

bool AreWholeStacks(const ChCliGoods& goods) {
    auto isWhole = [](uint32_t item, uint32_t quantity) {
        return ItCliItemExists(item) && ItCliItemGetQuantity(item) == quantity;
    };
    return std::ranges::equal(goods.items, goods.quantities, isWhole);
}

std::vector<uint8_t> QuantitiesOrOnes(const ChCliGoods& goods) {
    if (goods.quantities.empty()) return std::vector<uint8_t>(goods.items.size(), 1);
    EdCheck(goods.quantities.size() == goods.items.size());
    return {goods.quantities.begin(), goods.quantities.end()};
}

}  // namespace

// Also sent for a dead character.
void ChCliAttack(AgentId foe, bool isCalledOut) {
    SendIf<42>(ChCliIsInField() && StopIfExists(CharAgentOwn()), foe, isCalledOut);
}
void ChCliFollow(AgentId agent) { SendIf<55>(StopIfAlive(), agent); }
void ChCliTalkTo(AgentId agent, bool isCalledOut) { SendIf<61>(StopIfAlive(), agent, isCalledOut); }
void ChCliPickUp(AgentId item, bool isCalledOut) { SendIf<67>(StopIfAlive(), item, isCalledOut); }
void ChCliAskForTrade(AgentId player) { SendIf<77>(StopIfAlive(), player); }
void ChCliUseGadget(AgentId gadget, bool isCalledOut) { SendIf<85>(StopIfAlive(), gadget, isCalledOut); }
void ChCliGiveItem(AgentId agent, uint32_t item) { SendIf<86>(StopIfAlive(), agent, item); }

bool ChCliAnswerCharacter(uint32_t answer) { return SendIf<63>(IsAlive(), answer); }
bool ChCliAnswerGadget(uint32_t answer) { return SendIf<87>(IsAlive(), answer); }
void ChCliCancelAction() { SendIf<44>(IsAlive()); }
bool ChCliPlaceSkill(uint32_t slot) { return SendIf<64>(IsAlive(), slot); }

void ChCliSendTransaction(uint32_t kind, ChCliGoods given, const ChCliGoods& taken) {
    if (!IsAlive()) return;
    if (AreWholeStacks(given)) given.quantities = {};  // message 81 then says 1 of each
    if (given.quantities.empty() && taken.quantities.empty())
        return CharMsgSend<78>(kind, given.money, given.items, taken.money, taken.items);
    CharMsgSend<81>(kind, given.money, given.items, QuantitiesOrOnes(given), taken.money, taken.items,
                    QuantitiesOrOnes(taken));
}

void ChCliAskForStock(uint32_t kind) { SendIf<79>(IsAlive(), kind); }

void ChCliAskForPrice(uint32_t kind, bool buys, const ChCliGoods& given, const ChCliGoods& taken) {
    SendIf<80>(IsAlive(), kind, buys, given.money, given.items, taken.money, taken.items);
}

void ChCliBuyHallServices(uint32_t kind, uint32_t price, std::span<const uint32_t> services) {
    SendIf<56>(IsAlive(), price, kind, services);
}
void ChCliGiveStanding(uint32_t value, uint32_t faction, uint32_t amount) {
    SendIf<57>(IsAlive(), value, faction, amount);
}
void ChCliFoundGuild(uint32_t price, const char16_t* name, const char16_t* tag) {
    SendIf<58>(IsAlive(), price, name, tag);
}
void ChCliBuyCape(uint32_t price, std::span<const uint32_t, 7> cape) {
    SendIf<60>(IsAlive(), price, cape.first<5>(), cape[5], cape[6]);
}
void ChCliNameAccount(uint32_t kind, const char16_t* accountName) { SendIf<82>(IsAlive(), kind, accountName); }

void ChCliSetCompanionBehaviour(AgentId agent, uint32_t behaviour) {
    EdCheck(behaviour <= 2);
    CharMsgSend<23>(agent, behaviour);
}

void ChCliSetCompanionTarget(AgentId agent, AgentId target) { CharMsgSend<24>(agent, target); }
void ChCliHeroDropBundle(AgentId hero) { CharMsgSend<25>(hero); }

void ChCliHeroToggleSkill(AgentId hero, uint32_t slot) {
    EdCheck(slot < kSkillBarSlots);
    CharMsgSend<28>(hero, slot);
}

void ChCliHeroMoveFlag(AgentId hero, const AgLocation& flag) {
    SendIf<30>(ChCliIsInField(), hero, flag.Place(), flag.plane);
}
void ChCliPartyMoveFlag(const AgLocation& flag) { SendIf<31>(ChCliIsInField(), flag.Place(), flag.plane); }

void ChCliHeroActivate(uint32_t hero) {
    EdCheck(hero && hero < kConstHeroes);
    SendIf<34>(ChCliIsInTown(), hero);
}

// Accepts one more id than ChCliHeroActivate.
void ChCliHeroDeactivate(uint32_t hero) {
    EdCheck(hero && hero <= kConstHeroes);
    SendIf<35>(ChCliIsInTown(), hero);
}

void ChCliCallOutBuff(AgentId agent, uint32_t buff) { CharMsgSend<37>(agent, buff); }
void ChCliCallOutEffect(AgentId agent, uint32_t skill) { CharMsgSend<38>(agent, skill); }
void ChCliCallOut(uint32_t what, AgentId agent) { CharMsgSend<39>(what, agent); }
void ChCliCallOutSkill(AgentId agent, uint32_t skill) { CharMsgSend<40>(agent, skill); }
void ChCliCallOutWeapons(AgentId agent, uint32_t mainHand, uint32_t offHand) {
    CharMsgSend<41>(agent, mainHand, offHand);
}

void ChCliDrawOnCompass(uint32_t stroke, std::span<const ChCliCompassPoint> points) {
    std::vector<uint32_t> packed;
    for (auto [x, y] : points) packed.push_back(uint16_t(x) | uint32_t(y) << 16);
    CharMsgSend<47>(stroke, packed);
}

void ChCliDropItem(uint32_t item, uint32_t quantity) { SendIf<48>(ChCliIsInField(), item, quantity); }
void ChCliDropBundle() { SendIf<50>(CharAgentOwn() && ChCliAgentGetBundle(CharAgentOwn()->id)); }
void ChCliDropGold(uint32_t gold) { CharMsgSend<51>(gold); }
void ChCliEquip(uint32_t item) { CharMsgSend<52>(item); }
void ChCliHeroEquip(AgentId hero, uint32_t item) { CharMsgSend<53>(hero, item); }
void ChCliChooseWeaponSet(uint32_t weaponSet) { CharMsgSend<54>(weaponSet); }
void ChCliUnequip(uint32_t equipSlot, uint32_t bag, uint32_t slot) { CharMsgSend<83>(equipSlot, bag, slot); }
void ChCliHeroUnequip(AgentId hero, uint32_t equipSlot, uint32_t bag, uint32_t slot) {
    CharMsgSend<84>(hero, equipSlot, bag, slot);
}

void ChCliEndBuff(uint32_t buff) { SendIf<45>(CharAgentOwn(), buff); }
void ChCliSetSecondaryProfession(AgentId agent, uint32_t secondaryProfession) {
    CharMsgSend<69>(agent, secondaryProfession);
}
void ChCliBuyLooks(AppearanceWord appearance) { CharMsgSend<88>(appearance); }
void ChCliSetOwnFlags(uint32_t ownFlags, uint32_t mask) { CharMsgSend<90>(ownFlags, mask); }
void ChCliShowTitle(uint32_t titleTrack) { CharMsgSend<91>(titleTrack); }
void ChCliHideTitle() { CharMsgSend<92>(); }
void ChCliCaptureNoSkill() { CharMsgSend<93>(); }
void ChCliCaptureSkill(uint32_t skill) { CharMsgSend<94>(skill); }
void ChCliChooseProfession(uint32_t campaign, uint32_t profession) { CharMsgSend<99>(campaign, profession); }
void ChCliSendPrefsBlob(std::span<const uint8_t> blob) { SendIf<73>(CharAgentOwn(), blob); }

void ChCliObserveFromAbove(uint32_t isAbove) { CharMsgSend<36>(isAbove); }
void ChCliWatchAgent(AgentId selected) { CharMsgSend<70>(selected); }
void ChCliSendChoice(uint32_t choice) { CharMsgSend<71>(choice); }
void ChCliWatchPlayer(PlayerNumber selected) { CharMsgSend<72>(selected); }

void ChCliSendVote(const char16_t* name, uint32_t choice) {
    EdCheck(choice <= 5);
    CharMsgSend<101>(name, choice);
}
