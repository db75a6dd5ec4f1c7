// The commanders of heroes and pets.
#include "Ui/Game/GmTopic.h"

namespace {

constexpr uint32_t kCommanderFlags = kGmFixed | kUiDlgKeepsEscape | kUiDlgIsNarrow;

GmWindowDesc Hero(uint32_t slot, const char16_t* name, uint32_t command, uint32_t preference) {
    return {GmNth(kGmHeroCommander, slot),
            nullptr,
            name,
            kCommanderFlags,
            kGmRemembered,
            kTextNone,
            command,
            kGmEntryNone,
            preference};
}

GmWindowDesc Pet(uint32_t n, const char16_t* name, uint32_t command, uint32_t preference) {
    return {GmNth(kGmPetCommander, n),
            nullptr,
            name,
            kCommanderFlags,
            kGmPassing,
            kTextNone,
            command,
            kGmEntryNone,
            preference};
}

}  // namespace

extern const GmTopic kGmHeroTopic = {
    .windows =
        {
            Hero(0, u"AgentCommander0", kGmCmdHero, 50),
            Hero(1, u"AgentCommander1", kGmCmdHero + 1, 51),
            Hero(2, u"AgentCommander2", kGmCmdHero + 2, 52),
            Hero(3, u"AgentCommander3", kGmCmdHero4, 93),
            Hero(4, u"AgentCommander4", kGmCmdHero4 + 1, 94),
            Hero(5, u"AgentCommander5", kGmCmdHero4 + 2, 95),
            Hero(6, u"AgentCommander6", kGmCmdHero4 + 3, 96),
            Pet(0, u"PetCommanderPlayer", kGmCmdPet, 73),
            Pet(1, u"PetCommanderHero0", kGmCmdHeroPet, 74),
            Pet(2, u"PetCommanderHero1", kGmCmdHeroPet + 1, 75),
            Pet(3, u"PetCommanderHero2", kGmCmdHeroPet + 2, 76),
            Pet(4, u"PetCommanderHero3", kGmCmdHeroPet4, 97),
            Pet(5, u"PetCommanderHero4", kGmCmdHeroPet4 + 1, 98),
            Pet(6, u"PetCommanderHero5", kGmCmdHeroPet4 + 2, 99),
            Pet(7, u"PetCommanderHero6", kGmCmdHeroPet4 + 3, 100),
        },
};
