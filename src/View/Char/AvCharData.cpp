#include "View/Char/AvCharData.h"

#include <unordered_map>

#include "View/Stage/AvContext.h"
#include "View/Stage/AvNotices.h"

namespace {

std::unordered_map<AgentId, CharData> s_records;

}  // namespace

float MeterAdd(float value, float delta) { return std::clamp(value + delta, std::min(value, 0.f), 1.f); }

float CharMeter::ActualDelta(float delta) const { return MeterAdd(Value(), delta) - Value(); }
void CharMeter::Add(float delta) { shown = MeterAdd(Value(), delta); }

void CharMeter::Tick(float seconds) {
    if (shownRate) shown = MeterAdd(shown, shownRate * seconds);
    if (reportedRate) reported = MeterAdd(reported, reportedRate * seconds);
}

void CharMeter::SetMaximum(uint32_t points, bool keepsFractions) {
    const auto before = float(maximum), now = float(points);
    maximum = points;
    if (keepsFractions) return;
    if (!points) {
        *this = {};
        return;
    }
    if (!before) return;
    for (float* value : {&shown, &reported}) {
        const float left = before * *value;  // in points
        *value = std::min((left + now - before) / now, 1.f);
    }
    for (float* rate : {&shownRate, &reportedRate}) *rate = std::clamp(*rate * before / now, -1e6f, 1e6f);
}

void CharData::EmptyMeters() {
    for (CharMeter& meter : meters) meter.shown = meter.shownRate = 0;
}

void CharData::Tick(float seconds) {
    for (CharMeter& meter : meters) meter.Tick(seconds);
}

CharData& AvCharDataGet(AgentId agent) { return s_records[agent]; }

const CharData* AvCharDataFind(AgentId agent) {
    const auto found = s_records.find(agent);
    return found == s_records.end() ? nullptr : &found->second;
}

void AvCharDataReset(AgentId agent) {
    if (const auto found = s_records.find(agent); found != s_records.end())
        found->second = {.specialIdle = found->second.specialIdle};
}

void AvCharDataTickAll(float seconds) {
    for (auto& [agent, data] : s_records) data.Tick(seconds);
}

void AvCharDataShutdown() { s_records.clear(); }

namespace {

float Record(AgentId agent, const AvCharChange& change, bool notifies) {
    using namespace AvEffect;
    CharData& data = AvCharDataGet(agent);
    float actualDelta = 0;
    auto add = [&](AvMeterKind meter, float delta) {
        actualDelta = data.meters[meter].ActualDelta(delta);
        data.meters[meter].Add(delta);
    };
    auto setStatus = [&](uint32_t status, uint32_t changedBits) {
        constexpr uint32_t kShownStatuses = AvStatusChange::kShownStatuses;
        data.status = status;
        if (status & changedBits & kStatusDead) data.EmptyMeters();
        if (notifies && changedBits & kShownStatuses)
            FrameBroadcast(kAvStatusChanged, {agent, status & kShownStatuses, changedBits & kShownStatuses});
    };
    std::visit(Overloaded{
                   [&](const Damage& it) {
                       if (!(it.flags & Damage::kOnlyShown)) add(kAvHealth, it.delta);
                   },
                   [&](const MeterChange& it) {
                       if (!it.isOnlyShown) add(it.meter, it.delta);
                   },
                   [&](const EnergyChange& it) { add(kAvEnergy, it.delta); },
                   [&](const MeterReport& it) {
                       data.meters[it.meter].reported = it.value;
                       data.meters[it.meter].reportedRate = it.rate;
                   },
                   [&](const MeterMax& it) {
                       data.meters[it.meter].SetMaximum(it.maximum, data.IsDead());
                       if (AvMapGetInstanceType() == kAvInTown) data.meters[it.meter].shown = 1;
                   },
                   [&](const MeterRate& it) { data.meters[it.meter].shownRate = it.rate; },
                   [&](const StatusReport& it) { setStatus(it.status, ~0u); },  // all count as changed
                   [&](const StatusChange& it) { setStatus(it.status, it.status ^ data.status); },
               },
               change);
    return actualDelta;
}

}  // namespace

float AvCharDataRecord(AgentId agent, const AvCharChange& change) { return Record(agent, change, false); }
void AvCharDataRecordAndNotify(AgentId agent, const AvCharChange& change) { Record(agent, change, true); }
