#include "Net/Client/GcFriend.h"

#include <cstddef>

#include "Net/Client/GcAccount.h"
#include "Net/Client/GcAuth.h"
#include "Net/Client/GcTransaction.h"
#include "Platform/OsTime.h"

namespace {

// The message has room for long names, but the record cuts them.
void OnFriendAccount(uint32_t sequence, const char16_t* account) {
    auto* request = GcFindWaiting<GcFriendResult>(sequence);
    if (request && *account) request->record.account = account;
}

// The friend list is sent in answer to the login, so this accepts answers to any request.
void OnFriend(uint32_t sequence, uint32_t kind, const char16_t* account) {
    if (GcTransactionFind(sequence)) GcPostEvent(GcPosted::kFriend, GcFriendResult{.kind = kind, .account = account});
}

void OnFriendStatus(uint32_t status, const char16_t* account, const char16_t* character) {
    GcPostEvent(GcPosted::kFriendStatus, GcFriendStatus{.account = account, .character = character, .status = status});
}

template <GcPosted Posted>
void OnFriendValue(uint32_t value, uint32_t word, uint32_t byte1, uint32_t byte2, const char16_t* account) {
    GcPostEvent(Posted, GcFriendValue{.account = account, .value = value, .values = {byte1, byte2, word}});
}

void OnWhisper(uint32_t value, const char16_t* sender, const char16_t* text) {
    GcWhisper whisper = {.value = value, .sender = sender, .text = text};
    GcPostEvent(GcPosted::kWhisper, &whisper, uint32_t(offsetof(GcWhisper, text) + StrBytesW(whisper.text)));
}

void OnTextRecord(uint32_t value, uint32_t date, const GcId& id, const char16_t* sender, const char16_t* text2,
                  const char16_t* text) {
    std::vector<GcTextRecord>& records = GcGetAccount().textRecords;
    if (!GcMayListGrow(records.size())) return;
    records.push_back({.id = id,
                       .value = value,
                       .sender = sender,
                       .text2 = text2,
                       .time = OsTimePackedToFileTime(date),
                       .text = text});
}

void OnNewTextRecord(uint32_t value, uint32_t date, const GcId& id, const char16_t* sender, const char16_t* text2,
                     const char16_t* text) {
    OnTextRecord(value, date, id, sender, text2, text);
    GcPostEvent(GcPosted::kTextRecord, id);
}

void OnTextRecordsEnd(uint32_t error) {
    uint32_t count = uint32_t(GcGetAccount().textRecords.size());
    if (error)
        GcNotifyChatResult(error, 0, u"", u"");  // the chat tells the player what is wrong
    else if (count)
        GcPostEvent(GcPosted::kTextRecordsLeft, count);
}

using namespace MsgTable;

constexpr MsgRecvDef kReceives[] = {
    R<4, OnFriendAccount, U32, Str<2048>>,
    R<10, OnFriend, U32, U32, Str<20>>,
    R<11, OnFriendStatus, U32, Str<20>, Str<20>>,
    R<12, OnWhisper, U32, Str<20>, Str<256>>,
    R<13, GcNotifyChatResult, U32, U32, Str<256>, Str<256>>,
    R<16, OnTextRecord, U32, U32, Guid, Str<20>, Str<20>, Str<256>>,
    R<18, OnNewTextRecord, U32, U32, Guid, Str<20>, Str<20>, Str<256>>,
    R<19, OnTextRecordsEnd, U32>,
    R<32, OnFriendValue<GcPosted::kFriendValue>, U32, U16, U8, U8, Str<20>>,
    R<33, OnFriendValue<GcPosted::kFriendValue2>, U32, U16, U8, U8, Str<20>>,
};

}  // namespace

void GcFriendRegister() { MsgChannelRegister(kLoginChannel, {}, kReceives); }

void GcNotifyChatResult(uint32_t result, uint32_t value, const char16_t* name, const char16_t* text) {
    GcPostEvent(GcPosted::kChatResult, GcChatResult{.result = result, .value = value, .name = name, .text = text});
}

void GcFriendRequest(uint32_t kind, const char16_t* account) {
    GcQueueRequest(GcRequest::kFriend, GcPosted::kFriend, GcFriendResult{.kind = kind, .account = account},
                   [](auto& request) { AuthSend<12>(request.sequence, request.record.kind, request.record.account); });
}

void GcFriendRequestPair(uint32_t kind, const char16_t* character, const char16_t* account) {
    GcQueueRequest(GcRequest::kFriend, GcPosted::kFriend,
                   GcFriendResult{.kind = kind, .character = character, .account = account}, [](auto& request) {
                       AuthSend<26>(request.sequence, request.record.kind, request.record.character,
                                    request.record.account);
                   });
}

int32_t GcSetPlayerStatus(uint32_t playerStatus) {
    int32_t status = GcLoginStatus();
    if (status == 0) AuthSend<14>(playerStatus);
    return status;
}

int32_t GcSendFilterText(const char16_t* text) {
    int32_t status = GcLoginStatus();
    if (status == 0) AuthSend<17>(text);
    if (status > 0) GcNotifyChatResult(kGcChatNeedsLogin, 0, u"", u"");
    return status;
}
