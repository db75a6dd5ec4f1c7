// The tournaments' window. It switches between the list of tournaments and the parties of one.
#include <map>

#include "Client/Char/ChCli.h"
#include "Ui/Game/Common/GmAgentName.h"
#include "Ui/Game/Common/GmContext.h"
#include "Ui/Game/Common/GmNotices.h"
#include "Ui/Game/Tournaments/Atn.h"
#include "Ui/Game/Tournaments/AtnParts.h"

namespace {

struct AtnContext {
    std::map<uint32_t, uint32_t> lastLists;  // by tournament: the list of parties that the player saw last
};

class AtnMain : public GmWindow {
    enum Child : int32_t { kParties, kTournaments };
    static constexpr TextId kTextTitle = 63120;
    static constexpr float kAskEverySeconds = 5;

    void OnCreate(UserWord param) override {
        const auto* agent = reinterpret_cast<const AgentId*>(param);
        FrameSetTitle(Frame(), agent && AgAgentExists(*agent) ? GmTextAgentName(*agent) : TextEncodeId(kTextTitle));
        FrameSetMinSize(Frame(), 560, 420);
        FrameCreate(Frame(), kFrFillsParent, kTournaments, AtnTournamentListProc);
        FrameCreate(Frame(), kFrFillsParent, kParties, AtnViewPartiesProc);
        Listen(kMsTournamentsChanged, [this] { ShowParties(); });
        Listen(kMsTournamentRowsArrived, [this](const MsTournamentListRef& arrived) {
            if (arrived.id == m_shown.id && arrived.list == m_shown.list) ShowParties();
        });
        Listen(kGmQueryTournamentsOpen, [](bool& isOpen) { isOpen = true; });
        FrameBroadcast(kGmTournamentWindowShown, true);
        Open(0);
    }
    void OnDestroy() override { FrameBroadcast(kGmTournamentWindowShown, false); }
    bool OnMessage(uint32_t code, void* data, void*) override {
        if (code != AtnShowTournament) return false;
        const uint32_t id = AtnShowTournament.Read(data);
        const bool exists = MsCliTournamentGet(id);
        AtnPartiesAllowBack(Get(kParties), !exists);  // if it doesn't exist, Open shows the list
        Open(id);
        return true;
    }
    void OnChildNotify(const FrNotify& notify) override {
        switch (notify.code) {
            case kAtnWantsList: return Open(0);
            case kAtnWantsClose: FrameClose(Frame()); break;
            case kAtnWantsTournament: return Open(uint32_t(FrameValue(notify.data)));
            case kAtnWantsPartyList: return Open(m_shown.id, uint32_t(FrameValue(notify.data)));
        }
    }
    void OnTimer(const FrTimer&) override { AskForParties(); }

    // Shows the parties of a tournament. If there is no tournament with this id, shows the list of all tournaments. If
    // `list` is 0, chooses the list of parties that the player saw last.
    void Open(uint32_t id, uint32_t list = 0) {
        const MsTournament* tournament = MsCliTournamentGet(id);
        m_shown =
            tournament ? MsTournamentListRef{id, ChooseAndRememberList(*tournament, list)} : MsTournamentListRef{};
        FrameShow(Get(kParties), tournament);
        FrameShow(Get(kTournaments), !tournament);
        AskForParties();
        ShowParties();
    }
    static uint32_t ChooseAndRememberList(const MsTournament& tournament, uint32_t wanted) {
        uint32_t& last = GmContextGet().Get<AtnContext>().lastLists[tournament.id];
        if (wanted) return last = wanted;
        if (last && last <= AtnFigures(tournament).listCount) return last;
        const uint32_t ownList = MsCliTournamentGetScheduleKind(tournament.id);  // 0: none
        return last = std::max(ownList, 1u);
    }
    void AskForParties() const {
        if (!m_shown.id) return;
        GmRestartTimer(Frame(), 0, kAskEverySeconds);
        MsCliTournRequestRows(m_shown.id, m_shown.list);
    }
    void ShowParties() const {
        if (!m_shown.id) return;
        GmRestartTimer(Frame(), 0, kAskEverySeconds);  // counts from the latest news, not from the latest request
        AtnPartiesShow(Get(kParties), m_shown);
    }

    MsTournamentListRef m_shown = {};
};

}  // namespace

UserWord AtnMainProc(const FrameMsg& msg, void* data, void* result) { return UiWindowProc<AtnMain>(msg, data, result); }

AtnListKind AtnTournamentListKind(const MsTournament& tournament) {
    if (tournament.state == MsTournament::kTakesEntries) return AtnListKind::kEntries;
    const ConstTournamentProgress& rounds = tournament.rounds;
    if (rounds.current == 0) return AtnListKind::kFirstRound;  // it hasn't begun yet
    return rounds.current >= rounds.count ? AtnListKind::kLastRound : AtnListKind::kRounds;
}

void AtnPlaceButtons(UiStack& stack, HFrame right, HFrame left, float gapAbove) {
    constexpr uint32_t kPlace = kMarginsBottom | kMarginsRight | kMarginsSubtractWidth;
    UiStack row = stack;
    const float height = row.Place(right, kPlace, {kMarginsMinWidth, 120}).Height();
    row.Gap(kMarginsRight, 6);
    row.Place(left, kPlace, {kMarginsMinWidth, 120});
    stack.Gap(kMarginsBottom, height + gapAbove);
}
