// Effects: those that an agent maintains on others, and those that it is under.
#include "Base/rtl/Log.h"
#include "Base/rtl/Time.h"
#include "Client/Char/ChCliContext.h"

namespace {

using namespace MsgTable;

template <class Entry>
Entry* FindOrLog(const char* operation, AgentId agent, ChCliTable<Entry> BuffState::*list, uint32_t buff,
                 const char* whenMissing = "BuffId is not on agent") {
    BuffState* state = ServiceFind(ChCliMap().buffs, agent);
    Entry* entry = state ? ServiceFind(state->*list, buff) : nullptr;
    if (!entry)
        LogPrintf(kLogProblem, "%s (agent %d, buffId %d): %s", operation, agent, buff,
                  state ? whenMissing : "No BuffState exists for agent");
    return entry;
}

void BuffSourceAdd(AgentId target, AgentId agent, uint32_t skill, uint32_t level, uint32_t buff) {
    constexpr uint32_t kHighestCausedBuff = 0xFFFFFF;  // the ids of the upkeep icons have room for these
    ChCliTable<BuffSourceEntry>& list = ChCliMap().buffs[agent].caused;
    if (list.contains(buff))
        return LogPrintf(kLogProblem, "BuffSourceAdd (agent %d, skill %d): BuffId exists on agent already", agent,
                         skill);
    if (!GameMsgRequire(HasRoom(list) && skill && buff && buff <= kHighestCausedBuff)) return;
    list[buff] = {skill, int32_t(level), buff, target};
    FrameBroadcast(kChCliCausedBuffAdded, {agent, list[buff]});
}

void BuffSourceRemove(AgentId agent, uint32_t buff) {
    if (!FindOrLog("BuffSourceRemove", agent, &BuffState::caused, buff)) return;
    ChCliMap().buffs[agent].caused.erase(buff);
    FrameBroadcast(kChCliCausedBuffRemoved, {agent, buff});
}

void AddSufferedBuff(AgentId agent, const BuffTargetEntry& entry) {
    ChCliTable<BuffTargetEntry>& list = ChCliMap().buffs[agent].suffered;
    if (list.contains(entry.buff))
        return LogPrintf(kLogProblem, "BuffTargetAdd (agent %d, skill %d, buffId %d): BuffId exists on agent already",
                         agent, entry.skill, entry.buff);
    if (!GameMsgRequire(HasRoom(list) && entry.skill)) return;
    list[entry.buff] = entry;
    FrameBroadcast(kChCliSufferedBuffAdded, {agent, entry});
}

void BuffTargetAdd(AgentId agent, AgentId source, uint32_t skill, uint32_t level, uint32_t buff) {
    AddSufferedBuff(agent, {skill, int32_t(level), buff, source});
}

void BuffTargetAddTimed(AgentId agent, uint32_t skill, uint32_t level, uint32_t buff, float seconds) {
    AddSufferedBuff(agent, {skill, int32_t(level), buff, 0, seconds, TimeGetMs()});
}

void BuffTargetExtendTimed(AgentId agent, uint32_t level, uint32_t buff, float seconds) {
    BuffTargetEntry* entry =
        FindOrLog("BuffTargetExtendTimed", agent, &BuffState::suffered, buff, "BuffId not found for agent");
    if (!entry || !GameMsgRequire(!entry->source)) return;  // only timed effects have no source
    entry->level = int32_t(level);
    entry->seconds = seconds;
    entry->startMs = TimeGetMs();
    FrameBroadcast(kChCliSufferedBuffExtended, {buff, int32_t(level), seconds});
}

void BuffTargetRemove(AgentId agent, uint32_t buff) {
    if (!FindOrLog("BuffTargetRemove", agent, &BuffState::suffered, buff)) return;
    ChCliMap().buffs[agent].suffered.erase(buff);
    FrameBroadcast(kChCliSufferedBuffRemoved, buff);
}

constexpr MsgRecvDef kReceives[] = {
    R<63, BuffSourceAdd, Agent, Agent, Skill, U32, U32>, R<64, BuffSourceRemove, Agent, U32>,
    R<65, BuffTargetAdd, Agent, Agent, Skill, U32, U32>, R<66, BuffTargetAddTimed, Agent, Skill, U32, U32, Real>,
    R<67, BuffTargetExtendTimed, Agent, U32, U32, Real>, R<68, BuffTargetRemove, Agent, U32>,
};

}  // namespace

void ChCliBuffsRegister() { GameMsgJoin({}, kReceives); }

const BuffSourceEntry* ChCliBuffSourceEnumNext(AgentId agent, uint32_t& cursor) {
    return EnumNext(FindOrBlank(ChCliMap().buffs, agent).caused, cursor);
}

const BuffTargetEntry* ChCliBuffTargetEnumNext(AgentId agent, uint32_t& cursor) {
    return EnumNext(FindOrBlank(ChCliMap().buffs, agent).suffered, cursor);
}
