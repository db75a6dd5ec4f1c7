// CtlDefProc and CtlDefGroupProc: how controls get the focus, by mouse or by Tab.

#include <vector>

#include "Engine/Controls/CtlInstance.h"
#include "Engine/Frame/FrKey.h"
#include "Engine/Frame/FrMouse.h"

namespace {

class FocusWalk {
public:
    FocusWalk(uint32_t flags, CtlWalkFn callback, UserWord user)
        : m_isBackward(flags & kCtlWalkBackward), m_callback(callback), m_user(user) {}

    void Run(HFrame start, bool skipsStart) {
        if (!skipsStart && Search(start, 0)) return;  // 0: nowhere to stop yet
        HFrame at = start;
        while (HFrame parent = FrameGetParent(at)) {
            HFrame next = FrameEnumChild(parent, m_isBackward ? FrEnum::kPrevious : FrEnum::kNext, at);
            if (!next && FrameHasHandler(parent, CtlDefGroupProc)) next = First(parent);  // wraps around
            if (!next) {
                at = parent;  // goes on with the parent's neighbour
                continue;
            }
            if (Search(next, start)) return;
            at = next;
        }
    }

private:
    HFrame First(HFrame parent) { return FrameEnumChild(parent, m_isBackward ? FrEnum::kLast : FrEnum::kFirst); }

    // Visits the children, and then the frame itself. Returns true if the callback returned true, or if the walk has
    // come full circle, to `stop`.
    bool Search(HFrame frame, HFrame stop) {
        if (frame == stop) return true;
        for (HFrame child = First(frame); child;
             child = FrameEnumChild(frame, m_isBackward ? FrEnum::kPrevious : FrEnum::kNext, child))
            if (Search(child, stop)) return true;
        return FrameHasHandler(frame, CtlDefProc) && FrameIsEnabledInTree(frame) && FrameIsShown(frame) &&
               m_callback(frame, m_user);
    }

    bool m_isBackward;
    CtlWalkFn m_callback;
    UserWord m_user;
};

bool IsInGroup(HFrame frame) {
    while ((frame = FrameGetParent(frame)))
        if (FrameHasHandler(frame, CtlDefGroupProc)) return true;
    return false;
}

// Only offers the focus, because a group can be activated below a modal frame. The control then gets the focus when the
// modal frame closes.
bool OfferFocus(HFrame control, UserWord) {
    return FrameGetStyle(control, kCtlTakesFocus) && FrameSetFocusNowOrAfterModal(control);
}

void FocusFirst(HFrame group, CtlWalkFn focus) { CtlDefFocusWalk(FrameEnumChild(group, FrEnum::kFirst), 0, focus); }

void EnableAll(HFrame parent, bool isEnabled) {
    std::vector<HFrame> children;  // a copy, because frames may be created or destroyed on the way
    for (HFrame child = FrameEnumChild(parent, FrEnum::kFirst); child;
         child = FrameEnumChild(parent, FrEnum::kNext, child))
        children.push_back(child);
    for (HFrame child : children) {
        if (!FrameIsValid(child) || FrameGetStyle(child, kFrTopLevel)) continue;  // windows keep their state
        FrameEnable(child, isEnabled);
        if (FrameIsValid(child)) EnableAll(child, isEnabled);
    }
}

}  // namespace

void CtlDefFocusWalk(HFrame start, uint32_t flags, CtlWalkFn callback, UserWord user) {
    if (start) FocusWalk(flags, callback, user).Run(start, flags & kCtlWalkSkipsStart);
}

bool CtlDefTakeFocus(HFrame control, UserWord) {
    return FrameGetStyle(control, kCtlTakesFocus) && FrameSetFocus(control);
}

UserWord CtlDefProc(const FrameMsg& msg, void* data, void* result) {
    switch (msg.code) {
        case kFrDrawElement:
            if (!FrameData<FrDrawElement>(data).kind) return 0;  // draws nothing: most controls have no background
            break;
        case kFrQueryBase: CtlSetBase(data, FrameDecorationProc); break;
        case kFrKeyDown: {
            const auto& key = FrameData<FrameKeyMsg>(data);
            if (key.code != kKeyTab || key.modifiers & ~kEvtShift || !IsInGroup(msg.frame)) break;
            uint32_t flags = kCtlWalkSkipsStart;
            if (key.modifiers & kEvtShift) flags |= kCtlWalkBackward;
            CtlDefFocusWalk(msg.frame, flags, CtlDefTakeFocus);
            break;
        }
        case kFrMouseDown:
            if (FrameData<FrameMouseMsg>(data).button == kEvtLeftButton) CtlDefTakeFocus(msg.frame);
            break;
    }
    return FrameDefaultProc(msg, data, result);
}

UserWord CtlDefGroupProc(const FrameMsg& msg, void* data, void* result) {
    switch (msg.code) {
        case kFrActivated:
            // FrameHoldsFocusNowOrAfterModal also counts a focus that the group gets later, when a modal frame closes.
            if (data && !FrameHoldsFocusNowOrAfterModal(msg.frame)) FocusFirst(msg.frame, OfferFocus);
            break;
        case kFrMouseDown:
            if (!FrameContains(msg.frame, FrameGetFocus())) FocusFirst(msg.frame, CtlDefTakeFocus);
            break;
        case kFrEnabledChanged: EnableAll(msg.frame, FrameValue(data)); break;
        case kFrFocusChanged:
            if (!data) break;
            FocusFirst(msg.frame, CtlDefTakeFocus);
            if (FrameGetFocus() == msg.frame) FrameSetFocus(0);  // no control took the focus
            break;
    }
    return FrameDefaultProc(msg, data, result);
}
