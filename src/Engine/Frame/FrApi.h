// The frame system's functions. Beside them: FrContent.h (what frames show), FrText.h (texts and fonts), FrMouse.h,
// FrKey.h, FrLayout.h (children in cells, forms).
//
//     HFrame box = FrameCreate(parent, 0, 7, MyProc);
//     FrameSetRect(box, {100, 50}, {400, 300});
#pragma once

#include "Engine/Frame/FrNotice.h"
#include "Engine/Frame/FrTypes.h"

void FrameInitialize(HGrDevice device);
void FrameShutdown();

// Life. Everything here can be called from inside a procedure, also for the frame at hand.
HFrame FrameCreate(HFrame parent, uint32_t style, int32_t childId, FrameProc proc, UserWord createParam = 0,
                   const char16_t* name = nullptr);
bool FrameClose(HFrame frame);    // asks it and its parent first; true: it is gone
void FrameDestroy(HFrame frame);  // allows one that is gone already
void FrameDestroyChildren(HFrame frame);
bool FrameIsValid(HFrame frame);
bool FrameIsDestroying(HFrame frame);

UserWord FrameEnable(HFrame frame, bool enable);
UserWord FrameShow(HFrame frame, bool show);
bool FrameIsEnabled(HFrame frame);
bool FrameIsEnabledInTree(HFrame frame);
bool FrameIsVisible(HFrame frame);
bool FrameIsShown(HFrame frame);  // with all that it stands in
bool FrameHasFocus(HFrame frame);
bool FrameIsMouseOver(HFrame frame);
uint32_t FrameGetStyle(HFrame frame, uint32_t mask);
void FrameSetUserData(HFrame frame, UserWord data);
UserWord FrameGetUserData(HFrame frame);
void FrameSetRenderEnabled(HFrame frame, bool on);
void FrameSetCached(HFrame frame, bool on);
void FrameSetAlphaNotify(HFrame frame, bool on);

// Messages.
UserWord FrameSend(HFrame frame, uint32_t code, void* data = nullptr, void* result = nullptr);
FrameProcedure FrameDefaultProc;                                                  // the procedure below
UserWord FrameForward(const FrameMsg& msg, void* data, void* result, HFrame to);  // a message of any code
void FrameNotifyParent(HFrame frame, uint32_t code, void* data = nullptr, void* answer = nullptr);
void FrameSendPaint(HFrame frame, uint32_t kind, UserWord value, const FrRect& rect, uint32_t layer,
                    HGrModel* model = nullptr);

// For the frames' own messages from kFrUpdate on. The game's notices are heard with a NoticeListener.
void FrameSubscribe(HFrame frame, uint32_t code);
void FrameUnsubscribe(HFrame frame, uint32_t code);
NoticeListener& FrameGetListener(HFrame frame);  // one that goes with the frame

// For a procedure's own object: it is deleted when no message or notice is under way any more, since its frame may
// have been destroyed from inside one of its functions.
void FrameDeleteAfterMessages(void* object, void (*destroy)(void* object));

// More procedures on top of a frame's own.
uint32_t FrameHandlerPush(HFrame frame, FrameProc proc, uint32_t flags);
void FrameHandlerSet(HFrame frame, uint32_t index, FrameProc proc, uint32_t flags);
void FrameHandlerPop(HFrame frame, uint32_t index);
bool FrameHasHandler(HFrame frame, FrameProc proc);
void FrameHandlerSetFlags(HFrame frame, FrameProc proc, uint32_t set, uint32_t clear);
FrameProcedure FrameDecorationProc;  // plain colours for what has no skin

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
void FrameReorder(HFrame frame, bool isBefore, HFrame other);  // 0: to the end, or to the front
void FrameSetSortKey(HFrame frame, int32_t key);
void FrameActivate(HFrame frame);

// Places. The parent keeps a child's distance to the sides that it is anchored to.
enum FrAnchor : uint32_t {
    kFrPlacedByForm = 1,
    kFrAnchorLeft = 2,
    kFrAnchorBottom = 4,
    kFrAnchorRight = 8,
    kFrAnchorTop = 16,
};
struct FramePlacement {
    uint32_t flags;  // FrAnchor, and whether the size is the frame's own
    float left, bottom, right, top;
};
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
void FrameSetScrollOffset(HFrame frame, Vec2 offset);

struct FramePlace {
    Vec2 position;
    Vec2 size;
    Vec2 parentSize;
    uint32_t anchors;
};
FramePlace FrameGetPlacement(HFrame frame);
Vec2 FrameMeasure(HFrame frame, Vec2 available);  // the size that it wants
FrInsets FrameGetInsets(HFrame frame);
FrRect FrameGetClipRect(HFrame frame);
void FrameInvalidate(HFrame frame);        // it may want another size
void FrameInvalidateLayout(HFrame frame);  // its children want other places

Vec2 FrameMapPoint(HFrame from, Vec2 point, HFrame to);
Vec2 FrameMapNormalized(HFrame frame, Vec2 point);  // from -1 to 1
float FrameGetPixelSize();
float FrameSnapToPixel(float v);
Vec2 FrameSnapSizeToPixel(Vec2 size);
void FrameSetFieldOfView(HFrame frame, float angle, float depth);

// A window's title and the name of the key that opens it, given as coded strings. They can be read once decoded.
void FrameSetTitle(HFrame frame, const char16_t* codedText);
void FrameSetShortcutText(HFrame frame, const char16_t* codedText);
const char16_t* FrameGetTitle(HFrame frame);
const char16_t* FrameGetShortcutText(HFrame frame);

// Timers run out once.
void FrameSetTimer(HFrame frame, uint32_t id, float seconds);
void FrameKillTimer(HFrame frame, uint32_t id);
void FrameKillAllTimers(HFrame frame);

enum FrLanguageFlags : uint32_t { kFrLanguageKeepsFonts = 1, kFrLanguagePreview = 2 };
void FrameSetLanguage(uint32_t language, uint32_t flags = 0);  // after TextSetLanguage
void FrameSetTextSize(int32_t size);
int32_t FrameGetTextSize();
float FrameGetTextScale();
void FrameRenderCacheEnable(bool on);
bool FrameRenderCacheIsActive();
