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

auto FindChangedSummary(const GcId& character) {
    return std::ranges::find(GcGetAccount().changedSummaries, character, &GcChangedSummary::character);
}

// Puts a summary into the account's list of characters, and remembers it until the next login.
void KeepSummary(const char16_t* name, const GcId& id, std::span<const uint8_t> summary) {
    GcCharacterInfo known;
    const bool isListed = GcFindCharacter(name, known) && known.status != kGcCharacterDeleted;
    if (!isListed) return;
    std::vector<GcChangedSummary>& all = GcGetAccount().changedSummaries;
    auto changed = FindChangedSummary(id);
    if (changed == all.end()) changed = all.insert(changed, {.character = id, .stored = ReadSummary(known)});
    changed->latest.assign(summary.begin(), summary.end());
    WriteSummary(GcFindOrAddCharacter(name), summary);
}

void OnSummaryStored(const GcId& id, const GcCharacterDataResult& record) {
    const std::span stored = std::span(record.summary).first(record.size);
    if (const auto changed = FindChangedSummary(id); changed != GcGetAccount().changedSummaries.end()) {
        changed->stored.assign(stored.begin(), stored.end());
        return;  // the list may already have a later summary
    }
    // Lists a new character. KeepSummary only remembers those that are listed already.
    GcRemoveDeletedCharacter(record.name);
    GcCharacterInfo& created = GcFindOrAddCharacter(record.name);
    created.id = id;
    WriteSummary(created, stored);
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
        [](auto& request) {
            GcCharacterInfo& deleted = GcFindOrAddCharacter(request.record.name);
            deleted.status = kGcCharacterDeleted;
            // A new character with the same name may get the same id.
            std::erase_if(GcGetAccount().changedSummaries,
                          [&](const GcChangedSummary& changed) { return changed.character == deleted.id; });
        });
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
    for (const GcChangedSummary& changed : std::exchange(GcGetAccount().changedSummaries, {})) {
        if (changed.latest == changed.stored) continue;
        const auto character = std::ranges::find(characters, changed.character, &GcCharacterInfo::id);
        const bool isAsBefore = character != characters.end() && ReadSummary(*character) == changed.stored;
        if (isAsBefore) QueueSummary(character->name, changed.character, changed.latest);
    }
}

void GcCharacterScreenQuery() {
    GcQueueRequest(GcRequest::kCharacterScreen, GcPosted::kCharacterScreenValue, GcValueResult{},
                   [](auto& request) { AuthSend<53>(request.sequence); });
}
