#include "sample/servers/Game/Creation.h"

#include <utility>

#include "Base/rtl/Log.h"
#include "sample/servers/Common/Friends.h"
#include "sample/servers/Game/Bags.h"
#include "sample/servers/Game/Guild.h"
#include "sample/servers/Game/PlayerBasics.h"

using namespace GameMessages;

constexpr uint32_t kAgent = 1, kFirstProfession = 1;

void Creation::OnConnect() {
    if (m_player.map == 0) Send(Message(kCreationBegins));
}

void Creation::OnEarlyMessage(const ClientMessage& message) {
    switch (message.id) {
        case kChooseProfession:
            m_isForArena = !message.Number(0);           // only arena characters have no homeland
            m_player.Get<Bags>().UndressNewCharacter();  // the old armour doesn't fit the new profession
            return Begin(message.Number(1));
        case kReadyWithoutMap: return Send(Message(kCreationReady));
        case kReadyToCreate: return Begin(kFirstProfession);
        case kCreateCharacter: return Finish(message.Text(0), message.Bytes(1));
    }
}

void Creation::Begin(uint32_t profession) {
    constexpr uint32_t kCreated = 64;  // the kEvent that names the new character's agent
    Send(Message(kEvent).U32(kCreated).U32(kAgent).U32(0));
    // The attribute sheet has no points yet. It stays when the player chooses another profession.
    if (!std::exchange(m_hasAttributes, true)) Send(Message(kAttributeSheet).U32(kAgent).U8(0).U8(0));
    Send(Message(kProfessionChange).U32(kAgent).U8(profession).U8(0).U8(0));
}

void Creation::Finish(const std::u16string& name, ByteCursor looks) {
    constexpr uint32_t kNameIsTaken = 29;
    Character character = {.name = name, .map = ProfileGetUInt(m_world.settings, u"Game", u"firstMap", 1)};
    character.level = m_isForArena ? kHighestLevel : 1;
    character.isForArena = m_isForArena;
    ByteCursorTake(looks, character.looks);
    // A name that no character can have counts as taken, too.
    const bool isTaken = !Character::CanHaveName(name) || CharacterExists(m_world, name);
    if (isTaken) {
        LogPrintf(kLogNotice, "game: the name %S is taken, with the looks 0x%08x", name.c_str(), character.looks);
        return m_player.Answer(Message(kCreationRefused).U32(kNameIsTaken));
    }
    Guild::ForgetDeletedCharacters(m_world);
    m_player.Get<Bags>().GiveFirstBelongings(character);
    m_player.account->characters.push_back(character);
    LogPrintf(kLogNotice, "game: %S is made, with the looks 0x%08x", name.c_str(), character.looks);
    m_world.accounts.Save();
    m_player.Answer(Message(kCharacterCreated)
                        .Add(character.Id())
                        .CountedText(name)
                        .U16(character.map)
                        .CountedBytes(character.Summary()));
}
