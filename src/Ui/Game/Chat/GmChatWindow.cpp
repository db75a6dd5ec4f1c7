#include "Ui/Game/Chat/GmChatWindow.h"

#include "Client/Chat/Chat.h"
#include "Client/Chat/GmName.h"
#include "Client/Guild/GuCli.h"
#include "Client/Mission/MsCli.h"
#include "Engine/Controls/CtlEdit.h"
#include "Engine/Controls/CtlEditAutoComplete.h"
#include "Engine/Controls/CtlPage.h"
#include "Engine/Event/EvtInput.h"
#include "Settings/Pref.h"
#include "Ui/Game/Chat/GmChatControls.h"
#include "Ui/Game/Chat/GmChatInput.h"
#include "Ui/Game/Common/GmChat.h"
#include "Ui/Game/Common/GmParts.h"
#include "Ui/Widgets/UiCtlInput.h"

namespace {

enum : TextId {
    kTextForeignScript = 714,
    kTextUnknownScript = 715,
    kTextFirstUse = 728,
    kTextWhisperHint = 729,
    kTextNameHint = 730,
    kTextTooLong = 63457,
};

enum Mode : uint32_t { kClosed, kPinned, kOneLine, kNoMode };  // kNoMode: the window is still being created
enum Tab : int32_t { kNearby, kAlliance, kGuild, kTeam, kTrade, kWhisper, kTabs };
enum Needs { kNothing, kPlaying, kAGuild };
struct TabRow {
    ChatChannel channel;
    uint32_t key;  // with Shift, it types the channel's sign on a US keyboard
    Needs needs;
    TextId text, observersText;
};
constexpr TabRow kTabRows[kTabs] = {
    {kChatNearby, '1', kPlaying, 722, 722}, {kChatAlliance, '5', kAGuild, 16194, 16194},
    {kChatGuild, '2', kAGuild, 723, 723},   {kChatTeam, '3', kNothing, 725, 724},
    {kChatTrade, '4', kPlaying, 726, 726},  {kChatWhisper, kKeyQuote, kNothing, 727, 727},
};
constexpr Tab kTabOrder[] = {kNearby, kGuild, kTeam, kTrade, kAlliance, kWhisper};

// Both return kTabs if the key or sign belongs to no tab.
Tab GetTabOfKey(uint32_t key) { return Tab(std::ranges::find(kTabRows, key, &TabRow::key) - kTabRows); }
Tab GetTabOfSign(uint32_t character) {
    const auto signOf = [](const TabRow& row) { return GmChatGetSign(row.channel); };
    return Tab(std::ranges::find(kTabRows, character, signOf) - kTabRows);
}
bool IsFirstUse() { return MsCliGetInstanceType() == kInstanceTown && PrefGetFlag(kPrefNeverChatted); }

// Removes the window's background, and lets the mouse through to the world. Used in all modes except kPinned.
UserWord BareProc(const FrameMsg& msg, void* data, void* result) {
    if (msg.code == kFrHitTest || msg.code == kFrHitTestOuter) {
        *FrameData<FrHitTest>(data).hit = kFrPartNone;
        return 0;
    }
    return msg.code == kFrPaint ? 0 : FrameDefaultProc(msg, data, result);
}

UserWord EmptyPageProc(const FrameMsg&, void*, void*) { return 0; }

void SetTextAndCaret(HFrame box, const std::u16string& text) {
    CtlEditSetText(box, text.c_str());
    const uint32_t end = CtlEditGetTextLength(box);
    CtlEditSetSelection(box, {end, end});
}

class Chat : public GmWindow {
    enum Child : int32_t { kSwitch, kMessage, kName, kFilters, kLog, kTabStrip };

    void OnCreate(UserWord) override {
        AddChildren();
        FrameSetForm(Frame(), u"GmChat");
        FrameHandlerPush(Frame(), UiCtlDlgProc, kUiDlgIsQuiet);
        m_lookIndex = FrameHandlerPush(Frame(), nullptr, 0);  // SetMode puts BareProc here
        Restore();
        SetNames(CtChatEditGetRecentNames());

        for (const TabRow& row : kTabRows) FrameKeyRegister(Frame(), row.key, kFrKeyShift);
        FrameKeyRegister(Frame(), kCmdSlash, kFrKeyAnyModifiers);
        Listen(kChatNamesChanged, &Chat::SetNames);
        Listen(kGuildJoined, [this] { SetInGuild(true); });
        Listen(kGuildLeft, [this] { SetInGuild(false); });
        Listen(kGmChatInsert, &Chat::Insert);
    }
    void AddChildren() const {
        constexpr uint32_t kNameStyle = kCtlEditListsAllWords | kCtlEditLetters | kCtlEditDigits |
                                        kCtlEditSingleBlanks | kCtlEditCapitalizes | kCtlEditComposes;
        FrameCreate(Frame(), kCtlBtnActsOnPress, kSwitch, GmChatBtnProc, 0, u"BtnStateSwitch");
        FrameCreate(Frame(), kCtlEditComposes | kCtlEditKeepsSelection, kMessage, UiCtlEditFieldProc, 0,
                    u"EditMessage");
        const HFrame name = FrameCreate(Frame(), kNameStyle, kName, UiCtlChatCompleteProc, 0, u"EditName");
        CtlEditSetMaxCount(name, kGmNameBoxSize);
        CtlEditSetHint(name, TextEncodeId(kTextNameHint));
        for (Child box : {kMessage, kName}) FrameHandlerPush(Get(box), GmChatEditHook, 0);
        FrameCreate(Frame(), 0, kFilters, GmChatFilterBar, 0, u"Filters");
        FrameSetSortKey(FrameCreate(Frame(), 0, kLog, GmChatLogProc, 0, u"Log"), -1);

        const HFrame tabs = FrameCreate(Frame(), 0, kTabStrip, GmChatTabsProc, 0, u"Tabs");
        FrameSetSortKey(tabs, -1);
        for (Tab tab : kTabOrder) {
            const TabRow& row = kTabRows[tab];
            CtlPageAddPage(tabs,
                           {TextEncodeId(MsCliIsObserving() ? row.observersText : row.text), 0, tab, EmptyPageProc});
            if (row.needs == kPlaying && MsCliIsObserving()) CtlPageDisable(tabs, tab);
        }
    }
    // The window is destroyed with each map, but the text that the player was typing is kept.
    void Restore() {
        const ChatDraft message = CtChatEditGetUnsentMessage(), name = CtChatEditGetUnsentName();
        const char16_t* partner = CtChatEditGetLastPartner();
        SetTextAndCaret(Get(kMessage), message.text);
        SetTextAndCaret(Get(kName), name.text.empty() && partner ? partner : name.text);

        Mode mode = PrefGetValue(kPrefChatState) < kNoMode ? Mode(PrefGetValue(kPrefChatState)) : kClosed;
        Tab tab = PrefGetValue(kPrefChatTab) < kTabs ? Tab(PrefGetValue(kPrefChatTab)) : kNearby;
        if (tab == kWhisper && IsEmpty(kName)) tab = kNearby;
        if (mode == kClosed && IsFirstUse()) mode = kOneLine;
        SetMode(mode, FirstEnabledTab(tab));
        if (message.hasFocus && !message.text.empty()) FrameSetFocus(Get(kMessage));
        if (name.hasFocus && !name.text.empty()) FrameSetFocus(Get(kName));
    }
    void SetNames(std::u16string_view names) { CtlEditSetWords(Get(kName), {names.data(), names.size()}); }

    bool OnMessage(uint32_t code, void* data, void* result) override {
        switch (code) {
            case GmChatClose: SetMode(kClosed, m_tab); break;
            case GmChatFocus: Focus(); break;
            case GmChatIsClosed: GmChatIsClosed.Answer(result) = m_mode == kClosed; break;
            case GmChatOpen: Open(kPinned, m_tab); break;
            case GmChatOpenForLine: Open(kOneLine, m_tab); break;
            case GmChatWhisper: Whisper(GmChatWhisper.Read(data)); break;
            default: return false;
        }
        return true;
    }
    void OnMeasure(const FrMeasure& measure) override { *measure.wanted = measure.Available(); }
    void OnKeyDown(const FrameKeyMsg& key) override {
        if (key.code == kCmdSlash) return BeginLine(m_tab, u"/");
        const Tab tab = GetTabOfKey(key.code);
        if (tab == kTabs) return;
        Pick(tab);
        FrameKeyHookSet(Frame(), kFrKeyFirst);  // on other keyboards, the key may type the sign of another channel
    }
    void OnCharacter(const FrameKeyMsg& typed) override {
        FrameKeyHookRemove(Frame());
        if (const Tab tab = GetTabOfSign(typed.code); tab != kTabs) Pick(tab);
    }
    void OnKeyUp(const FrameKeyMsg&) override { FrameKeyHookRemove(Frame()); }  // dead keys type nothing

    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId == kMessage || notify.childId == kName) return OnBoxNotify(Child(notify.childId), notify);
        if (notify.childId == kSwitch && notify.code == kCtlBtnActivated)
            SetMode(m_mode == kClosed ? kPinned : kClosed, m_tab);
        if (notify.childId == kLog && notify.code == kGmChatLogNameClicked)
            Whisper(static_cast<const char16_t*>(notify.data));
        if (notify.childId == kTabStrip && notify.code == kCtlPagePicked) {
            SetMode(m_mode, Tab(FrameValue(notify.data)));
            Focus();
        }
    }
    void OnBoxNotify(Child box, const FrNotify& notify) {
        switch (notify.code) {
            case kFrNotifyDestroyed:
                return SaveUnsent(box, {CtlEditGetText(notify.child), FrameHasFocus(notify.child)});
            case kCtlEditFocused:
            case kCtlEditChanged: return Validate();
            case kGmChatEditWantsColor:
                if (box == kMessage) FrameData<GrArgb>(notify.answer) = GetTypingColor();
                return;
            case kGmChatEditKey: return OnBoxKey(box, FrameData<FrameKeyMsg>(notify.data));
            case kGmChatEditCharacter:
                FrameData<bool>(notify.answer) = PickBySign(box, FrameData<FrameKeyMsg>(notify.data));
                return;
        }
    }
    static void SaveUnsent(Child box, const ChatDraft& unsent) {
        if (box == kName)
            CtChatEditSaveUnsentName(unsent);
        else
            CtChatEditSaveUnsentMessage(unsent);
    }
    void OnBoxKey(Child box, const FrameKeyMsg& key) {
        switch (key.code) {
            case kKeyEscape:
                if (box == kName) return Leave();
                return EndLine();
            case kKeyEnter:
            case kKeyPadEnter:
                if (box == kMessage) return Send();
                if (IsEmpty(kName)) return Leave();
                FrameSetFocus(Get(kMessage));
                return;
            case kKeyTab: FrameSetFocus(Get(box == kName ? kMessage : kName)); return;
            case kKeyDown:
            case kKeyUp:
                if (box == kMessage)  // Down goes back in time
                    SetMessage(key.code == kKeyDown ? CtChatEditHistoryOlder() : CtChatEditHistoryNewer());
                return;
        }
    }
    // In an empty box, a channel's sign picks its tab.
    bool PickBySign(Child box, const FrameKeyMsg& typed) {
        const Tab tab = GetTabOfSign(typed.code);
        if (tab == kTabs || !IsEmpty(box)) return false;
        Pick(tab);
        return true;
    }

    bool IsEmpty(Child box) const { return !CtlEditGetTextLength(Get(box)); }
    GmChatDraft GetDraft() const {
        return {kTabRows[m_tab].channel, CtlEditGetText(Get(kName)), CtlEditGetText(Get(kMessage))};
    }
    GrArgb GetTypingColor() const {
        const GmChatDraft draft = GetDraft();
        if (m_faults || draft.text.starts_with(u'/')) return GmChatChannelColor(kChatNearby);
        // Two tabs have the colour of their messages. The others have the colour of the senders' names.
        if (m_tab == kNearby || m_tab == kWhisper) return GmChatChannelColor(draft.channel);
        return GmChatChannelTextColor(draft.channel);
    }

    // Tabs and modes.
    bool IsEnabled(Tab tab) const { return CtlPageIsPageEnabled(Get(kTabStrip), tab); }
    Tab FirstEnabledTab(Tab wanted) const {
        for (Tab tab : {wanted, kNearby, kAlliance, kGuild, kTeam, kTrade})
            if (IsEnabled(tab)) return tab;
        return kWhisper;
    }
    void SetInGuild(bool isInGuild) {
        for (Tab tab : kTabOrder) {
            if (kTabRows[tab].needs != kAGuild) continue;
            if (isInGuild)
                CtlPageEnable(Get(kTabStrip), tab);
            else
                CtlPageDisable(Get(kTabStrip), tab);
        }
        const Tab tab = FirstEnabledTab(m_tab);
        // Others could read on the next tab what the player is typing to the guild. So only the history keeps it.
        if (tab != m_tab && !IsEmpty(kMessage)) {
            CtChatEditHistoryAdd(CtlEditGetText(Get(kMessage)));
            EndLine();
        }
        SetMode(m_mode, tab);
    }
    void Open(Mode ifClosed, Tab tab) { SetMode(m_mode == kClosed ? ifClosed : m_mode, tab); }
    void SetMode(Mode mode, Tab tab) {
        if (mode == m_mode && tab == m_tab) return;
        if (mode != m_mode) PrefSetValue(kPrefChatState, mode);
        // A new window may have to show another tab than the player has chosen. The choice is kept.
        if (tab != m_tab && m_mode != kNoMode) PrefSetValue(kPrefChatTab, uint32_t(tab));
        m_mode = mode;
        m_tab = tab;

        const bool isOpen = mode != kClosed, hasName = isOpen && tab == kWhisper;
        FrameShow(Get(kFilters), mode == kPinned);
        FrameShow(Get(kMessage), isOpen);
        FrameShow(Get(kName), hasName);
        FrameShow(Get(kTabStrip), isOpen);
        GmChatLogSetPinned(Get(kLog), mode == kPinned);
        GmChatBtnSetOpen(Get(kSwitch), isOpen);
        CtlPageShow(Get(kTabStrip), tab);
        FrameSetForm(Frame(), hasName ? u"GmChat-NameAndMessage" : u"GmChat-MessageOnly");
        FrameHandlerSet(Frame(), m_lookIndex, mode == kPinned ? nullptr : BareProc, 0);
        FrameContentClear(Frame());
        FrameContentClear(Get(kMessage));  // GetTypingColor depends on the tab
        SetHint();
        Validate();
    }
    void SetHint() const {
        const TextId hint = m_tab == kWhisper ? kTextWhisperHint : IsFirstUse() ? kTextFirstUse : kTextNone;
        CtlEditSetHint(Get(kMessage), hint == kTextNone ? nullptr : TextEncodeId(hint));
    }
    void Focus() const {
        const bool needsName = FrameIsVisible(Get(kName)) && IsEmpty(kName);
        FrameSetFocus(Get(needsName ? kName : kMessage));
    }
    void Leave() {
        FrameSetFocus(0);
        if (m_mode == kOneLine) SetMode(kClosed, m_tab);
    }

    // Typing.
    void Pick(Tab tab) {
        if (!IsEnabled(tab)) return;
        if (tab == kWhisper)
            Whisper(nullptr);
        else
            BeginLine(tab, u"");
    }
    void BeginLine(Tab tab, const char16_t* text) {
        Open(kOneLine, tab);
        SetMessage(text);
        FrameSetFocus(Get(kMessage));
    }
    void Whisper(const char16_t* name) {
        Open(kOneLine, kWhisper);
        if (!name && IsEmpty(kName)) name = CtChatEditGetLastPartner();
        if (name) SetTextAndCaret(Get(kName), CtApiCopyUntilBracket(name));  // without the guild's tag
        SetMessage(u"");
        Focus();
    }
    void SetMessage(const char16_t* text) {  // null: keeps the message
        if (!text) return;
        SetTextAndCaret(Get(kMessage), text);
        Validate();
    }
    void Insert(std::u16string_view text) {
        Open(kPinned, m_tab);
        const std::u16string line = CtlEditGetText(Get(kMessage)) + std::u16string(text);
        if (line.size() >= kGmChatLongestLine) return CommCliShowCodedText(kChatError, TextEncodeId(kTextTooLong));
        SetMessage(line.c_str());
    }
    void Validate() {
        // While a name is typed, its box suggests longer ones, which mustn't cut the message.
        if (!FrameHasFocus(Get(kName)))
            CtlEditSetMaxCount(Get(kMessage), GmChatGetTextLimit(GetDraft()) + 1);  // with the 0 at the end
        const GmChatVerdict verdict = GmChatValidate(GetDraft());
        CtlEditSetCharMarks(Get(kMessage), verdict.marks);
        if (!Assign(m_faults, verdict.faults)) return;
        GmChatEditSetWarning(Get(kMessage), m_faults & kGmChatTextUnknownScript   ? kTextUnknownScript
                                            : m_faults & kGmChatTextForeignScript ? kTextForeignScript
                                                                                  : kTextNone);
    }
    void Send() {
        if (m_faults) return;
        const GmChatDraft draft = GetDraft();
        EndLine();  // before sending, because a command may open a window that takes the focus
        const GmChatOutcome outcome = GmChatSendLine(draft);
        if (outcome == GmChatOutcome::kEmpty || !IsAlive()) return;
        // SetMode hasn't stored the tab if the new window had to show another one than the player had chosen.
        if (outcome == GmChatOutcome::kSent) PrefSetValue(kPrefChatTab, uint32_t(m_tab));
        if (IsFirstUse()) {
            PrefSetFlag(kPrefNeverChatted, false);
            SetHint();
        }
    }
    void EndLine() {
        SetMessage(u"");
        CtChatEditHistoryReset();
        Leave();
    }

    Mode m_mode = kNoMode;
    Tab m_tab = kNearby;
    uint32_t m_lookIndex = 0;  // the index of BareProc among the frame's procedures
    uint32_t m_faults = 0;
};

}  // namespace

UserWord GmChatProc(const FrameMsg& msg, void* data, void* result) { return UiWindowProc<Chat>(msg, data, result); }
