// What players hear of each other through the login server: who is there, and whispers. A friend is named by any of
// the account's characters. So that one player alone has somebody, the settings' section "Login" may have:
//     residents = Dora Wren   ; always online, in the player's map, and they answer whispers
#pragma once

#include <functional>

#include "sample/servers/Common/World.h"

// An account, for as long as it is logged in. Who logs in with it elsewhere sends the first one away.
struct Visitor {
    Visitor(World& itsWorld, Account& itsAccount, std::function<void(const Bytes&)> send,
            std::function<void()> sendAway = {});
    Visitor(const Visitor&) = delete;
    ~Visitor();

    void SetStatus(uint32_t newStatus);
    void LookFor(const Friend& other) const;  // tells where that one is, if anywhere

    World& world;
    Account& account;
    std::function<void(const Bytes&)> tell;
    std::function<void()> end;
    uint32_t status = 1;       // 0: seems to be offline
    std::u16string character;  // that is played, or was last
    uint32_t map = 0;
};

uint32_t StatusOf(const World& world, const std::u16string& character);  // 0: isn't there, or seems to be offline
bool Ignores(const Player& player, const Player& other);
void FriendsOnEnter(World& world, const Player& player);
void Whisper(World& world, const Player& sender, const std::u16string& receiver, std::u16string_view text);
