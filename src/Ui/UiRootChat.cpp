// Fills the chat's log: UiRootChatProc of UiScreens.h. The root frame does this because the log outlives the chat's
// windows, which close with every map.

#include "Base/rtl/Time.h"
#include "Client/Char/ChCliDialog.h"
#include "Client/Chat/Chat.h"
#include "Client/Party/PyCli.h"
#include "Const/ConstTime.h"
#include "Ui/Game/Common/GmChat.h"
#include "Ui/Kit/UiEvents.h"
#include "Ui/Kit/UiWindow.h"
#include "Ui/UiContext.h"
#include "Ui/UiScreens.h"

namespace {

constexpr float kCheckSeconds = 300;  // how often to check the time played

class RootChat : public UiWindow {
    void OnCreate(UserWord) override {
        Listen(kUiPlaying, &RootChat::OnPlaying);
        Listen(kChatLine, [this](const ChatLine& line) { Add(line.channel, line.text); });
        const auto addSaid = [this](const auto& line) { Add(line.channel, GmChatTextOfLine(line)); };
        Listen(kChCliAgentLine, addSaid);
        Listen(kChCliNamedLine, addSaid);
        Listen(kChCliPlayerLine, addSaid);
        RebuildNamesOn(kGuildJoined, kGuildLeft, kGuildMemberAdded, kGuildMemberRemoved, kGuildMemberChanged,
                       kPartyOwnChanged, kPartyPlayerJoined, kPartyPlayerLeft);
    }
    void OnDestroy() override {
        if (m_hasLog) CtChatLogDestroy();
        CtChatEditClear();
    }

    // After each of these notices, rebuilds the names that the chat completes.
    template <class... Notices>
    void RebuildNamesOn(Notices... notices) {
        const auto rebuild = [this] {
            if (m_hasLog) CtChatEditRebuildNames();
        };
        (Listen(notices, rebuild), ...);
    }

    void OnPlaying(const bool& isPlaying) {
        FrameKillTimer(Frame(), kUiRootPlayTimer);
        if (m_hasLog) CtChatLogDestroy();
        m_hasLog = isPlaying;
        if (!isPlaying) return;
        CtChatLogCreate();
        CtChatEditStartNameUpdates();
        FrameSetTimer(Frame(), kUiRootPlayTimer, kCheckSeconds);
    }

    void Add(uint32_t channel, CodedString text) const {
        if (m_hasLog) CtChatLogAdd(text, ChatChannel(channel));
    }

    // Tells players once an hour how long they have been playing.
    void OnTimer(const FrTimer& timer) override {
        constexpr TextId kTextPlayed = 31476, kTextPlayedLong = 31477;
        constexpr uint32_t kNoticeChannel = 2;  // nobody writes in this channel: it only sets the notice's colour
        constexpr uint32_t kNoticeMinutes = 60, kLongMinutes = 120;
        if (timer.id != kUiRootPlayTimer) return;
        FrameSetTimer(Frame(), kUiRootPlayTimer, kCheckSeconds);
        UiContext& context = UiContextGet();
        const uint32_t now = TimeGetMinutes(), played = now - context.loginMinute;
        if (now - context.noticeMinute < kNoticeMinutes) return;
        context.noticeMinute = now;
        CommCliShowCodedText(kNoticeChannel, TextEncodeFormat(played <= kLongMinutes ? kTextPlayed : kTextPlayedLong,
                                                              {{kCoded1, ConstTimeGetPart(played * 60)}}));
    }

    bool m_hasLog = false;
};

}  // namespace

UserWord UiRootChatProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<RootChat>(msg, data, result);
}
