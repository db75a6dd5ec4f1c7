// Professions and attributes. A change by the player takes effect at once: until the server has acknowledged the
// change, the client adds it to the server's values.
#include <algorithm>

#include "Base/rtl/Log.h"
#include "Client/Char/ChCliContext.h"

namespace {

using namespace MsgTable;

constexpr int32_t kCannotRaise = -1;

const ProfessionRecord& ProfessionsOf(AgentId agent) { return FindOrBlank(ChCliMap().professions, agent); }
const AttribRecord& RecordOf(AgentId agent) { return FindOrBlank(ChCliMap().attributes, agent); }

// Changes the attributes of one agent.
class Sheet {
public:
    explicit Sheet(AgentId agent) : m_agent(agent), m_record(ServiceFind(ChCliMap().attributes, agent)) {}
    explicit operator bool() const { return m_record; }
    AttribRecord* operator->() const { return m_record; }

    uint32_t Request(uint32_t attribute, int32_t ranks, int32_t points);  // returns the id of the change
    void UndoOldestChange();  // undoes the oldest change; the server sends its result separately
    void Store(uint32_t attribute, uint32_t baseRank, uint32_t rank);
    void FitToProfessions();

private:
    bool MayHave(uint32_t attribute) const;
    void AddRanks(uint32_t attribute, int32_t ranks);
    void UpdatePrices(uint32_t attribute);
    void AddPoints(int32_t points);

    AgentId m_agent;
    AttribRecord* m_record;
};

bool Sheet::MayHave(uint32_t attribute) const {
    const uint32_t profession = ConstAttribGetProfession(attribute);
    if (!profession || !ProfessionHas(m_agent, profession)) return false;
    // A profession's primary attribute is only for those who have it as their first profession.
    return profession == ProfessionsOf(m_agent).primary || !ConstAttribIsPrimary(attribute);
}

void Sheet::AddRanks(uint32_t attribute, int32_t ranks) {
    AttribEntry& entry = m_record->entries[attribute];
    entry.baseRank = std::max(entry.baseRank + ranks, 0);
    entry.rank = std::max(entry.rank + ranks, 0);
    UpdatePrices(attribute);
}

void Sheet::UpdatePrices(uint32_t attribute) {
    AttribEntry& entry = m_record->entries[attribute];
    const uint32_t bought = std::min(uint32_t(entry.baseRank), kAttribMaxRank);
    entry.refund = int32_t(AttribRankCost(bought));
    entry.cost = MayHave(attribute) ? int32_t(AttribNextRankCost(bought)) : kCannotRaise;
}

void Sheet::AddPoints(int32_t points) {
    m_record->points = std::max(m_record->points + points, 0);
    FrameBroadcast(kChCliAttribPointsChanged, {m_agent, uint32_t(m_record->points)});
}

uint32_t Sheet::Request(uint32_t attribute, int32_t ranks, int32_t points) {
    if (m_record->freeIds.empty()) m_record->freeIds.push_back(m_record->nextId++);
    const uint32_t id = m_record->freeIds.back();
    m_record->freeIds.pop_back();
    m_record->pending.push_back({id, attribute, ranks, points});
    AddRanks(attribute, ranks);
    AddPoints(points);
    FrameBroadcast(kChCliAttribChanged, {m_agent, m_record->entries[attribute]});
    return id;
}

void Sheet::UndoOldestChange() {
    const AttribChange change = m_record->pending.front();
    m_record->pending.pop_front();
    m_record->freeIds.push_back(change.id);
    AddRanks(change.attribute, -change.ranks);
    AddPoints(-change.points);
}

void Sheet::Store(uint32_t attribute, uint32_t baseRank, uint32_t rank) {
    AttribEntry& entry = m_record->entries[attribute];
    m_record->owned.insert(attribute);
    entry = {attribute, int32_t(baseRank), int32_t(rank)};
    UpdatePrices(attribute);
    for (AttribChange& change : m_record->pending) {
        if (change.attribute != attribute) continue;
        change.ranks = std::max(change.ranks, -entry.baseRank);  // the rank can't fall below 0
        AddRanks(attribute, change.ranks);
    }
    FrameBroadcast(kChCliAttribChanged, {m_agent, entry});
}

// Removes attributes of other professions, unless they have ranks, and adds those that are missing.
void Sheet::FitToProfessions() {
    for (uint32_t attribute = kConstAttributes; attribute--;) {
        if (!m_record->owned.contains(attribute)) continue;
        UpdatePrices(attribute);
        const AttribEntry& entry = m_record->entries[attribute];
        if (MayHave(attribute) || entry.baseRank || entry.rank) continue;
        m_record->owned.erase(attribute);
        FrameBroadcast(kChCliAttribRemoved, {m_agent, attribute});
    }
    for (uint32_t profession : {ProfessionsOf(m_agent).primary, ProfessionsOf(m_agent).secondary}) {
        if (!profession || profession == kConstProfessions) continue;
        uint32_t cursor = 0, attribute;
        while ((attribute = ConstAttribNextOfProfession(profession, cursor)) != kAttributeNone)
            if (MayHave(attribute) && !m_record->owned.contains(attribute)) Store(attribute, 0, 0);
    }
}

void OnChangeDone(AgentId agent, uint32_t id) {
    Sheet sheet(agent);
    if (sheet && GameMsgRequire(!sheet->pending.empty() && sheet->pending.front().id == id)) sheet.UndoOldestChange();
}

void OnNewSheet(AgentId agent, uint32_t points, uint32_t total) {
    if (GameMsgRequire(!Sheet(agent)))
        ChCliMap().attributes[agent] = {.points = int32_t(points), .pointTotal = int32_t(total)};
}

void OnPoints(AgentId agent, uint32_t points) {
    Sheet sheet(agent);
    if (!GameMsgRequire(bool(sheet))) return;
    sheet->points = int32_t(points);
    for (AttribChange& change : sheet->pending) {
        change.points = std::max(change.points, -sheet->points);  // the points can't fall below 0
        sheet->points += change.points;
    }
    FrameBroadcast(kChCliAttribPointsChanged, {agent, points});  // without the pending changes
}

void OnPointTotal(AgentId agent, uint32_t total) {
    Sheet sheet(agent);
    if (!GameMsgRequire(bool(sheet))) return;
    sheet->pointTotal = int32_t(total);
    FrameBroadcast(kChCliAttribPointTotalChanged, {agent, total});
}

// `words` has all attributes, then their base ranks, then their ranks.
void OnAllAttributes(AgentId agent, std::span<const uint32_t> words) {
    constexpr uint32_t kHighestRank = 0xFF;  // with all bonuses; OnAttribute's message has a byte for it
    const size_t count = words.size() / 3;
    const auto attributes = words.first(count), baseRanks = words.subspan(count, count),
               ranks = words.subspan(2 * count, count);
    auto areBelow = [](auto values, uint32_t end) {
        return std::ranges::all_of(values, [&](uint32_t value) { return value < end; });
    };
    Sheet sheet(agent);
    if (!GameMsgRequire(sheet && ChCliMap().professions.contains(agent) && areBelow(attributes, kConstAttributes) &&
                        areBelow(baseRanks, kAttribMaxRank + 1) && areBelow(ranks, kHighestRank + 1)))
        return;
    while (!sheet->pending.empty()) sheet.UndoOldestChange();
    sheet->entries = {};
    sheet->owned.clear();
    for (size_t i = 0; i < count; ++i) sheet.Store(attributes[i], baseRanks[i], ranks[i]);
    sheet.FitToProfessions();
}

void OnAttribute(AgentId agent, uint32_t attribute, uint32_t baseRank, uint32_t rank) {
    Sheet sheet(agent);
    if (!GameMsgRequire(sheet && ChCliMap().professions.contains(agent))) return;
    sheet.Store(attribute, baseRank, rank);
    sheet.FitToProfessions();
}

void OnProfessionSecondaryBits(AgentId agent, uint32_t bits) {
    ProfessionRecord* record = ServiceFind(ChCliMap().professions, agent);
    if (!record)
        return LogPrintf(kLogProblem,
                         "OnProfessionSecondaryBits (agent %d, secondaryBits %d): Agent not found in sort array", agent,
                         bits);
    record->secondaryBits = bits;
    FrameBroadcast(kChCliSecondaryBitsChanged, {agent, bits});
}

void OnProfessionChange(AgentId agent, uint32_t primary, uint32_t secondary, uint32_t flag) {
    Sheet sheet(agent);
    if (!GameMsgRequire(bool(sheet))) return;
    ProfessionRecord& record = ChCliMap().professions[agent];
    record = {primary, secondary, record.secondaryBits, flag != 0};
    FrameBroadcast(kChCliProfessionsChanged, {agent, primary, secondary});
    sheet.FitToProfessions();
}

constexpr MsgRecvDef kReceives[] = {
    R<55, OnChangeDone, Agent, U32>,
    R<56, OnNewSheet, Agent, U8, U8>,
    R<57, OnPoints, Agent, U8>,
    R<58, OnPointTotal, Agent, U8>,
    R<59, OnAllAttributes, Agent, U32s<48>>,
    R<60, OnAttribute, Agent, Below<kConstAttributes, U8>, Below<kAttribMaxRank + 1, U8>, U8>,
    R<183, OnProfessionSecondaryBits, Agent, U32>,
    R<184, OnProfessionChange, Agent, Profession, Profession, U8>,
};

}  // namespace

void ChCliAttributesRegister() { GameMsgJoin({}, kReceives); }

uint32_t ChCliGetPrimaryProfession(AgentId agent) { return ProfessionsOf(agent).primary; }
uint32_t ChCliGetSecondaryProfession(AgentId agent) { return ProfessionsOf(agent).secondary; }
uint32_t ChCliGetSecondaryProfessionBits(AgentId agent) { return ProfessionsOf(agent).secondaryBits; }
bool ProfessionGetFlag(AgentId agent) { return ProfessionsOf(agent).flag; }

bool ProfessionHas(AgentId agent, uint32_t profession) {
    const ProfessionRecord& record = ProfessionsOf(agent);
    return profession < kConstProfessions && (profession == record.primary || profession == record.secondary);
}

const AttribEntry& ChCliAttribGet(AgentId agent, uint32_t attribute) {
    EdCheck(attribute < kConstAttributes);
    return RecordOf(agent).entries[attribute];
}

const AttribEntry* ChCliAttribEnumNext(AgentId agent, uint32_t& cursor) {
    const AttribRecord& record = RecordOf(agent);
    if (cursor >= record.owned.size()) return nullptr;
    const uint32_t attribute = *std::next(record.owned.begin(), cursor++);
    return &record.entries[attribute];
}

int32_t ChCliAttribGetPoints(AgentId agent) { return RecordOf(agent).points; }
int32_t ChCliAttribGetPointTotal(AgentId agent) { return RecordOf(agent).pointTotal; }

void ChCliAttribIncrease(AgentId agent, uint32_t attribute) {
    const int32_t cost = ChCliAttribGet(agent, attribute).cost;
    if (cost <= 0 || cost > ChCliAttribGetPoints(agent)) return;
    const uint32_t change = Sheet(agent).Request(attribute, +1, -cost);
    CharMsgSend<15>(agent, change, attribute);
}

void ChCliAttribDecrease(AgentId agent, uint32_t attribute) {
    const AttribEntry& entry = ChCliAttribGet(agent, attribute);
    if (!entry.baseRank) return;
    const uint32_t change = Sheet(agent).Request(attribute, -1, entry.refund);
    CharMsgSend<13>(agent, change, attribute);
}

void ChCliAttribSetRanks(AgentId agent, std::span<const uint32_t> attributes, std::span<const uint32_t> ranks) {
    EdCheck(attributes.size() == ranks.size());
    CharMsgSend<16>(agent, attributes, ranks);
}
