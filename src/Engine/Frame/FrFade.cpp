// The opacity of frames, and fading (FrContent.h).
#include <algorithm>
#include <cmath>

#include "Engine/Frame/FrContent.h"
#include "Engine/Frame/FrIntern.h"
#include "Engine/Frame/FrKey.h"
#include "Engine/Graphics/GrModel.h"

namespace {

using Fades = List<FrameRecord, &FrameRecord::fades>;
Fades s_fades;
Fades s_doomed;  // faded out, and will be destroyed in the next step

uint8_t ToByte(float fraction) { return uint8_t(std::lrint(255 * fraction)); }

// The frame's own alpha times that of its ancestors, up to the nearest top-level frame.
float GetAlphaInTree(const FrameRecord& frame) {
    float alpha = 1;
    for (const FrameRecord* f = &frame; f; f = f->HasTopLevelStyle() ? nullptr : f->parent) alpha *= f->alpha;
    return std::clamp(alpha, 0.0f, 1.0f);
}

void Apply(FrameRecord& frame, float alpha) {
    const HFrame handle = frame.handle;
    IFrameSetState(frame, kFrIsTransparent, ToByte(alpha) == 0);
    if (!FrameIsValid(handle)) return;
    if (frame.state & kFrAlphaNotify) {
        IFrameMsgSend(frame, kFrAlphaChanged, &alpha);
        if (!FrameIsValid(handle)) return;
    } else {
        for (uint32_t layer = 0; layer < frame.layers.Count(); ++layer)
            for (HGrModel model : frame.layers[layer].models) GrModelSetAlpha(model, ToByte(alpha));
    }
    static std::vector<HFrame> s_children;  // shared by nested calls: each uses the part from `first` on
    const size_t first = s_children.size();
    for (const FrameRecord* child : frame.children) s_children.push_back(child->handle);
    for (size_t i = first, end = s_children.size(); i < end; ++i) {
        FrameRecord* record = IFrameFind(s_children[i]);
        if (record && !record->HasTopLevelStyle()) Apply(*record, alpha * record->alpha);
    }
    s_children.resize(first);
}

// Sets how much of the fade is already over, judging by the frame's current alpha.
void SetElapsedFromAlpha(FrameRecord& frame) {
    FrFade& fade = frame.fade;
    const bool isInstant = fade.duration <= 0 || fade.start == fade.target;
    fade.elapsed = isInstant ? fade.duration : fade.duration * (frame.alpha - fade.start) / (fade.target - fade.start);
}

void Step(FrameRecord& frame, float seconds) {
    const HFrame handle = frame.handle;
    FrFade& fade = frame.fade;
    fade.elapsed += seconds;
    const float done = fade.duration > 0 ? std::min(fade.elapsed / fade.duration, 1.0f) : 1;
    const bool isOver = fade.elapsed >= fade.duration;
    const uint32_t flags = fade.flags;
    if (isOver) {
        frame.fades.Unlink();
        if (flags & kFrFadeDestroys) s_doomed.InsertLast(&frame);
    }
    frame.alpha = fade.start + done * (fade.target - fade.start);
    Apply(frame, GetAlphaInTree(frame));
    if (isOver && flags & kFrFadeTakesFocus && FrameIsValid(handle)) FrameSetFocusNowOrAfterModal(handle);
}

}  // namespace

uint8_t IFrameFadeGetAlphaInTree(const FrameRecord& frame) { return ToByte(GetAlphaInTree(frame)); }

void IFrameFadeTick(float seconds) {
    while (FrameRecord* frame = s_doomed.First()) FrameDestroy(frame->handle);
    Fades waiting;  // a separate list, because a step may end other fades and begin new ones
    waiting.Splice(s_fades.First(), s_fades.Last());
    while (FrameRecord* frame = waiting.First()) {
        s_fades.InsertLast(frame);
        Step(*frame, seconds);
    }
}

void FrameSetAlpha(HFrame frame, float alpha) {
    EdCheck(alpha >= 0 && alpha <= 1);
    FrameRecord& record = IFrameGetRecord(frame);
    if (record.alpha == alpha) return;
    record.alpha = alpha;
    if (record.fades.IsLinked()) SetElapsedFromAlpha(record);
    Apply(record, GetAlphaInTree(record));
}

float FrameGetAlpha(HFrame frame) { return IFrameGetRecord(frame).alpha; }

void FrameFade(HFrame frame, uint32_t flags, float start, float target, float seconds) {
    EdCheck(start >= 0 && start <= 1 && target >= 0 && target <= 1 && seconds >= 0);
    if (flags & kFrFadeFromStart) FrameSetAlpha(frame, start);
    FrameRecord* record = IFrameFind(frame);
    if (!record) return;
    record->fade = {flags, start, target, 0, seconds};
    SetElapsedFromAlpha(*record);
    s_fades.InsertLast(record);
}
