#include "Net/Client/GcLocal.h"

#include <cstring>
#include <optional>

#include "Base/rtl/Hash.h"
#include "Base/rtl/Time.h"
#include "Engine/Archive/File.h"
#include "Platform/OsSystemInfo.h"

namespace {

constexpr uint32_t kFile = 2;
constexpr uint8_t kIdentityStream = 1, kServerStream = 2;  // streams of this file

template <class Record>
bool Read(uint8_t stream, Record& record) {
    std::vector<uint8_t> contents = FileLoad(FileIdStreamToName(kFile, stream));
    if (contents.size() != sizeof record) return false;
    memcpy(&record, contents.data(), sizeof record);
    return true;
}

template <class Record>
void Write(uint8_t stream, const Record& record) {
    FileSave(FileIdStreamToName(kFile, stream), &record, sizeof record);
}

struct ServerRecord {
    SocketAddress address;
    uint32_t unixSeconds;
};
static_assert(sizeof(ServerRecord) == 28);
constexpr uint32_t kServerExpirySeconds = 43200;  // how long a stored login server is used: half a day
std::optional<SocketAddress> s_loginServer;       // the login server that this run has stored

struct IdentityRecord {
    GcId id;
    uint32_t generation;
    uint32_t computerHash;
};
static_assert(sizeof(IdentityRecord) == 24);
constexpr uint32_t kLastGeneration = 3;

GcId FindIdentity() {
    char16_t computer[256];
    OsGetComputerName(std::size(computer), computer);
    uint32_t hash = StrHashIW(computer);
    IdentityRecord record = {};
    bool isKnown = Read(kIdentityStream, record);
    if (isKnown && (record.computerHash == hash || record.generation >= kLastGeneration)) return record.id;
    record = {.id = OsCreateGuid(), .generation = record.generation + 1, .computerHash = hash};
    Write(kIdentityStream, record);
    return record.id;
}

}  // namespace

SocketAddress GcRememberedLoginServer() {
    if (s_loginServer) return *s_loginServer;
    ServerRecord record;
    if (!Read(kServerStream, record) || TimeGetUnixSeconds() - record.unixSeconds >= kServerExpirySeconds) return {};
    return record.address;
}

void GcRememberLoginServer(const SocketAddress& address) {
    if (s_loginServer && memcmp(&*s_loginServer, &address, sizeof address) == 0) return;
    s_loginServer = address;
    Write(kServerStream, ServerRecord{.address = address, .unixSeconds = TimeGetUnixSeconds()});
}

const GcId& GcClientIdentity() {
    static const GcId s_identity = FindIdentity();
    return s_identity;
}
