// The inside of the game view. All that it has, opens and answers stands in tables, a file for each topic:
//
//     const GmTopic kGmBookTopic = {
//         .windows = {{kGmDiary, DiaryProc, u"Diary", kGmSizable, kGmPassing, kTextDiary, kCmdDiary}},
//         .notices = {GmOpensOn(kDiaryOffered, kGmDiary)},
//     };
//
// That row is all a window needs: its key and its entry of the start menu toggle it, and the form "GmView-Dialog"
// places it by its name. With a preference, its place among those of PrefConst.cpp, it also stays where the player puts
// it. A row without a procedure opens nothing.
#pragma once

#include <functional>
#include <vector>

#include "Engine/Event/EvtInput.h"
#include "Engine/Frame/FrKey.h"
#include "Engine/Frame/FrLayout.h"
#include "Engine/Frame/FrMouse.h"
#include "Settings/Pref.h"
#include "Ui/Game/Common/GmApi.h"
#include "Ui/Game/Common/GmNotices.h"
#include "Ui/Kit/UiKit.h"

constexpr uint32_t kGmNoPreference = kPrefWindowCount;
enum GmMode : uint32_t { kGmPlaying = 1, kGmObserving = 2, kGmAlways = 3 };

// What only some parts of the HUD have.
struct GmHudOptions {
    uint32_t observerPreference = kGmNoPreference;
    uint32_t style = 0;
    uint32_t (*getStyle)() = nullptr;  // where that depends on the map
    int32_t sortKey = 0;
    UserWord createParam = 0;
    bool isAlwaysShown = false;    // the player can't hide it
    bool (*isWanted)() = nullptr;  // in this map
    void (*setUp)(HFrame frame) = nullptr;
};
// A part of the HUD: it is made with the view, and the form "GmView" places it until the player does.
struct GmHudDesc {
    GmChild id;
    FrameProc proc;
    const char16_t* name;
    TextId title;
    GmMode mode;
    uint32_t preference = kGmNoPreference;
    GmHudOptions options = {};
};

// A window that the player opens and closes. It is open while the view has the child.
constexpr uint32_t kGmFixed = kUiDlgHasClose | kUiDlgHasTitle;
constexpr uint32_t kGmSizable = kGmFixed | kUiDlgSizesWidth | kUiDlgSizesHeight;
enum GmWindowKind {
    kGmPassing,
    kGmRemembered,  // it is open again in the next map: this needs a preference
    kGmModal,
    kGmDocked,
};
struct GmWindowDesc {
    GmChild id;
    FrameProc proc;
    const char16_t* name;
    uint32_t dialogFlags;
    GmWindowKind kind = kGmPassing;
    TextId title = kTextNone;
    uint32_t command = kCmdNone;  // toggles it, unless the command has a row of its own
    GmStartMenuEntry entry = kGmEntryNone;
    uint32_t preference = kGmNoPreference;
};

// What `count` commands from `first` on do.
struct GmKey {
    bool IsReversed() const { return modifiers & kEvtShift; }
    uint32_t index;  // counted from the first
    uint32_t modifiers;
};
struct GmCommandDesc {
    uint32_t first, count;
    GmMode mode;
    void (*down)(GmKey key);
    void (*up)() = nullptr;
};

// What `count` children from `first` on notify the view of.
struct GmChildHandler {
    GmChild first;
    uint32_t code;
    void (*handle)(const FrNotify& notify);
    uint32_t count = 1;
};

// What can be dropped on the ground.
struct GmDropHandler {
    uint32_t kind;
    uint32_t (*accept)(const FrameDragMsg& drag);  // 0: not now
    void (*drop)(const FrameDragMsg& drag) = nullptr;
};

using GmNoticeHandler = std::function<void(NoticeListener&)>;

struct GmTopic {
    std::vector<GmHudDesc> hud;
    std::vector<GmWindowDesc> windows;
    std::vector<GmCommandDesc> commands;
    std::vector<GmChildHandler> children;
    std::vector<GmDropHandler> drops;
    std::vector<GmNoticeHandler> notices;  // several topics may hear the same one
    void (*prepare)() = nullptr;           // before the view has children
    void (*begin)() = nullptr;             // when they stand, and notices are heard
    void (*update)(float seconds) = nullptr;
    void (*end)() = nullptr;
};
std::span<const GmTopic* const> GmViewGetTopics();

// Children.
HFrame GmViewFrame();
HFrame GmViewGet(GmChild id);    // 0: there is none
void GmViewDestroy(GmChild id);  // all that have this id
bool GmViewIsNarrow();           // not all has room side by side
void GmViewApplyForms();         // places the parts of the HUD that there are now, as the view's size and mode want it
// Any other child than those of the tables; it is hidden if its id is.
HFrame GmViewCreate(GmChild id, FrameProc proc, uint32_t style = 0, UserWord createParam = 0,
                    const char16_t* name = nullptr);
HFrame GmViewAsk(GmChild id, CodedString question, uint32_t style);  // likewise, with UiAsk
// Sends a control message to a child, if there is one.
template <class Result, class... Data>
Result GmViewSend(GmChild id, CtlMessage<Result(Data...)> message, const std::type_identity_t<Data>&... data) {
    const HFrame child = GmViewGet(id);
    return child ? message(child, data...) : Result();
}

// A child is seen while there is no reason to hide it.
enum GmHideReason : uint32_t { kGmHiddenForNow, kGmHiddenByCinematic, kGmHiddenByWorldMap, kGmHiddenByPlayer };
void GmViewSetChildHidden(GmChild id, GmHideReason reason, bool isHidden);
void GmViewHideHud(GmHideReason reason, bool isHidden);
bool GmViewChildShown(GmChild id);
bool GmViewChildNotHiddenBy(GmChild id, GmHideReason reason);

// Windows. `data` is the create parameter; with it, one that is open is made anew.
HFrame GmViewOpenWindow(GmChild id, const void* data = nullptr);
void GmViewCloseWindow(GmChild id);
HFrame GmViewToggleWindow(GmChild id, const void* data = nullptr);  // 0: it is closed now
void GmViewCloseNpcWindows();
void GmViewSetNpcTarget(AgentId agent);  // whose window opens: it stays open while that is the target
void GmViewChooseEntry(GmStartMenuEntry entry);

// The parts of the HUD that the player can place in the present mode.
struct GmHudElement {
    GmChild id;
    uint32_t preference;
    bool isAlwaysShown;
    TextId title;
};
std::vector<GmHudElement> GmHudElementTable();

// Agents.
bool GmViewIsSelectOnly();
void GmViewActOnAgent(AgentId agent, bool isForced, uint32_t clickFlags);

// Rows of `notices`. The function may leave out the record.
template <class Notice, class Function>
GmNoticeHandler GmOn(Notice notice, Function function) {
    return [=](NoticeListener& listener) { listener.Listen(notice, function); };
}
// The window's create parameter points to the notice's record.
template <class Record>
GmNoticeHandler GmOpensOn(UiEventCode<Record> notice, GmChild window) {
    if constexpr (std::is_void_v<Record>)
        return GmOn(notice, [=] { GmViewOpenWindow(window); });
    else
        return GmOn(notice, [=](const Record& record) { GmViewOpenWindow(window, &record); });
}
template <class Notice>
GmNoticeHandler GmClosesOn(Notice notice, GmChild window) {
    return GmOn(notice, [=] { GmViewCloseWindow(window); });
}
