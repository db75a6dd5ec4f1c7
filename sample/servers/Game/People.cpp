#include "sample/servers/Game/People.h"

#include <algorithm>
#include <utility>

namespace {

void Introduce(const Player& player, Player& to) {
    constexpr uint32_t kForArena = 0x800;
    const uint32_t number = player.number;
    if (!player.HasAgent()) return to.Tell(Bytes().U16(88).U32(number).CountedText(player.character.name));
    to.Tell(Bytes()
                .U16(89)
                .U32(number)
                .U32(number)
                .U32(player.character.looks)
                .U8(player.character.secondProfession)
                .U32(player.character.isForArena ? kForArena : 0)
                .U32(0)
                .CountedText(player.character.name));
    to.Tell(Bytes().U16(160).U32(kLevel).U32(number).U32(std::max(player.character.level, 1u)));
    to.Tell(Bytes().U16(160).U32(kMaxEnergy).U32(number).U32(kPlayersEnergy));
    to.Tell(Bytes().U16(160).U32(kMaxHealth).U32(number).U32(PlayersHealth(player.character.level)));
}

}  // namespace

void People::OnEnter() {
    Send(Bytes().U16(32).U32(m_lastTick = ServerNow()));
    Send(Bytes().U16(243).U32(kPlayersSide));
    Introduce(m_player, m_player);
    if (m_player.HasAgent()) Send(Bytes().U16(157).U32(m_player.number).U32(100));  // morale
    // A new character's client shows a single weapon set. Here it has three, so all are shown until the player chooses.
    static const std::vector<uint8_t> s_allWeaponSets = {5, 0, 'f', 9, 0, 4, 0, 0x3C, 0, 0, 0, 0x3C, 0, 0};
    const std::vector<uint8_t>& preferences = m_player.character.preferences;
    Send(Bytes().U16(182).CountedBytes(preferences.empty() ? s_allWeaponSets : preferences));
    for (Player* other : Neighbours()) {
        Introduce(*other, m_player);
        Introduce(m_player, *other);
    }
}

void People::OnLeave() {
    for (Player* other : Neighbours()) {
        if (m_player.HasAgent())
            for (uint32_t message : {34, 249}) other->Tell(Bytes().U16(message).U32(m_player.number));
        other->Tell(Bytes().U16(90).U32(m_player.number));
    }
}

bool People::OnCommand(std::u16string_view line) {
    constexpr uint32_t kOnce = 22, kLooping = 28;
    constexpr struct {
        std::u16string_view command;
        uint32_t sequence, event;
    } kEmotes[] = {{u"wave", 0x10, kOnce}, {u"bow", 0x11, kOnce}, {u"cheer", 0x12, kOnce}, {u"dance", 0x13, kLooping}};
    for (const auto& emote : kEmotes) {
        if (line != emote.command) continue;
        if (m_player.HasAgent()) SendToMap(Bytes().U16(160).U32(emote.event).U32(m_player.number).U32(emote.sequence));
        return true;
    }
    return false;
}

void People::OnMessage(const ClientMessage& message) {
    constexpr uint32_t kPreferences = 73, kMakeover = 88, kLooks = 0;
    if (message.id == kPreferences) {
        m_player.character.preferences = message.Bytes(0);
        return Remember([&](Character& character) { character.preferences = message.Bytes(0); });
    }
    if (message.id != kMakeover || !m_player.hasEntered || !m_player.HasAgent()) return;
    const uint32_t looks = m_player.character.looks = message.Number(0);
    Remember([=](Character& character) { character.looks = looks; });
    SendToMap(Bytes().U16(160).U32(kLooks).U32(m_player.number).U32(looks));
}

void People::Tick() {
    const uint32_t now = ServerNow();
    if (m_silentUntil && int32_t(now - *m_silentUntil) < 0) return;
    m_silentUntil.reset();
    Send(Bytes().U16(31).U32(now - std::exchange(m_lastTick, now)));
}
