// The chat's log outlives the maps, and with them the chat's windows: so it is fed from here.

#include "Base/rtl/Time.h"
#include "Client/Char/ChCliDialog.h"
#include "Client/Chat/Chat.h"
#include "Client/Party/PyCli.h"
#include "Const/ConstTime.h"
#include "Ui/Kit/UiEvents.h"
#include "Ui/Kit/UiWindow.h"
#include "Ui/UiContext.h"
#include "Ui/UiScreens.h"

namespace {

constexpr TextId kTextSaid = 1643, kTextOverheard = 1644, kTextNameAndTag = 2067;
constexpr float kCheckSeconds = 300;  // of the time that was played

class RootChat : public UiWindow {
    void OnCreate(UserWord) override {
        Listen(kUiPlaying, &RootChat::OnPlaying);
        Listen(kChatLine, [this](const ChatLine& line) { Add(line.channel, line.text); });
        Listen(kChCliAgentLine, &RootChat::OnAgentLine);
        Listen(kChCliNamedLine, &RootChat::OnNamedLine);
        Listen(kChCliPlayerLine, &RootChat::OnPlayerLine);
        RenameOn(kGuildJoined, kGuildLeft, kGuildMemberAdded, kGuildMemberRemoved, kGuildMemberChanged,
                 kPartyOwnChanged, kPartyPlayerJoined, kPartyPlayerLeft);
    }
    void OnDestroy() override {
        if (m_hasLog) CtChatLogDestroy();
        CtChatEditClear();
    }

    // The names that the chat completes.
    template <class... Notices>
    void RenameOn(Notices... notices) {
        (Listen(notices, [this] { m_hasLog ? CtChatEditRebuildNames() : void(); }), ...);
    }

    void OnPlaying(const bool& isPlaying) {
        FrameKillTimer(Frame(), kUiRootPlayTimer);
        if (std::exchange(m_hasLog, isPlaying)) CtChatLogDestroy();
        CtChatEditClear();
        if (!isPlaying) return;
        CtChatLogCreate();
        CtChatEditStart();
        FrameSetTimer(Frame(), kUiRootPlayTimer, kCheckSeconds);
    }

    void Add(uint32_t channel, CodedString text) const {
        if (m_hasLog) CtChatLogAdd(text, ChatChannel(channel));
    }
    void OnAgentLine(const ChCliAgentLine& line) {
        Add(line.channel, TextEncodeFormat(kTextSaid, {{10, line.tag}, {11, line.text}}));
    }
    void OnNamedLine(const ChCliNamedLine& line) {
        const TextParam sender =
            *line.tag ? TextParam(10, TextEncodeFormat(kTextNameAndTag, {{7, line.sender}, {8, line.tag}}))
                      : TextParam(7, line.sender);
        Add(line.channel, TextEncodeFormat(kTextSaid, {sender, {11, line.text}}));
    }
    void OnPlayerLine(const ChCliPlayerLine& line) {
        const TextId form = line.channel == kChatTeam && MsCliIsObserving() ? kTextOverheard : kTextSaid;
        Add(line.channel, TextEncodeFormat(form, {{10, ChCliPlayerGetNameText(line.sender)}, {11, line.text}}));
    }

    // Every hour the player is told how long it has been.
    void OnTimer(const FrTimer& timer) override {
        constexpr TextId kTextPlayed = 31476, kTextPlayedLong = 31477;
        constexpr uint32_t kChannel = 2, kHour = 60, kLong = 120;
        if (timer.id != kUiRootPlayTimer) return;
        FrameSetTimer(Frame(), kUiRootPlayTimer, kCheckSeconds);
        UiContext& context = UiContextGet();
        const uint32_t now = TimeGetMinutes(), played = now - context.loginMinute;
        if (now - context.noticeMinute < kHour) return;
        context.noticeMinute = now;
        CommCliShowCodedText(kChannel, TextEncodeFormat(played <= kLong ? kTextPlayed : kTextPlayedLong,
                                                        {{10, ConstTimeGetPart(played * 60)}}));
    }

    bool m_hasLog = false;
};

}  // namespace

UserWord UiRootChatProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<RootChat>(msg, data, result);
}
