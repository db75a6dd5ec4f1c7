// The record with which the client finds its way back to its game server. It contains the connection's key: never log
// it.

#include "Base/rtl/ByteCursor.h"
#include "Base/rtl/Crc.h"
#include "Base/rtl/Product.h"
#include "Client/Mission/MsCliContext.h"
#include "Engine/Archive/File.h"
#include "Engine/Event/Evt.h"

namespace {

constexpr uint32_t kRecordFile = 11;
constexpr uint32_t kGoodMinutes = 10;
constexpr float kRewriteSeconds = 60;

// In the file, kVersion comes before the record.
constexpr uint8_t kVersion = 1;
struct Record {
    uint32_t Sum() const { return CrcCompute(CrcCompute(0, &kVersion, 1), this, offsetof(Record, sum)); }

    uint32_t build;
    MsConnection connection;
    GcId character;
    uint32_t minute;
    uint32_t sum;
};
static_assert(sizeof kVersion + sizeof(Record) == 73);

// Returns the real time. The game's own clock stands still while the computer sleeps, so the next run of the program
// would take a record with its time for too old.
uint32_t GetRealMinute() { return TimeFileTimeToSeconds(ExeTimeFileTime()) / 60; }

void Rewrite(const EvtInfo&, const void*) {
    MsCliWriteReconnectRecord();
    EvtTimerAdd(Rewrite, 0, kRewriteSeconds);
}

}  // namespace

void MsCliWriteReconnectRecord() {
    const MsCliContext& context = MsCliState::Get();
    if (!context.connection.isField || context.visit.travel.isCreatingCharacter) return MsCliDeleteReconnectRecord();
    Record record = {BuildNumber(), context.connection, context.characterKey, GetRealMinute()};
    record.sum = record.Sum();
    uint8_t bytes[sizeof kVersion + sizeof record] = {kVersion};
    std::memcpy(bytes + sizeof kVersion, &record, sizeof record);
    FileSave(FileIdToName(kRecordFile), bytes, sizeof bytes);
}

std::optional<std::pair<MsConnection, GcId>> MsCliReadReconnectRecord() {
    const std::vector<uint8_t> file = FileLoad(FileIdToName(kRecordFile));
    ByteCursor bytes = file;
    uint8_t version;
    Record record;
    const bool isWhole = ByteCursorTake(bytes, version) && ByteCursorTake(bytes, record) && bytes.empty();
    if (!isWhole || version != kVersion || record.build != BuildNumber() || record.sum != record.Sum()) return {};
    const bool isOld = GetRealMinute() - record.minute > kGoodMinutes;
    if (isOld || record.connection.map >= kConstMaps) return {};
    return std::pair(record.connection, record.character);
}

void MsCliStartReconnectRecord() {
    MsCliWriteReconnectRecord();
    if (!std::exchange(MsCliVisit().travel.keepsRecord, true)) EvtTimerAdd(Rewrite, 0, kRewriteSeconds);
}

void MsCliStopWritingReconnectRecord() {
    if (std::exchange(MsCliVisit().travel.keepsRecord, false)) EvtTimerRemove(Rewrite, 0);
}

void MsCliDeleteReconnectRecord() {
    const auto record = MsCliReadReconnectRecord();
    const bool isOthers = record && record->second != MsCliState::Get().characterKey;
    if (!isOthers) FileDelete(FileIdToName(kRecordFile));
}

bool MsCliReconnectRecordMatches(const GcId& character) {
    const auto record = MsCliReadReconnectRecord();
    return record && record->second == character;
}

SocketAddress MsCliGetReconnectAddress() {
    const auto record = MsCliReadReconnectRecord();
    return record ? record->first.address : SocketAddress{};
}

bool MsCliReconnect() {
    const auto record = MsCliReadReconnectRecord();
    if (!record) return false;
    MsCliSetCharacterKey(record->second);
    g_msCliCallbacks.GuCliReset();
    constexpr bool kSameJourney = false;
    MsCliConnect(record->first, kSameJourney);
    return true;
}
