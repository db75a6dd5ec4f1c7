#include "Client/Char/ChCliContext.h"

#include "Client/ChatLine.h"
#include "Client/Mission/MsCli.h"
#include "Client/Party/PyCli.h"
#include "Client/Service.h"

namespace {

using State = ServiceState<ChCliContext, kPropCharacter>;

constexpr uint32_t kSoundFadeMs = 500;

}  // namespace

ChCliContext::ChCliContext() { AgRegisterAgentKind(AgKind::kCharacter, CharAgentCreate); }

ChCliContext& ChCli() { return State::Get(); }

// Returns what the player's character has done and explored. After a switch to another character, this begins empty.
ChCliDeeds& ChCliOwnDeeds() {
    ChCliDeeds& deeds = ChCli().deeds;
    if (deeds.character != MsCliGetCharacterKey()) deeds = {.character = MsCliGetCharacterKey()};
    return deeds;
}

void ChCliRegister() {
    State::RegisterSlot();
    ServiceAddMapReset(ServiceResetTurn::kCharacter, ChCliReset);
    CommCliSetPlayerNames(ChCliPlayerGetNameText);
    PyCliSetPlayerAgents(ChCliPlayerGetAgentId);

    GameMsgJoin(MsgTable::CharacterSends::kRows, {});
    for (auto registerTopic : {ChCliPlayersRegister, ChCliEventsRegister, ChCliLooksRegister, ChCliObserverRegister,
                               ChCliAttributesRegister, ChCliSkillBarsRegister, ChCliSkillsOwnedRegister,
                               ChCliBuffsRegister, ChCliHeroesRegister, ChCliQuestsRegister, ChCliOwnStateRegister,
                               ChCliWorldMapRegister, ChCliScoresRegister, ChCliTextsRegister, ChCliVendorsRegister})
        registerTopic();
}

void ChCliReset() {
    ChCliContext& context = ChCli();
    for (HSound sound : context.map->sounds) SndStop(sound, kSoundFadeMs);
    context.map = std::make_unique<ChCliMapState>();
    std::fill_n(context.standingMax.begin(), 3, 0);  // the fourth maximum is the same on all maps, so it stays
}

bool ChCliIsInTown() { return MsCliGetInstanceType() == kInstanceTown; }
bool ChCliIsInField() { return MsCliGetInstanceType() == kInstanceField; }
