// The frame record, and what the modules of the frame system ask of one another.
//
// Any message can destroy any frame. Who sends one keeps the frame's handle, and asks FrameIsValid before touching the
// record again.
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
    static constexpr uint32_t kActive = 0x80000000;
    FrameProc proc = nullptr;
    UserWord user = 0;
    uint32_t flags = 0;
};
struct FrTimerNode {
    uint32_t id;
    float interval;
    uint32_t lastTick;
    float elapsed = 0;
    Link<FrTimerNode> link;
};
struct FrCapture {  // a button that went down on a frame
    uint32_t button;
    FrameRecord* frame;
    Link<FrCapture> ofAll, ofFrame;
};
struct FrKeyNode {  // a key that went down for a frame, or one that a frame registered for
    uint32_t code;
    uint32_t flags;
    FrameRecord* frame;
    Link<FrKeyNode> ofCode, ofFrame;
};
struct FrLayerModels {
    std::span<const HGrModel> All() const { return {models.Data(), models.Count()}; }

    Array<HGrModel> models;
    uint32_t list = 0, first = 0, count = 0;  // where they stand among all that is drawn; good for that list alone
};
struct FrFade {
    uint32_t flags = 0;
    float start = 1, target = 1;
    float elapsed = 0, duration = 0;
};

// Siblings from the lowest to the topmost: by sort key, and those that got theirs first before the others.
struct FrIsBelow {
    bool operator()(const FrameRecord* a, const FrameRecord* b) const;
};
using FrStack = std::set<FrameRecord*, FrIsBelow>;
struct FrChildSpan {
    float bottom;
    float top;  // the highest of all up to here
    FrameRecord* child;
};

struct FrameRecord {
    FrameRecord(FrameRecord* parent, uint32_t style, int32_t childId, const char16_t* name);
    ~FrameRecord();

    bool IsTopLevel() const { return style & kFrTopLevel; }

    // The frame itself.
    HFrame handle = 0;
    uint32_t state = kFrAlways | kFrIsCached;
    uint32_t style;
    UserWord userData = 0;
    std::vector<std::unique_ptr<FrHandler>> handlers;  // the top one is last
    NoticeListener subscriptions;

    // Its place in the tree.
    struct IdKey {
        HFrame parent;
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
    uint64_t sortTurn = 0;  // when it got its key
    IdKey idKey;
    NameKey nameKey;
    HashNode<FrameRecord> idNode, nameNode;
    Link<FrameRecord> siblings;
    Link<FrameRecord> topLevels;  // linked as long as it can be activated
    List<FrameRecord, &FrameRecord::siblings> children;
    FrStack stack, stackInSight;  // all children, and those that aren't clipped out

    // Its rectangles, on the screen. Out of sight they stay behind when its parent moves: who isn't sure that the frame
    // is seen asks IRectGetOuter and IRectGetClient.
    FramePlacement placement{kFrPlacedByForm};
    FrRect outer{}, client{};
    FrRect clip{};                        // for what it and its children show
    Vec2 parentCorner{};                  // where its parent's client rectangle began then
    std::vector<FrChildSpan> childSpans;  // in its client rectangle, by their bottoms; empty when one has changed
    Vec2 minSize{}, maxSize{};
    Vec2 scrollOffset{};
    Link<FrameRecord> layoutQueue;

    // What it shows.
    Array<FrLayerModels> layers;
    uint32_t invalidLayers = 0xFFFFFFFF;
    float alpha = 1;
    FrFade fade;
    Link<FrameRecord> paintQueue, fades;
    uint32_t drawDepth = 0;

    // Mouse, keys and time.
    uint32_t mouseFlags;
    uint32_t heldButtons = 0;
    List<FrCapture, &FrCapture::ofFrame> captures;
    List<FrKeyNode, &FrKeyNode::ofFrame> heldKeys, keyRegistrations;
    List<FrTimerNode, &FrTimerNode::link> timers;
    Link<FrameRecord> timedFrames;
};

// Frames and their state.
FrameRecord& IFrameGetRecord(HFrame frame);  // fatal for a frame that has gone
FrameRecord& IFrameGetRecordOrRoot(HFrame frame);
FrameRecord* IFrameFind(HFrame frame);  // null for such a one
HFrame IFrameCreateRoot();
void IFrameSettleStyle(FrameRecord& frame);  // its procedures have agreed on it
void IFrameRecycleHandles();
void IFrameSetState(FrameRecord& frame, uint32_t bits, bool on);
// Moves a mark, such as the focus, from frame to frame. Who has it has the state; the code's message tells both.
void IFrameMoveMark(HFrame& marked, HFrame frame, uint32_t state, uint32_t code);
bool IFrameIsShownInTree(const FrameRecord& frame);
// Whether the frame itself became seen or unseen.
inline bool IFrameShownChanged(uint32_t before, uint32_t now) { return !(before & kFrUnseen) != !(now & kFrUnseen); }

// Messages. Data that is only read may be const.
UserWord IFrameMsgSend(FrameRecord& frame, uint32_t code, const void* data = nullptr, void* result = nullptr);

void IFrameNotify(FrameRecord& frame, uint32_t code, void* data = nullptr, void* answer = nullptr);
void IFrameMsgInit(FrameRecord& frame, FrameProc proc, UserWord createParam);
void IFrameMsgDetach(FrameRecord& frame);
void IFrameMsgRecycle();       // who still handles a message finds its word until then
void IFrameMsgReleaseProcs();  // all frames are gone

// The tree.
FrameRecord& IFrameGetRoot();
void IFrameRelationInit(FrameRecord& frame, const char16_t* name);
void IFrameRelationDone(FrameRecord& frame);
void IFrameRelationStateChanged(FrameRecord& frame, uint32_t before);
void IFrameTopLevelRegister(FrameRecord& frame);
void IFrameTopLevelRemove(FrameRecord& frame);
std::vector<FrameRecord*> IFrameListTopLevels();          // the front one is last
constexpr int32_t kFrTooltipId = -1, kFrFollowerId = -2;  // children of the root that lie above all others

// Rectangles.
void IRectQueue(FrameRecord& frame);
void IRectAffectParent(HFrame parent, uint32_t style);  // a child came, changed or went: what its style asks for
void IRectLayoutRun();
void IRectResetAll();
void IRectMoveFromTop(FrameRecord& frame, Vec2 position);  // of the upper left, from the parent's upper left
uint32_t IRectHitTest(FrameRecord& frame, Vec2 point);     // FrPart
FrRect IRectGetOuter(const FrameRecord& frame);
FrRect IRectGetClient(const FrameRecord& frame);
FrRect IRectGetDrawing(const FrameRecord& frame);  // the outer rectangle, in client coordinates
// What drawing is cut off at, in whole pixels: for what lies behind and around the client's contents, and for these.
FrRect IRectGetFrameClip(const FrameRecord& frame);
FrRect IRectGetClientClip(const FrameRecord& frame);
// For models that are seen through such a clip. Their coordinates start at `origin`, a place on the screen.
void IRectSetDrawTransforms(const FrRect& clip, Vec2 origin);
void IFrameSetScreenSize(uint32_t width, uint32_t height);  // in pixels
FrRect IFrameGetScreen();

void IFrameTimerTick(float seconds);
void IFrameTimerRelease(FrameRecord& frame);

// Contents.
void IFrameContentInvalidate(FrameRecord& frame, uint32_t layerBits = 0xFFFFFFFF);
void IFrameContentRebind(FrameRecord& frame);                                                 // it moved
void IFrameContentAdd(FrameRecord& frame, std::span<const HGrModel> models, uint32_t layer);  // takes them over
void IFrameContentStateChanged(FrameRecord& frame, uint32_t before);
void IFrameContentTick(float seconds);
void IFrameContentRelease(FrameRecord& frame);

uint8_t IFrameFadeGetAlpha(const FrameRecord& frame);  // with that of all it stands in
void IFrameFadeTick(float seconds);

// The veil that darkens what lies below a modal frame.
void IFrameVeilSettleStyle(FrameRecord& frame);
void IFrameVeilRebuild(FrameRecord& frame);
void IFrameVeilRebind(FrameRecord& frame);
void IFrameVeilTick(float seconds);
void IFrameVeilRelease(FrameRecord& frame);
FrLayerModels* IFrameVeilGetModels(const FrameRecord& frame);  // null: it has no veil

// The order in which frames are drawn.
void IFrameCacheInvalidate();
void IFrameCacheDropCommands();
void IFrameCacheForgetModels(FrLayerModels& layer);   // they can close then; to be followed by the next one
void IFrameCacheReplaceModels(FrLayerModels& layer);  // the new ones are there
const std::vector<HFrame>& IFrameCacheGetOrder();     // the top one is last
uint32_t IFrameCacheGetDepth(const FrameRecord& frame);
void IFrameCacheDraw(float seconds);

// The mouse.
std::span<const FrEventHandler> IFrameMouseGetHandlers();
void IFrameMouseSettleStyle(FrameRecord& frame);
void IFrameMouseStateChanged(FrameRecord& frame, uint32_t before);
void IFrameMouseInvalidate();  // what lies below the pointer may have changed
void IFrameMouseRefresh();
void IFrameMouseEndDragWithin(FrameRecord& frame);
void IFrameMouseRelease(FrameRecord& frame);
bool IFrameMouseCancel();  // a drag, or a popup frame. False: there was neither

void IFrameTipHover(HFrame frame);  // 0: no frame
void IFrameTipRelease(FrameRecord& frame);

void IFrameCursorStop();
void IFrameCursorDisplay(HFrame frame);  // what it shows there; 0: where no frame is
void IFrameCursorSetDefault(uint32_t index);
void IFrameCursorMove(Vec2 place);  // in fractions of the window
void IFrameCursorApply();
void IFrameCursorRelease(FrameRecord& frame);

// Moving, sizing and closing a frame by its borders.
void IFrameNonclientSetTarget(HFrame frame);
void IFrameNonclientPress(const EvtMouse& event, uint32_t part);
void IFrameNonclientMove(const EvtMouse& event, uint32_t part);
void IFrameNonclientRelease(const EvtMouse& event, uint32_t part);
struct FrPressedParts {
    uint32_t pressed = 0, hovered = 0;
};
FrPressedParts IFrameNonclientGetState(const FrameRecord& frame);
void IFrameTitlesChangeLanguage();
void IFrameTitlesRelease(FrameRecord& frame);

// Keys.
void IFrameKeySettleStyle(FrameRecord& frame);
void IFrameKeyStateChanged(FrameRecord& frame, uint32_t before);
void IFrameKeyRelease(FrameRecord& frame);
void IFrameKeyPress(const EvtKey& key);
void IFrameKeyLift(const EvtKey& key);
std::span<const FrEventHandler> IFrameKeyGetHandlers();
