#include "Client/Char/ChCliRequests.h"

#include "Client/Char/ChCliContext.h"
#include "Client/Item/ItCli.h"

namespace {

template <uint16_t Id>
void SendIf(bool fits, const auto&... values) {
    if (fits) CharMsgSend<Id>(values...);
}

bool IsAlive() { return CharAgentOwnAlive(); }

// False: there is nobody to stop.
bool Stops(CharAgent* own) {
    if (own) own->mover.Stop();
    return own;
}
bool StopsAlive() { return Stops(CharAgentOwnAlive()); }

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

void ChCliSendMessage42(AgentId foe, bool isCalledOut) {
    SendIf<42>(ChCliIsInField() && Stops(CharAgentOwn()), foe, isCalledOut);
}
void ChCliSendMessage55(AgentId agent) { SendIf<55>(StopsAlive(), agent); }
void ChCliSendMessage61(AgentId agent, bool isCalledOut) { SendIf<61>(StopsAlive(), agent, isCalledOut); }
void ChCliSendMessage67(AgentId item, bool isCalledOut) { SendIf<67>(StopsAlive(), item, isCalledOut); }
void ChCliSendMessage77(AgentId player) { SendIf<77>(StopsAlive(), player); }
void ChCliSendMessage85(AgentId gadget, bool isCalledOut) { SendIf<85>(StopsAlive(), gadget, isCalledOut); }
void ChCliSendMessage86(AgentId agent, uint32_t item) { SendIf<86>(StopsAlive(), agent, item); }

void ChCliSendUnlock(uint32_t answer) { SendIf<63>(IsAlive(), answer); }
void ChCliSendMessage87(uint32_t answer) { SendIf<87>(IsAlive(), answer); }
void ChCliSendMessage44() { SendIf<44>(IsAlive()); }
void ChCliSendMessage64(uint32_t slot) { SendIf<64>(IsAlive(), slot); }

void ChCliSendTransaction(uint32_t kind, ChCliGoods given, const ChCliGoods& taken) {
    if (!IsAlive()) return;
    if (AreWholeStacks(given)) given.quantities = {};
    if (given.quantities.empty() && taken.quantities.empty())
        return CharMsgSend<78>(kind, given.money, given.items, taken.money, taken.items);
    CharMsgSend<81>(kind, given.money, given.items, QuantitiesOrOnes(given), taken.money, taken.items,
                    QuantitiesOrOnes(taken));
}

void ChCliSendMessage79(uint32_t kind) { SendIf<79>(IsAlive(), kind); }

void ChCliSendMessage80(uint32_t kind, bool buys, const ChCliGoods& given, const ChCliGoods& taken) {
    SendIf<80>(IsAlive(), kind, buys, given.money, given.items, taken.money, taken.items);
}

void ChCliSendMessage56(uint32_t kind, uint32_t price, std::span<const uint32_t> services) {
    SendIf<56>(IsAlive(), price, kind, services);
}
void ChCliSendMessage57(uint32_t value, uint32_t faction, uint32_t amount) {
    SendIf<57>(IsAlive(), value, faction, amount);
}
void ChCliSendMessage58(uint32_t price, const char16_t* name, const char16_t* tag) {
    SendIf<58>(IsAlive(), price, name, tag);
}
void ChCliSendMessage60(uint32_t price, std::span<const uint32_t, 7> cape) {
    SendIf<60>(IsAlive(), price, cape.first<5>(), cape[5], cape[6]);
}
void ChCliSendMessage82(uint32_t kind, const char16_t* accountName) { SendIf<82>(IsAlive(), kind, accountName); }

void ChCliSendMessage23(AgentId agent, uint32_t behaviour) {
    EdCheck(behaviour <= 2);
    CharMsgSend<23>(agent, behaviour);
}

void ChCliSendMessage24(AgentId agent, AgentId target) { CharMsgSend<24>(agent, target); }
void ChCliSendMessage25(AgentId hero) { CharMsgSend<25>(hero); }

void ChCliSendMessage28(AgentId hero, uint32_t slot) {
    EdCheck(slot < kSkillBarSlots);
    CharMsgSend<28>(hero, slot);
}

void ChCliSendMessage30(AgentId hero, const AgLocation& flag) {
    SendIf<30>(ChCliIsInField(), hero, flag.Place(), flag.plane);
}
void ChCliSendMessage31(const AgLocation& flag) { SendIf<31>(ChCliIsInField(), flag.Place(), flag.plane); }

void ChCliSendMessage34(uint32_t hero) {
    EdCheck(hero && hero < kConstHeroes);
    SendIf<34>(ChCliIsInTown(), hero);
}

void ChCliSendMessage35(uint32_t hero) {
    EdCheck(hero && hero <= kConstHeroes);
    SendIf<35>(ChCliIsInTown(), hero);
}

void ChCliSendMessage37(AgentId agent, uint32_t buff) { CharMsgSend<37>(agent, buff); }
void ChCliSendMessage38(AgentId agent, uint32_t skill) { CharMsgSend<38>(agent, skill); }
void ChCliSendMessage39(uint32_t what, AgentId agent) { CharMsgSend<39>(what, agent); }
void ChCliSendMessage40(AgentId agent, uint32_t skill) { CharMsgSend<40>(agent, skill); }
void ChCliSendMessage41(AgentId agent, uint32_t mainHand, uint32_t offHand) {
    CharMsgSend<41>(agent, mainHand, offHand);
}

void ChCliSendMessage47(uint32_t stroke, std::span<const ChCliCompassPoint> points) {
    std::vector<uint32_t> packed;
    for (auto [x, y] : points) packed.push_back(uint16_t(x) | uint32_t(y) << 16);
    CharMsgSend<47>(stroke, packed);
}

void ChCliSendMessage48(uint32_t item, uint32_t quantity) { SendIf<48>(ChCliIsInField(), item, quantity); }
void ChCliSendMessage50IfState() { SendIf<50>(CharAgentOwn() && ChCliAgentGetBundle(CharAgentOwn()->id)); }
void ChCliSendMessage51(uint32_t gold) { CharMsgSend<51>(gold); }
void ChCliSendMessage52(uint32_t item) { CharMsgSend<52>(item); }
void ChCliSendMessage53(AgentId hero, uint32_t item) { CharMsgSend<53>(hero, item); }
void ChCliSendMessage54(uint32_t weaponSet) { CharMsgSend<54>(weaponSet); }
void ChCliSendMessage83(uint32_t equipSlot, uint32_t bag, uint32_t slot) { CharMsgSend<83>(equipSlot, bag, slot); }
void ChCliSendMessage84(AgentId hero, uint32_t equipSlot, uint32_t bag, uint32_t slot) {
    CharMsgSend<84>(hero, equipSlot, bag, slot);
}

void ChCliSendMessage45(uint32_t buff) { SendIf<45>(CharAgentOwn(), buff); }
void ChCliSendMessage69(AgentId agent, uint32_t secondaryProfession) { CharMsgSend<69>(agent, secondaryProfession); }
void ChCliSendMessage88(AppearanceWord appearance) { CharMsgSend<88>(appearance); }
void ChCliSendMessage90(uint32_t ownFlags, uint32_t mask) { CharMsgSend<90>(ownFlags, mask); }
void ChCliSendMessage91(uint32_t titleTrack) { CharMsgSend<91>(titleTrack); }
void ChCliSendMessage92() { CharMsgSend<92>(); }
void ChCliSendMessage93() { CharMsgSend<93>(); }
void ChCliSendMessage94(uint32_t skill) { CharMsgSend<94>(skill); }
void ChCliSendMessage99(uint32_t chapter, uint32_t profession) { CharMsgSend<99>(chapter, profession); }
void ChCliSendPrefsBlob(std::span<const uint8_t> blob) { SendIf<73>(CharAgentOwn(), blob); }

void ChCliSendMessage36(uint32_t value) { CharMsgSend<36>(value); }
void ChCliSendMessage70(AgentId selected) { CharMsgSend<70>(selected); }
void ChCliSendMessage71(uint32_t choice) { CharMsgSend<71>(choice); }
void ChCliSendMessage72(PlayerNumber selected) { CharMsgSend<72>(selected); }

void ChCliSendMessage101(const char16_t* name, uint32_t choice) {
    EdCheck(choice <= 5);
    CharMsgSend<101>(name, choice);
}
