#include "sample/servers/Common/World.h"

#include <chrono>
#include <filesystem>

#include "Host/HostSystem.h"

void GameService::Send(const Bytes& message) const { m_player.Tell(message); }

void GameService::SendToMap(const Bytes& message) const {
    Send(message);
    for (Player* other : Neighbours()) other->Tell(message);
}

std::vector<Player*> GameService::Neighbours() const {
    std::vector<Player*> others;
    for (Player* other : m_world.players)
        if (other != &m_player && other->hasEntered && other->map == m_player.map) others.push_back(other);
    return others;
}

void GameService::Notify(Player& to, const std::u16string& words) {
    constexpr uint32_t kOfTheSystem = 10;
    to.Tell(Bytes().U16(93).CountedText(EncodeWords(words)));
    to.Tell(Bytes().U16(94).U16(0).U8(kOfTheSystem));
}

uint32_t ServerNow() {
    return uint32_t(std::chrono::steady_clock::now().time_since_epoch() / std::chrono::milliseconds(1));
}

std::u16string MapSection(uint32_t map) { return std::filesystem::path("Map " + std::to_string(map)).u16string(); }

// Its kind of text, its kind of parameter, the characters and an end.
std::u16string EncodeWords(std::u16string_view text) {
    constexpr size_t kMost = 117;
    return u"\x0108\x0107" + std::u16string(text.substr(0, kMost)) + u"\x0001";
}

// Digits of base 0x7F00 from 0x100 on, the highest first; all but the last have their top bit set.
std::u16string EncodeText(uint32_t id) {
    constexpr uint32_t kBase = 0x7F00, kZero = 0x100, kMore = 0x8000;
    std::u16string coded(1, char16_t(id % kBase + kZero));
    while (id /= kBase) coded.insert(coded.begin(), char16_t((id % kBase + kZero) | kMore));
    return coded;
}

uint32_t MakeRandom() {
    uint32_t number;
    HostRandomBytes(&number, sizeof number);
    return number;
}

void World::Issue(Ticket& ticket) {
    ticket.value = MakeRandom();
    ticket.key = MakeRandom();
    tickets[ticket.key] = ticket;
}
