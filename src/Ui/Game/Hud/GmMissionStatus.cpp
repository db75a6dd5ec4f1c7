// Lines about what the party waits for, the next tournament and the mission's clock.
#include <cmath>

#include "Client/Char/ChCli.h"
#include "Client/Mission/MsCli.h"
#include "Client/Mission/MsCliDisplay.h"
#include "Client/Mission/MsCliLists.h"
#include "Client/Party/PyCli.h"
#include "Client/Party/PyCliEntry.h"
#include "Const/ConstMission.h"
#include "Const/ConstTime.h"
#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlText.h"
#include "Engine/Graphics/GrFont.h"
#include "Ui/Game/Common/GmNotices.h"
#include "Ui/Game/Common/GmParts.h"
#include "Ui/Game/Hud/GmHud.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiLook.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Kit/UiStack.h"

namespace {

struct LineDef {
    enum Timer { kNoTimer, kCountsDown, kMissionClock };
    CodedString text;
    Timer timer = kNoTimer;
    uint32_t seconds = 0;
    bool hasPanel = true;
    bool canEnter = false;   // the player can enter a tournament: the line looks urgent
    bool canCancel = false;  // the player can call off the party's entry into a mission or tournament
    bool canView = false;    // the player can look at the tournament
    uint32_t tournament = 0;
};

class Line : public UiStackWindow {
    enum Child { kEnter, kCancel, kView, kTime, kText };

    void OnCreate(UserWord param) override {
        constexpr TextId kTextEnter = 1210, kTextView = 63139;
        m_def = *reinterpret_cast<const LineDef*>(param);
        m_secondsLeft = m_def.seconds;
        FrameIgnoreMouse(Frame());
        if (m_def.text && *m_def.text) CtlTextSetText(AddText(kText, kCtlTextIsCentered), m_def.text);
        if (m_def.canEnter) AddButton(kEnter, kTextEnter);
        if (m_def.canCancel) {
            AddButton(kCancel, kTextCancel);
            for (auto refusal : {kPartyCancelFailed, kPartyRequestFailed})
                Listen(refusal, [this] { FrameEnable(Get(kCancel), true); });
        }
        if (m_def.canView) {
            bool isOpen = false;
            FrameBroadcast(kGmQueryTournamentsOpen, isOpen);
            FrameEnable(AddButton(kView, kTextView), !isOpen);
            Listen(kGmTournamentWindowShown, [this](bool isNowOpen) { FrameEnable(Get(kView), !isNowOpen); });
        }
        if (m_def.timer == LineDef::kNoTimer) return;
        AddText(kTime, kCtlTextIsOneLine);
        OnTimer({});
    }
    void OnCreated() override {
        constexpr GrArgb kUrgent = 0x40FF0000;
        if (!m_def.hasPanel) return;
        FrameHandlerPush(Frame(), UiCtlTipProc, 0);
        if (m_def.canEnter) UiCtlSetBodyColor(Frame(), kUrgent);
    }
    void OnGetInsets(FrInsets& insets) override { insets = {7, 9, 7, 9}; }

    HFrame AddText(Child id, uint32_t style) const {
        const HFrame text = FrameCreate(Frame(), kUiStacked | style, id, CtlTextProc);
        FrameSetFont(text, kStyleLabel);
        CtlTextSetGlyphFlags(text, kGrTextOutline);
        return text;
    }
    HFrame AddButton(Child id, TextId text) const {
        const HFrame button =
            FrameCreate(Frame(), kUiStacked | kUiBtnHasFace, id, UiCtlBtnProc, UserWord(TextEncodeId(text)));
        FrameHandlerPush(button, GmSingleClickProc, 0);  // "Cancel" replaces "Enter"
        return button;
    }

    void OnTimer(const FrTimer& timer) override {
        constexpr uint32_t kHurrySeconds = 30;
        m_secondsLeft = std::max(m_secondsLeft - timer.seconds, 0.0);
        const bool countsDown = m_def.timer == LineDef::kCountsDown;
        const double exactSeconds = countsDown ? m_secondsLeft : MsCliGetClockTime().value_or(0) / 1000.0;
        const auto seconds = uint32_t(std::lround(exactSeconds));
        if (Assign(m_shown, seconds)) CtlTextSetText(Get(kTime), ConstTimeFormatDuration(seconds));
        const bool mustHurry = Get(kEnter) && countsDown && seconds <= kHurrySeconds;
        if (mustHurry && Assign(m_flashes, true)) CtlBtnSetBlinking(Get(kEnter), 0.5f);
        FrameSetTimer(Frame(), 0, 0.25f);
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.code != kCtlBtnActivated) return;
        if (notify.childId == kEnter) FrameBroadcast(kGmEnterTournament, m_def.tournament);
        if (notify.childId == kView) FrameBroadcast(kGmOpenTournament, m_def.tournament);
        if (notify.childId != kCancel) return;
        FrameEnable(notify.child, false);
        PyCliCancelEntry();
    }
    void StackChildren(UiStack& stack) const override {
        stack.Place(Get(kText), kUiCenteredLine, {kMarginsMaxWidth, 300});
        if (Get(kText) && Get(kTime)) stack.Gap(kMarginsTop, 4);
        stack.Place(Get(kTime), kUiCenteredLine);
        if (Get(kView) || Get(kEnter) || Get(kCancel)) stack.Gap(kMarginsTop, 4);
        for (Child id : {kView, kEnter, kCancel}) stack.Place(Get(id), kUiCenteredLine, {kMarginsMinWidth, 100});
        stack.neededSize.x += 16;  // 8 more on each side than the insets
    }

    LineDef m_def = {};
    double m_secondsLeft = 0;
    uint32_t m_shown = UINT32_MAX;
    bool m_flashes = false;
};

class Status : public UiStackWindow {
    enum Child { kParty, kTournament, kClock };

    void OnCreate(UserWord) override {
        FrameIgnoreMouse(Frame());
        Listen(kPartyChoosingBattleChanged, &Status::ShowWaiting);
        Listen(kPartyLeaderChanged, [this] {
            if (PyCliIsChoosingBattle() && !PyCliIsEntering()) ResetPartyLine();
        });
        Listen(kPartyStatusLine, &Status::ShowStatusLine);
        Listen(kPartyEnteringChanged, [this](bool isEntering) {
            if (!isEntering) ResetPartyLine();
        });
        Listen(kMsReminder, [this](const MsReminder& reminder) {
            ShowUnlessEmpty(kTournament, {.text = reminder.text,
                                          .seconds = reminder.secondsLeft,
                                          .canEnter = bool(reminder.buttons & MsReminder::kEnter),
                                          .canCancel = bool(reminder.buttons & MsReminder::kCancel),
                                          .canView = bool(reminder.buttons & MsReminder::kView),
                                          .tournament = reminder.tournament});
        });
        Listen(kMsClockShown, &Status::ShowClock);
        Listen(kMsClockRemoved, [this] { Remove(kClock); });

        // Shows what the server reported before this frame existed.
        ResetPartyLine();
        if (const std::optional<PartyStatusLine> line = PyCliGetStatusLine()) ShowStatusLine(*line);
        if (const std::optional<MsClockShown> clock = MsCliGetClock()) ShowClock(*clock);
        MsCliTournRemind();
    }

    void ShowStatusLine(const PartyStatusLine& line) {
        ShowUnlessEmpty(kParty, {.text = line.text, .seconds = line.time, .canCancel = line.canCancel});
    }
    // In a town, the clock runs until the party enters its mission. The leader can call that off.
    void ShowClock(const MsClockShown& clock) {
        const bool canCancel = MsCliGetInstanceType() == kInstanceTown && MsCliGetMapType() != kMapTypeGuildHall &&
                               PyCliGetOwnPartyId() && PyCliIsLeader();
        Show(kClock, {.text = clock.caption,
                      .timer = clock.hidesTime ? LineDef::kNoTimer : LineDef::kMissionClock,
                      .hasPanel = clock.hasPanel,
                      .canCancel = canCancel});
    }

    // Tells a player who isn't the leader that the leader is choosing a battle.
    void ShowWaiting(bool isWaiting) {
        constexpr TextId kTextWaitingFor = 59834;
        if (PyCliIsLeader()) return;
        if (!isWaiting) return Remove(kParty);
        const auto& players = PyCliGetPartyOrBlank(PyCliGetOwnPartyId()).players;
        const CodedString name = players.empty() ? nullptr : ChCliPlayerGetNameText(players.front().number);
        Show(kParty,
             {TextEncodeFormat(kTextWaitingFor, {{kCoded1, name && *name ? name : TextEncodeId(kTextUnknown)}})});
    }
    // Removes the old line, and shows a new one if the player is still waiting for the leader.
    void ResetPartyLine() {
        Remove(kParty);
        if (PyCliIsChoosingBattle()) ShowWaiting(true);
    }
    void ShowUnlessEmpty(Child id, LineDef line) const {
        if (line.seconds) line.timer = LineDef::kCountsDown;
        if (line.text && *line.text)
            Show(id, line);
        else
            Remove(id);
    }
    void Show(Child id, const LineDef& line) const {
        Remove(id);
        FrameCreate(Frame(), kUiStacked, id, UiWindowProc<Line>, UserWord(&line));
    }
    void Remove(Child id) const {
        DestroyChild(id);
        Rearrange();
    }

    void StackChildren(UiStack& stack) const override {
        for (Child id : {kParty, kClock, kTournament}) {
            if (!Get(id)) continue;
            stack.Place(Get(id), kUiCenteredLine);
            stack.Gap(kMarginsTop, 10);
        }
    }
    // Takes all the room that is offered, and more if the lines need it.
    void OnMeasure(const FrMeasure& measure) override {
        UiStackWindow::OnMeasure(measure);
        *measure.wanted = {std::max(measure.wanted->x, measure.width), std::max(measure.wanted->y, measure.height)};
    }
};

}  // namespace

UserWord GmMissionStatusProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Status>(msg, data, result);
}
