#include "Base/rtl/Log.h"
#include "Client/AgentViews.h"
#include "Client/Char/ChCliContext.h"
#include "Client/Char/ChCliRequests.h"
#include "Client/Item/ItCli.h"
#include "Client/Mission/MsCli.h"
#include "Const/ConstComposite.h"

namespace {

using namespace MsgTable;
using PieceWords = std::span<const uint32_t, kChCliPieces>;

constexpr size_t kLongestName = 19;
constexpr AgentId kNoAgent = 0;

HeroData* DataOrLog(const char* operation, uint32_t hero) {
    HeroData* data = ServiceFind(ChCliMap().heroPool, hero);
    if (!data) LogPrintf(kLogProblem, "%s (hero %d): Hero not in hero pool", operation, hero);
    return data;
}

void HeroDataAdd(const HeroData& data) {
    if (!GameMsgRequire(data.hero)) return;
    if (!ChCliMap().heroPool.try_emplace(data.hero, data).second)
        return LogPrintf(kLogProblem, "HeroDataAdd (hero %d, level %d): Hero already added", data.hero, data.level);
    FrameBroadcast(kChCliHeroDataAdded, data);
}

void OnHero(uint32_t hero, uint32_t level, uint32_t primary, uint32_t secondary, uint32_t modelFile, uint32_t skinFile,
            bool isFemale, bool isDisabled) {
    HeroDataAdd({hero, kNoAgent, level, primary, secondary, modelFile, skinFile, isFemale, isDisabled});
}

void OnMercenary(uint32_t hero, uint32_t level, uint32_t primary, uint32_t secondary, uint32_t modelFile,
                 uint32_t skinFile, bool isFemale, bool isDisabled, AppearanceWord appearance, PieceWords items,
                 PieceWords colours, std::u16string_view name) {
    HeroData data = {hero, kNoAgent, level, primary, secondary, modelFile, skinFile, isFemale, isDisabled, appearance};
    std::ranges::copy(items, data.itemWords.begin());
    std::ranges::copy(colours, data.colourWords.begin());
    if (appearance) data.name = name.substr(0, kLongestName);
    HeroDataAdd(data);
}

void HeroDisable(uint32_t hero) {
    if (HeroData* data = DataOrLog("HeroDisable", hero)) {
        data->isDisabled = true;
        FrameBroadcast(kChCliHeroDisabled, *data);
    }
}

void HeroEnable(uint32_t hero) {
    if (HeroData* data = DataOrLog("HeroEnable", hero)) {
        data->isDisabled = false;
        FrameBroadcast(kChCliHeroEnabled, *data);
    }
}

void OnHeroSkin(uint32_t hero, uint32_t file) {
    if (HeroData* data = DataOrLog("HeroEnable", hero)) {  // the log's name for this change, too
        data->skinFile = file;
        FrameBroadcast(kChCliHeroSkinChanged, *data);
    }
}

void HeroActivate(uint32_t hero, AgentId agent, uint32_t inventory, uint32_t behaviour) {
    ChCliMapState& map = ChCliMap();
    if (map.heroes.contains(agent))
        return LogPrintf(kLogProblem,
                         "HeroActivate (hero %d, agent %d, inventoryId %d, aiMode %d): Hero already activated", hero,
                         agent, inventory, behaviour);
    if (!GameMsgRequire(agent && map.heroPool.contains(hero))) return;
    map.heroPool[hero].agent = agent;
    map.heroes[agent] = {hero, agent, inventory, behaviour};
    FrameBroadcast(kChCliHeroActivated, map.heroes[agent]);
}

void HeroDeactivate(AgentId agent) {
    const auto gone = ChCliMap().heroes.extract(agent);
    if (!gone) return LogPrintf(kLogProblem, "HeroDeactivate (agent %d): Hero not activated", agent);
    HeroData& data = ChCliMap().heroPool[gone.mapped().hero];
    if (data.agent == agent) data.agent = kNoAgent;  // otherwise, the hero is already back as another agent
    FrameBroadcast(kChCliHeroDeactivated, gone.mapped());
}

void CommandMoveToPoint(AgentId agent, Vec2 point, uint32_t plane) {
    HeroEntry* hero = ServiceFind(ChCliMap().heroes, agent);
    if (!hero)
        return LogPrintf(kLogProblem, "CommandMoveToPoint (agent %d, point %f, %f): Hero not activated", agent, point.x,
                         point.y);
    hero->flag = AgLocationAt(point, plane);
    FrameBroadcast(kChCliHeroFlagMoved, *hero);
}

void OnPartyFlag(Vec2 point, uint32_t plane) {
    ChCliMap().partyFlag = AgLocationAt(point, plane);
    FrameBroadcast(kChCliPartyFlagMoved, ChCliMap().partyFlag);
}

// Changes a hero or a pet. The messages about behaviour and targets are the same for both, so each handler tries both
// tables.
template <class Record>
void Change(auto& records, AgentId agent, uint32_t Record::*member, uint32_t value, const auto& notice) {
    if (Record* record = ServiceFind(records, agent)) {
        record->*member = value;
        FrameBroadcast(notice, *record);
    }
}

void OnBehaviour(AgentId agent, uint32_t behaviour) {
    Change(ChCliMap().heroes, agent, &HeroEntry::behaviour, behaviour, kChCliHeroBehaviourChanged);
    Change(ChCliMap().pets, agent, &PetRecord::behaviour, behaviour, kChCliPetBehaviourChanged);
}

void OnTarget(AgentId agent, AgentId target) {
    Change(ChCliMap().heroes, agent, &HeroEntry::target, target, kChCliHeroTargetChanged);
    Change(ChCliMap().pets, agent, &PetRecord::target, target, kChCliPetTargetChanged);
}

void PetAdd(AgentId agent, AgentId owner, CodedString name, uint32_t modelFile, uint32_t skinFile, uint32_t behaviour) {
    if (ChCliPetGetInfo(agent))
        return LogPrintf(kLogProblem, "PetAdd (agent %d, aiMode %d): Pet already added", agent, behaviour);
    PetRecord& pet = ChCliMap().pets[agent];
    pet = {agent, owner, name, modelFile, skinFile, behaviour};
    FrameBroadcast(kChCliPetAdded, pet);
}

void PetRemove(AgentId agent) {
    if (!ChCliMap().pets.erase(agent)) return LogPrintf(kLogProblem, "PetRemove (agent %d): Pet not added", agent);
    FrameBroadcast(kChCliPetRemoved, agent);
}

void PetRename(AgentId agent, CodedString name) {
    PetRecord* pet = ServiceFind(ChCliMap().pets, agent);
    if (!pet) return LogPrintf(kLogProblem, "PetRename (agent %d): Pet data not reported", agent);
    pet->name = name;
    FrameBroadcast(kChCliPetRenamed, agent);
}

using Hero = Below<kConstHeroes, U16>;
constexpr MsgRecvDef kReceives[] = {
    R<98, OnBehaviour, Agent, U32>,
    R<99, OnTarget, Agent, Agent>,
    R<102, CommandMoveToPoint, Agent, PointOrNone, U16>,
    R<103, OnPartyFlag, PointOrNone, U16>,
    R<114, HeroActivate, Hero, Agent, U32, U32>,
    R<115, OnHero, Hero, U8, Profession, Profession, U32, U32, U8, U8>,
    R<116, OnMercenary, Hero, U8, Profession, Profession, U32, U32, U8, U8, Looks, Times<5, U32>, Times<5, U32>,
      Str<32>>,
    R<117, HeroDeactivate, Agent>,
    R<118, HeroDisable, U16>,
    R<119, HeroEnable, U16>,
    R<121, OnHeroSkin, U16, U32>,
    R<179, PetAdd, Agent, Agent, Str<32>, U32, U32, U32>,
    R<180, PetRemove, Agent>,
    R<181, PetRename, Agent, Str<32>>,
};

// Gives the hero the armour of the player's character, or the costumes that are shown in place of the armour.
void DressLikeOwnCharacter(HeroData& data) {
    auto worn = [](uint32_t slot) {
        const uint32_t item = ItCliInventoryExists() ? ItCliGetEquippedItemId(ItCliInventoryGetOwner(), slot) : 0;
        return item ? &ItCliItemGetInfo(item) : nullptr;
    };
    auto put = [&](uint32_t slot, uint32_t composite, const ItItemInfo& item) {
        data.itemWords[slot - kEquipChest] = composite | uint32_t(item.tint) << 16;
        data.colourWords[slot - kEquipChest] = item.dye;
    };
    for (uint32_t slot = kEquipChest; slot <= kEquipHands; ++slot)
        if (const ItItemInfo* item = worn(slot)) put(slot, item->file, *item);

    const uint32_t profession = ChCliGetPrimaryProfession(ChCliGetOwnAgentId());
    if (profession == 0 || profession >= kConstProfessions) return;
    const uint32_t column = profession - 1;
    const ItItemInfo* body = ChCliGetOwnFlags() & kOwnShowsCostume ? worn(kEquipCostume) : nullptr;
    const ItItemInfo* head = ChCliGetOwnFlags() & kOwnShowsCostumeHead ? worn(kEquipCostumeHead) : nullptr;
    constexpr uint32_t kItemColumn = 0;  // the column with the files of the costumes' items
    const uint32_t bodyRow = body ? ConstCostumeFindBodyRow(body->file, kItemColumn) : 0;
    const uint32_t headRow = head ? ConstCostumeFindHeadRow(head->file, kItemColumn) : 0;
    if (bodyRow) {
        constexpr EquipSlot kHiddenByVariant[] = {kEquipFeet, kEquipLegs, kEquipHands, kEquipChest};
        for (uint32_t variant = 0; variant < std::size(kHiddenByVariant); ++variant)
            put(kHiddenByVariant[variant], ConstCostumeGetBody(bodyRow, variant, column), *body);
    }
    if (headRow) put(kEquipHead, ConstCostumeGetHead(headRow, column), *head);
}

void HeroAppearanceSet(uint32_t hero, AppearanceWord appearance) {
    HeroData* data = DataOrLog("HeroEnable", hero);  // the log's name for this change, too
    if (!data) return;
    data->appearance = appearance;
    data->itemWords = data->colourWords = {};
    if (!appearance) return;
    DressLikeOwnCharacter(*data);
    data->name = FindOrBlank(ChCliMap().players, MsCliGetPlayerNumber()).name.substr(0, kLongestName);
}

}  // namespace

void ChCliHeroesRegister() { GameMsgJoin({}, kReceives); }

void HeroSetLevel(AgentId agent, uint32_t level) {
    if (const HeroEntry* hero = ChCliHeroFindByAgent(agent)) ChCliMap().heroPool[hero->hero].level = level;
}

void CompanionAgentRemove(AgentId agent) {
    if (ChCliHeroFindByAgent(agent)) HeroDeactivate(agent);
    if (ChCliPetGetInfo(agent)) PetRemove(agent);
}

const HeroData* ChCliHeroDataFind(uint32_t hero) { return ServiceFind(ChCliMap().heroPool, hero); }
const HeroData* ChCliHeroDataEnumNext(uint32_t& cursor) { return EnumNext(ChCliMap().heroPool, cursor); }
uint32_t ChCliHeroDataCount() { return uint32_t(ChCliMap().heroPool.size()); }
bool ChCliHeroIsDisabled(uint32_t hero) { return FindOrBlank(ChCliMap().heroPool, hero).isDisabled; }

const HeroEntry* ChCliHeroFindByAgent(AgentId agent) { return ServiceFind(ChCliMap().heroes, agent); }
const HeroEntry* ChCliHeroEnumNext(uint32_t& cursor) { return EnumNext(ChCliMap().heroes, cursor); }
uint32_t ChCliHeroCount() { return uint32_t(ChCliMap().heroes.size()); }
AgLocation ChCliGetPartyFlag() { return ChCliMap().partyFlag; }

const PetRecord* ChCliPetGetInfo(AgentId pet) { return ServiceFind(ChCliMap().pets, pet); }
const PetRecord* ChCliPetEnumNext(uint32_t& cursor) { return EnumNext(ChCliMap().pets, cursor); }

void ChCliHeroLookSet(uint32_t hero, uint32_t chatter) {
    HeroAppearanceSet(hero, Views().CpsGetOwnAppearance());
    ChCliHeroDeactivate(hero);
    CharMsgSend<89>(hero, chatter + 1);  // 0 would clear the look
}

void ChCliHeroLookClear(uint32_t hero) {
    HeroDisable(hero);  // until the server enables the hero again
    HeroAppearanceSet(hero, 0);
    ChCliHeroDeactivate(hero);
    CharMsgSend<89>(hero, 0);
}
