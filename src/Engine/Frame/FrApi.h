// The frame system's functions. See also FrContent.h (what frames show), FrText.h (texts and fonts), FrMouse.h, FrKey.h
// and FrLayout.h (children in cells, forms).
//
//     HFrame box = FrameCreate(parent, 0, 7, MyProc);
//     FrameSetRect(box, {100, 50}, {400, 300});
#pragma once

#include "Engine/Frame/FrNotice.h"
#include "Engine/Frame/FrTypes.h"

void FrameInitialize(HGrDevice device);
void FrameShutdown();

// Creating and destroying frames. A frame procedure may call all of these, even for its own frame.
HFrame FrameCreate(HFrame parent, uint32_t style, int32_t childId, FrameProc proc, UserWord createParam = 0,
                   const char16_t* name = nullptr);
bool FrameClose(HFrame frame);    // the frame and its parent can refuse; true: the frame is destroyed
void FrameDestroy(HFrame frame);  // does nothing if the frame no longer exists
void FrameDestroyChildren(HFrame frame);
bool FrameIsValid(HFrame frame);
bool FrameIsDestroying(HFrame frame);

// FrameEnable and FrameShow return the frame's answer to kFrEnabledChanged or kFrShownChanged. If nothing changes, they
// return their argument.
UserWord FrameEnable(HFrame frame, bool enable);
UserWord FrameShow(HFrame frame, bool show);
bool FrameIsEnabled(HFrame frame);
bool FrameIsEnabledInTree(HFrame frame);
bool FrameIsVisible(HFrame frame);  // the frame itself isn't hidden
bool FrameIsShown(HFrame frame);    // neither the frame nor any of its ancestors is hidden
bool FrameHasFocus(HFrame frame);
bool FrameIsMouseOver(HFrame frame);
uint32_t FrameGetStyle(HFrame frame, uint32_t mask);
void FrameSetUserData(HFrame frame, UserWord data);
UserWord FrameGetUserData(HFrame frame);
void FrameSetRenderEnabled(HFrame frame, bool on);  // false: a kFrView frame gets no kFrRender
void FrameSetCached(HFrame frame, bool on);  // false: stays visible when FrameRenderCacheEnable hides the interface
void FrameSetAlphaNotify(HFrame frame, bool on);  // true: gets kFrAlphaChanged, and has to fade its contents itself

// Messages.
UserWord FrameSend(HFrame frame, uint32_t code, void* data = nullptr, void* result = nullptr);
FrameProcedure FrameDefaultProc;  // passes a message on to the next procedure below
// Sends `msg` to another frame. Unlike FrameSend, this also works with the framework's own messages.
UserWord FrameForward(const FrameMsg& msg, void* data, void* result, HFrame to);
void FrameNotifyParent(HFrame frame, uint32_t code, void* data = nullptr, void* answer = nullptr);
// Lets the frame's procedures draw a part of it: sends kFrDrawElement.
void FrameSendPaint(HFrame frame, uint32_t kind, UserWord value, const FrRect& rect, uint32_t layer,
                    HGrModel* model = nullptr);

// Subscribes the frame to a broadcast message of the framework (kFrUpdate and later codes). For the game's notices, use
// a NoticeListener.
void FrameSubscribe(HFrame frame, uint32_t code);
void FrameUnsubscribe(HFrame frame, uint32_t code);
NoticeListener& FrameGetListener(HFrame frame);  // lives as long as the frame

// Deletes a procedure's own object as soon as no message or notice is being handled. Until then, one of the object's
// functions may still be running, even though its frame has been destroyed.
void FrameDeleteAfterMessages(void* object, void (*destroy)(void* object));

// Further procedures on top of the frame's own. The top one gets the messages first. FrameHandlerPush returns the index
// of the new one. FrameHandlerSet replaces a procedure; null leaves its place empty. `flags` are the procedure's own,
// as in FrameMsg.
uint32_t FrameHandlerPush(HFrame frame, FrameProc proc, uint32_t flags);
void FrameHandlerSet(HFrame frame, uint32_t index, FrameProc proc, uint32_t flags);
// Removes the top procedure, which `index` has to name. The procedure gets no kFrDetached.
void FrameHandlerPop(HFrame frame, uint32_t index);
bool FrameHasHandler(HFrame frame, FrameProc proc);
void FrameHandlerSetFlags(HFrame frame, FrameProc proc, uint32_t set, uint32_t clear);
FrameProcedure FrameDecorationProc;  // paints parts that have no skin in plain colours

// The tree.
HFrame FrameGetParent(HFrame frame);
int32_t FrameGetId(HFrame frame);
HFrame FrameGetChild(HFrame parent, int32_t id);  // 0: there is none
enum class FrEnum : uint32_t {
    kFirst,  // in the order of creation, which FrameReorder changes
    kLast,
    kNext,
    kFirstBySortKey,
    kPrevious,
    kNextBySortKey,
    kPreviousBySortKey,
    kLastBySortKey,
};
HFrame FrameEnumChild(HFrame frame, FrEnum mode, HFrame from = 0);
bool FrameContains(HFrame frame, HFrame other);
constexpr bool kFrBefore = true, kFrAfter = false;  // for FrameReorder
// Moves a frame directly before or after `other`, in the order of creation. If `other` is 0, the frame becomes the last
// child with kFrBefore, and the first child with kFrAfter.
void FrameReorder(HFrame frame, bool isBefore, HFrame other);
void FrameSetSortKey(HFrame frame, int32_t key);  // siblings with a higher key are on top
void FrameActivate(HFrame frame);                 // brings it, or the top-level frame around it, to the front

// Placement. A child that is anchored to a side of its parent keeps its distance to that side.
enum FrAnchor : uint32_t {
    kFrPlacedByForm = 1,
    kFrAnchorLeft = 2,
    kFrAnchorBottom = 4,
    kFrAnchorRight = 8,
    kFrAnchorTop = 16,
};
struct FramePlacement {
    uint32_t flags;  // FrAnchor
    // The distances of the frame's edges. With anchors on two opposite sides, each edge is measured from its own side.
    // With one anchor, both edges are measured from that side; without any, from the parent's middle outwards.
    float left, bottom, right, top;
};
// If a width or height is 0, the frame gets the one from its form, if it has one, or else its preferred one.
void FrameSetRect(HFrame frame, Vec2 position, Vec2 size);
void FrameSetRectAnchored(HFrame frame, Vec2 position, Vec2 size, uint32_t anchors);
void FrameMove(HFrame frame, Vec2 position);
void FrameSetWidth(HFrame frame, float width);
void FrameSetHeight(HFrame frame, float height);
void FrameSetSize(HFrame frame, Vec2 size);
void FrameSetPlacementRecord(HFrame frame, const FramePlacement& placement);
FramePlacement FrameGetPlacementRecord(HFrame frame);
Vec2 FrameGetMinSize(HFrame frame);
void FrameSetMinSize(HFrame frame, uint32_t width, uint32_t height);
void FrameSetMaxSize(HFrame frame, uint32_t width, uint32_t height);
void FrameSetScrollOffset(HFrame frame, Vec2 offset);  // moves the children, and clips them to the client rectangle

// Where the frame is now. FrameGetPlacementRecord returns what was set for it.
struct FramePlace {
    Vec2 position;
    Vec2 size;
    Vec2 parentSize;
    uint32_t anchors;
};
FramePlace FrameGetPlacement(HFrame frame);
Vec2 FrameMeasure(HFrame frame, Vec2 available);  // returns the frame's preferred size; `available` 0: no limit
FrInsets FrameGetInsets(HFrame frame);
FrRect FrameGetClipRect(HFrame frame);
void FrameInvalidate(HFrame frame);        // call this when the frame's preferred size may have changed
void FrameInvalidateLayout(HFrame frame);  // call this when the frame's children have to be arranged again

Vec2 FrameMapPoint(HFrame from, Vec2 point, HFrame to);
Vec2 FrameMapNormalized(HFrame frame, Vec2 point);  // `point` is from -1 to 1; returns client coordinates
float FrameGetPixelSize();
float FrameSnapToPixel(float v);       // rounds up to a whole pixel
Vec2 FrameSnapSizeToPixel(Vec2 size);  // rounds to the nearest whole pixel, not up
// Sets the projection for drawing in a kFrView frame. `angle` is the field of view along the diagonal, in radians, and
// `depth` the distance of the far plane.
void FrameSetFieldOfView(HFrame frame, float angle, float depth);

// A window's title and the name of the key that opens it, given as coded strings. The getters return the decoded texts;
// these are empty until they are decoded.
void FrameSetTitle(HFrame frame, const char16_t* codedText);
void FrameSetShortcutText(HFrame frame, const char16_t* codedText);
const char16_t* FrameGetTitle(HFrame frame);
const char16_t* FrameGetShortcutText(HFrame frame);

// Timers fire once.
void FrameSetTimer(HFrame frame, uint32_t id, float seconds);
void FrameKillTimer(HFrame frame, uint32_t id);
void FrameKillAllTimers(HFrame frame);

// kFrLanguageKeepsFonts changes only the texts, for a language that the current fonts can show. kFrLanguagePreview is
// for a language that shows only for a while, such as while a key is held, and for the return to the player's own.
enum FrLanguageFlags : uint32_t { kFrLanguageKeepsFonts = 1, kFrLanguagePreview = 2 };
void FrameSetLanguage(uint32_t language, uint32_t flags = 0);  // call TextSetLanguage first
void FrameSetTextSize(int32_t size);  // below 0: the smallest fonts, 10 % smaller for each step
int32_t FrameGetTextSize();
float FrameGetTextScale();  // the size of texts, compared with text size 0 in the first language
// `false` hides the interface, except for frames with FrameSetCached(frame, false). Calls are counted: each `false`
// needs a `true` before the interface is visible again.
void FrameRenderCacheEnable(bool on);
bool FrameRenderCacheIsActive();
