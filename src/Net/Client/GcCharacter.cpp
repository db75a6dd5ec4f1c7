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
    GcCharacterDataResult record = {.size = uint32_t(summary.size()), .name = name};
    EdCheck(summary.size() <= record.summary.size());
    std::ranges::copy(summary, record.summary.begin());
    GcQueueRequest(
        GcRequest::kCharacterData, GcPosted::kCharacterData, record,
        [](auto& request) {
            AuthSend<9>(request.sequence, request.record.name,
                        std::span<const uint8_t>(request.record.summary.data(), request.record.size));
        },
        [id](auto& request) {
            GcRemoveDeletedCharacter(request.record.name);
            GcCharacterInfo& info = GcFindOrAddCharacter(request.record.name);
            info.status = 0;
            info.id = id;
            info.summarySize = request.record.size;
            info.summary = request.record.summary;
        });
}

void GcCharacterScreenQuery() {
    GcQueueRequest(GcRequest::kCharacterScreen, GcPosted::kCharacterScreenValue, GcValueResult{},
                   [](auto& request) { AuthSend<53>(request.sequence); });
}
