// Creating, finding and destroying frames, and their state (FrApi.h).
#include "Engine/Frame/FrIntern.h"
#include "Engine/Frame/FrMouse.h"
#include "Engine/Frame/FrRef.h"

namespace {

// By handle. The handle of a destroyed frame isn't used again before the next step, so that no code takes a new frame
// for the old one.
std::vector<FrameRecord*> s_frames = {nullptr};
std::vector<uint32_t> s_uses = {0};  // how many frames have had each handle
std::vector<HFrame> s_free, s_gone;
uint32_t s_count = 0;

HFrame AddRecord(FrameRecord& frame) {
    ++s_count;
    if (s_free.empty()) {
        s_frames.push_back(&frame);
        s_uses.push_back(1);
        return HFrame(s_frames.size() - 1);
    }
    HFrame handle = s_free.back();
    s_free.pop_back();
    s_frames[handle] = &frame;
    ++s_uses[handle];
    return handle;
}

void RemoveRecord(HFrame frame) {
    s_frames[frame] = nullptr;
    s_gone.push_back(frame);
    if (--s_count == 0) IFrameMsgOnNoFramesLeft();
}

UserWord SwitchOn(HFrame frame, bool on, uint32_t offBit, uint32_t code) {
    FrameRecord& record = IFrameGetRecord(frame);
    const bool wasOn = !(record.state & offBit);
    if (wasOn == on) return on;
    IFrameSetState(record, offBit, !on);
    return FrameIsValid(frame) ? IFrameMsgSend(record, code, FrameDataFromValue(on)) : 0;
}

bool HasState(HFrame frame, uint32_t bits) { return IFrameGetRecord(frame).state & bits; }

// Destroys the children, newest first. Returns false if that destroyed the frame, too.
bool DestroyChildren(HFrame frame) {
    while (FrameRecord* record = IFrameFind(frame)) {
        FrameRecord* child = record->children.Last();
        if (!child) return true;
        FrameDestroy(child->handle);
    }
    return false;
}

void Destroy(FrameRecord& frame) {
    EdCheck(frame.state & kFrIsAlive);
    const HFrame handle = frame.handle;
    if (!(frame.state & kFrIsDestroying)) {
        IFrameSetState(frame, kFrIsDestroying, true);
        IFrameNotify(frame, kFrNotifyDestroyed);
        if (!FrameIsValid(handle)) return;
    }
    // Cancel a drag that began inside the frame. This comes first, because the frames that are notified may need their
    // children.
    IFrameMouseCancelDragWithin(frame);
    if (!FrameIsValid(handle) || !DestroyChildren(handle)) return;

    // Each step sends messages, and the frame may be destroyed while one of them is handled.
    static constexpr void (*kSteps[])(FrameRecord&) = {
        IFrameTopLevelRemove, IFrameMsgDetachHandlers, IFrameKeyForget, IFrameMouseRelease, IFrameTipRelease,
    };
    for (auto step : kSteps) {
        step(frame);
        if (!FrameIsValid(handle)) return;
    }
    const HFrame parent = frame.idKey.parent;
    const uint32_t style = frame.style;
    delete &frame;
    if (FrameIsValid(parent)) IRectAffectParent(parent, style);
}

}  // namespace

FrameRecord::FrameRecord(FrameRecord* itsParent, uint32_t itsStyle, int32_t itsChildId, const char16_t* name)
    : handle(AddRecord(*this)),
      style(itsStyle),
      parent(itsParent),
      childId(itsChildId),
      mouseFlags(kFrTakesLeft | kFrTakesHover) {
    IFrameRelationInit(*this, name);
    FrTextInheritStyle(handle, idKey.parent);
    IRectQueue(*this);
    IFrameCacheInvalidateOrder();
}

FrameRecord::~FrameRecord() {
    IFrameTimerRelease(*this);
    IFrameContentRelease(*this);
    IFrameTitlesRelease(*this);
    IFrameCursorRelease(*this);
    FrTextCancelRequests(handle);
    FrFormRelease(handle);
    FrCellsRelease(handle);
    IFrameRelationDone(*this);
    IFrameCacheInvalidateOrder();
    subscriptions.ForgetAll();  // before RemoveRecord, which may send messages
    RemoveRecord(handle);
}

FrameRef::FrameRef(HFrame frame) : m_frame(frame), m_use(IFrameFind(frame) ? s_uses[frame] : 0) {}
HFrame FrameRef::Get() const { return IFrameFind(m_frame) && s_uses[m_frame] == m_use ? m_frame : 0; }

FrameRecord* IFrameFind(HFrame frame) { return frame < s_frames.size() ? s_frames[frame] : nullptr; }

FrameRecord& IFrameGetRecord(HFrame frame) {
    FrameRecord* record = IFrameFind(frame);
    EdCheck(record != nullptr);
    return *record;
}

FrameRecord& IFrameGetRecordOrRoot(HFrame frame) { return frame ? IFrameGetRecord(frame) : IFrameGetRoot(); }

void IFrameRecycleHandles() {
    s_free.insert(s_free.end(), s_gone.begin(), s_gone.end());
    s_gone.clear();
    IFrameMsgFreeOldHandlers();
}

void IFrameSetState(FrameRecord& frame, uint32_t bits, bool on) {
    const HFrame handle = frame.handle;
    const uint32_t before = frame.state, now = on ? before | bits : before & ~bits;
    if (now == before) return;
    frame.state = now;
    IFrameRelationUpdateInSight(frame, before);
    if (IFrameSeenChanged(before, now) || (before ^ now) & kFrIsCached) IFrameCacheInvalidateOrder();
    IFrameContentOnFrameState(frame, before);
    IFrameKeyOnFrameState(frame, before);
    if (FrameIsValid(handle)) IFrameMouseOnFrameState(frame, before);
}

void IFrameMoveMark(HFrame& marked, HFrame frame, uint32_t state, uint32_t code) {
    auto mark = [&](HFrame handle, bool on) {
        IFrameSetState(IFrameGetRecord(handle), state, on);
        if (FrameIsValid(handle)) IFrameMsgSend(IFrameGetRecord(handle), code, FrameDataFromValue(on));
    };
    const HFrame old = std::exchange(marked, 0);
    if (FrameIsValid(old)) mark(old, false);
    // While the old frame handled its message, the state may already have moved to another frame.
    if (marked || !FrameIsValid(frame) || FrameIsDestroying(frame)) return;
    marked = frame;
    mark(frame, true);
}

bool IFrameIsSeen(const FrameRecord& frame) {
    for (const FrameRecord* f = &frame; f; f = f->parent)
        if (f->state & kFrUnseen) return false;
    return true;
}

HFrame IFrameCreateRoot() {
    auto* root = new FrameRecord(nullptr, 0, 0, nullptr);
    IFrameSetState(*root, kFrIsAlive, true);
    return root->handle;
}

void IFrameInitFromStyle(FrameRecord& frame) {
    IFrameModalBackdropInitFromStyle(frame);
    IFrameKeyModalInitFromStyle(frame);
    IFrameMousePopupInitFromStyle(frame);
    IRectAffectParent(frame.idKey.parent, frame.style);
    if (frame.HasTopLevelStyle()) IFrameTopLevelRegister(frame);
    if (frame.style & kFrHidden) IFrameSetState(frame, kFrIsHidden, true);
    if (frame.style & kFrDisabled) IFrameSetState(frame, kFrIsDisabled, true);
}

HFrame FrameCreate(HFrame parent, uint32_t style, int32_t childId, FrameProc proc, UserWord createParam,
                   const char16_t* name) {
    auto* frame = new FrameRecord(&IFrameGetRecordOrRoot(parent), style, childId, name);
    const HFrame handle = frame->handle;
    IFrameMsgInit(*frame, proc, createParam);
    IFrameSetState(*frame, kFrIsAlive, true);
    IFrameNotify(*frame, kFrNotifyCreated);
    if (FrameIsValid(handle)) IFrameMsgSend(*frame, kFrCreated);
    return handle;
}

bool FrameClose(HFrame frame) {
    FrameRecord& record = IFrameGetRecord(frame);
    uint32_t veto = 0;
    IFrameMsgSend(record, kFrQueryClose, nullptr, &veto);
    if (!FrameIsValid(frame)) return true;
    if (veto) return false;
    IFrameNotify(record, kFrNotifyClose, nullptr, &veto);
    if (!FrameIsValid(frame)) return true;
    if (veto) return false;
    Destroy(record);
    return true;
}

void FrameDestroy(HFrame frame) {
    EdCheck(frame != 0);
    if (FrameRecord* record = IFrameFind(frame)) Destroy(*record);
}

void FrameDestroyChildren(HFrame frame) {
    EdCheck(FrameIsValid(frame));
    DestroyChildren(frame);
}

bool FrameIsValid(HFrame frame) { return IFrameFind(frame) != nullptr; }

bool FrameIsDestroying(HFrame frame) { return HasState(frame, kFrIsDestroying); }

UserWord FrameEnable(HFrame frame, bool enable) { return SwitchOn(frame, enable, kFrIsDisabled, kFrEnabledChanged); }
UserWord FrameShow(HFrame frame, bool show) { return SwitchOn(frame, show, kFrIsHidden, kFrShownChanged); }

bool FrameIsEnabled(HFrame frame) { return !HasState(frame, kFrIsDisabled); }

// Disabling a frame doesn't affect the top-level frames inside it, although hiding it does.
bool FrameIsEnabledInTree(HFrame frame) {
    for (const FrameRecord* f = &IFrameGetRecord(frame); f; f = f->parent) {
        if (f->state & kFrIsDisabled) return false;
        if (f->HasTopLevelStyle()) break;
    }
    return true;
}

bool FrameIsVisible(HFrame frame) { return !HasState(frame, kFrIsHidden); }

bool FrameIsShown(HFrame frame) {
    for (const FrameRecord* f = &IFrameGetRecord(frame); f; f = f->parent)
        if (f->state & kFrIsHidden) return false;
    return true;
}

bool FrameHasFocus(HFrame frame) { return HasState(frame, kFrHasFocus); }
bool FrameIsMouseOver(HFrame frame) { return HasState(frame, kFrIsMouseOver); }
uint32_t FrameGetStyle(HFrame frame, uint32_t mask) { return IFrameGetRecord(frame).style & mask; }
void FrameSetUserData(HFrame frame, UserWord data) { IFrameGetRecord(frame).userData = data; }
UserWord FrameGetUserData(HFrame frame) { return IFrameGetRecord(frame).userData; }
void FrameSetRenderEnabled(HFrame frame, bool on) { IFrameSetState(IFrameGetRecord(frame), kFrNoRender, !on); }
void FrameSetCached(HFrame frame, bool on) { IFrameSetState(IFrameGetRecord(frame), kFrIsCached, on); }
void FrameSetAlphaNotify(HFrame frame, bool on) { IFrameSetState(IFrameGetRecord(frame), kFrAlphaNotify, on); }
