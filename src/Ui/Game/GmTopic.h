// The inside of the game view. Its parts, windows, keys and notices are listed in tables. Each topic has a file of its
// own:
//
//     const GmTopic kGmBookTopic = {
//         .windows = {{kGmDiary, DiaryProc, u"Diary", kGmSizable, kGmPassing, kTextDiary, kCmdDiary}},
//         .notices = {GmOpensOn(kDiaryOffered, kGmDiary)},
//     };
//
// A window needs no more than this row. Its key and its entry in the start menu toggle it, and the form "GmView-Dialog"
// places it by its name. If the row has a preference (GmWindowPrefs.h), the window stays where the player puts it. A
// row without a procedure opens nothing.
#pragma once

#include <functional>
#include <vector>

#include "Engine/Event/EvtInput.h"
#include "Engine/Frame/FrKey.h"
#include "Engine/Frame/FrLayout.h"
#include "Engine/Frame/FrMouse.h"
#include "Ui/Game/Common/GmApi.h"
#include "Ui/Game/Common/GmNotices.h"
#include "Ui/Game/Common/GmWindowPrefs.h"
#include "Ui/Kit/UiKit.h"

enum GmPlayerRole : uint32_t { kGmPlaying = 1, kGmObserving = 2, kGmAlways = kGmPlaying | kGmObserving };

// Options that only some parts of the HUD need.
struct GmHudOptions {
    uint32_t observerPreference = kGmNoPreference;  // replaces the part's `preference` for observers
    uint32_t style = 0;
    uint32_t (*getStyle)() = nullptr;  // replaces `style` if that depends on the map
    int32_t sortKey = 0;               // parts with a higher key are on top
    UserWord createParam = 0;
    bool isRequired = false;       // the player can't hide it
    bool (*isWanted)() = nullptr;  // whether this map has the part; null: all maps do
    void (*setUp)(HFrame frame) = nullptr;
};
// A part of the HUD. It is created with the view, and placed by the form "GmView" until the player moves it.
struct GmHudDesc {
    GmChild id;
    FrameProc proc;
    const char16_t* name;
    TextId title;
    GmPlayerRole role;
    uint32_t preference = kGmNoPreference;
    GmHudOptions options = {};
};

// The usual `dialogFlags` of windows.
constexpr uint32_t kGmFixed = kUiDlgHasClose | kUiDlgHasTitle;
constexpr uint32_t kGmSizable = kGmFixed | kUiDlgSizesWidth | kUiDlgSizesHeight;
enum GmWindowKind {
    kGmPassing,     // closes when the player leaves the map
    kGmRemembered,  // opens again in the next map; needs a preference
    kGmModal,
    kGmDocked,  // drawn with the HUD instead of on top of it
};
// A window that the player opens and closes. While it is open, the view has a child with its id.
struct GmWindowDesc {
    GmChild id;
    FrameProc proc;
    const char16_t* name;
    uint32_t dialogFlags;
    GmWindowKind kind = kGmPassing;
    TextId title = kTextNone;     // replaces the title that the window has given itself
    uint32_t command = kCmdNone;  // toggles the window, unless `commands` has a row for this command
    GmStartMenuEntry entry = kGmEntryNone;
    uint32_t preference = kGmNoPreference;
};

struct GmKey {
    bool CyclesBackward() const { return modifiers & kEvtShift; }  // for commands that go through a list
    uint32_t index;  // which of the row's commands the player gives; 0: the first
    uint32_t modifiers;
};
// One key command, or several with consecutive numbers.
struct GmCommandRange {
    constexpr GmCommandRange(uint32_t first, uint32_t count = 1) : first(first), count(count) {}
    uint32_t first, count;
};
struct GmCommandDesc {
    GmCommandRange commands;
    GmPlayerRole role;
    void (*down)(GmKey key);
    void (*up)() = nullptr;
};

// Handles one kind of notification from `count` children, beginning with `first`.
struct GmChildHandler {
    GmChild first;
    uint32_t code;
    void (*handle)(const FrNotify& notify);
    uint32_t count = 1;
};

// Handles things that the player drops on the world.
struct GmDropHandler {
    uint32_t kind;                                 // a GmDragKind
    uint32_t (*accept)(const FrameDragMsg& drag);  // returns a GmDropAnswer; 0: refused
    void (*drop)(const FrameDragMsg& drag) = nullptr;
};

using GmNoticeHandler = std::function<void(NoticeListener&)>;

struct GmTopic {
    std::vector<GmHudDesc> hud;
    std::vector<GmWindowDesc> windows;
    std::vector<GmCommandDesc> commands;
    std::vector<GmChildHandler> children;
    std::vector<GmDropHandler> drops;
    std::vector<GmNoticeHandler> notices;  // several topics may listen to the same notice
    void (*prepare)() = nullptr;           // called before the view has any children
    void (*begin)() = nullptr;             // called when the view has its children and listens to notices
    void (*update)(float seconds) = nullptr;
    void (*end)() = nullptr;
};
std::span<const GmTopic* const> GmViewGetTopics();

// Children.
HFrame GmViewFrame();
HFrame GmViewGet(GmChild id);    // 0: there is none
void GmViewDestroy(GmChild id);  // destroys all children with this id
// Places children by a form. If the view is too narrow to show all parts side by side, the form with "-Narrow" after
// its name then moves some of them.
void GmViewPlaceChildren(const char16_t* form);
// Does the same with the forms for the HUD and the windows, and with the one for a full screen or for a window.
void GmViewPlaceChildrenByAllForms();
// Creates a child that isn't in the tables. It is hidden at first if GmViewSetChildHidden has hidden its id.
HFrame GmViewAddChild(GmChild id, FrameProc proc, uint32_t style = 0, UserWord createParam = 0,
                      const char16_t* name = nullptr);
// Asks a question with UiAsk. The box is hidden at first if GmViewSetChildHidden has hidden its id.
HFrame GmViewAsk(GmChild id, CodedString question, uint32_t style);
// Sends a control message to a child, if there is one.
template <class Result, class... Data>
Result GmViewSend(GmChild id, CtlMessage<Result(Data...)> message, const std::type_identity_t<Data>&... data) {
    const HFrame child = GmViewGet(id);
    return child ? message(child, data...) : Result();
}

// A child is visible while there is no reason to hide it. kGmHiddenForNow: the child has nothing to do at the moment.
enum GmHideReason : uint32_t { kGmHiddenForNow, kGmHiddenByCinematic, kGmHiddenByWorldMap, kGmHiddenByPlayer };
void GmViewSetChildHidden(GmChild id, GmHideReason reason, bool isHidden);
void GmViewHideHud(GmHideReason reason, bool isHidden);
bool GmViewChildShown(GmChild id);  // no reason to hide it; the child needn't exist
bool GmViewChildNotHiddenBy(GmChild id, GmHideReason reason);

// Windows. `data` is the creation parameter. Unless it is null, a window that is already open is created again.
HFrame GmViewOpenWindow(GmChild id, const void* data = nullptr);
void GmViewCloseWindow(GmChild id);
HFrame GmViewToggleWindow(GmChild id, const void* data = nullptr);  // returns 0 if it has closed the window
void GmViewCloseNpcWindows();
// Sets the agent that the NPC windows belong to. They stay open while it is the target.
void GmViewBindNpcWindowsTo(AgentId npc);
void GmViewChooseEntry(GmStartMenuEntry entry);

// A part of the HUD that the player can move.
struct GmHudElement {
    GmChild id;
    uint32_t preference;  // for its place; observers have other preferences than players
    bool isRequired;
    TextId title;
};
std::vector<GmHudElement> GmHudElementTable();

// Agents.
bool GmViewIsSelectKeyHeld();  // true while the player holds the key for selecting without acting
// Performs the default action on the agent. With kOnlyGo, the player's character only goes to the agent, unless the
// action is a trade. `clickFlags` are GmClickFlags, or 0 if there was no click.
enum class GmApproach { kAct, kOnlyGo };
void GmViewActOnAgent(AgentId agent, GmApproach approach, uint32_t clickFlags = 0);

// These make rows for `notices`. `function` gets the notice's record, or has no parameter if it doesn't need that.
template <class Notice, class Function>
GmNoticeHandler GmOn(Notice notice, Function function) {
    return [=](NoticeListener& listener) { listener.Listen(notice, function); };
}
// Opens a window when the notice arrives. The window's creation parameter points to the notice's record.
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
