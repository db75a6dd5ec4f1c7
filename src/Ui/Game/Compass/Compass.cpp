#include "Ui/Game/Compass/Compass.h"

#include "Base/rtl/Time.h"
#include "Client/Char/ChCliHeroes.h"
#include "Client/Mission/MsCli.h"
#include "Client/Party/PyCli.h"
#include "Engine/Archive/File.h"
#include "Ui/Game/Camera/GmCam.h"
#include "Ui/Game/Camera/GmWalk.h"
#include "Ui/Game/Common/GmApi.h"
#include "Ui/Game/Common/GmArt.h"
#include "Ui/Game/Common/GmDrag.h"
#include "Ui/Game/Compass/CompassAIControl.h"
#include "Ui/Game/Compass/CompassCanvas.h"
#include "Ui/Game/Compass/CompassMap.h"
#include "Ui/Kit/UiWindow.h"
#include "Ui/Widgets/UiTip.h"
#include "View/Agent/AvApi.h"

namespace {

class Compass : public UiWindow {
    static constexpr uint32_t kSecondPressTimer = 0;
    static constexpr float kSecondPressSeconds = 0.2f;

    void OnCreate(UserWord) override {
        m_map.emplace();
        m_markers.emplace(Frame());
        m_agentsAndQuest.emplace(Frame());
        m_canvas.emplace(Frame());
        FrameSetMouseFlags(Frame(), kFrTakesDrops, 0);
        FrameSubscribe(Frame(), kFrPreDraw);
        ListenToParty();
        ListenToQuests();
        Listen(kChCliExplored, [this] { m_markers->RefreshAllVisibility(); });
        Listen(kChCliMapMarkerChanged, [this](uint32_t id) { m_markers->RefreshMarker(id); });
    }
    void OnDestroy() override {
        m_buttons.reset();
        m_canvas.reset();
        m_agentsAndQuest.reset();
        m_markers.reset();
        m_map.reset();
    }
    void ListenToParty() {
        Listen(kChCliCompassDrawn, [this](const ChCliCompassStroke& drawn) {
            if (m_canvas->strokes.IsRemoteClick(drawn))
                m_canvas->Ping(CompassGridToWorld(drawn.points[0]));
            else
                m_canvas->strokes.AddRemote(drawn);
        });
        Listen(kChCliCompassPinged,
               [this](const ChCliCompassPing& ping) { m_canvas->Ping(CompassGridToWorld(ping.point), ping.colour); });
        Listen(kPartyMarked, [this](const PartyMarked& call) {
            if (call.agent) m_canvas->PingAgent(call.agent);
        });
        const auto repaint = [this] {
            FrameContentClear(Frame());
            if (m_buttons) m_buttons->RenewTip();
        };
        Listen(kPartyHenchmanJoined, repaint);
        Listen(kPartyHenchmanLeft, repaint);
        Listen(kPartyHeroJoined, repaint);
        Listen(kPartyHeroLeft, repaint);
        Listen(kPartyLeaderChanged, repaint);
        Listen(kChCliHeroActivated, repaint);
        Listen(kChCliHeroDeactivated, repaint);
        Listen(kChCliHeroFlagMoved, repaint);
        Listen(kChCliPartyFlagMoved, repaint);
    }
    void ListenToQuests() {
        for (auto notice : {kChCliQuestAdded, kChCliQuestCurrentShown, kChCliQuestMadeCurrent, kChCliQuestMarkerMoved})
            Listen(notice, [this](const ChCliQuestMarker& quest) {
                // Without a current quest, the goal of any quest is shown.
                if (!ChCliGetCurrentQuest() || ChCliGetCurrentQuest()->id == quest.id)
                    m_agentsAndQuest->SetQuest(quest);
            });
        Listen(kChCliQuestCurrentCleared, [this] { m_agentsAndQuest->ClearQuest(); });
        Listen(kChCliQuestRemoved, [this](uint32_t quest) {
            if (quest == m_agentsAndQuest->GetQuest()) m_agentsAndQuest->ClearQuest();
        });
    }

    // Drawing the compass.

    void OnMeasure(const FrMeasure& measure) override {
        const float width = std::min(measure.width, measure.height / kCompassHeightPerWidth);
        *measure.wanted = {width, width * kCompassHeightPerWidth};
    }
    void OnPaint(const FrPaint& paint) override {
        if (paint.width <= 0 || paint.height <= 0) return;
        if (!m_buttons && CompassFlagIsAvailable(kCompassPartyFlag)) m_buttons.emplace(Frame());
        if (m_buttons) m_buttons->Paint(paint, m_view.size, m_armed);
        m_map->Paint(Frame(), paint);
        m_canvas->Paint(paint);
        m_agentsAndQuest->Paint(paint);
        m_markers->Paint(paint);
    }
    void OnPreDraw(float seconds) override {
        if (std::exchange(m_wantsDrag, false) && m_armed != kCompassNoFlag) {
            FrameDragBegin(Frame(), kEvtLeftButton, kFrDragUntilPress, kGmDragFlag, nullptr, 0);
            m_isDragging = true;
        }
        // The layout may have changed the size. OnPaint comes too late: the disc is updated before it.
        if (const Vec2 size = FrameGetPlacement(Frame()).size; size.x > 0 && size.y > 0) m_view.SetFrameSize(size);
        Follow(seconds);
        m_canvas->Update(m_view, *m_markers);
        m_map->Update(m_view);
        m_agentsAndQuest->Update(m_view, seconds);
        m_markers->Update(m_view);
    }
    // When an observer's camera jumps to somebody else, the disc glides there.
    void Follow(float seconds) {
        Vec2 followed = {m_glide[0].target, m_glide[1].target};
        const MapMarker* marker = AvGetFollowedMarker() ? ChCliGetMapMarker(AvGetFollowedMarker()) : nullptr;
        if (const AgentId agent = AvGetControlledAgent(); AvAgentIsValid(agent))
            followed = {AvGetAgentPosition(agent).x, AvGetAgentPosition(agent).y};
        else if (marker && CompassIsFinite(marker->location.Place()))
            followed = marker->location.Place();
        m_glide[0].target = followed.x;
        m_glide[1].target = followed.y;
        for (MathSmoothDamp& axis : m_glide) MathSmoothDampUpdate(axis, seconds);
        m_view.center = MsCliIsObserving() ? Vec2{m_glide[0].current, m_glide[1].current} : followed;

        const Vec3 look = GmCamGetViewVector();
        const bool hasDirection = look.x * look.x + look.y * look.y > 0.001f;  // false: the camera looks straight down
        if (hasDirection) m_view.facing = MathVec2Normalize({look.x, look.y});
    }

    // Flags. An armed flag hangs on the cursor as a drag. The drag begins in the next update, because the flag may be
    // armed while another drag is still ending.

    void SetArmed(uint32_t flag) {
        if (Assign(m_armed, flag)) FrameContentClear(Frame());
    }
    void Arm(uint32_t flag) {
        if (m_armed == kCompassNoFlag) m_wantsDrag = true;  // an armed flag has a drag already
        SetArmed(flag);
    }
    void Disarm() { SetArmed(kCompassNoFlag); }
    void Abandon() {
        Disarm();
        if (m_isDragging) FrameDragCancel();
    }
    bool Place(const std::optional<AgLocation>& place) {
        const bool wasArmed = m_armed != kCompassNoFlag;
        if (wasArmed && place) CompassFlagRequest(m_armed, *place);
        Disarm();
        return wasArmed;
    }
    void ForgetKey() {
        FrameKillTimer(Frame(), kSecondPressTimer);
        m_pressedKey = kCompassNoFlag;
    }
    void PressKey(uint32_t flag) {
        if (flag == kCompassNoFlag) {
            ForgetKey();
            return Abandon();
        }
        if (!m_buttons || !CompassFlagIsAvailable(flag)) return;
        const bool isSecondPress = flag == m_pressedKey;
        ForgetKey();
        if (!isSecondPress) {
            m_pressedKey = flag;
            FrameSetTimer(Frame(), kSecondPressTimer, kSecondPressSeconds);
        } else if (CompassFlagIsPlaced(flag)) {
            CompassFlagClear(flag);
            Abandon();
        }
    }
    void OnTimer(const FrTimer&) override {  // the key wasn't pressed a second time
        const uint32_t flag = std::exchange(m_pressedKey, kCompassNoFlag);
        if (flag == m_armed)
            Abandon();
        else
            Arm(flag);
    }

    bool OnMessage(uint32_t code, void* data, void* result) override {
        switch (code) {
            case CompassPlaceInView:
                CompassPlaceInView.Answer(result) = Place(GmFindGroundOnScreen(CompassPlaceInView.Read(data)));
                break;
            case CompassPlaceInWorld: Place(AgLocationAt(CompassPlaceInWorld.Read(data), 0)); break;
            case CompassIsArmed: CompassIsArmed.Answer(result) = m_armed != kCompassNoFlag; break;
            case CompassShowRoute: m_canvas->strokes.SetRoute(CompassShowRoute.Read(data)); break;
            case CompassPressFlagKey: PressKey(CompassPressFlagKey.Read(data)); break;
            case CompassGetArmed: CompassGetArmed.Answer(result) = m_armed; break;
            case CompassIsPlaced:
                CompassIsPlaced.Answer(result) = CompassFlagIsPlaced(CompassIsPlaced.Read(data));
                break;
            case CompassClearFlags:
                CompassFlagClear(kCompassAllFlags);
                Abandon();
                break;
            default: return false;
        }
        return true;
    }

    // The mouse.

    bool IsOnButtons(Vec2 point) const { return m_buttons && CompassAIControl::IsOnButtonRing(point, m_view.size); }
    uint32_t FindButton(Vec2 point) const {
        return m_buttons ? CompassAIControl::FindFlagButton(point, m_view.size) : kCompassNoFlag;
    }
    void HoverButton(uint32_t button) {
        if (m_buttons) m_buttons->Hover(button, m_view.size);
    }
    // Shows the marker's label next to it, on the side towards the middle of the screen.
    void HoverMarker(const MapMarker* marker) {
        constexpr float kDistance = 12;
        if (!m_markers->SetHovered(marker ? marker->id : 0)) return;
        if (!marker || marker->label.empty()) return FrameClearTooltip(Frame());
        const Vec2 point = m_view.WorldToFrame(marker->location.Place());
        const Vec2 onScreen = FrameGetPlacement(Frame()).position + point;
        const bool isLeft = onScreen.x < GmViewGetSize().x / 2, isLow = onScreen.y < GmViewGetSize().y / 2;
        UiSetTip(Frame(), marker->label.c_str());
        // `point` is measured from the frame's lower left corner.
        FrameSetTooltipPlacement(Frame(), kFrTipLeft | kFrTipBottom,
                                 (isLeft ? kFrTipLeft : kFrTipRight) | (isLow ? kFrTipBottom : kFrTipTop),
                                 point + Vec2{isLeft ? kDistance : -kDistance, isLow ? kDistance : -kDistance});
    }

    bool TryAnswerHitTest(const FrHitTest& test) override {
        const Vec2 point = {test.x, test.y};
        *test.hit = m_view.IsOnDisc(point) || IsOnButtons(point) || m_markers->FindAtPoint(m_view, point)
                        ? kFrPartClient
                        : kFrPartNone;
        return true;
    }
    void OnMouseOver(bool isOver) override {
        if (!isOver) HoverButton(kCompassNoFlag);
    }
    void OnMouseDown(const FrameMouseMsg& mouse) override {
        const Vec2 point = {mouse.x, mouse.y};
        if (mouse.button == kEvtLeftButton && CompassIsFinite(point) && !IsOnButtons(point))
            m_canvas->strokes.Begin(m_view.FrameToWorld(point), TimeGetMs());
    }
    void OnMouseMove(const FrameMouseMsg& mouse) override {
        const Vec2 point = {mouse.x, mouse.y};
        if (!CompassIsFinite(point)) return;
        HoverButton(FindButton(point));
        m_canvas->strokes.Extend(m_view.FrameToWorld(point), TimeGetMs());
    }
    void OnMouseUp(const FrameMouseMsg& mouse) override {
        const Vec2 point = {mouse.x, mouse.y};
        if (!CompassIsFinite(point)) return;
        ForgetKey();  // the click counts, and not a key that was pressed just before it
        const uint32_t button = FindButton(point);
        if (button == CompassAIControl::kClearAll) CompassFlagClear(kCompassAllFlags);
        if (button < kCompassFlags && !CompassAIControl::IsDisabled(button))
            Arm(button);
        else
            Abandon();
        const Vec2 place = m_view.FrameToWorld(point);
        const bool wasClick = m_canvas->strokes.Finish(place);
        if (wasClick) m_canvas->Ping(place);
    }

    void OnOwnDragMove(const FrameDragMsg& drag) override {
        // A flag that has just been placed is no longer armed, although its drag hasn't ended yet.
        const uint32_t flag = m_armed == kCompassNoFlag ? kCompassPartyFlag : m_armed;
        FrameSetCursorImage(Frame(), FileIdToName(kArtCursorFlag + flag), {});
        if (!*drag.result) FrameAddCursorImage(Frame(), FileIdToName(kArtCursorRefuses));
    }
    void OnOwnDragEnd(const FrameDragMsg& drag) override {
        m_isDragging = false;
        FrameClearCursor(Frame());
        HoverMarker(nullptr);
        if (!*drag.result) Disarm();  // it was dropped where flags can't be placed
    }
    void OnDropOver(bool isOver) override {
        if (!isOver) HoverMarker(nullptr);
    }
    bool TryAnswerDropQuery(const FrameDragMsg& drag) override {
        if (drag.value != kGmDragFlag) return true;
        *drag.result = kGmDropFlag;
        HoverButton(FindButton({drag.x, drag.y}));
        HoverMarker(m_markers->FindAtPoint(m_view, {drag.x, drag.y}));
        return true;
    }
    void OnDrop(const FrameDragMsg& drag) override {
        const Vec2 point = {drag.x, drag.y};
        const uint32_t button = FindButton(point);
        if (CompassAIControl::IsDisabled(button)) return Disarm();
        // A double click on a flag's button removes this flag, and one anywhere else all flags.
        if (drag.isDoubleClick || button == CompassAIControl::kClearAll) {
            CompassFlagClear(button < kCompassFlags ? button : kCompassAllFlags);
        } else if (button != kCompassNoFlag) {
            if (button == m_armed) return Disarm();
            m_wantsDrag = true;  // the drop ends the current drag
            return SetArmed(button);
        } else if (const MapMarker* marker = m_markers->FindAtPoint(m_view, point)) {
            Place(AgLocationAt(marker->location.Place(), 0));
        } else if (m_view.IsOnDisc(point)) {
            Place(AgLocationAt(m_view.FrameToWorld(point), 0));
        }
        Disarm();  // if Place hasn't done so
    }

    CompassView m_view;
    // The followed place, x and y.
    std::array<MathSmoothDamp, 2> m_glide = {{{.smoothTime = 0.5f}, {.smoothTime = 0.5f}}};
    std::optional<CompassMap> m_map;
    std::optional<CompassMarker> m_markers;
    std::optional<CompassTarget> m_agentsAndQuest;
    std::optional<CompassCanvas> m_canvas;
    std::optional<CompassAIControl> m_buttons;  // created when there is somebody who can be sent to a flag

    uint32_t m_armed = kCompassNoFlag;
    // The flag whose key has just been pressed. A quick second press removes the flag.
    uint32_t m_pressedKey = kCompassNoFlag;
    bool m_wantsDrag = false, m_isDragging = false;
};

}  // namespace

UserWord CompassProc(const FrameMsg& msg, void* data, void* result) { return UiWindowProc<Compass>(msg, data, result); }
