// The notice board of parties that look for members. An entry that links to another entry asks to join that party.
#pragma once

#include <string>

#include "Engine/Frame/FrNotice.h"

namespace PartyClient {
struct SearchEntry {
    uint32_t id;
    uint32_t district;
    uint32_t category;
    std::u16string description, name;
    // Values as the server sent them. The letters only tell them apart.
    uint32_t valueF, valueH, valueI, valueJ, valueK, valueL, valueM, valueN;
};
}  // namespace PartyClient

uint32_t PyCliSearchGetOwnId();  // 0: none
const PartyClient::SearchEntry* PyCliSearchGet(uint32_t id);
const PartyClient::SearchEntry* PyCliSearchNext(uint32_t& cursor);  // `cursor` begins at 0
bool PyCliSearchIsLinkedTo(uint32_t id);                            // the player's entry asks to join the entry `id`
bool PyCliSearchIsLinkedFrom(uint32_t id);                          // the entry `id` asks to join the player's entry

struct PartySearchChanged {
    enum What : uint32_t { kAll = 0, kValuesIJ = 1, kValueF = 2, kCategory = 4 };
    const PartyClient::SearchEntry* entry;
    uint32_t what;  // bits of What; 0 stands for everything
};
constexpr UiEventCode<PartyClient::SearchEntry> kPartySearchAdded{0x10000130};
constexpr UiEventCode<PartySearchChanged> kPartySearchChanged{0x10000133};
constexpr UiEventCode<uint32_t> kPartySearchOwnChanged{0x10000131}, kPartySearchRemoved{0x10000132},
    kPartySearchJoinRequestReceived{0x10000134}, kPartySearchJoinRequestEnded{0x10000135},
    kPartySearchJoinRequestSent{0x10000136};

// Only the leader can post or withdraw an entry. `id` is an entry on the board. If there is no such entry, the server
// gets 0 instead.
void PyCliSearchPost(uint32_t category, const char16_t* description, uint32_t id);
void PyCliSearchWithdraw();
void PyCliSearchSetCategory(uint32_t category);
void PyCliSearchLink(uint32_t id);
void PyCliSearchUnlink(uint32_t id);
