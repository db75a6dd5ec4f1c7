#include "Ui/Game/Chat/GmChatInput.h"

#include "Base/rtl/Str.h"
#include "Base/rtl/TokenTable.h"
#include "Client/Char/ChCliDialog.h"
#include "Client/Chat/Chat.h"
#include "Client/Chat/GmName.h"
#include "Client/Mission/MsCli.h"
#include "Net/Client/GcTravel.h"
#include "Platform/OsUrl.h"
#include "Ui/Game/Common/GmNotices.h"
#include "Ui/Kit/UiWeb.h"
#include "View/Agent/AvApi.h"

namespace {

constexpr char16_t kWhiteSpace[] = u"\t\n\v\f\r ";

std::u16string GetHead(const GmChatDraft& draft) {
    return GmChatGetSign(draft.channel) + (draft.channel == kChatWhisper ? draft.name + u',' : u"");
}

enum Command : uint32_t { kWiki, kReport, kHelp, kDump, kExamine, kToggleExamine };
constexpr Token kDeveloperCommands[] = {
    {u".chatDump", kDump}, {u".examine", kExamine}, {u".toggleexamine", kToggleExamine}};
constexpr Token kUserCommands[] = {
    {u"wiki", kWiki}, {u"report", kReport}, {u"help", kHelp},  {u"도움", kHelp},  {u"도움줘", kHelp},
    {u"aide", kHelp}, {u"hilfe", kHelp},    {u"aiuto", kHelp}, {u"ayuda", kHelp}, {u"幫助", kHelp},
    {u"帮助", kHelp}, {u"ヘルプ", kHelp},   {u"pomoc", kHelp},
};

// Runs one of the client's own commands. Returns false if the command is for the server.
bool RunCommand(const GmChatDraft& draft) {
    const char16_t* argument = draft.text.c_str() + 1;  // StrTokenW moves this past the command
    char16_t word[kGmChatLongestLine + 1];
    if (!StrTokenW(argument, word, std::size(word), u" \"")) return false;  // the command may be in quotes
    while (*argument == u' ') ++argument;

    uint32_t command = MsCliAllowsDeveloper() ? TokenTableFind(kDeveloperCommands, word) : kNoToken;
    if (command == kNoToken) command = TokenTableFind(kUserCommands, word);
    switch (command) {
        case kWiki:  // OsUrlOpenSearch only returns the address
            UiOpenUrl(*argument ? OsUrlOpenSearch(argument) : OsUrlBuild(kOsUrlWikiPage));
            return true;
        case kReport:
            if (*argument || draft.channel != kChatWhisper || draft.name.empty()) return false;
            FrameBroadcast(kChCliOpenReport, {.allowsLastChoice = 0, .name = draft.name.c_str()});
            return true;
        case kHelp: FrameBroadcast(kGmOpenHelpGuide); return true;
        case kDump: CtChatLogDump(); return true;
        case kExamine:
            if (*argument || !AvSelectGetExplicitTarget()) return false;
            FrameBroadcast(kGmExamineTarget);
            return true;
        case kToggleExamine: FrameBroadcast(kGmToggleExamine); return true;
        default: return false;
    }
}

}  // namespace

char16_t GmChatGetSign(ChatChannel channel) {
    switch (channel) {
        case kChatAlliance: return u'%';
        case kChatGuild: return u'@';
        case kChatTeam: return u'#';
        case kChatTrade: return u'$';
        case kChatWhisper: return u'"';
        default: return u'!';
    }
}

std::u16string GmChatComposeLine(const GmChatDraft& draft) {
    const bool hasSign = draft.text.find_first_of(u"!#$%/@\"") == 0;
    return hasSign ? draft.text : GetHead(draft) + draft.text;
}

uint32_t GmChatGetTextLimit(const GmChatDraft& draft) { return kGmChatLongestLine - uint32_t(GetHead(draft).size()); }

GmChatVerdict GmChatValidate(const GmChatDraft& draft) {
    const bool isPublic = draft.channel == kChatNearby || draft.channel == kChatTeam || draft.channel == kChatTrade;
    const bool allowsAll = !isPublic || MsCliIsObserving() || MsCliMapChatUnrestricted();
    const std::u16string line = GmChatComposeLine(draft);
    constexpr size_t kSize = kGmChatLongestLine + 1;  // with the 0 at the end
    const GmChatTextVerdict checked = GmChatTextCheck(line, kSize, uint32_t(GcGetCurrentRegion()), allowsAll);

    // In `checked.marked`, '#' stands in place of each character that can't be sent.
    GmChatVerdict verdict = {checked.faults, {}};
    const bool hasMarks = !line.starts_with(checked.marked);  // a line that is too long is cut off in `checked.marked`
    if (hasMarks)
        for (size_t i = line.size() - draft.text.size(); i < line.size(); ++i)
            verdict.marks.push_back(i >= checked.marked.size() || checked.marked[i] != line[i]);
    return verdict;
}

GmChatOutcome GmChatSendLine(const GmChatDraft& draft) {
    const std::u16string line = GmChatComposeLine(draft);
    // Looks behind the sign. A whisper is never blank, because it has the name there.
    const bool isBlank = line.find_first_not_of(kWhiteSpace, 1) == line.npos;
    if (draft.text.empty() || isBlank) return GmChatOutcome::kEmpty;
    CtChatEditHistoryAdd(draft.text);
    const bool isCommand = draft.text[0] == u'/';
    if (isCommand && RunCommand(draft)) return GmChatOutcome::kCommand;
    CommCliSendText(line.c_str(), isCommand ? AvSelectGetExplicitTarget() : 0);
    return GmChatOutcome::kSent;
}
