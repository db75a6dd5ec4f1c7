#include "sample/servers/Game/Creation.h"

#include <utility>

#include "Base/rtl/Log.h"
#include "sample/servers/Game/Bags.h"

void Creation::OnConnect() {
    if (m_player.map == 0) Send(Bytes().U16(392));
}

void Creation::OnEarlyMessage(const ClientMessage& message) {
    switch (message.id) {
        case 99:
            m_isForArena = !message.Number(0);    // it names no homeland
            m_player.Get<Bags>().ClearPreview();  // none of it fits the new profession
            return Begin(message.Number(1));
        case 140: return Send(Bytes().U16(393));
        case 141: return Begin(1);
        case 142: return Finish(message.Text(0), message.Bytes(1));
    }
}

void Creation::Begin(uint32_t profession) {
    Send(Bytes().U16(160).U32(64).U32(1).U32(0));
    if (!std::exchange(m_hasAttributes, true)) Send(Bytes().U16(56).U32(1).U8(0).U8(0));
    Send(Bytes().U16(184).U32(1).U8(profession).U8(0).U8(0));
}

void Creation::Finish(const std::u16string& name, ByteCursor looks) {
    constexpr uint32_t kNameIsTaken = 29;
    constexpr uint32_t kHighestLevel = 20;
    Character character = {.name = name, .map = ProfileGetUInt(m_world.settings, u"Game", u"firstMap", 1)};
    character.level = m_isForArena ? kHighestLevel : 1;
    character.isForArena = m_isForArena;
    ByteCursorTake(looks, character.looks);
    if (m_world.accounts.HasCharacter(name)) {
        LogPrintf(kLogNotice, "game: the name %S is taken, with the looks 0x%08x", name.c_str(), character.looks);
        return m_player.Answer(Bytes().U16(394).U32(kNameIsTaken));
    }
    m_player.account->characters.push_back(character);
    m_player.Get<Bags>().Equip(character);
    LogPrintf(kLogNotice, "game: %S is made, with the looks 0x%08x", name.c_str(), character.looks);
    m_world.accounts.Save();
    m_player.Answer(
        Bytes().U16(391).Add(character.Id()).CountedText(name).U16(character.map).CountedBytes(character.Summary()));
}
