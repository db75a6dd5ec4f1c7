// Who is who: players, NPCs and minions, with their names and sides.
#include <algorithm>
#include <utility>

#include "Base/rtl/Assign.h"
#include "Client/AgentViews.h"
#include "Client/Char/ChCliContext.h"
#include "Client/Mission/MsCli.h"
#include "Client/Mission/MsCliDisplay.h"
#include "Client/Party/PyCli.h"

namespace {

using namespace MsgTable;

constexpr TextId kTextPlayerName = 2729;
constexpr uint32_t kAnimalTag = 0x616E696D;  // 'anim'
constexpr uint32_t kLeastSize = 6;           // the smallest size, in percent

uint32_t SizeIn(uint32_t colourAndSize) { return colourAndSize >> 24; }  // in percent; 0: none

// A character stays known as long as its view exists, which is a little longer than its agent.
const CharAgent* Record(AgentId agent) { return ServiceFind(ChCli().records, agent); }
const ChCliAgentEntry& EntryOf(AgentId agent) { return FindOrBlank(ChCliMap().agents, agent); }
const ChCliPlayer& PlayerOf(PlayerNumber player) { return FindOrBlank(ChCliMap().players, player); }
const ChCliNpcRecord& NpcOf(OwnerCode code) {
    constexpr uint32_t kNobody = ~0u;
    const uint32_t number = OwnerIsNpc(code) ? OwnerNumber(code) : kNobody;
    return FindOrBlank(ChCliMap().npcs, number);
}

void ForOwnersParties(const ChCliMinion& minion, AgentId agent, void (*change)(uint32_t party, uint32_t agent)) {
    if (!ChCliIsInField()) return;  // in towns, parties don't list minions
    for (uint32_t i = 0; uint32_t party = MsCliMemberFind(minion.ownerKey, i); ++i) change(party, agent);
}

void OnNpc(uint32_t number, uint32_t modelFile, uint32_t skinFile, uint32_t colourAndSize, AppearanceWord appearance,
           uint32_t flags, uint32_t profession, uint32_t level, CodedString name) {
    if (!GameMsgRequire(modelFile && SizeIn(colourAndSize) >= kLeastSize && HasRoomFor(ChCliMap().npcs, number)))
        return;
    constexpr uint32_t kNoSecondary = 0;
    ChCliMap().npcs[number] = {{modelFile, skinFile, colourAndSize, appearance, flags, profession, kNoSecondary, level},
                               name};
}

void OnNpcComposites(uint32_t number, std::span<const uint32_t> composites) {
    const bool areFiles = std::ranges::count(composites, 0u) == 0;
    if (!GameMsgRequire(areFiles && HasRoomFor(ChCliMap().npcs, number))) return;
    ChCliMap().npcs[number].composites.assign(composites.begin(), composites.end());
}

void Describe(PlayerNumber number, AgentId agent, const ChCliCharRecord& record, const char16_t* name) {
    ChCliPlayer& player = ChCliMap().players[number];
    player.agent = agent;
    player.record = record;
    player.name = name;
    player.nameText = TextEncodeFormat(kTextPlayerName, {{kStr1, name}});
}

// Describes a player of whom only the name is known.
void OnPlayerName(PlayerNumber number, const char16_t* name) { Describe(number, 0, {}, name); }

void OnPlayer(PlayerNumber number, AgentId agent, AppearanceWord appearance, uint32_t secondary, uint32_t flags,
              uint32_t, const char16_t* name) {
    const uint32_t primary = CharDataUnpackField(kAppearanceProfession, appearance);
    const ChCliCharRecord record = {
        .appearance = appearance, .flags = flags | kCharLeavesCorpse, .primary = primary, .secondary = secondary};
    Describe(number, agent, record, name);
    if (agent) Views().AvSetProfessions(agent, primary, secondary);
}

void OnAgentForgotten(AgentId agent) {
    ChCliMapState& map = ChCliMap();
    if (const ChCliMinion* minion = ServiceFind(map.minions, agent))
        ForOwnersParties(*minion, agent, PyCliPartyRemoveMinion);
    map.minions.erase(agent);
    Views().AvResetCharacterData(agent);
    map.agents.erase(agent);
    if (map.partyList.erase(agent)) FrameBroadcast(kChCliPartyListLeft, agent);
}

void OnPlayerLeft(PlayerNumber number) {
    ChCliPlayer& player = ChCliMap().players[number];
    if (player.agent) OnAgentForgotten(player.agent);
    if (ChCliPlayer* leader = ServiceFind(ChCliMap().players, player.leader)) std::erase(leader->group.members, number);
    player = {.nameText = std::move(player.nameText), .name = std::move(player.name)};
}

void OnAbilitiesForgotten(AgentId agent) {
    ChCliMapState& map = ChCliMap();
    map.attributes.erase(agent);
    map.buffs.erase(agent);
    CompanionAgentRemove(agent);
    map.professions.erase(agent);
    map.bars.erase(agent);
    map.displayValues.erase(agent);
}

void OnPartyListJoined(AgentId agent) {
    if (GameMsgRequire(agent) && ChCliMap().partyList.insert(agent).second)
        FrameBroadcast(kChCliPartyListJoined, agent);
}

// Sets an agent's own colour and size. Without a size, both are ignored: the agent then looks as its NPC's record says.
void OnColourAndSize(AgentId agent, uint32_t word) {
    const uint32_t size = SizeIn(word);
    if (GameMsgRequire(!size || size >= kLeastSize)) ChCliMap().agents[agent].colourAndSize = word;
}

void OnAgentName(AgentId agent, CodedString name) {
    const bool isNew = Assign(ChCliMap().agents[agent].name, name);
    if (isNew && ChCliIsMinion(agent)) FrameBroadcast(kChCliMinionRenamed, {agent, name});
}

void OnShownProfessions(AgentId agent, uint32_t primary, uint32_t secondary) {
    if (GameMsgRequire(agent)) Views().AvSetProfessions(agent, primary, secondary);
}

void OnMinion(AgentId agent, uint32_t ownerKey, OwnerCode npc) {
    if (!GameMsgRequire(OwnerIsNpc(npc) && HasKeyOrHigher(ChCliMap().npcs, OwnerNumber(npc)))) return;
    const ChCliMinion minion = {ownerKey, npc};
    if (ChCliMap().minions.try_emplace(agent, minion).second) ForOwnersParties(minion, agent, PyCliPartyAddMinion);
}

void OnTransformed(AgentId agent, uint32_t npc) {
    CharAgent* character = CharAgentFind(agent);
    if (!GameMsgRequire(character && (!npc || HasKeyOrHigher(ChCliMap().npcs, npc)))) return;
    character->transformedInto = npc ? kOwnerNpc + npc : 0;
    if (npc)
        Views().AvBeginTransformation(agent, character->transformedInto);
    else
        Views().AvEndTransformation(agent);
}

void OnOwnName(CodedString name) { ChCliMap().ownNameText = name; }
void OnOwnAllegiance(uint32_t tag) { ChCliMap().ownAllegiance = tag; }

void OnGroup(PlayerNumber leader, uint32_t partySize) {
    ChCliPlayerGroup& group = ChCliMap().players[leader].group;
    group.leader = leader;
    group.partySize = partySize;
    for (PlayerNumber member : group.members) FrameBroadcast(kChCliPlayerGroupChanged, member);
}

void OnGroupJoined(PlayerNumber number, PlayerNumber leader) {
    ChCliTable<ChCliPlayer>& players = ChCliMap().players;
    // The leader must be a known player. All numbers up to `number` count as known, because it gets an entry below.
    if (!GameMsgRequire(leader <= number || HasKeyOrHigher(players, leader))) return;
    const PlayerNumber oldLeader = std::exchange(players[number].leader, leader);
    if (oldLeader == leader) return;
    // Leader 0 means that the player is in no group. These players are listed under 0, which is nobody's number.
    std::erase(players[oldLeader].group.members, number);
    players[leader].group.members.push_back(number);
    FrameBroadcast(kChCliPlayerGroupChanged, number);
}

void OnPlayerTitle(PlayerNumber number, uint32_t title) {
    ChCliMap().players[number].title = title;
    FrameBroadcast(kChCliPlayerTitleChanged, {number, title});
}

constexpr MsgRecvDef kReceives[] = {
    R<53, PyCliSetMarkedAgent, U16, Agent>,
    R<62, OnAgentForgotten, Agent>,
    R<86, OnNpc, Entry, U32, U32, U32, U32, U32, Profession, U8, Str<8>>,
    R<87, OnNpcComposites, Entry, U32s<8>>,
    R<88, OnPlayerName, Player, Str<32>>,
    R<89, OnPlayer, Player, Agent, Looks, Profession, U32, U32, Str<32>>,
    R<90, OnPlayerLeft, Player>,
    R<113, OnPartyListJoined, Agent>,
    R<155, OnColourAndSize, Agent, U32>,
    R<156, OnAgentName, Agent, Str<32>>,
    R<167, OnShownProfessions, Agent, Profession, Profession>,
    R<171, OnMinion, Agent, U32, U32>,
    R<175, OnTransformed, Agent, U32>,
    R<176, OnOwnName, Str<32>>,
    R<177, OnGroup, U16, U8>,
    R<178, OnGroupJoined, U16, U16>,
    R<243, OnOwnAllegiance, U32>,
    R<245, OnPlayerTitle, U16, U32>,
    R<249, OnAbilitiesForgotten, Agent>,
};

}  // namespace

void ChCliPlayersRegister() { GameMsgJoin({}, kReceives); }

const ChCliCharRecord& ChCliAgentGetOwnerRecord(OwnerCode code) {
    return OwnerIsPlayer(code) ? PlayerOf(OwnerNumber(code)).record : NpcOf(code);
}

AgentId ChCliGetOwnAgentId() { return MsCliGetPlayerNumber() ? ChCliPlayerGetAgentId(MsCliGetPlayerNumber()) : 0; }
AgentId ChCliPlayerGetAgentId(PlayerNumber player) { return PlayerOf(player).agent; }
const ChCliCharRecord& ChCliPlayerGetCharRecord(PlayerNumber player) { return PlayerOf(player).record; }
const char16_t* ChCliPlayerGetName(PlayerNumber player) { return TextOrNull(PlayerOf(player).name); }
uint32_t ChCliPlayerGetTitle(PlayerNumber player) { return PlayerOf(player).title; }
const ChCliPlayerGroup& ChCliPlayerGetGroupBlock(PlayerNumber player) {
    return PlayerOf(PlayerOf(player).leader).group;
}
// Unlike MsCliGetPlayerNumber, `ownPlayer` is 0 until the server has announced the player's character.
bool ChCliOwnIsForArena() {
    return ChCliMap().ownPlayer && PlayerOf(ChCliMap().ownPlayer).record.flags & kCharForArena;
}

CodedString ChCliPlayerGetNameText(PlayerNumber player) {
    const std::u16string& ownName = ChCliMap().ownNameText;
    return TextOrNull(player == MsCliGetPlayerNumber() && !ownName.empty() ? ownName : PlayerOf(player).nameText);
}

PlayerNumber ChCliPlayerFindByName(const char16_t* name) {
    if (!name || !*name) return 0;
    for (const auto& [number, player] : ChCliMap().players)
        if (number && player.name == name) return number;  // entry 0 is nobody: see OnGroupJoined
    return 0;
}

const ChCliCharRecord& ChCliAgentGetCharRecord(AgentId agent) {
    return ChCliAgentGetOwnerRecord(Record(agent) ? Record(agent)->OwnerOfCurrentForm() : 0);
}

const ChCliCharRecord& ChCliAgentGetBaseCharRecord(AgentId agent) {
    return ChCliAgentGetOwnerRecord(Record(agent) ? Record(agent)->owner : 0);
}

CodedString ChCliAgentGetNameText(AgentId agent) {
    const ChCliMapState& map = ChCliMap();
    if (agent == ChCliGetOwnAgentId() && !map.ownNameText.empty()) return map.ownNameText.c_str();
    if (const auto& name = EntryOf(agent).name) return name->c_str();
    if (const HeroEntry* hero = ChCliHeroFindByAgent(agent)) return TextEncodeId(ConstHeroGet(hero->hero).name);
    const OwnerCode owner = Record(agent) ? Record(agent)->owner : 0;
    CodedString name = TextOrNull(OwnerIsPlayer(owner) ? PlayerOf(OwnerNumber(owner)).nameText : NpcOf(owner).name);
    return name ? name : TextEncodeId(kTextUnknown);
}

uint32_t ChCliAgentGetModelWord(AgentId agent) {
    const uint32_t own = EntryOf(agent).colourAndSize;
    const bool isNpc = Record(agent) && OwnerIsNpc(Record(agent)->OwnerOfCurrentForm());
    return isNpc && SizeIn(own) ? own : ChCliAgentGetCharRecord(agent).colourAndSize;
}

uint32_t ChCliAgentGetLevel(AgentId agent) {
    return EntryOf(agent).level ? EntryOf(agent).level : ChCliAgentGetCharRecord(agent).level;
}

const uint32_t* CharCliCharacterEnumCompositeData(AgentId agent, uint32_t& cursor) {
    const CharAgent* character = Record(agent);
    if (!character) return nullptr;
    const std::vector<uint32_t>& composites = NpcOf(character->OwnerOfCurrentForm()).composites;
    while (cursor < composites.size()) {
        const uint32_t index = cursor++;
        const bool isHidden = character->hiddenComposites >> index & 1;
        if (!isHidden) return &composites[index];
    }
    return nullptr;
}

ChCliAllegiance ChCliAgentGetAllegiance(AgentId agent) {
    const CharAgent* character = Record(agent);
    if (!character) return kAllegianceBystander;
    if (uint32_t tag = AgGetAgentAllegiance(agent); tag != ChCliMap().ownAllegiance)
        return tag == kAnimalTag        ? kAllegianceAnimal
               : ConstCharIsNonTag(tag) ? kAllegianceBystander
                                        : kAllegianceHostile;
    const uint32_t flags = NpcOf(character->owner).flags;
    if (OwnerIsPlayer(character->owner) || flags & (kCharHenchman | kCharHero)) return kAllegianceAlly;
    if (flags & kCharBystander) return kAllegianceBystander;
    return flags & kCharMinion ? kAllegianceMinion : kAllegianceNeutral;
}

AppearanceWord ChCliAgentGetAppearanceOverride(AgentId agent) { return EntryOf(agent).appearance; }

uint32_t ChCliAgentGetItemWord(AgentId agent, uint32_t piece) {
    EdCheck(piece < kChCliPieces);
    return EntryOf(agent).itemWords[piece];
}

uint32_t ChCliAgentGetColourWord(AgentId agent, uint32_t piece) {
    EdCheck(piece < kChCliPieces);
    return EntryOf(agent).colourWords[piece];
}

bool ChCliIsMinion(AgentId agent) { return ChCliMap().minions.contains(agent); }
const ChCliNpcRecord& ChCliMinionGetNpcRecord(AgentId agent) {
    return NpcOf(FindOrBlank(ChCliMap().minions, agent).npc);
}

AgentId ChCliPartyListEnumNext(uint32_t& cursor) {
    auto next = ChCliMap().partyList.upper_bound(cursor);
    if (next == ChCliMap().partyList.end()) return 0;
    cursor = *next;
    return cursor;
}
