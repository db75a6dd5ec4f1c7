// The frame record, and the functions that the modules of the frame system call in one another.
//
// Any message can destroy any frame. Code that sends one has to keep the frame's handle, and to check FrameIsValid
// before it touches the record again.
#pragma once

#include <memory>
#include <set>
#include <span>
#include <vector>

#include "Base/rtl/Array.h"
#include "Base/rtl/Hash.h"
#include "Engine/Event/Evt.h"
#include "Engine/Frame/FrApi.h"
#include "Engine/Frame/FrPart.h"

struct FrameRecord;
struct EvtMouse;
struct EvtKey;

struct FrEventHandler {
    EvtType type;
    EvtHandler handler;
};
struct FrHandler {
    static constexpr uint32_t kActive = 0x80000000;  // set in `flags` while the procedure gets messages
    FrameProc proc = nullptr;
    UserWord user = 0;
    uint32_t flags = 0;
};
struct FrTimerNode {
    uint32_t id;
    float seconds;      // from FrameSetTimer until the timer fires
    uint32_t lastTick;  // the latest tick that was added to `elapsed`
    float elapsed = 0;
    Link<FrTimerNode> link;
};
struct FrCapture {  // a held mouse button, and the frame on which it was pressed
    uint32_t button;
    FrameRecord* frame;
    Link<FrCapture> ofAll, ofFrame;
};
struct FrKeyNode {  // a held key and the frame that got it, or a key that a frame registered for
    uint32_t code;
    uint32_t flags;
    FrameRecord* frame;
    Link<FrKeyNode> ofCode, ofFrame;
};
struct FrLayerModels {
    std::span<const HGrModel> All() const { return {models.Data(), models.Count()}; }

    Array<HGrModel> models;
    // Where `models` are in the list of all drawn models, as long as that list has the version `listVersion`. It gets
    // a new version each time it is built.
    uint32_t listVersion = 0, first = 0, count = 0;
};
struct FrFade {
    uint32_t flags = 0;
    float start = 1, target = 1;
    float elapsed = 0, duration = 0;
};

// Orders siblings from the lowest to the topmost by their sort keys. Of siblings with the same key, the one that got
// its key last is on top.
struct FrIsBelow {
    bool operator()(const FrameRecord* a, const FrameRecord* b) const;
};
using FrStack = std::set<FrameRecord*, FrIsBelow>;
struct FrChildExtent {
    float bottom;
    float top;  // the highest top edge of this child and all children before it
    FrameRecord* child;
};

struct FrameRecord {
    FrameRecord(FrameRecord* parent, uint32_t style, int32_t childId, const char16_t* name);
    ~FrameRecord();

    bool HasTopLevelStyle() const { return style & kFrTopLevel; }

    // The frame itself.
    HFrame handle = 0;
    uint32_t state = kFrAlways | kFrIsCached;
    uint32_t style;
    UserWord userData = 0;
    std::vector<std::unique_ptr<FrHandler>> handlers;  // the top one is last
    NoticeListener subscriptions;

    // The frame's place in the tree. FrameGetChild finds the frame by `idKey`, FrFindChildByName by `nameKey`.
    struct IdKey {
        HFrame parent;  // 0: this frame is the root
        int32_t id;
        bool operator==(const IdKey&) const = default;
    };
    struct NameKey {
        HFrame parent;
        uint32_t nameHash;
        bool operator==(const NameKey&) const = default;
    };
    FrameRecord* parent;
    int32_t childId;
    int32_t sortKey = 0;
    uint64_t sortTurn = 0;  // greater for frames that got their sort key later
    IdKey idKey;
    NameKey nameKey;
    HashNode<FrameRecord> idNode, nameNode;
    Link<FrameRecord> siblings;
    Link<FrameRecord> topLevels;  // linked as long as the frame can be activated
    List<FrameRecord, &FrameRecord::siblings> children;
    FrStack stack, childrenInSight;  // all children, and those that aren't clipped out

    // The frame's rectangles, in screen coordinates. While the frame is out of sight, the rectangles aren't updated
    // when its parent moves. Callers that don't know whether the frame is visible use IRectGetOuter and IRectGetClient.
    FramePlacement placement{kFrPlacedByForm};
    FrRect outer{}, client{};
    FrRect clip{};            // clips the frame's contents and children
    Vec2 lastParentCorner{};  // the parent's lower left client corner when the rectangles were computed
    // In client coordinates, sorted by their bottoms; empty: a child has changed.
    std::vector<FrChildExtent> childExtents;
    Vec2 minSize{}, maxSize{};
    Vec2 scrollOffset{};
    Link<FrameRecord> layoutQueue;

    // The frame's contents.
    Array<FrLayerModels> layers;
    uint32_t invalidLayers = 0xFFFFFFFF;
    float alpha = 1;
    FrFade fade;
    Link<FrameRecord> paintQueue, fades;
    uint32_t drawLevel = 0;  // frames with a higher level are drawn later, and so are in front

    // Mouse, keys and time.
    uint32_t mouseFlags;
    uint32_t heldButtons = 0;
    List<FrCapture, &FrCapture::ofFrame> captures;
    List<FrKeyNode, &FrKeyNode::ofFrame> heldKeys, keyRegistrations;
    List<FrTimerNode, &FrTimerNode::link> timers;
    Link<FrameRecord> timedFrames;
};

// Frames and their state.
FrameRecord& IFrameGetRecord(HFrame frame);  // fatal if the frame no longer exists
FrameRecord& IFrameGetRecordOrRoot(HFrame frame);
FrameRecord* IFrameFind(HFrame frame);  // null: the frame no longer exists
HFrame IFrameCreateRoot();
void IFrameInitFromStyle(FrameRecord& frame);  // applies the style, once all procedures have added to it
void IFrameRecycleHandles();
void IFrameSetState(FrameRecord& frame, uint32_t bits, bool on);
// Some states, such as the focus, belong to one frame at a time. This function moves such a state from `marked`, the
// frame that has it now, to `frame`. `state` is its bit in FrameState. Both frames get the message `code`.
void IFrameMoveMark(HFrame& marked, HFrame frame, uint32_t state, uint32_t code);
bool IFrameIsSeen(const FrameRecord& frame);  // neither the frame nor any of its ancestors is kFrUnseen
// Whether the frame itself has appeared or disappeared between the states `before` and `now`. Its ancestors don't
// matter.
inline bool IFrameSeenChanged(uint32_t before, uint32_t now) {
    const bool wasSeen = !(before & kFrUnseen), isSeen = !(now & kFrUnseen);
    return wasSeen != isSeen;
}

// Messages. Data that is only read may be const.
UserWord IFrameMsgSend(FrameRecord& frame, uint32_t code, const void* data = nullptr, void* result = nullptr);
// Sends kFrNotify to the frame, and then kFrChildNotify to its parent.
void IFrameNotify(FrameRecord& frame, uint32_t code, void* data = nullptr, void* answer = nullptr);
void IFrameMsgInit(FrameRecord& frame, FrameProc proc, UserWord createParam);
void IFrameMsgDetachHandlers(FrameRecord& frame);
void IFrameMsgFreeOldHandlers();  // until this call, procedures that are still running can use FrameMsg::user
void IFrameMsgOnNoFramesLeft();   // tells all procedures that the last frame is gone

// The tree.
FrameRecord& IFrameGetRoot();
void IFrameRelationInit(FrameRecord& frame, const char16_t* name);
void IFrameRelationDone(FrameRecord& frame);
void IFrameRelationUpdateInSight(FrameRecord& frame, uint32_t oldState);
void IFrameTopLevelRegister(FrameRecord& frame);
void IFrameTopLevelRemove(FrameRecord& frame);
std::vector<FrameRecord*> IFrameListTopLevelsBackToFront();
constexpr int32_t kFrTooltipId = -1, kFrFollowerId = -2;  // children of the root; BringToFront says what they cover

// Rectangles.
void IRectQueue(FrameRecord& frame);  // FrQueueToBePlaced does the same
// Updates `parent` after one of its children was added, changed or removed.
void IRectAffectParent(HFrame parent, uint32_t childStyle);
void IRectLayoutRun();
void IRectResetAll();
// Moves the frame's upper left corner to `position`, measured from the parent's upper left, y downwards.
void IRectMoveFromTop(FrameRecord& frame, Vec2 position);
uint32_t IRectHitTest(FrameRecord& frame, Vec2 point);  // returns an FrPart
FrRect IRectGetOuter(const FrameRecord& frame);
FrRect IRectGetClient(const FrameRecord& frame);
FrRect IRectGetOuterInOwnClient(const FrameRecord& frame);  // the outer rectangle, in the frame's client coordinates
// The clip rectangles, in whole pixels: IRectGetClientClip for the client's contents, IRectGetParentClip for the layers
// behind and around them.
FrRect IRectGetParentClip(const FrameRecord& frame);
FrRect IRectGetClientClip(const FrameRecord& frame);
// Sets the transforms for models that are drawn within `clip`. The models' coordinates start at `origin`, a point on
// the screen.
void IRectSetDrawTransforms(const FrRect& clip, Vec2 origin);
void IFrameSetScreenSize(uint32_t width, uint32_t height);  // in pixels
FrRect IFrameGetScreen();                                   // in frame units, from {0, 0}

void IFrameTimerTick(float seconds);
void IFrameTimerRelease(FrameRecord& frame);

// Contents.
void IFrameContentInvalidate(FrameRecord& frame, uint32_t layerBits = 0xFFFFFFFF);
void IFrameContentUpdateView(FrameRecord& frame);  // call this when the frame has moved
// Adds models to a layer, and takes ownership of them.
void IFrameContentAddAndOwn(FrameRecord& frame, std::span<const HGrModel> models, uint32_t layer);
void IFrameContentOnFrameState(FrameRecord& frame, uint32_t oldState);
void IFrameContentRepaintAndAnimate(float seconds);
void IFrameContentRelease(FrameRecord& frame);

uint8_t IFrameFadeGetAlphaInTree(const FrameRecord& frame);  // includes the alpha of the frame's ancestors
void IFrameFadeTick(float seconds);

// The backdrop of a modal frame: it covers the whole screen, and darkens everything below the frame.
void IFrameModalBackdropInitFromStyle(FrameRecord& frame);
void IFrameModalBackdropRebuild(FrameRecord& frame);
void IFrameModalBackdropUpdateView(FrameRecord& frame);
void IFrameModalBackdropTick(float seconds);
void IFrameModalBackdropRelease(FrameRecord& frame);
FrLayerModels* IFrameModalBackdropGetModels(const FrameRecord& frame);  // null: the frame isn't modal

// The order in which frames are drawn.
void IFrameCacheInvalidateOrder();  // call this when the order of frames may have changed
void IFrameCacheDropCommands();     // call this when only the frames' clip rectangles or models have changed
// Call this before the layer's models close. Then call IFrameCacheUseNewModels when the layer has its new models.
void IFrameCacheForgetModels(FrLayerModels& layer);
void IFrameCacheUseNewModels(FrLayerModels& layer);
const std::vector<HFrame>& IFrameCacheGetOrder();  // the topmost is last
uint32_t IFrameCacheGetDrawLevel(const FrameRecord& frame);
void IFrameCacheDraw(float seconds);

// The mouse.
std::span<const FrEventHandler> IFrameMouseGetHandlers();
void IFrameMousePopupInitFromStyle(FrameRecord& frame);
void IFrameMouseOnFrameState(FrameRecord& frame, uint32_t oldState);
void IFrameMouseInvalidate();  // call this when the frame under the pointer may have changed
void IFrameMouseRefresh();
void IFrameMouseCancelDragWithin(FrameRecord& frame);
void IFrameMouseRelease(FrameRecord& frame);  // call this when the frame is destroyed or disabled
bool IFrameMouseCancelDragOrPopup();          // cancels a drag, or closes the popup; false: there was neither

void IFrameTipHover(HFrame frame);  // call this when the pointer is over another frame; 0: over none
void IFrameTipRelease(FrameRecord& frame);

void IFrameCursorFreePictures();
void IFrameCursorSelect(HFrame frame);  // selects the cursor of this frame; 0: the default cursor
void IFrameCursorSetDefault(uint32_t index);
void IFrameCursorMoveFollower(Vec2 pointer);  // in fractions of the window
void IFrameCursorApply();                     // shows the selected cursor
void IFrameCursorRelease(FrameRecord& frame);

// Moving, sizing and closing a frame by its borders.
void IFrameNonclientSetTarget(HFrame frame);
void IFrameNonclientPress(const EvtMouse& event, uint32_t part);
void IFrameNonclientMouseMoved(const EvtMouse& event, uint32_t part);
void IFrameNonclientRelease(const EvtMouse& event, uint32_t part);
struct FrMouseParts {  // FrPart
    uint32_t pressed = 0, hovered = 0;
};
FrMouseParts IFrameNonclientGetState(const FrameRecord& frame);
void IFrameTitlesChangeLanguage();
void IFrameTitlesRelease(FrameRecord& frame);

// Keys.
void IFrameKeyModalInitFromStyle(FrameRecord& frame);
void IFrameKeyOnFrameState(FrameRecord& frame, uint32_t oldState);
void IFrameKeyForget(FrameRecord& frame);  // call this when the frame is destroyed
void IFrameKeyPress(const EvtKey& key);
void IFrameKeyLift(const EvtKey& key);
std::span<const FrEventHandler> IFrameKeyGetHandlers();
