#include "sample/servers/Game/PlayerBasics.h"

#include <algorithm>
#include <utility>

#include "sample/servers/Game/Fight.h"
#include "sample/servers/Game/Moving.h"

using namespace GameMessages;

namespace {

// Returns the preferences of a new character, in the format in which clients send them. They name all flags that a
// character has, because the client keeps the others as the previous character had them.
Bytes MakeFirstPreferences() {
    // The client shows only one weapon set of a new character, but here, characters have three from the start.
    constexpr uint64_t kWeaponSets = 0b1111 << 10;
    constexpr uint64_t kShowsFirstItem = 1 << 6, kShowsLevelPoints = 1 << 7;
    constexpr uint64_t kDeckShowsAttributes = 1ull << 36, kDeckShowsPool = 1ull << 58;
    constexpr uint64_t kOn = kWeaponSets | kShowsFirstItem | kDeckShowsAttributes | kDeckShowsPool;
    constexpr uint64_t kNamed = kOn | kShowsLevelPoints;
    constexpr uint32_t kVersion = 5, kMaskSize = sizeof kNamed;
    return Bytes().U16(kVersion).U8('f').U16(1 + 2 * kMaskSize).U8(kMaskSize).U64(kNamed).U64(kOn);
}

}  // namespace

void PlayerBasics::DescribeTo(Player& viewer) const {
    constexpr uint32_t kForArena = 0x800;
    const Character& character = m_player.character;
    const uint32_t number = m_player.number;
    if (!m_player.HasAgent()) return viewer.Tell(Message(kPlayerName).U32(number).CountedText(character.name));
    viewer.Tell(Message(kPlayerDescribed)
                    .U32(number)
                    .U32(number)  // the player's agent, which has the same number
                    .U32(character.looks)
                    .U8(character.secondProfession)
                    .U32(character.isForArena ? kForArena : 0)
                    .U32(0)
                    .CountedText(character.name));
}

void PlayerBasics::ShowTo(Player& viewer) const {
    DescribeTo(viewer);
    if (!m_player.HasAgent()) return;
    const uint32_t number = m_player.number, level = m_player.character.level;
    viewer.Tell(Message(kEvent).U32(kLevel).U32(number).U32(std::max(level, 1u)));
    viewer.Tell(Message(kEvent).U32(kMaxEnergy).U32(number).U32(kPlayersEnergy));
    viewer.Tell(Message(kEvent).U32(kMaxHealth).U32(number).U32(PlayersHealth(level)));
}

void PlayerBasics::OnEnter() {
    m_lastTick = ServerNow();
    Send(Message(kServerTime).U32(m_lastTick));
    Send(Message(kOwnAllegiance).U32(kPlayersSide));
    if (m_player.HasAgent()) Send(Message(kMorale).U32(m_player.number).U32(100));
    const std::vector<uint8_t>& preferences = m_player.character.preferences;
    Send(Message(kPreferences).CountedBytes(preferences.empty() ? MakeFirstPreferences() : ByteCursor(preferences)));
}

void PlayerBasics::OnLeave() {
    for (Player* other : OthersInMap()) {
        if (m_player.HasAgent())
            for (News news : {kAgentRemoved, kAbilitiesForgotten}) other->Tell(Message(news).U32(m_player.number));
        other->Tell(Message(kPlayerLeft).U32(m_player.number));
    }
}

bool PlayerBasics::OnCommand(std::u16string_view line) {
    constexpr uint32_t kOnce = 22;
    constexpr std::pair<std::u16string_view, uint32_t> kEmotes[] = {{u"wave", 0x10}, {u"bow", 0x11}, {u"cheer", 0x12}};
    if (line == u"dance") {
        if (m_player.Get<Fight>().HasFallen()) return true;
        // Stops the player first, because clients can't show a dance while the character moves.
        if (Moving& moving = m_player.Get<Moving>(); moving.IsOnItsWay()) moving.Halt();
        m_isDancing = true;
        for (Player* viewer : PlayersInMap()) ShowDanceIfDancing(*viewer);
        return true;
    }
    const auto* emote = std::ranges::find(kEmotes, line, &std::pair<std::u16string_view, uint32_t>::first);
    if (emote == std::end(kEmotes)) return false;
    StopDancing();
    if (m_player.HasAgent()) SendToMap(Message(kEvent).U32(kOnce).U32(m_player.number).U32(emote->second));
    return true;
}

void PlayerBasics::ShowDanceIfDancing(Player& viewer) const {
    constexpr uint32_t kLooping = 28, kDance = 0x13;
    if (m_isDancing && m_player.HasAgent()) viewer.Tell(Message(kEvent).U32(kLooping).U32(m_player.number).U32(kDance));
}

void PlayerBasics::OnMessage(const ClientMessage& message) {
    constexpr uint32_t kDisguise = 0;
    if (message.id == kKeepPreferences) {
        m_player.character.preferences = message.Bytes(0);
        return Remember([&](Character& character) { character.preferences = message.Bytes(0); });
    }
    if (message.id != kBuyLooks || !m_player.HasAgent()) return;
    const uint32_t looks = message.Number(0);
    m_player.character.looks = looks;
    Remember([=](Character& character) { character.looks = looks; });
    for (Player* viewer : PlayersInMap()) DescribeTo(*viewer);
    // "No disguise" makes the clients build the body again, now with the new looks.
    SendToMap(Message(kEvent).U32(kDisguise).U32(m_player.number).U32(0));
}

void PlayerBasics::SendTick() {
    const uint32_t now = ServerNow();
    // Compares the difference with 0, because the clock starts again at 0 every 49 days.
    const bool isSilent = m_ticksPausedUntil && int32_t(now - *m_ticksPausedUntil) < 0;
    if (isSilent) return;
    m_ticksPausedUntil.reset();
    Send(Message(kTick).U32(now - m_lastTick));
    m_lastTick = now;
}
