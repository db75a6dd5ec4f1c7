#include "Net/Client/GcCharacter.h"

#include <algorithm>

#include "Net/Client/GcAccount.h"
#include "Net/Client/GcAuth.h"
#include "Net/Client/GcTransaction.h"

namespace {

constexpr auto kApplyRename = [](auto& request) {
    GcRemoveDeletedCharacter(request.record.newName);
    GcCharacterInfo& info = GcFindOrAddCharacter(request.record.oldName);
    info.name = request.record.newName;
    info.status = info.pending = 0;
};

std::vector<uint8_t> ReadSummary(const GcCharacterInfo& character) {
    return {character.summary.begin(), character.summary.begin() + character.summarySize};
}
void WriteSummary(GcCharacterInfo& character, std::span<const uint8_t> summary) {
    character.summarySize = uint32_t(summary.size());
    std::ranges::copy(summary, character.summary.begin());
}

auto FindUnstoredSummary(const GcId& character) {
    return std::ranges::find(GcGetAccount().unstoredSummaries, character, &GcUnstoredSummary::character);
}

// Puts a summary into the account's list of characters, and remembers it until the server has it.
void KeepSummary(const char16_t* name, const GcId& id, std::span<const uint8_t> summary) {
    GcCharacterInfo known;
    const bool isListed = GcFindCharacter(name, known) && known.status != kGcCharacterDeleted;
    if (!isListed) return;
    auto kept = FindUnstoredSummary(id);
    std::vector<GcUnstoredSummary>& unstored = GcGetAccount().unstoredSummaries;
    if (kept == unstored.end()) kept = unstored.insert(kept, {.character = id, .stored = ReadSummary(known)});
    kept->latest.assign(summary.begin(), summary.end());
    WriteSummary(GcFindOrAddCharacter(name), summary);
}

void OnSummaryStored(const GcId& id, const GcCharacterDataResult& record) {
    GcRemoveDeletedCharacter(record.name);
    GcCharacterInfo& info = GcFindOrAddCharacter(record.name);
    info.status = 0;
    info.id = id;
    const std::vector<uint8_t> stored(record.summary.begin(), record.summary.begin() + record.size);
    if (const auto kept = FindUnstoredSummary(id); kept != GcGetAccount().unstoredSummaries.end()) {
        kept->stored = stored;
        if (kept->latest != stored) return;  // a later summary is on its way
        GcGetAccount().unstoredSummaries.erase(kept);
    }
    WriteSummary(info, stored);
}

// Sends a summary after the requests that are under way.
void QueueSummary(const char16_t* name, const GcId& id, std::span<const uint8_t> summary) {
    GcCharacterDataResult record = {.size = uint32_t(summary.size()), .name = name};
    EdCheck(summary.size() <= record.summary.size());
    std::ranges::copy(summary, record.summary.begin());
    KeepSummary(name, id, summary);
    new GcSimpleTransaction(
        GcRequest::kCharacterData, GcPosted::kCharacterData, record,
        [](auto& request) {
            AuthSend<9>(request.sequence, request.record.name,
                        std::span<const uint8_t>(request.record.summary.data(), request.record.size));
        },
        [id](auto& request) { OnSummaryStored(id, request.record); });
}

void OnScreenValue(uint32_t sequence, uint32_t value) {
    if (auto* request = GcFindWaiting<GcValueResult>(sequence)) request->record.value = value;
}

using namespace MsgTable;

constexpr MsgRecvDef kReceives[] = {
    R<38, OnScreenValue, U32, U32>,
};

}  // namespace

void GcCharacterRegister() { MsgChannelRegister(kLoginChannel, {}, kReceives); }

void GcSelectCharacter(const char16_t* name) {
    GcQueueRequest(
        GcRequest::kSelectCharacter, GcPosted::kCharacterSelected, GcSelectResult{.name = name},
        [](auto& request) {
            AuthSend<10>(request.sequence, request.record.name);
            GcClearCurrentCharacter();
        },
        [](auto& request) { GcGetAccount().characterId = request.record.id; });
}

void GcDeleteCharacter(const char16_t* name) {
    GcQueueRequest(
        GcRequest::kDeleteCharacter, GcPosted::kCharacterDeleted, GcDeleteResult{.name = name},
        [](auto& request) {
            AuthSend<7>(request.sequence, request.record.name);
            if (StrCmpW(request.record.name, GcGetAccount().character) == 0) GcClearCurrentCharacter();
            request.changesLoginState = true;
        },
        [](auto& request) { GcFindOrAddCharacter(request.record.name).status = kGcCharacterDeleted; });
}

void GcRenameCharacter(const char16_t* oldName, const char16_t* newName) {
    GcQueueRequest(
        GcRequest::kRenameCharacter, GcPosted::kCharacterRenamed,
        GcRenameResult{.newName = newName, .oldName = oldName},
        [](auto& request) { AuthSend<42>(request.sequence, request.record.oldName, request.record.newName); },
        kApplyRename);
}

void GcPaidRenameCharacter(const char16_t* oldName, const char16_t* newName) {
    GcQueueRequest(
        GcRequest::kRenameCharacter, GcPosted::kCharacterPaidRename,
        GcRenameResult{.newName = newName, .oldName = oldName},
        [](auto& request) { AuthSend<55>(request.sequence, request.record.oldName, request.record.newName); },
        kApplyRename);
}

void GcUpdateCharacterData(const char16_t* name, const GcId& id, std::span<const uint8_t> summary) {
    QueueSummary(name, id, summary);
    GcRunTransactions();
}

void GcQueueUnstoredSummaries() {
    const std::vector<GcCharacterInfo>& characters = GcGetAccount().characters;
    for (const GcUnstoredSummary& kept : std::exchange(GcGetAccount().unstoredSummaries, {})) {
        const auto character = std::ranges::find(characters, kept.character, &GcCharacterInfo::id);
        const bool isAsBefore = character != characters.end() && ReadSummary(*character) == kept.stored;
        if (isAsBefore) QueueSummary(character->name, kept.character, kept.latest);
    }
}

void GcCharacterScreenQuery() {
    GcQueueRequest(GcRequest::kCharacterScreen, GcPosted::kCharacterScreenValue, GcValueResult{},
                   [](auto& request) { AuthSend<53>(request.sequence); });
}
