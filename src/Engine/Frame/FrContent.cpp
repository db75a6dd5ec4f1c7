#include "Engine/Frame/FrContent.h"

#include "Base/rtl/Log.h"
#include "Engine/Frame/FrIntern.h"
#include "Engine/Graphics/GrModel.h"

namespace {

constexpr uint32_t kAllLayers = 0xFFFFFFFF;
constexpr uint32_t kClientLayers = 0x1F0;  // layers 4 to 8; the others are behind or around the client's contents

List<FrameRecord, &FrameRecord::paintQueue> s_paintQueue;
uint32_t s_layersToPaint = 0;  // the layers in which the current frame may draw

struct {
    HFrame frame = 0;
    bool isVisible = false;
    float seconds = 0;
} s_caret;

bool IsEmpty(const FrRect& r) { return r.Width() <= 0 || r.Height() <= 0; }

template <class Do>
void ForEachLayer(FrameRecord& frame, uint32_t layerBits, Do does) {
    for (uint32_t layer = 0; layer < frame.layers.Count(); ++layer)
        if (layerBits & FrLayerBit(layer)) does(frame.layers[layer]);
}

void CloseModels(FrameRecord& frame, uint32_t layerBits) {
    ForEachLayer(frame, layerBits, [](FrLayerModels& layer) {
        IFrameCacheForgetModels(layer);
        for (HGrModel model : layer.models) HandleClose(model);
        layer.models.Clear();
    });
}

void ShowCaret(HFrame frame, bool isVisible) {
    if (FrameRecord* record = IFrameFind(frame))
        ForEachLayer(*record, FrLayerBit(kFrLayerCaret), [&](FrLayerModels& layer) {
            for (HGrModel model : layer.models) GrModelSetVisible(model, isVisible);
        });
}

void BindLayers(FrameRecord& frame, uint32_t layerBits) {
    auto bind = [&](uint32_t bits, const FrRect& clip) {
        bool isReady = false;
        ForEachLayer(frame, layerBits & bits, [&](FrLayerModels& layer) {
            if (layer.models.IsEmpty()) return;
            if (!isReady) IRectSetDrawTransforms(clip, {frame.client.x0, frame.client.y0});
            isReady = true;
            GrModelBindViewList(layer.All());
        });
    };
    bind(~kClientLayers, IRectGetParentClip(frame));
    bind(kClientLayers, IRectGetClientClip(frame));
}

void Paint(FrameRecord& frame) {
    const HFrame handle = frame.handle;
    const FrRect outer = IRectGetOuterInOwnClient(frame);
    if (!IFrameIsSeen(frame) || IsEmpty(outer)) {
        CloseModels(frame, kAllLayers);  // `invalidLayers` stays, because these layers are still to be painted
        return ForEachLayer(frame, kAllLayers, IFrameCacheUseNewModels);
    }

    const uint32_t layers = std::exchange(frame.invalidLayers, 0);
    CloseModels(frame, layers);
    s_layersToPaint = layers;
    if (layers & FrLayerBit(kFrLayerFace)) {
        constexpr uint32_t kBackground = 0;
        IFrameModalBackdropRebuild(frame);
        FrameSendPaint(handle, kBackground, 0, outer, kFrLayerFace);
    }
    if (FrameIsValid(handle)) {
        const FrMouseParts parts = IFrameNonclientGetState(frame);
        const FrPaint paint = {layers, frame.client.Width(), frame.client.Height(),
                               outer,  parts.pressed,        parts.hovered};
        IFrameMsgSend(frame, kFrPaint, &paint);
    }
    s_layersToPaint = 0;
    if (!FrameIsValid(handle)) return;
    ForEachLayer(frame, layers, IFrameCacheUseNewModels);
    BindLayers(frame, layers);
    if (frame.invalidLayers)
        LogPrintf(kLogNotice, "Frame: Cyclical model invalidation detected (layers:%u)", frame.invalidLayers);
}

void InvalidateWithChildren(FrameRecord& frame) {
    IFrameContentInvalidate(frame);
    for (FrameRecord* child : frame.children) InvalidateWithChildren(*child);
}

}  // namespace

void IFrameContentInvalidate(FrameRecord& frame, uint32_t layerBits) {
    frame.invalidLayers |= layerBits;
    s_paintQueue.InsertLast(&frame);
}

void IFrameContentUpdateView(FrameRecord& frame) {
    BindLayers(frame, kAllLayers);
    IFrameModalBackdropUpdateView(frame);
}

void IFrameContentAddAndOwn(FrameRecord& frame, std::span<const HGrModel> models, uint32_t layer) {
    EdCheck(!models.empty() && s_layersToPaint & FrLayerBit(layer));
    if (frame.layers.Count() <= layer) frame.layers.SetCount(layer + 1);
    frame.layers[layer].models.Append(models);
    const uint8_t alpha = frame.state & kFrAlphaNotify ? 255 : IFrameFadeGetAlphaInTree(frame);
    const bool isHidden = layer == kFrLayerCaret && !(s_caret.frame == frame.handle && s_caret.isVisible);
    for (HGrModel model : models) {
        if (alpha < 255) GrModelSetAlpha(model, alpha);
        if (isHidden) GrModelSetVisible(model, false);
    }
}

void IFrameContentOnFrameState(FrameRecord& frame, uint32_t oldState) {
    if ((oldState ^ frame.state) & kFrHasFocus) {
        const bool hasFocus = frame.state & kFrHasFocus;
        ShowCaret(frame.handle, hasFocus);
        if (hasFocus)
            s_caret = {.frame = frame.handle, .isVisible = true, .seconds = 0};
        else if (s_caret.frame == frame.handle)
            s_caret = {};
    }
    if (IFrameSeenChanged(oldState, frame.state)) InvalidateWithChildren(frame);
}

void IFrameContentRepaintAndAnimate(float seconds) {
    constexpr float kCaretPhaseSeconds = 0.5f;
    while (FrameRecord* frame = s_paintQueue.First()) {
        frame->paintQueue.Unlink();
        Paint(*frame);
    }
    s_caret.seconds += seconds;
    if (s_caret.seconds > kCaretPhaseSeconds) {
        s_caret = {s_caret.frame, !s_caret.isVisible, 0};
        ShowCaret(s_caret.frame, s_caret.isVisible);
    }
    IFrameModalBackdropTick(seconds);
}

void IFrameContentRelease(FrameRecord& frame) {
    CloseModels(frame, kAllLayers);
    IFrameModalBackdropRelease(frame);
}

void FrameContentClear(HFrame frame) { IFrameContentInvalidate(IFrameGetRecord(frame)); }

void FrameContentClearLayers(HFrame frame, uint32_t layerBits) {
    EdCheck(layerBits != 0);
    IFrameContentInvalidate(IFrameGetRecord(frame), layerBits);
}
