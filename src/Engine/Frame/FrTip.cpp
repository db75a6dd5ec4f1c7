// Tooltips (FrMouse.h).
#include <unordered_map>

#include "Engine/Frame/FrIntern.h"
#include "Engine/Frame/FrMouse.h"

namespace {

struct Tooltip {
    uint32_t style = 0;
    FrameProc proc = nullptr;
    const void* data = nullptr;
    std::vector<std::byte> copy;  // owns the data, if it was copied
    uint32_t ownerSides = kFrTipRight | kFrTipTop;
    uint32_t tipSides = kFrTipLeft | kFrTipBottom;
    Vec2 offset{};
};
std::unordered_map<HFrame, Tooltip> s_tooltips;  // by owner
HFrame s_owner = 0;                              // the frame under the pointer; its tooltip shows, if it has one
bool s_areSuspended = false;

HFrame FindTip() { return FrameGetChild(kFrRoot, kFrTooltipId); }

void DestroyTip() {
    if (HFrame tip = FindTip()) FrameDestroy(tip);
}

// Converts a side to a fraction of the width or height: 0 for the start, 1 for the end, and the middle if neither is
// set.
float SideToFraction(uint32_t sides, uint32_t startSide, uint32_t endSide) {
    return sides & startSide ? 0 : sides & endSide ? 1 : 0.5f;
}
Vec2 ToFractions(uint32_t sides) {
    return {SideToFraction(sides, kFrTipLeft, kFrTipRight), SideToFraction(sides, kFrTipBottom, kFrTipTop)};
}

void Show() {
    auto found = s_tooltips.find(s_owner);
    if (s_areSuspended || found == s_tooltips.end() || !found->second.proc) return;
    const Tooltip& tooltip = found->second;
    // Copy what is needed below, because the new frame may change the tooltip.
    const uint32_t ownerSides = tooltip.ownerSides, tipSides = tooltip.tipSides;
    const Vec2 offset = tooltip.offset;
    const HFrame owner = s_owner;
    const HFrame tip =
        FrameCreate(kFrRoot, tooltip.style | kFrTopLevel, kFrTooltipId, tooltip.proc, UserWord(tooltip.data));
    if (!FrameIsValid(tip)) return;
    FrameIgnoreMouse(tip);  // its children can still take the mouse
    const Vec2 size = FrameMeasure(tip, {0, 0});
    if (!FrameIsValid(tip) || !FrameIsValid(owner)) return;
    const FrRect rect = IRectGetOuter(IFrameGetRecord(owner));
    const Vec2 anchor = Vec2{rect.x0, rect.y0} + ToFractions(ownerSides) * Vec2{rect.Width(), rect.Height()};
    FrameMove(tip, anchor - ToFractions(tipSides) * size + offset);
}

// Changes a frame's tooltip. A visible tooltip uses the old data, so it is destroyed before the change, and created
// again afterwards.
template <class Change>
void ChangeTooltip(HFrame frame, Change change) {
    EdCheck(FrameIsValid(frame));
    if (s_owner == frame) DestroyTip();
    if (!FrameIsValid(frame)) return;
    change(s_tooltips[frame]);
    if (s_owner == frame) Show();
}

}  // namespace

// The tooltip stays while the pointer is on the tooltip itself.
void IFrameTipHover(HFrame frame) {
    if (frame == s_owner) return;
    const HFrame tip = FindTip();
    if (tip && FrameIsValid(frame) && FrameContains(tip, frame)) return;
    s_owner = 0;
    DestroyTip();
    if (!FrameIsValid(frame)) return;
    s_owner = frame;
    Show();
}

void IFrameTipRelease(FrameRecord& frame) {
    const HFrame handle = frame.handle;
    if (s_owner == handle) IFrameTipHover(0);
    s_tooltips.erase(handle);
}

void FrameSetTooltip(HFrame frame, uint32_t style, FrameProc proc, const void* data, uint32_t size) {
    EdCheck(proc && (data || !size));
    auto* bytes = static_cast<const std::byte*>(data);
    std::vector<std::byte> copy(bytes, bytes + size);  // `data` may point into the old tooltip
    ChangeTooltip(frame, [&](Tooltip& tooltip) {
        tooltip.style = style;
        tooltip.proc = proc;
        tooltip.copy = std::move(copy);
        tooltip.data = size ? tooltip.copy.data() : data;
    });
}

// The placement stays as it is, for the frame's next tooltip.
void FrameClearTooltip(HFrame frame) {
    ChangeTooltip(frame, [](Tooltip& tooltip) {
        tooltip.style = 0;
        tooltip.proc = nullptr;
        tooltip.data = nullptr;
        tooltip.copy = {};
    });
}

bool FrameHasTooltip(HFrame frame) {
    EdCheck(FrameIsValid(frame));
    auto found = s_tooltips.find(frame);
    return found != s_tooltips.end() && found->second.proc;
}

void FrameSetTooltipPlacement(HFrame frame, uint32_t ownerSides, uint32_t tipSides, Vec2 offset) {
    ChangeTooltip(frame, [&](Tooltip& tooltip) {
        tooltip.ownerSides = ownerSides;
        tooltip.tipSides = tipSides;
        tooltip.offset = offset;
    });
}

void FrameSuspendTooltips(bool areSuspended) {
    s_areSuspended = areSuspended;
    IFrameTipHover(0);
    IFrameMouseInvalidate();  // finds the frame under the pointer again, and its tooltip
}
