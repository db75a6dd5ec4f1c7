// GmChatLogProc (GmChatControls.h): the lines of the chat.
#include <cmath>

#include "Client/Char/ChCliDialog.h"
#include "Client/Chat/Chat.h"
#include "Engine/Controls/CtlFrameList.h"
#include "Engine/Controls/CtlView.h"
#include "Settings/Pref.h"
#include "Ui/Game/Chat/GmChatControls.h"
#include "Ui/Game/Chat/GmChatMarkup.h"
#include "Ui/Game/Common/GmChat.h"
#include "Ui/Game/Common/GmNotices.h"
#include "Ui/Game/Common/GmParts.h"

namespace {

constexpr TextId kTextAdvicePrefix = 57736;
constexpr TextId kLinkLabels[] = {75648, 75647};  // by TemplateKind

constexpr CtlMessage<void()> LineRewrite{64};
constexpr CtlMessage<void(ChatLine)> LineSet{67};
constexpr uint32_t kLineNameClicked = 41;

// Creation parameter: the log's GmChatLinkLabels.
class Line : public GmWindow {
    void OnCreate(UserWord labels) override {
        m_labels = reinterpret_cast<const GmChatLinkLabels*>(labels);
        FrameIgnoreMouse(Frame());
        const HFrame text = AddMarkup(0, kFrFillsParent | kFrSizesParent);
        CtlTextMlSetAsksParent(text, true);  // sends kCtlTextMlArriving, so that the line can be marked up
        CtlTextMlSetGlyphFlags(text, kGrTextOutline | kGrTextShadow);
        CtlTextMlSetLinkGlyphFlags(text, kGrTextOutline | kGrTextShadow);
        CtlTextMlSetLinkHoverColor(text, 0xFFFF0000);
        FrameSubscribe(Frame(), kFrLanguageChanged);
    }
    bool OnMessage(uint32_t code, void* data, void*) override {
        if (code == LineRewrite) CtlTextMlArriveAgain(Get(0));
        if (code == LineSet) Set(LineSet.Read(data));
        return true;
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.code == kCtlTextMlLinkActivated) Follow(uint32_t(FrameValue(notify.data)));
        if (notify.code != kCtlTextMlArriving) return;
        auto& text = FrameData<std::u16string>(notify.answer);
        GmChatMarkup markup = GmChatMarkUp(text, m_channel, *m_labels, PrefGetChatFilterLevel());
        text = std::move(markup.text);
        m_links = std::move(markup.links);
    }
    void OnLanguageChanged(const FrLanguage&) override { Rearrange(); }
    void OnGetInsets(FrInsets& insets) override { insets = {0, 0, 0, GmChatLineSpacing()}; }
    void OnMeasure(const FrMeasure& measure) override { *measure.wanted = FrameMeasure(Get(0), measure.Available()); }

    void Set(const ChatLine& line) {
        m_channel = line.channel;
        CtlTextMlSetColor(Get(0), GmChatChannelColor(m_channel));
        CtlTextMlSetLinkColor(Get(0), GmChatChannelTextColor(m_channel));  // for the sender's name
        CtlTextMlSetText(Get(0),
                         m_channel == kChatAdvice ? TextConcat(TextEncodeId(kTextAdvicePrefix), line.text) : line.text);
    }
    void Follow(uint32_t link) const {
        if (link == kGmChatSenderLink) Notify(kLineNameClicked, UserWord(CtlTextMlGetLinkText(Get(0), link).c_str()));
        if (link < kGmChatFirstTemplateLink) return;
        const uint32_t index = link - kGmChatFirstTemplateLink;
        if (index >= m_links.size()) return;
        const GmChatTemplateLink build = m_links[index];
        FrameBroadcast(kGmShowTemplate, {build.kind == TemplateKind::kEquipment, build.code, build.name});
    }

    const GmChatLinkLabels* m_labels = nullptr;
    ChatChannel m_channel = kChatNearby;
    std::vector<GmChatTemplateLink> m_links;
};

UserWord IndentProc(const FrameMsg& msg, void* data, void* result) {
    if (msg.code != kFrQueryInsets) return FrameDefaultProc(msg, data, result);
    FrameData<FrInsets>(result) = {12, 0, 0, 0};
    return 0;
}

bool IsAtEnd(const CtlViewScrollState& scroll) { return scroll.position + scroll.page >= scroll.last; }

// A line's id is its index in m_lines, and also the id of its timer.
class Log : public GmWindow {
    static constexpr size_t kMostLines = 256;
    static constexpr float kFreshSeconds = 18.5f, kFadeSeconds = 2.5f;

    void OnCreate(UserWord) override {
        FrameIgnoreMouse(Frame());
        const CtlViewChild list = {0, CtlFrameListProc};
        m_view = FrameCreate(Frame(), kFrFillsParent | kCtlViewAlignsToBottom | kCtlViewHasBarLeft | kCtlViewKeepsBars,
                             0, UiViewProc, UserWord(&list));
        FrameHandlerPush(CtlViewGetContent(m_view), IndentProc, 0);
        uint32_t cursor = 0;
        while (const ChatLogLine* line = CtChatLogNext(cursor)) Add(line->channel, line->text.c_str(), true);
        OnLanguageChanged({});

        FrameSubscribe(Frame(), kFrLanguageChanged);
        Listen(kChatLine, [this](const ChatLine& line) { Add(line.channel, line.text); });
        const auto addSaid = [this](const auto& line) { Add(line.channel, GmChatTextOfLine(line)); };
        Listen(kChCliAgentLine, addSaid);
        Listen(kChCliNamedLine, addSaid);
        Listen(kChCliPlayerLine, addSaid);
        Listen(kPrefFlagChanged, [this](const PrefChange& change) {
            if (change.index == kPrefFilterStrictly || change.index == kPrefFilterNothing) Rewrite();
            const bool mayHideChannel = change.index >= kPrefHideAllianceChat && change.index <= kPrefHideTradeChat;
            if (mayHideChannel) ShowLines();
        });
    }
    bool OnMessage(uint32_t code, void* data, void*) override {
        if (code == GmChatLogSetPinned) SetPinned(GmChatLogSetPinned.Read(data));
        return true;
    }
    void OnLanguageChanged(const FrLanguage&) override {
        for (uint32_t kind = 0; kind < m_labels.size(); ++kind)
            FrameRequestText(Frame(), TextEncodeId(kLinkLabels[kind]), kind);
    }
    void OnTextReady(const FrTextReady& label) override {
        m_labels[label.item] = label.text;
        Rewrite();
    }
    void OnTimer(const FrTimer& timer) override {
        m_lines[timer.id].isOld = true;
        if (!m_isPinned) FrameFadeOut(m_lines[timer.id].frame, kFadeSeconds);
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.code == kCtlListItemNotified) {
            const auto& nameClicked = FrameData<FrNotify>(notify.data);  // the only notification of a line
            Notify(kGmChatLogNameClicked, UserWord(nameClicked.data));
        }
        if (notify.code == kCtlViewContentResized) {
            const bool wasAtEnd = IsAtEnd(FrameData<CtlViewResize>(notify.data).before.vert);
            if (!m_isPinned || wasAtEnd) ScrollToEnd();
        }
    }

    void Add(uint32_t channel, CodedString text, bool isOld = false) {
        if (channel == kChatError) return;  // errors pop up on the screen instead
        const int32_t id = m_lines.size() < kMostLines ? MakeLine() : ReuseOldest();
        Entry& line = m_lines[size_t(id)];
        line = {line.frame, ChatChannel(channel), isOld};
        LineSet(line.frame, {line.channel, text});
        Show(line);
        GmSetAlphaNow(line.frame, 1);
        if (!isOld) GmRestartTimer(Frame(), uint32_t(id), kFreshSeconds);
    }
    int32_t MakeLine() {
        const auto id = int32_t(m_lines.size());
        m_lines.push_back({CtlFrameListAddItem(m_view, {0, id, UiWindowProc<Line>, UserWord(&m_labels)})});
        return id;
    }
    int32_t ReuseOldest() const {
        const CtlListItem oldest = CtlFrameListEnumItem(m_view, {kCtlListFirst});
        const CtlViewScrollState scroll = CtlViewGetVertScrollState(m_view);
        // Removing the oldest line moves the others up. Scrolls by the same distance, so that the player can go on
        // reading.
        if (m_isPinned && FrameIsVisible(oldest.frame) && !IsAtEnd(scroll))
            CtlViewSetVertPos(m_view, scroll.position - int32_t(std::lrint(FrameGetPlacement(oldest.frame).size.y)));
        CtlFrameListMoveItem(m_view, {oldest.id, {kCtlListLast}});
        return oldest.id;
    }

    struct Entry {
        HFrame frame;
        ChatChannel channel = kChatNearby;
        bool isOld = false;
    };
    void SetPinned(bool isPinned) {
        m_isPinned = isPinned;
        for (HFrame frame : {m_view, CtlViewGetContent(m_view)})
            FrameSetMouseFlags(frame, isPinned ? kFrTakesLeft | kFrTakesHover : 0, kFrTakesAll);
        CtlViewShowScrollBars(m_view, isPinned);
        ShowLines();
        if (!isPinned) ScrollToEnd();
    }
    void ShowLines() const {
        for (const Entry& line : m_lines) {
            Show(line);
            if (m_isPinned) GmSetAlphaNow(line.frame, 1);
        }
    }
    void Show(const Entry& line) const {
        const bool isShown = (m_isPinned || !line.isOld) && !CtChatLogChannelHidden(line.channel);
        CtlFrameListShowItem(m_view, {FrameGetId(line.frame), isShown});
    }
    void ScrollToEnd() const { CtlViewSetVertPos(m_view, CtlViewGetVertScrollState(m_view).last); }
    void Rewrite() const {
        for (const Entry& line : m_lines) LineRewrite(line.frame);
    }

    HFrame m_view = 0;
    bool m_isPinned = false;
    std::vector<Entry> m_lines;
    GmChatLinkLabels m_labels;
};

}  // namespace

UserWord GmChatLogProc(const FrameMsg& msg, void* data, void* result) { return UiWindowProc<Log>(msg, data, result); }
