// Frames: the windows of the game's interface. A frame is a rectangle in a tree. Its frame procedures receive messages,
// and do all its work. This header has the messages and their records, FrApi.h the functions.
//
// Lengths are in frame units; a pixel is FrameGetPixelSize() units wide. x grows to the right and y upwards. Rectangles
// are {x0, y0, x1, y1}.
#pragma once

#include <type_traits>

#include "Base/rtl/RtlMath.h"
#include "Base/rtl/Types.h"
#include "Engine/Graphics/GrTypes.h"

using HFrame = uint32_t;       // 0: none
constexpr HFrame kFrRoot = 0;  // contains all other frames; not every function accepts it

struct FrRect {
    float x0, y0, x1, y1;
    float Width() const { return x1 - x0; }
    float Height() const { return y1 - y0; }
    bool operator==(const FrRect&) const = default;
};
struct FrInsets {
    float left, bottom, right, top;
};

// What a procedure gets with each message.
struct FrameMsg {
    HFrame frame;  // 0 for a message to the procedure itself, without a frame
    uint32_t code;
    UserWord* user;  // a value for the procedure's own use in this frame, 0 at first
    uint32_t style;
    uint32_t flags;  // the procedure's flags in this frame
    uint32_t index;  // the procedure's index in this frame, from the bottom
};
// `data` and `result` depend on the message. A procedure passes messages that it doesn't handle to FrameDefaultProc.
using FrameProcedure = UserWord(const FrameMsg& msg, void* data, void* result);
using FrameProc = FrameProcedure*;

// FrameData is for messages whose data or result is a record, FrameValue for those whose data is a number.
template <class T>
T& FrameData(void* data) {
    return *static_cast<T*>(data);
}
inline UserWord FrameValue(const void* data) { return reinterpret_cast<UserWord>(data); }
inline void* FrameDataFromValue(UserWord value) { return reinterpret_cast<void*>(value); }

enum FrameStyle : uint32_t {
    kFrHidden = 0x1,
    kFrDisabled = 0x2,
    kFrPopup = 0x8,      // closes when the player clicks elsewhere
    kFrModal = 0x10,     // frames below it get no input
    kFrTopLevel = 0x20,  // can be activated, and is drawn in front of all frames without this style
    kFrView = 0x40,      // clips its children, gets kFrRender, and mouse positions from -1 to 1
    kFrFillsParent = 0x80,
    kFrArrangedByParent = 0x100,  // the parent gets kFrArrange when this frame changes
    kFrSizesParent = 0x200,       // the parent's size depends on this frame
    kFrFirstOwnStyle = 0x400,     // from here on, each procedure defines styles of its own
};

// Combines flags of different types, such as these styles with those of a frame's procedure.
template <class A, class B>
requires(!std::is_same_v<A, B> && std::is_enum_v<A> && std::is_enum_v<B> && std::is_convertible_v<A, uint32_t> &&
         std::is_convertible_v<B, uint32_t>) constexpr uint32_t
operator|(A a, B b) {
    return uint32_t(a) | uint32_t(b);
}

enum FrameState : uint32_t {
    kFrHasOffset = 0x1,  // FrameSetScrollOffset was called
    kFrIsClippedOut = 0x2,
    kFrIsAlive = 0x4,  // all procedures have had kFrCreate
    kFrIsDestroying = 0x8,
    kFrIsDisabled = 0x10,
    kFrHasFocus = 0x20,
    kFrIsMouseOver = 0x40,
    kFrIsDropTarget = 0x80,
    kFrAlways = 0x100,  // set in every frame; nothing tests it
    kFrIsHidden = 0x200,
    kFrAlphaNotify = 0x400,      // see FrameSetAlphaNotify
    kFrIsPlaced = 0x800,         // the frame's rectangles have been computed
    kFrNoRender = 0x1000,        // see FrameSetRenderEnabled
    kFrNeedsArranging = 0x2000,  // gets kFrArrange even if the size stays the same
    kFrIsCached = 0x4000,        // see FrameSetCached
    kFrIsMoving = 0x8000,
    kFrIsSizing = 0x10000,
    kFrIsTransparent = 0x20000,  // the frame's alpha is 0
    kFrUnseen = kFrIsClippedOut | kFrIsHidden | kFrIsTransparent,
};

// The framework's messages. Their comments say which record `data` points to, or "value" if `data` is itself a number,
// and what `result` points to. Codes from 64 on belong to controls and windows, those from 0x10000001 on to the game's
// notices (FrNotice.h).
enum FrameCode : uint32_t {
    kFrDrawElement = 1,      // FrDrawElement: draw a part of a control, such as its background
    kFrActivated = 2,        // value: 1 or 0
    kFrCharacter = 3,        // FrameKeyMsg: a typed character, for the frame with the key hook or else the focus
    kFrQueryBase = 4,        // FrBaseQuery, without a frame: which procedure to build on
    kFrClassFirst = 5,       // without a frame: the procedure is used for the first time
    kFrClassLast = 6,        // without a frame: all frames are gone
    kFrQueryClose = 7,       // result: uint32_t, nonzero refuses
    kFrPaint = 8,            // FrPaint
    kFrCreate = 9,           // UserWord, the creation parameter
    kFrCreated = 10,         // the frame is complete, and its parent knows it
    kFrDetached = 11,        // the procedure's last message: it is removed from the frame
    kFrEnabledChanged = 12,  // value: 1 or 0
    kFrQueryInsets = 13,     // result: FrInsets
    kFrHitTest = 14,         // FrHitTest, in the client rectangle
    kFrHitTestOuter = 15,    // FrHitTest, in the outer rectangle
    // Input methods, for the frame that has the focus: const records of EvtInput.h.
    kFrCandidatesChanged = 16,
    kFrCandidatesClosed = 17,
    kFrCandidatesOpened = 18,
    kFrImeState = 19,
    kFrReadingClosed = 20,
    kFrReadingChanged = 21,
    kFrImeSelection = 22,
    kFrComposition = 23,
    // Keys and mouse: see FrKey.h and FrMouse.h.
    kFrKeyDown = 24,       // FrameKeyMsg
    kFrFocusChanged = 25,  // value: 1 or 0
    kFrKeyUp = 26,         // FrameKeyMsg
    kFrAlphaChanged = 27,  // float, for frames that asked for it
    kFrMouseDown = 28,     // FrameMouseMsg
    kFrMouseOver = 29,     // value: 1 or 0
    kFrDragEnd = 30,       // FrameDragMsg, to the frame on which the drag began
    kFrDragMove = 31,      // FrameDragMsg, to the frame on which the drag began
    kFrDrop = 32,          // FrameDragMsg
    kFrDropOver = 33,      // value: 1 or 0
    kFrQueryDrop = 34,     // FrameDragMsg; a nonzero result accepts the drop
    kFrPartChanged = 35,   // FrPartStateChanged: a part of the frame is pressed or pointed at, or no longer
    kFrMouseMove = 36,     // FrameMouseMsg
    kFrMouseLook = 37,     // FrameMouseMsg; x and y are the motion
    kFrMouseUp = 38,       // FrameMouseMsg
    kFrMouseWheel = 39,    // FrameMouseMsg
    kFrChildNotify = 40,   // FrNotify, from a child
    kFrNotify = 41,        // FrNotify, before the parent sees it; result: uint32_t, nonzero stops it
    kFrPlaced = 42,        // FrPlaced
    kFrRender = 43,        // FrRender
    kFrShownChanged = 44,  // value: 1 or 0
    kFrArrange = 45,       // FrArrange: place the children
    kFrMeasure = 46,       // FrMeasure
    kFrFontChanged = 47,
    kFrTextReady = 48,  // see FrText.h
    kFrTimer = 49,      // FrTimer
    // The player begins or stops moving or resizing the frame with the mouse.
    kFrMoveStart = 50,
    kFrMoveEnd = 51,
    kFrSizeStart = 52,
    kFrSizeEnd = 53,
    // Messages from here on go to all frames that subscribed to them.
    kFrUpdate = 54,            // FrUpdate: once per step, after the input
    kFrTick = 55,              // FrUpdate: once per step, before the input
    kFrImeChanged = 56,        // FrChange: the input method's language, an ImeLanguage
    kFrKeysChanged = 57,       // the commands of the keys have changed
    kFrLanguageChanged = 58,   // FrLanguage
    kFrMouseOverChanged = 59,  // FrChange: the frame under the mouse
    kFrPosted = 60,            // FrPosted: a message from another thread
    kFrPreDraw = 61,           // float: seconds
    kFrAfterDraw = 62,
    kFrScreenChanged = 63,
    kFrFirstOwnCode = 64,
};

struct FrDrawElement {
    uint32_t kind;   // each control has its own kinds; 0: the background
    UserWord value;  // depends on the kind
    FrRect rect;
    uint32_t layer;
    HGrModel* model;  // may be null; receives the drawn model, which the frame owns
};
struct FrBaseQuery {
    HFrame parent;
    uint32_t* style;
    UserWord createParam;
    FrameProc* base;
    uint32_t* baseFlags;
    UserWord* baseParam;  // the creation parameter for the base procedure; the same as createParam unless it is changed
};
// The client rectangle is {0, 0, width, height}; `outer` is the whole frame around it, in the same coordinates.
struct FrPaint {
    bool Wants(uint32_t layer) const { return layers >> layer & 1; }  // whether to draw in this layer now
    FrRect Client() const { return {0, 0, width, height}; }

    uint32_t layers;
    float width, height;
    FrRect outer;
    uint32_t pressedPart, hoveredPart;  // FrPart
};
struct FrHitTest {
    float x, y;
    float width, height;
    uint32_t* hit;  // FrPart
};
// The part of a frame that is under the mouse. Frames can define further parts, which kFrPartChanged reports.
enum FrPart : uint32_t {
    kFrPartNone = 0,  // the frame below gets the mouse
    kFrPartClient = 1,
    kFrPartClose = 2,    // a click closes the frame
    kFrPartTopLeft = 4,  // corners and edges resize the frame
    kFrPartTopRight = 5,
    kFrPartBottomRight = 6,
    kFrPartBottomLeft = 7,
    kFrPartTop = 8,
    kFrPartRight = 9,
    kFrPartBottom = 10,
    kFrPartLeft = 11,
    kFrPartCaption = 12,  // moves the frame
    kFrFirstOwnPart = 13,
};
constexpr uint32_t FrPartBit(uint32_t part) { return 1u << (part & 31); }  // parts from 32 on share the lower bits
struct FrPartStateChanged {
    bool isDoubleClick;
    uint32_t changed;  // FrPartBits of the parts whose state has changed
    uint32_t pressed, hovered;
};
struct FrNotify {
    HFrame child;
    int32_t childId;
    uint32_t code;
    void* data;
    void* answer;
};
enum FrNotifyCode : uint32_t {
    kFrNotifyClose = 1,  // answer: uint32_t, nonzero refuses
    kFrNotifyCreated = 2,
    kFrNotifyDestroyed = 3,
    kFrNotifySize = 4,   // the child's preferred size may have changed
    kFrNotifyMouse = 5,  // data: FrameMouseMsg; a button was pressed on the child
    kFrFirstOwnNotify = 6,
};
struct FrPlaced {
    float x, y, width, height;
    float parentWidth, parentHeight;
};
struct FrArrange {
    Vec2 ClientSize() const { return {width, height}; }
    float width, height;
    FrRect outer;
};
struct FrMeasure {
    Vec2 Available() const { return {width, height}; }
    float width, height;  // the available space
    Vec2* wanted;
};
struct FrRender {
    float seconds;
    GrRect viewport;  // in fractions of the screen
};
struct FrTimer {
    uint32_t id;
    float seconds;
};
struct FrUpdate {
    float smoothedTime;  // in seconds
    float stepTime;      // in seconds
    uint32_t flags;      // kFrUpdate: EvtOrigin
};
struct FrChange {
    uint32_t before, now;
};
struct FrLanguage {
    uint32_t language;
    uint32_t isPreview;  // 1: a preview begins or ends (kFrLanguagePreview)
};
struct FrPosted {
    uint32_t id;
    uint32_t channel;  // the id of the network connection that the message is about; 0: none
    uint32_t size;
    const void* data;
};
