// The screen's size in frame units, clip rectangles, transforms, and finding what is under a point.
#include <algorithm>
#include <cmath>

#include "Engine/Event/EvtInput.h"
#include "Engine/Frame/FrIntern.h"
#include "Engine/Graphics/GrTrans.h"

namespace {

struct Screen {
    uint32_t width = 0, height = 0;  // in pixels
    Vec2 size{};                     // in frame units
    float pixel = 1;                 // the width of a pixel in frame units
};
Screen s_screen;
uint32_t s_fontLanguage = 0;
int32_t s_textSize = 0;

constexpr float kPixelTolerance = 0.01f;  // a fraction of a pixel that doesn't count

bool IsEmpty(const FrRect& r) { return !(r.Width() > 0 && r.Height() > 0); }

// Enlarges a rectangle to whole pixels.
FrRect Widen(const FrRect& r) {
    const float p = s_screen.pixel;
    return {std::floor(r.x0 / p + kPixelTolerance) * p, std::floor(r.y0 / p + kPixelTolerance) * p,
            std::ceil(r.x1 / p - kPixelTolerance) * p, std::ceil(r.y1 / p - kPixelTolerance) * p};
}

// Also lays out all frames again, because the size of the fonts decides how many frame units fit on the screen.
void SelectFonts() {
    FrFontSelect(s_fontLanguage, s_textSize);
    const EvtWindowSize window = EvtOsGetWindowSize();
    if (window.width && window.height) IFrameSetScreenSize(window.width, window.height);
    IRectResetAll();
}

Vec2 GetClientCorner(HFrame frame) {
    const FrRect client = IRectGetClient(IFrameGetRecordOrRoot(frame));
    return {client.x0, client.y0};
}

}  // namespace

// A window shows at least 792 x 536 frame units. If it is larger, but its diagonal is shorter than 1280 pixels, a frame
// unit is 0.9 pixels, so that more fits.
void IFrameSetScreenSize(uint32_t width, uint32_t height) {
    constexpr float kLeastWidth = 792, kLeastHeight = 536, kFullDiagonal = 1280;
    Vec2 size = {float(width), float(height)};
    float scale = FrameGetTextScale();
    if (size.x < kLeastWidth || size.y < kLeastHeight) {
        const float shrink = std::min(size.x / kLeastWidth, size.y / kLeastHeight);
        if (shrink > 0) size *= 1 / shrink;
    } else if (Vec2Dot(size, size) < kFullDiagonal * kFullDiagonal) {
        scale *= 0.9f;
    }
    const bool hasNewSize = width != s_screen.width || height != s_screen.height;
    s_screen = {width, height, size * (1 / scale), 1 / scale};  // `shrink` doesn't affect the pixel size
    if (hasNewSize) FrameBroadcastCode(kFrScreenChanged);
}

FrRect IFrameGetScreen() { return {0, 0, s_screen.size.x, s_screen.size.y}; }

FrRect IRectGetParentClip(const FrameRecord& frame) {
    return Widen(frame.HasTopLevelStyle() || !frame.parent ? IFrameGetScreen() : frame.parent->clip);
}
FrRect IRectGetClientClip(const FrameRecord& frame) { return Widen(frame.clip); }

// Makes the clip rectangle fill the viewport, with everything in it on the near plane.
void IRectSetDrawTransforms(const FrRect& clip, Vec2 origin) {
    GrTransLoadIdentity(kGrStackProjection);
    GrTransLoadIdentity(kGrStackView);
    if (IsEmpty(clip)) return;
    // The models lie at depth 1, which `scale` moves to the near plane. x and y are scaled by `near`, too, because the
    // perspective divides them by the depth.
    const float near = GrTransUnprojectPoint(GrDepth::kNear, 0, 0).z;
    const Vec3 scale = {2 / clip.Width() * near, 2 / clip.Height() * near, near};
    GrTransScaleOffset(kGrStackProjection, scale,
                       {-(clip.x0 + clip.x1) / 2 * scale.x, -(clip.y0 + clip.y1) / 2 * scale.y, 0});
    origin = FrameSnapSizeToPixel(origin);
    GrTransTranslate(kGrStackView, {origin.x, origin.y, 1});
}

void FrameSetFieldOfView(HFrame frame, float angle, float depth) {
    EdCheck(angle > 0 && depth > 0);
    GrTransLoadIdentity(kGrStackProjection);
    const FrRect clip = IRectGetClientClip(IFrameGetRecord(frame));
    if (IsEmpty(clip)) return;
    const float aspect = clip.Width() / clip.Height();
    const float halfDiagonal = std::tan(angle / 2) * depth;
    const float halfHeight = halfDiagonal / std::sqrt(aspect * aspect + 1);
    GrTransFrustum(kGrStackProjection, {-aspect * halfHeight, -halfHeight, aspect * halfHeight, halfHeight}, depth);
}

// Finds the part of the frame at `point`. The whole frame counts as kFrPartClient, unless its procedures name another
// part.
uint32_t IRectHitTest(FrameRecord& frame, Vec2 point) {
    const HFrame handle = frame.handle;
    auto contains = [&](const FrRect& r) {
        return point.x >= r.x0 && point.x < r.x1 && point.y >= r.y0 && point.y < r.y1;
    };
    if (!contains(IRectGetParentClip(frame))) return kFrPartNone;
    uint32_t hit = contains(frame.outer) ? kFrPartClient : kFrPartNone;
    auto ask = [&](uint32_t code, const FrRect& r) {
        const FrHitTest test = {point.x - r.x0, point.y - r.y0, r.Width(), r.Height(), &hit};
        IFrameMsgSend(frame, code, &test);
    };
    ask(kFrHitTestOuter, frame.outer);
    if (!FrameIsValid(handle)) return kFrPartNone;
    if (hit == kFrPartClient) ask(kFrHitTest, frame.client);
    return FrameIsValid(handle) ? hit : uint32_t(kFrPartNone);
}

Vec2 FrameMapPoint(HFrame from, Vec2 point, HFrame to) {
    EdCheck(from != to);
    return point + GetClientCorner(from) - GetClientCorner(to);
}

Vec2 FrameMapNormalized(HFrame frame, Vec2 point) {
    const FrRect& client = IFrameGetRecord(frame).client;
    return {client.Width() * (point.x + 1) / 2, client.Height() * (point.y + 1) / 2};
}

float FrameGetPixelSize() { return s_screen.pixel; }
float FrameSnapToPixel(float v) { return std::ceil(v / s_screen.pixel - kPixelTolerance) * s_screen.pixel; }
Vec2 FrameSnapSizeToPixel(Vec2 size) {
    return {std::nearbyint(size.x / s_screen.pixel) * s_screen.pixel,
            std::nearbyint(size.y / s_screen.pixel) * s_screen.pixel};
}

void FrameSetLanguage(uint32_t language, uint32_t flags) {
    if (!(flags & kFrLanguageKeepsFonts)) {
        s_fontLanguage = language;
        SelectFonts();
    }
    IFrameTitlesChangeLanguage();
    const FrLanguage data = {language, flags & kFrLanguagePreview ? 1u : 0u};
    FrameBroadcastCode(kFrLanguageChanged, &data);
}

void FrameSetTextSize(int32_t size) {
    s_textSize = size;
    SelectFonts();
}
int32_t FrameGetTextSize() { return s_textSize; }
