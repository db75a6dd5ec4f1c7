#include "Ui/Game/Common/GmAgentStatus.h"

#include <cmath>

#include "Client/Char/ChCli.h"
#include "Client/Char/ChCliRequests.h"
#include "Client/Mission/MsCli.h"
#include "Client/Party/PyCli.h"
#include "Engine/Controls/CtlProgress.h"
#include "Ui/Game/Common/GmChat.h"
#include "Ui/Game/Common/GmCoreAction.h"
#include "Ui/Game/Common/GmNotices.h"
#include "Ui/Game/Common/GmParts.h"
#include "Ui/Widgets/UiCtlProgress.h"

namespace {

constexpr uint32_t kTeamOutOfView = 7;  // unlike kUiStatusNoTeam, it has a colour
constexpr float kEnergyHeight = 12;

// `scale` is the part of the bar that the meter can fill.
GmBarReading Read(const AvMeter& meter, float pointsPerArrow, float leastPoints, float scale) {
    auto onBar = [](float fraction) { return uint32_t(std::lrint(std::max(fraction, 0.0f) * GmBarReading::kFull)); };
    // The shown value may still be on its way to the reported one. A bar shows losses at once.
    const float fraction = std::min(meter.fraction, meter.reported), maximum = float(meter.maximum);
    const uint32_t value = onBar(scale * fraction);
    // Unless a wound limits the meter, this is the reported value.
    const uint32_t limit = std::max(value, onBar(scale < 1 ? scale : meter.reported));
    const bool isDead = meter.status & kStatusDead;
    constexpr float kRoundingError = 0.001f;  // must not cost a point
    const uint32_t points = isDead ? 0 : uint32_t(std::max(maximum * fraction, leastPoints) + kRoundingError);
    return {value, limit, points, int32_t(std::lrint(maximum * meter.rate / pointsPerArrow))};
}

UiStatusFill GetHealthFill(uint32_t status) {
    if (status & kStatusPoisoned) return UiStatusFill::kPoisoned;
    if (status & kStatusBleeding) return UiStatusFill::kBleeding;
    return status & kStatusDrained ? UiStatusFill::kDrained : UiStatusFill::kHealth;
}

struct Bar {
    bool operator==(const Bar&) const = default;
    UiStatusFill fill = UiStatusFill::kPlain;
    std::optional<GmBarReading> reading = {};  // none: the bar is blank
    uint32_t team = kUiStatusNoTeam;
};

bool IsTown() { return MsCliGetInstanceType() == kInstanceTown; }

UiImages s_readyFlags(31105, {32, 32}, {128, 32}, 3);

UserWord ReadyFlagProc(const FrameMsg& msg, void* data, void*) {
    constexpr uint32_t kReadyImage = 1;  // the only one of the three that is used
    UiKeepImages(msg.code, s_readyFlags);
    if (const FrPaint* paint = UiPaints(msg, data, kFrLayerImage))
        s_readyFlags.Draw(msg.frame, paint->Client(), kReadyImage, kFrLayerImage);
    if (msg.code == kFrMeasure) *FrameData<FrMeasure>(data).wanted = {24, 24};
    return 0;
}

class Status : public GmWindow {
    enum Child : int32_t { kMenu, kReadyFlag, kName, kHealth, kEnergy, kConditions };

    void OnCreate(UserWord agent) override {
        if (HasStyle(kGmStatusHasMenu)) FrameCreate(Frame(), kFrArrangedByParent, kMenu, GmActionMenuProc);
        if (HasStyle(kGmStatusHasEnergy)) AddBar(kEnergy);
        if (HasStyle(kGmStatusHasHealth)) AddBar(kHealth);
        if (!HasStyle(kGmStatusHasNumbers)) AddName();
        Show(AgentId(agent), 0);

        // Posted for each character that comes into view, not only when somebody changes clothes.
        Listen(kChCliAgentDressed, [this](AgentId appeared) { SetAbsent(appeared, false); });
        Listen(kAvCharacterRemoved, [this](AgentId gone) { SetAbsent(gone, true); });
        Listen(kAvStatusChanged, [this](const AvStatusChange& change) {
            if (change.agent == m_agent && Assign(m_isDead, bool(change.status & kStatusDead))) ColorName();
        });
        Listen(kAvTargetChanged, [this](const AvTargetChange& change) { FollowTarget(change.chosen); });
        Listen(kPartyPlayerReadyChanged, [this](const WithParty<PartyClient::Player>& player) {
            if (player.party == kPartyOwn && player.entry.number == m_player) ShowReadyFlag();
        });
    }
    void AddBar(Child id) const {
        // A wide frame lies around the bar, the usual one inside it. A thin bar has no room for that.
        const uint32_t style = kFrArrangedByParent | kUiStatusTextOverflows |
                               StyleIf(kGmStatusIsThin, kUiStatusHasWideFrame) |
                               StyleIf(kGmStatusIsFaint, kUiStatusIsFaint);
        const HFrame bar = FrameIgnoreMouse(FrameCreate(Frame(), style, id, UiCtlProgressStatusProc));
        CtlProgressSetMaximum(bar, GmBarReading::kFull);
        FrameSetSortKey(bar, -1);  // behind the name
        FrameSubscribe(Frame(), kFrTick);
    }
    void AddName() const {
        if (!HasStyle(kGmStatusIsBrief)) FrameCreate(Frame(), kFrArrangedByParent, kConditions, GmAgentConditionsProc);
        const uint32_t style = kFrArrangedByParent | StyleIf(kGmStatusIsBrief, kGmNameHasNoLevel) |
                               StyleIf(kGmStatusIsFaint, kGmNameIsFaint) |
                               StyleIf(kGmStatusIsCharacter, kGmNameIsCharacter);
        FrameCreate(Frame(), style, kName, GmAgentNameProc);
    }
    uint32_t StyleIf(GmAgentStatusStyle own, uint32_t childStyle) const { return HasStyle(own) ? childStyle : 0; }

    bool OnMessage(uint32_t code, void* data, void*) override {
        switch (code) {
            case GmAgentStatusSetAgent: Show(GmAgentStatusSetAgent.Read(data), 0); break;
            case GmAgentStatusSetActive: SetActive(GmAgentStatusSetActive.Read(data)); break;
            case GmAgentStatusSetPlayer: {
                const PlayerNumber player = GmAgentStatusSetPlayer.Read(data);
                Show(ChCliPlayerGetAgentId(player), player);
                break;
            }
            case GmAgentStatusSetSelected: SetSelected(GmAgentStatusSetSelected.Read(data)); break;
            case GmAgentStatusSetName: Tell(kName, GmAgentNameSetName, GmAgentStatusSetName.Read(data)); break;
            case GmAgentStatusSetProfessions:
                Tell(kName, GmAgentNameSetProfessions, GmAgentStatusSetProfessions.Read(data));
                break;
            default: return false;
        }
        return true;
    }
    template <class Message, class Value>
    void Tell(Child id, Message message, const Value& value) const {
        if (HFrame child = Get(id)) message(child, value);
    }

    void Show(AgentId agent, PlayerNumber player) {
        // Bars fade from one look to the next, but not from one agent's to another's.
        if (Assign(m_agent, agent)) {
            SetBar(kHealth, {});
            SetBar(kEnergy, {});
        }
        m_player = player;
        m_isActive = true;
        m_isDead = AvAgentIsKnown(agent) && AvGetAgentFlags(agent) & kStatusDead;
        m_isSelected = agent && agent == AvSelectGetExplicitTarget();
        m_isAbsent = HasStyle(kGmStatusShowsAbsence) && !AvAgentIsValid(agent);
        MarkBars();
        ColorName();
        Tell(kMenu, GmActionMenuSetAgent, agent);
        if (player)
            Tell(kName, GmAgentNameSetPlayer, player);
        else
            Tell(kName, GmAgentNameSetAgent, agent);
        Tell(kConditions, GmAgentConditionsSetAgent, agent);
        Tell(kConditions, FrameShow, true);
        DestroyChild(kReadyFlag);
        const bool isOtherMember = PyCliPartyFindPlayer(kPartyOwn, player) && player != MsCliGetPlayerNumber();
        if (isOtherMember && IsTown() && !MsCliIsObserving()) {
            FrameSetSortKey(FrameIgnoreMouse(FrameCreate(Frame(), 0, kReadyFlag, ReadyFlagProc)), 1);
            ShowReadyFlag();
        }
        TakeMouse(true);
        UpdateBars();
        FrameInvalidateLayout(Frame());
        FollowTarget(AvSelectGetExplicitTarget());
    }
    void ShowReadyFlag() const { Tell(kReadyFlag, FrameShow, PyCliPartyIsPlayerReady(kPartyOwn, m_player)); }
    void TakeMouse(bool takes) const {
        FrameSetMouseFlags(Frame(), takes ? kFrTakesLeft | kFrTakesHover : 0, kFrTakesAll);
    }
    void SetActive(bool isActive) {
        if (!Assign(m_isActive, isActive)) return;
        Tell(kConditions, FrameShow, isActive);
        Tell(kName, GmAgentNameSetActive, isActive);
        TakeMouse(isActive || IsTown());  // in towns, an inactive strip can still be chosen
        UpdateBars();
        ColorName();
    }
    void SetAbsent(AgentId agent, bool isAbsent) {
        if (agent == m_agent && HasStyle(kGmStatusShowsAbsence) && Assign(m_isAbsent, isAbsent)) ColorName();
    }
    void SetSelected(bool isSelected) {
        if (Assign(m_isSelected, isSelected)) {
            MarkBars();
            ColorName();
        }
    }
    // In towns, the party window chooses which strip is selected. So a strip stays selected when the target changes.
    void FollowTarget(AgentId target) {
        const bool isTarget = m_agent && m_agent == target;
        if (isTarget || !IsTown()) SetSelected(isTarget);
        if (isTarget && IsTown()) Notify(kGmStatusBecameTarget, 1);
    }

    void MarkBars() const {
        if (!HasStyle(kGmStatusShowsSelection)) return;
        for (Child bar : {kHealth, kEnergy}) {
            Tell(bar, UiProgressStatusSetHovered, FrameIsMouseOver(Frame()));
            Tell(bar, UiProgressStatusSetSelected, m_isSelected);
        }
    }
    void ColorName() const { Tell(kName, GmAgentNameSetColor, GetNameColor()); }
    GrArgb GetNameColor() const {
        if (!m_isActive) return CtlGrey(128);
        if (m_isDead) return CtlGrey(160);
        if (m_isAbsent) return CtlGrey(192);
        return m_isSelected && HasStyle(kGmStatusShowsSelection) ? 0xFFFFEB46 : CtlGrey(255);
    }

    void UpdateBars() {
        SetBar(kHealth, GetHealthBar());
        SetBar(kEnergy, GetEnergyBar());
    }
    Bar GetEnergyBar() const {
        if (!m_isActive) return {UiStatusFill::kInactive};
        if (!AvAgentIsKnown(m_agent)) return {UiStatusFill::kUnknown};
        return {UiStatusFill::kEnergy, GmReadEnergy(AvGetEnergyMeter(m_agent))};
    }
    Bar GetHealthBar() const {
        if (!m_isActive) return {UiStatusFill::kInactive};
        if (!AvAgentIsKnown(m_agent)) {
            constexpr AvMeter kFull = {.fraction = 1, .maximum = 1, .reported = 1};
            if (!HasStyle(kGmStatusIsCharacter)) return {UiStatusFill::kUnknown};
            return {UiStatusFill::kHealth, GmReadHealth(kFull)};
        }
        const AvMeter meter = AvGetHealthMeter(m_agent);
        if (!HasStyle(kGmStatusHasTeamColor)) return {GetHealthFill(meter.status), GmReadHealth(meter)};
        return {UiStatusFill::kHealth, GmReadHealthIgnoringDeepWound(meter),
                AvAgentIsValid(m_agent) ? AvGetAgentTeam(m_agent) : kTeamOutOfView};
    }
    void SetBar(Child id, const Bar& now) {
        const HFrame bar = Get(id);
        const std::optional<Bar> before = std::exchange(m_bars[id - kHealth], now);
        if (!bar || before == now) return;
        const GmBarReading reading = now.reading.value_or(GmBarReading());
        const bool hasNumbers = now.reading && HasStyle(kGmStatusHasNumbers);
        CtlProgressSetValue(bar, reading.value);
        const bool isSameNumber = hasNumbers && before && before->reading && before->reading->points == reading.points;
        if (!isSameNumber) CtlProgressSetText(bar, hasNumbers ? TextEncodeNumber(reading.points) : nullptr);
        UiProgressStatusSetMarker(bar, reading.limit);
        UiProgressSetArrows(bar, hasNumbers ? reading.arrows : 0);
        UiProgressStatusSetTeam(bar, now.team);
        UiProgressStatusSetFill(bar, now.fill);
    }

    void OnTick(const FrUpdate&) override { UpdateBars(); }
    void OnEnable(bool isEnabled) override { TakeMouse(isEnabled); }
    void OnMouseOver(bool) override { MarkBars(); }
    void OnMouseDown(const FrameMouseMsg& mouse) override {
        if (mouse.button != kEvtLeftButton) return;
        uint32_t flags = kGmClickByMouse;
        if (mouse.isDoubleClick) flags |= kGmClickIsDouble;
        // Strips with numbers show the player's character, heroes or pets. A double click on these has no action.
        if (!mouse.isDoubleClick || HasStyle(kGmStatusHasNumbers)) flags |= kGmClickOnlySelects;
        if (HasStyle(kGmStatusHasNumbers) && GmIsReportKeyDown() && AvAgentIsKnown(m_agent)) Report();
        if (m_player)
            FrameBroadcast(kGmSelectPlayer, {flags, m_player});
        else
            FrameBroadcast(kGmSelectAgent, {flags, m_agent});
        if (IsAlive() && IsTown()) Notify(kGmStatusBecameTarget, 1);
    }
    void Report() const {
        // Some of the server's numbers for what a player can report.
        enum : uint32_t { kReportDead = 0, kReportEnergy = 1, kReportHealth = 5 };
        if (m_isDead) return ChCliCallOut(kReportDead, m_agent);
        if (Get(kHealth)) ChCliCallOut(kReportHealth, m_agent);
        if (Get(kEnergy)) ChCliCallOut(kReportEnergy, m_agent);
    }

    void OnArrange(const FrArrange& arrange) override {
        UiStack stack(arrange);
        if (Get(kMenu)) {
            stack.Place(Get(kMenu), kUiFromLeft);
            stack.Gap(kMarginsLeft, 3);
        }
        if (Get(kHealth)) {
            stack.Place(Get(kEnergy), kMarginsBottom | kMarginsFillWidth | kMarginsSubtractHeight,
                        {kMarginsFixedHeight, 0, kEnergyHeight});
            stack.Place(Get(kHealth), kMarginsFill);
        } else {
            stack.Place(Get(kEnergy), kMarginsFill);
        }
        stack.Gap(kMarginsLeft, 3);
        stack.Gap(kMarginsRight, 4);
        stack.Place(Get(kReadyFlag), kUiFromLeft);
        if (stack.Place(Get(kConditions), kUiFromRight).Height() > 0) stack.Gap(kMarginsRight, 4);
        const bool isCharacter = HasStyle(kGmStatusIsCharacter) || AvGetAgentKind(m_agent) == kAvKindCharacter;
        if (isCharacter) stack.Gap(kMarginsLeft, 2);
        stack.Place(Get(kName), isCharacter ? kMarginsLeft | kMarginsCenter : kMarginsCenter,
                    {kMarginsMaxWidth, stack.rect.Width()});
    }
    void OnMeasure(const FrMeasure& measure) override {
        auto thickness = [](float length, float room) {
            constexpr float kThinnest = 4, kThicknessPerLength = 0.08f;
            return std::max(kThinnest, std::min(kThicknessPerLength * length, room));
        };
        Vec2& wanted = *measure.wanted;
        if (!HasStyle(kGmStatusIsThin))
            wanted = {measure.width, 22};
        else if (measure.height <= measure.width)
            wanted = {measure.width, thickness(measure.width, measure.height)};
        else
            wanted = {thickness(measure.height, measure.width), measure.height};
        if (Get(kHealth) && Get(kEnergy)) wanted.y += kEnergyHeight;
    }

    AgentId m_agent = 0;
    PlayerNumber m_player = 0;
    bool m_isActive = true, m_isDead = false, m_isAbsent = false, m_isSelected = false;
    std::optional<Bar> m_bars[2];  // what kHealth and kEnergy show now
};

}  // namespace

GmBarReading GmReadHealth(const AvMeter& meter) {
    constexpr float kPointsPerArrow = 2, kLeastPoints = 1, kScaleOfWounded = 0.8f;
    const bool isWounded = meter.status & kStatusDeeplyWounded;
    return Read(meter, kPointsPerArrow, kLeastPoints, isWounded ? kScaleOfWounded : 1);
}
GmBarReading GmReadHealthIgnoringDeepWound(const AvMeter& meter) {
    AvMeter unwounded = meter;
    unwounded.status &= ~kStatusDeeplyWounded;
    return GmReadHealth(unwounded);
}
GmBarReading GmReadEnergy(const AvMeter& meter) {
    constexpr float kPointsPerArrow = 0.33f, kLeastPoints = 0;
    return Read(meter, kPointsPerArrow, kLeastPoints, 1);
}

UserWord GmAgentStatusProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Status>(msg, data, result);
}
