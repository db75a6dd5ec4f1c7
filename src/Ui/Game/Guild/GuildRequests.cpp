#include "Ui/Game/Guild/GuildRequests.h"

#include <vector>

#include "Client/ChatLine.h"
#include "Engine/Archive/File.h"
#include "Engine/Controls/CtlMarkup.h"
#include "Engine/Frame/FrApi.h"
#include "Ui/Kit/UiDialogs.h"
#include "Ui/Kit/UiSound.h"

namespace {

enum : TextId { kTextFailed = 617, kTextNotNow = 71292 };
constexpr uint32_t kResultNotNow = 11, kFileChime = 152357;

template <void (*Ask)(const char16_t*, uint32_t)>
void ByName(const GuildTarget& target, uint32_t cookie) {
    Ask(target.name.c_str(), cookie);
}
template <void (*Ask)(uint32_t, uint32_t)>
void ByNumber(const GuildTarget& target, uint32_t cookie) {
    Ask(target.number, cookie);
}
template <void (*Ask)(uint32_t)>
void Plainly(const GuildTarget&, uint32_t cookie) {
    Ask(cookie);
}

using Failures = std::vector<std::pair<uint32_t, TextId>>;  // texts by the server's result code
const Failures kAnswerFailures = {{3, 34372}, {17, 642}}, kJoinFailures = {{17, 1835}};
const Failures kRemoveFailures = {{19, 643}, {25, 634}, {26, 635}};
const Failures kInviteFailures = {{12, 629}, {14, 625}, {15, 626}, {16, 628}, {18, 627},
                                  {21, 630}, {23, 631}, {25, 632}, {26, 633}};
const Failures kAllyFailures = {{3, 1842},   {4, 32230},  {5, 1843},   {6, 32926},  {7, 28236},
                                {13, 28234}, {15, 28235}, {22, 31698}, {23, 28237}, {25, 632}};

struct Kind {
    void (*send)(const GuildTarget& target, uint32_t cookie);
    TextId action, success;
    Failures failures;
    TextId otherFailure = kTextNone;
};
// In the order of GuildRequest.
const Kind kKinds[] = {
    {ByName<GuCliDemoteOfficer>, 595, 1836, {{25, 619}, {26, 620}, {29, 621}}},
    {ByName<GuCliTransferLeadership>, 596, 1837, {{25, 622}, {26, 623}}},
    {Plainly<GuCliLeaveGuild>, 605, 27934, {{10, 1852}, {19, 643}}, 641},  // the leader leaves
    {ByNumber<GuCliAcceptInvitation>, 593, 1846, kAnswerFailures},
    {ByNumber<GuCliAcceptInvitation>, 592, 1845, kJoinFailures},
    {ByName<GuCliInviteGuild>, 599, 27935, kAllyFailures},
    {ByNumber<GuCliDeclineInvitation>, 594, 27932, kAnswerFailures},
    {ByNumber<GuCliDeclineInvitation>, 607, 27933, kJoinFailures},
    {ByName<GuCliInviteGuest>, 598, 1840, kInviteFailures},
    {ByName<GuCliInviteMember>, 600, 1841, kInviteFailures},
    {ByName<GuCliKickGuest>, 602, 1847, kRemoveFailures},
    {ByNumber<GuCliKickGuild>, 603, 1848, {{13, 28239}, {25, 28238}}},
    {ByName<GuCliKickMember>, 604, 1849, kRemoveFailures},
    {Plainly<GuCliLeaveAlliance>, 610, 27936, {{20, 28240}}},
    {Plainly<GuCliLeaveGuild>, 624, 27937, {{19, 643}, {20, 28241}}},
    {ByName<GuCliPromoteMember>, 606, 1851, {{25, 637}, {26, 638}, {29, 639}}},
    {ByName<GuCliCancelGuildInvitation>, 27532, 27938, {{17, 1838}, {25, 1839}}},
    {ByName<GuCliCancelMemberInvitation>, 27533, 27939, {{17, 27928}, {25, 27929}}},
};
static_assert(std::extent_v<decltype(kKinds)> == size_t(GuildRequest::kUninviteMember));
const Kind& KindOf(GuildRequest type) { return kKinds[uint32_t(type) - 1]; }

CodedString WordFailure(const Kind& kind, uint32_t result, const char16_t* name) {
    for (const auto& [known, text] : kind.failures)
        if (known == result) return TextEncodeFormat(text, {{kStr1, name}});
    if (kind.otherFailure != kTextNone) return TextEncodeFormat(kind.otherFailure, {{kStr1, name}});
    if (result == kResultNotNow) return TextEncodeFormat(kTextNotNow, {{kStr1, name}});
    return TextEncodeFormat(kTextFailed, {{kCoded1, TextEncodeId(kind.action)}, {kStr2, name}, {kNum1, result}});
}

GuildRequests* s_requests;

}  // namespace

GuildRequests::GuildRequests(HFrame window, int32_t failureBoxId) : m_window(window), m_failureBoxId(failureBoxId) {
    EdCheck(!s_requests);
    s_requests = this;
    m_listener.Listen(kGuildRequestAnswered, [this](const GuildAnswer& answer) { Complete(answer); });
}
GuildRequests::~GuildRequests() { s_requests = nullptr; }

uint32_t GuildRequests::Start(GuildRequest type, const GuildTarget& target, std::u16string shownName) {
    const uint32_t cookie = GuildNewCookie();
    m_pending[cookie] = {type, std::move(shownName)};
    KindOf(type).send(target, cookie);
    return m_pending.contains(cookie) ? cookie : 0;
}

void GuildRequests::Complete(const GuildAnswer& answer) {
    const auto found = m_pending.extract(answer.cookie);
    if (!found) return;
    const auto& [type, name] = found.mapped();
    const Kind& kind = KindOf(type);
    const std::u16string quoted = CtlTextMlQuote(name);
    if (answer.result) {
        if (HFrame earlier = FrameGetChild(m_window, m_failureBoxId)) FrameDestroy(earlier);
        UiMessageDialogCreate(m_window, m_failureBoxId, WordFailure(kind, answer.result, quoted.c_str()));
        return;
    }
    CommCliShowCodedText(kChatSystem, name.empty() ? TextEncodeId(kind.success)
                                                   : TextEncodeFormat(kind.success, {{kStr1, quoted.c_str()}}));
    if (type == GuildRequest::kJoin) UiPlaySound(FileIdToName(kFileChime));
}

uint32_t GuildTransactionStart(GuildRequest type, const GuildTarget& target, std::u16string shownName) {
    return s_requests->Start(type, target, std::move(shownName));
}

uint32_t GuildNewCookie() {
    static uint32_t s_last;
    return ++s_last;
}
