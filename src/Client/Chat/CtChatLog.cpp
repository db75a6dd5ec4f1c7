// The part of Chat.h that keeps the log, and shows messages from the login server.
#include <algorithm>
#include <bitset>
#include <deque>
#include <map>
#include <optional>

#include "Base/rtl/Time.h"
#include "Client/Account/Friend.h"
#include "Client/Char/ChCli.h"
#include "Client/Char/ChCliDialog.h"
#include "Client/Chat/Chat.h"
#include "Client/Mission/MsCli.h"
#include "Client/Party/PyCli.h"
#include "Client/Posted.h"
#include "Engine/Archive/File.h"
#include "Engine/Sound/Sound.h"
#include "Net/Client/GcFriend.h"
#include "Net/Client/GcLogin.h"
#include "Platform/Install/InInstall.h"
#include "Platform/Path.h"
#include "Settings/Pref.h"

namespace {

constexpr size_t kLines = 256;
constexpr uint32_t kConversationMs = 180000;  // a conversation ends after this long without a whisper

struct ChatLog {
    std::deque<ChatLogLine> lines;
    std::map<std::u16string, uint32_t> whisperedAt;  // time of the last whisper, by sender
};
std::optional<ChatLog> s_log;

void Tell(TextId text, TextParams params = {}) { CommCliShowCodedText(kChatSystem, TextEncodeFormat(text, params)); }

// Whispers.

// Whether the player knows the sender: from the party, as a friend, or from an earlier party. Earlier trades don't
// count, because anybody can ask for one.
bool IsKnown(const char16_t* sender) {
    if (const PlayerNumber player = ChCliPlayerFindByName(sender); player && PyCliPartyFindPlayer(kPartyOwn, player))
        return true;
    const Friend* entry = FriendTableFindByAccount(sender);
    if (!entry) entry = FriendTableFindByName(sender);
    return entry && (entry->type == FriendType::kFriend || entry->type == FriendType::kMetInParty);
}

// Only the start of a conversation makes a sound.
void AlertIfNewSender(const char16_t* sender) {
    constexpr uint32_t kWhisperSound = 152357;
    const uint32_t now = TimeGetMs();
    std::erase_if(s_log->whisperedAt, [now](const auto& last) { return now - last.second >= kConversationMs; });
    const bool isNew = s_log->whisperedAt.insert_or_assign(sender, now).second;
    if (isNew) SndPlay(FileIdToName(kWhisperSound), kSndNoHandle);
}

void OnWhisper(const GcWhisper& whisper) {
    constexpr TextId kTextWhisper = 1645;
    const char16_t* sender = whisper.sender;
    if (PrefGetFlag(kPrefOnlyFriendsWhisper) && !IsKnown(sender)) return;
    AlertIfNewSender(sender);
    CtChatEditAddPartner(sender);
    CommCliShowCodedText(kChatWhisper, TextEncodeFormat(kTextWhisper, {{kStr1, sender}, {kStr2, whisper.text.text}}));
}

void OnWhisperResult(const GcChatResult& told) {
    constexpr uint32_t kDelivered = 2, kDeliveredButAway = 118, kSeeMercenaries = 231;
    constexpr TextId kTextAway = 1917;
    const TextId text = CommCliGetErrorText(told.result);
    if (!text) return;
    if (told.result == kGcChatNeedsLogin) {
        // A login would cancel the player's journey. After the journey, the next whisper repeats the login.
        if (!MsCliIsTravelPending()) GcLoginStart({});
        return;
    }
    if (told.result == kDeliveredButAway) Tell(kTextAway, {{kStr1, told.name.text}});
    if (told.result == kDelivered || told.result == kDeliveredButAway) CtChatEditAddPartner(told.name.text);
    if (told.result == kSeeMercenaries) FrameBroadcast(kChCliOpenMercenaries);
    Tell(text, {{kNum1, told.value}, {kStr1, told.name.text}, {kStr2, told.text.text}});
}

// Messages that other players left while the player was offline.

void OnNewTextRecord(const GcId& id) {
    constexpr TextId kTextNewFrom = 1891;
    if (GcTextRecord record; GcGetTextRecord(id, record)) Tell(kTextNewFrom, {{kStr1, record.sender.text}});
}

void OnTextRecordsLeft(uint32_t count) {
    constexpr TextId kTextWaiting = 1892, kTextFull = 1926;
    constexpr uint32_t kMostRecords = 30;
    Tell(kTextWaiting, {{kNum1, count}});
    if (count >= kMostRecords) Tell(kTextFull);
}

void OnPosted(const EvtInfo&, const void* data) {
    switch (const Posted posted(data); posted.Kind()) {
        case GcPosted::kWhisper: return OnWhisper(posted.As<GcWhisper>());
        case GcPosted::kChatResult: return OnWhisperResult(posted.As<GcChatResult>());
        case GcPosted::kTextRecord: return OnNewTextRecord(posted.As<GcId>());
        case GcPosted::kTextRecordsLeft: return OnTextRecordsLeft(posted.As<uint32_t>());
        default: return;
    }
}

// Saving the log to files.

// Returns the number for a new file: one above the highest in use or, if that exceeds 999, the lowest free one.
std::optional<uint32_t> ChooseDumpNumber(const char16_t* folder) {
    char16_t pattern[kPathSize];
    PathJoin(pattern, folder, u"qm???.txt", kPathSize);
    Array<PathFound> found;
    PathFindFiles(found, pattern, kPathFiles);

    std::bitset<1000> taken;
    uint32_t next = 0;
    for (const PathFound& file : found) {
        const std::u16string digits(OsPathSplit(file.path).name.substr(2));  // without "qm"
        if (const uint32_t number = StrToUIntW(digits.c_str(), nullptr, 10); number < taken.size()) {
            taken.set(number);
            next = std::max(next, number + 1);
        }
    }
    if (next < taken.size()) return next;
    for (uint32_t number = 0; number < taken.size(); ++number)
        if (!taken[number]) return number;
    return {};
}

void WriteDump(UserWord, const char16_t* text) {
    constexpr TextId kTextWritten = 37650, kTextFolderFull = 37651;
    char16_t folder[kPathSize], name[16], path[kPathSize];
    InGetUserFilesDir(folder, kPathSize);
    PathJoin(folder, folder, u"ChatDumps", kPathSize);
    if (PathCreateDirectory(folder, kPathParents) != kPathCreated) return;
    const std::optional<uint32_t> number = ChooseDumpNumber(folder);
    if (!number) return Tell(kTextFolderFull, {{kStr1, folder}});
    StrPrintfW(name, std::size(name), u"qm%03u.txt", *number);
    PathJoin(path, folder, name, kPathSize);

    std::u16string contents;
    for (; *text; ++text) {
        if (*text == '\n') contents += u'\r';
        contents += *text;
    }
    // The file contains the terminator, too.
    if (FileSave(path, contents.c_str(), uint32_t(StrBytesW(contents.c_str())))) Tell(kTextWritten, {{kStr1, path}});
}

}  // namespace

void CtChatLogCreate() {
    CtChatLogDestroy();
    s_log.emplace();
    EvtHandlerAdd(EvtType::kMessage, OnPosted);
}

void CtChatLogDestroy() {
    if (!s_log) return;
    EvtHandlerRemove(EvtType::kMessage, OnPosted);
    TextDecodeCancel(WriteDump, 0);
    s_log.reset();
}

void CtChatLogAdd(CodedString text, ChatChannel channel) {
    if (!s_log || channel == kChatError || !*text) return;
    if (s_log->lines.size() == kLines) s_log->lines.pop_front();
    s_log->lines.push_back({channel, text});
}

const ChatLogLine* CtChatLogNext(uint32_t& cursor) {
    return s_log && cursor < s_log->lines.size() ? &s_log->lines[cursor++] : nullptr;
}

uint32_t CtChatLogChannelFilterPref(ChatChannel channel) {
    EdCheck(channel < kChatChannels);
    switch (channel) {
        case kChatAlliance: return kPrefHideAllianceChat;
        case kChatEmote: return kPrefHideEmotes;
        case kChatGuild: return kPrefHideGuildChat;
        case kChatNearby: return kPrefHideNearbyChat;
        case kChatAllies:
        case kChatTeam: return kPrefHideTeamChat;
        case kChatTrade: return kPrefHideTradeChat;
        default: return kPrefFlagCount;
    }
}

bool CtChatLogChannelHidden(ChatChannel channel) {
    const uint32_t flag = CtChatLogChannelFilterPref(channel);
    return flag != kPrefFlagCount && PrefGetFlag(flag);
}

void CtChatLogDump() {
    Array<char16_t> all;
    for (uint32_t cursor = 0; const ChatLogLine* line = CtChatLogNext(cursor);) {
        if (CtChatLogChannelHidden(line->channel)) continue;
        TextAppendCoded(all, line->text.c_str());
        TextAppendIdTo(all, kTextLineBreak);
        TextAppendIdTo(all, kTextLineBreak);  // an empty line
    }
    if (all.IsEmpty()) return WriteDump(0, u"");
    TextDecode(all.Data(), WriteDump, 0);
}
