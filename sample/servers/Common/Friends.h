// What the login server tells players about each other: who is online, and whispers. A friend's entry may name any
// character of the friend's account. To give a single player company, the settings' section "Login" may have:
//     residents = Dora Wren   ; always online, in the player's map; they answer whispers
#pragma once

#include <functional>

#include "Platform/OsLocale.h"
#include "sample/servers/Common/World.h"

// An account while it is logged in. A second login with the same account ends the first.
struct OnlineAccount {
    OnlineAccount(World& itsWorld, Account& itsAccount, std::function<void(const Bytes&)> itsTell,
                  std::function<void()> itsEnd = {});
    OnlineAccount(const OnlineAccount&) = delete;
    ~OnlineAccount();

    void SetStatus(uint32_t newStatus);
    void ReportFriendIfOnline(const Contact& other) const;  // to the client, with the friend's map

    World& world;
    Account& account;
    std::function<void(const Bytes&)> tell;  // sends a message to the client
    std::function<void()> end;               // disconnects the client; may be empty
    uint32_t status = 1;                     // 0: appears offline, 1: online, 2: busy, 3: away
    std::u16string character;                // the current character, or the last one
    uint32_t map = 0;
    OsLanguage language = OsLanguage::kEnglish;
};

// Returns the character's status: 0 if the player is offline, or appears so.
uint32_t StatusOf(const World& world, const std::u16string& character);
// Residents have no account, but they are always online.
bool CharacterExists(World& world, const std::u16string& name);
bool Ignores(const Player& player, const Player& other);
// Returns the wording in the language of the player's client. This is for texts that the world's inhabitants have
// typed, because clients show typed texts as they are. For all others, see EncodeText.
std::u16string_view WordingFor(const World& world, const Player& player, std::u16string_view english,
                               std::u16string_view german);
// Tells a player's friends which map the player has entered.
void TellFriendsOfNewMap(World& world, const Player& player);
// Returns false if the sender is no longer logged in. Then nobody hears the whisper.
bool Whisper(World& world, const Player& sender, const std::u16string& receiver, std::u16string_view text);
