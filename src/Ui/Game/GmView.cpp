#include "Ui/Game/GmView.h"

#include "Base/rtl/Assign.h"
#include "Client/Mission/MsCli.h"
#include "Engine/Frame/FrContent.h"
#include "Engine/Graphics/GrDevice.h"
#include "Ui/Game/Camera/GmWalk.h"
#include "Ui/Game/GmViewParts.h"
#include "Ui/Kit/UiDialogs.h"
#include "Ui/Kit/UiEvents.h"
#include "Ui/Kit/UiPump.h"
#include "Ui/Kit/UiWindow.h"
#include "View/Agent/AvApi.h"

extern const GmTopic kGmWorldTopic, kGmMouseTopic, kGmWindowTopic, kGmTargetTopic, kGmOverheadTopic, kGmHudTopic,
    kGmStatusTopic, kGmSkillTopic, kGmChatTopic, kGmAgentTopic, kGmHeroTopic, kGmTradeTopic, kGmInventoryTopic,
    kGmCompassTopic, kGmPanelTopic, kGmPlaceholderTopic, kGmAdviceTopic, kGmDeveloperTopic;

namespace {

// The topic of the world comes first, because the others use its camera.
const GmTopic* const kTopics[] = {
    &kGmWorldTopic,     &kGmMouseTopic,   &kGmWindowTopic, &kGmTargetTopic,      &kGmOverheadTopic, &kGmHudTopic,
    &kGmStatusTopic,    &kGmSkillTopic,   &kGmChatTopic,   &kGmAgentTopic,       &kGmHeroTopic,     &kGmTradeTopic,
    &kGmInventoryTopic, &kGmCompassTopic, &kGmPanelTopic,  &kGmPlaceholderTopic, &kGmAdviceTopic,   &kGmDeveloperTopic,
};

HFrame s_view = 0;
struct Look {
    bool operator==(const Look&) const = default;
    bool isFullScreen, isNarrow;
} s_look;
std::array<uint8_t, kGmChildCount> s_hideReasons;  // a bit for each GmHideReason

// Calls one of the functions in GmTopic, such as `update`, for each topic that has it.
template <class... Arguments>
void Tell(void (*GmTopic::*step)(Arguments...), Arguments... arguments) {
    for (const GmTopic* topic : kTopics)
        if (topic->*step) (topic->*step)(arguments...);
}

class View : public UiWindow {
public:
    static void ChooseBaseAndStyle(FrBaseQuery& query) { *query.style |= kFrView; }

private:
    void OnCreate(UserWord flags) override {
        EdCheck(!s_view);
        s_view = Frame();
        s_hideReasons = {};
        s_look = {};
        FrameSetCached(Frame(), false);  // the world stays visible when the player hides the interface
        FrameSetMouseFlags(Frame(), kFrTakesLeft | kFrTakesMiddle | kFrTakesRight | kFrTakesDrops | kFrTakesWheel, 0);
        Tell(&GmTopic::prepare);

        GmViewCreateHud();
        GmViewReopenWindows();
        GmViewPlaceChildrenByAllForms();
        GmHudPlaceAll();
        GmViewRegisterKeys();

        for (size_t i = 0; i < std::size(kTopics); ++i)
            for (const GmNoticeHandler& subscribe : kTopics[i]->notices) subscribe(m_listeners[i]);
        for (FrameCode code : {kFrUpdate, kFrTick, kFrKeysChanged, kFrPreDraw}) FrameSubscribe(Frame(), code);
        if (flags & kGmViewBeginsInCinematic) GmViewBeginInCinematic();
        Tell(&GmTopic::begin);
    }

    void OnDestroy() override {
        for (NoticeListener& listener : m_listeners) listener.ForgetAll();
        FrameDestroyChildren(Frame());  // before the topics release what the children use
        Tell(&GmTopic::end);
        s_view = 0;
        GmViewStoreSize({});
        FrameBroadcast(kUiLeaveGame, {});  // these defaults only end the connection to the game server
    }

    // The steps of one rendered frame, in order. Movements get the smoothed time, clocks and queues the exact one.
    void OnTick(const FrUpdate& update) override {
        GmViewLoadCameraMatrices();
        GmWalkUpdate(update.smoothedTime);
        AvUpdate(update.smoothedTime);
        MsCliProgressAdvance(update.stepTime);
    }
    void OnUpdate(const FrUpdate& update) override {
        UiPumpServices(update.stepTime);
        if (IsAlive()) Tell(&GmTopic::update, update.smoothedTime);  // UiPumpServices may have ended the view
    }
    void OnArrange(const FrArrange& area) override {
        const Look look = {GrDeviceFillsScreen(nullptr), area.width < kFullWidth};
        if (Assign(s_look, look)) GmViewPlaceChildrenByAllForms();
        GmViewStoreSize(area.ClientSize());
    }
    void OnPreDraw(float seconds) override { GmViewPrepareWorld(seconds); }
    void OnRender(const FrRender&) override { GmViewRenderWorld(); }

    void OnKeyDown(const FrameKeyMsg& key) override { GmViewOnKeyCommand(key); }
    void OnKeyUp(const FrameKeyMsg& key) override { GmViewOnKeyCommandUp(key); }
    void OnKeyBindingsChanged() override { GmViewRefreshWindowTitles(); }
    void OnMouseDown(const FrameMouseMsg& mouse) override { GmViewOnMouseDown(mouse); }
    void OnMouseUp(const FrameMouseMsg& mouse) override { GmViewOnMouseUp(mouse); }
    void OnMouseMove(const FrameMouseMsg& mouse) override { GmViewOnMouseMove(mouse); }
    void OnMouseWheel(const FrameMouseMsg& mouse) override { GmViewOnMouseWheel(mouse); }
    void OnMouseLook(const FrameMouseMsg& mouse) override { GmCamRotate(mouse.heldButtons, {mouse.x, mouse.y}); }

    bool TryAnswerDropQuery(const FrameDragMsg& drag) override {
        GmViewForEach(&GmTopic::drops, [&](const GmDropHandler& row) {
            if (row.kind == drag.value) *drag.result = row.accept(drag);
        });
        return true;
    }
    void OnDrop(const FrameDragMsg& drag) override {
        GmViewForEach(&GmTopic::drops, [&](const GmDropHandler& row) {
            if (row.kind == drag.value && row.drop && row.accept(drag)) row.drop(drag);
        });
    }

    void OnChildNotify(const FrNotify& notify) override {
        if (FrameIsDestroying(Frame())) return;
        if (notify.code == kFrNotifyClose && GmViewFindWindow(notify.childId))
            GmViewCloseWindow(GmChild(notify.childId));
        GmViewForEach(&GmTopic::children, [&](const GmChildHandler& row) {
            const bool isFromRow = notify.childId >= row.first && uint32_t(notify.childId - row.first) < row.count;
            if (isFromRow && row.code == notify.code) row.handle(notify);
        });
    }

    static constexpr float kFullWidth = 1024;  // from this width on, all parts have room side by side

    NoticeListener m_listeners[std::size(kTopics)];
};

// Hides a new child if GmViewSetChildHidden has hidden its id. Windows over agents have
// ids beyond kGmChildCount, and are never hidden in this way.
HFrame HideLikeId(HFrame child, GmChild id) {
    if (id < kGmChildCount && !GmViewChildShown(id) && FrameIsValid(child)) FrameShow(child, false);
    return child;
}

}  // namespace

UserWord GmViewProc(const FrameMsg& msg, void* data, void* result) { return UiWindowProc<View>(msg, data, result); }

std::span<const GmTopic* const> GmViewGetTopics() { return kTopics; }

GmPlayerRole GmViewGetPlayerRole() { return MsCliIsObserving() ? kGmObserving : kGmPlaying; }

HFrame GmViewFrame() { return s_view; }

void GmViewSetWindowsAlpha(float alpha) {
    if (!s_view) return;
    auto setIfTopLevel = [alpha](HFrame frame) {
        if (FrameGetStyle(frame, kFrTopLevel)) FrameSetAlpha(frame, alpha);
    };
    for (HFrame child : UiGetChildren(s_view)) {
        switch (FrameGetId(child)) {
            case kGmErrorText:  // the error text and the world map fade by themselves
            case kGmWorldMap: break;
            case kGmLevelProgress:  // its button is a top-level frame, so it doesn't fade with its parent
                std::ranges::for_each(UiGetChildren(child), setIfTopLevel);
                break;
            default: setIfTopLevel(child);
        }
    }
}

void GmViewPlaceChildren(const char16_t* form) {
    FrameSetForm(s_view, form);
    if (s_look.isNarrow) FrameSetForm(s_view, (std::u16string(form) + u"-Narrow").c_str());
}

void GmViewPlaceChildrenByAllForms() {
    for (const char16_t* form : {u"GmView", u"GmView-Dialog", u"GmView-Popup", u"GmView-Book"})
        GmViewPlaceChildren(form);
    FrameSetForm(s_view, s_look.isFullScreen ? u"GmView-FullScreen" : u"GmView-Windowed");
    GmViewPlaceTradeAndBags();
}

HFrame GmViewGet(GmChild id) { return s_view ? FrameGetChild(s_view, id) : 0; }

void GmViewDestroy(GmChild id) {
    while (const HFrame child = GmViewGet(id)) {
        if (FrameIsDestroying(child)) return;  // GmViewGet would find this child forever
        FrameDestroy(child);
    }
}

HFrame GmViewAddChild(GmChild id, FrameProc proc, uint32_t style, UserWord createParam, const char16_t* name) {
    EdCheck(s_view);
    return HideLikeId(FrameCreate(s_view, style, id, proc, createParam, name), id);
}
HFrame GmViewAsk(GmChild id, CodedString question, uint32_t style) {
    return HideLikeId(UiAsk(s_view, id, question, style), id);
}

void GmViewSetChildHidden(GmChild id, GmHideReason reason, bool isHidden) {
    uint8_t& reasons = s_hideReasons.at(id);
    if (isHidden)
        reasons |= 1 << reason;
    else
        reasons &= ~(1 << reason);
    if (const HFrame child = GmViewGet(id)) FrameShow(child, !reasons);
}

void GmViewHideHud(GmHideReason reason, bool isHidden) {
    int32_t first = kGmBundle, last = kGmLabel - 1;  // the HUD and the windows
    if (reason == kGmHiddenByCinematic) {            // also the book, the label and the world map
        first = kGmBook;
        last = kGmWorldMap;
    }
    for (int32_t id = first; id <= last; ++id) GmViewSetChildHidden(GmChild(id), reason, isHidden);
}

bool GmViewChildShown(GmChild id) { return !s_hideReasons.at(id); }

bool GmViewChildNotHiddenBy(GmChild id, GmHideReason reason) { return !(s_hideReasons.at(id) & 1 << reason); }
