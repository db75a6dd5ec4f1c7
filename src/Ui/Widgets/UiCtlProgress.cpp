#include "Ui/Widgets/UiCtlProgress.h"

#include <cmath>

#include "Const/ConstColor.h"
#include "Engine/Graphics/GrFont.h"
#include "Ui/Widgets/UiBarPainter.h"

namespace {

constexpr uint32_t kLayerFill = 4, kLayerOverFill = 5;  // above the fill: its gloss, a veil, or the old fill that fades
constexpr uint32_t kFillLayerBits = FrLayerBit(kLayerFill) | FrLayerBit(kLayerOverFill);
constexpr float kBorder16 = 16.0f / 3, kBorder32 = 32.0f / 3;  // a frame's border is a third of its picture

// What all skins have in common. While something fades, its layers are redrawn in every frame.
class Skin {
public:
    explicit Skin(const FrameMsg& msg) : m_frame(msg.frame), m_style(msg.style) { FrameSetAlphaNotify(m_frame, true); }

    FrInsets Insets() const { return {2, 2, 2, 2}; }
    float Height() const { return FrameGetFontHeight(m_frame) + 2; }
    float alpha = 1;

protected:
    void Start(UiFade& fade, uint32_t layers) {
        fade.Start();
        FrameSubscribe(m_frame, kFrTick);
        FrameContentClearLayers(m_frame, layers);
    }
    void Run(UiFade& fade, float seconds, uint32_t layers) {
        if (!fade.IsRunning()) return;
        fade.Advance(seconds);
        FrameContentClearLayers(m_frame, layers);
    }
    // Redraws the layers if the value changes. Always returns true, for OnMessage: the message was handled.
    template <class T>
    bool Change(T& value, const T& to, uint32_t layers) {
        if (Assign(value, to)) FrameContentClearLayers(m_frame, layers);
        return true;
    }

    HFrame m_frame;
    uint32_t m_style;
};

class BarSkin : public Skin {
public:
    using Skin::Skin;
    static void Load() {
        for (uint32_t i = 0; i < std::size(s_fills); ++i)
            s_fills[i] = {.material = UiLoadFill(205419 + i), .width = 256, .capStart = 180, .capEnd = 186};
    }
    static void Release() {
        std::ranges::generate(s_fills, [] { return UiFillImage(); });
    }
    static constexpr uint32_t kLayerText = 6;
    FrInsets Insets() const { return {4, 2, 4, 2}; }

    void Paint(UiBarPainter& bar) const {
        constexpr uint32_t kLayerFrame = 8, kFrame = 205424;
        const FrRect around = UiGrow(bar.rect, {3, 3, 4, 2});
        bar.Fill(kLayerFill, ImageOf(m_fill), bar.value);
        if (m_change.IsRunning()) bar.Fill(kLayerOverFill, ImageOf(m_before), bar.value, 1 - m_change.Weight());
        if (bar.HasRoomForText()) bar.Text(kLayerText, bar.rect, kGrTextGlow);
        bar.Patch(kLayerFrame, around, {kFrame}, 16);
        if (!m_flash.IsRunning()) return;
        constexpr float kRise = 0.2f;  // the flash grows brighter for this time, and then fades for a second
        const float time = m_flash.length - m_flash.left;
        const float level = time < kRise ? UiCtlProgressFade(kRise - time, kRise) : UiCtlProgressFade(time - kRise, 1);
        bar.Patch(kFrLayerTop, around, {m_flashFile}, 16, level, kGrBlendAddByAlpha);
    }
    void Tick(float seconds) {
        Run(m_change, seconds, kFillLayerBits);
        Run(m_flash, seconds, FrLayerBit(kFrLayerTop));
    }
    bool OnMessage(uint32_t code, void* data) {
        switch (code) {
            case UiProgressBarFlashFailed:
            case UiProgressBarFlashDone:
                m_flashFile = code == UiProgressBarFlashFailed ? 205423 : 205425;
                Start(m_flash, FrLayerBit(kFrLayerTop));
                return true;
            case UiProgressBarSetStyle: {
                const UiBarStyle fill = UiProgressBarSetStyle.Read(data);
                EdCheck(fill <= UiBarStyle::kPlain);
                if (fill == m_fill) return true;
                m_before = m_fill;
                m_change.left = 0;  // ends an earlier change
                if (ImageOf(m_before) && ImageOf(fill)) Start(m_change, kFillLayerBits);
                return Change(m_fill, fill, kFillLayerBits);
            }
        }
        return false;
    }

private:
    static const UiFillImage* ImageOf(UiBarStyle fill) {
        return fill < UiBarStyle::kPlain ? &s_fills[size_t(fill)] : nullptr;
    }

    static inline UiFillImage s_fills[4];
    UiBarStyle m_fill = UiBarStyle::kPlain, m_before = UiBarStyle::kPlain;
    UiFade m_change = {0.3f}, m_flash = {1.2f};
    uint32_t m_flashFile = 0;
};

class TintSkin : public Skin {
public:
    using Skin::Skin;
    static void Load() {
        s_fill = {.material = UiLoadFill(198581), .width = 16, .capStart = 6, .capEnd = 5};
        s_gloss = {.material = UiLoadFill(198582), .width = 16, .capStart = 6, .capEnd = 5};
        UiCtlProgressMarksAcquire();
    }
    static void Release() {
        s_fill = {};
        s_gloss = {};
        UiCtlProgressMarksRelease();
    }
    static constexpr uint32_t kLayerText = 6, kLayerFrame = 8;

    void Paint(UiBarPainter& bar) const {
        bar.Fill(kLayerFill, &s_fill, bar.value, 1, m_fill.Now());
        bar.Fill(kLayerOverFill, &s_gloss, bar.value);
        bar.Arrows(kLayerText, m_arrows, 0);
        bar.Patch(kLayerFrame, UiGrow(bar.rect, 3), {198583, {16, 16}}, kBorder16, 1, kGrBlendByAlpha, m_border.Now());
    }
    void Tick(float seconds) {
        Run(m_fill.fade, seconds, FrLayerBit(kLayerFill));
        Run(m_border.fade, seconds, FrLayerBit(kLayerFrame));
    }
    bool OnMessage(uint32_t code, void* data) {
        switch (code) {
            case UiProgressTintSetFrameColor:
                return FadeTo(m_border, UiProgressTintSetFrameColor.Read(data), kLayerFrame);
            case UiProgressTintSetFillColor: return FadeTo(m_fill, UiProgressTintSetFillColor.Read(data), kLayerFill);
            case UiProgressSetArrows: return Change(m_arrows, UiProgressSetArrows.Read(data), FrLayerBit(kLayerText));
        }
        return false;
    }

private:
    struct Color {
        GrArgb Now() const { return UiCtlProgressBlendColor(fade.Weight(), from, to); }
        GrArgb from = 0xFFFFFFFF, to = 0xFFFFFFFF;
        UiFade fade = {0.5f};
    };
    bool FadeTo(Color& color, GrArgb to, uint32_t layer) {
        color.from = color.Now();
        color.to = to;
        Start(color.fade, FrLayerBit(layer));
        return true;
    }

    static inline UiFillImage s_fill, s_gloss;
    Color m_fill, m_border;
    int32_t m_arrows = 0;
};

class ThinSkin : public Skin {
public:
    using Skin::Skin;
    static void Load() {}
    static void Release() {}
    static constexpr uint32_t kLayerText = 6;
    FrInsets Insets() const { return {}; }
    float Height() const { return 3 * FrameGetPixelSize(); }

    // Rounds everything to whole pixels, because the bar is only three pixels high. The frame's alpha counts twice,
    // because the painter applies it, too.
    void Paint(UiBarPainter& bar) const {
        const float pixel = FrameGetPixelSize();
        const float width = std::round(bar.rect.Width() / pixel), height = std::round(bar.rect.Height() / pixel);
        const float filled = std::round(bar.Fraction(bar.value) * (width - 2));
        auto pixels = [&](float x0, float y0, float x1, float y1) {
            return FrRect{bar.rect.x0 + x0 * pixel, bar.rect.y0 + y0 * pixel, bar.rect.x0 + x1 * pixel,
                          bar.rect.y0 + y1 * pixel};
        };
        bar.Solid(kFrLayerFace, pixels(0, 0, width, height), 0xFF000000, alpha);
        bar.Solid(kLayerFill, pixels(1, 1, 1 + filled, height - 1),
                  UiCtlProgressBlendColor(m_flash.current, m_color, 0xFFFFFFFF), alpha);
    }
    void Tick(float seconds) {
        if (m_flash.current == 0) return;
        MathSmoothDampUpdate(m_flash, seconds);
        constexpr float kInvisible = 1.0f / 512;  // less than half a step of a colour
        if (m_flash.current < kInvisible) m_flash.current = m_flash.velocity = 0;
        FrameContentClearLayers(m_frame, kFillLayerBits);
    }
    bool OnMessage(uint32_t code, void* data) {
        if (code == UiProgressThinSetColor) return Change(m_color, UiProgressThinSetColor.Read(data), kFillLayerBits);
        if (code != UiProgressThinFlash) return false;
        FrameSubscribe(m_frame, kFrTick);
        return Change(m_flash.current, 1.0f, kFillLayerBits);
    }

private:
    GrArgb m_color = 0xFFFFFFFF;
    MathSmoothDamp m_flash = {.smoothTime = 0.5f, .current = 0, .target = 0, .velocity = 0};
};

class StatusSkin : public Skin {
public:
    using Skin::Skin;
    static void Load() {
        constexpr uint32_t kFiles[] = {205426, 205427, 205428, 205429, 205430, 205431, 205432, 205433, 205434, 205436};
        static_assert(std::size(kFiles) == kFirstTeam);
        constexpr uint32_t kTeamFile = 205435, kLastTeam = 7;
        for (uint32_t i = 0; i < kFirstTeam; ++i)
            s_fills[i] = {.material = UiLoadFill(kFiles[i]), .width = 16, .capStart = 5, .capEnd = 4};
        for (uint32_t team = 0; team < kUiStatusNoTeam; ++team) {
            // Team 0 has no colours of its own, and looks like the last one.
            const GrColorChange colors = ConstColorGetTeamColors(team == 0 ? kLastTeam : team);
            s_fills[kFirstTeam + team] = {
                .material = UiLoadFill(kTeamFile, colors), .width = 16, .capStart = 5, .capEnd = 4};
        }
        UiCtlProgressMarksAcquire();
    }
    static void Release() {
        std::ranges::generate(s_fills, [] { return UiFillImage(); });
        UiCtlProgressMarksRelease();
    }
    static constexpr uint32_t kLayerText = 8;  // above the frame; in the other skins, it is below
    FrInsets Insets() const { return m_style & kUiStatusHasWideFrame ? FrInsets{} : Skin::Insets(); }

    void Paint(UiBarPainter& bar) {
        constexpr uint32_t kLayerFrame = 6;
        constexpr uint32_t kOverlays[] = {0, 205439, 205440, 205441};  // none, hovered, selected, both
        if (m_style & kUiStatusIsFaint) bar.alpha *= 60.0f / 255;
        bar.Fill(kLayerFill, m_image, bar.value);
        if (m_marker < bar.maximum)
            bar.Fill(kLayerOverFill, &s_fills[kMarkerImage], m_marker);
        else if (m_change.IsRunning())
            bar.Fill(kLayerOverFill, m_before, bar.value, 1 - m_change.Weight());
        if (m_style & kUiStatusHasWideFrame)
            bar.Patch(kLayerFrame, UiGrow(bar.rect, {7, 2, 7, 2}), {205437}, kBorder32);
        else
            bar.Patch(kLayerFrame, UiGrow(bar.rect, 2), {205438, {16, 16}}, kBorder16);

        const bool overflows = m_style & kUiStatusTextOverflows;
        const bool showsText = !bar.text.empty() && (overflows || bar.HasRoomForText());
        if (showsText) {
            constexpr float kRoomForAnyText = 5000;
            const float beside = overflows ? kRoomForAnyText : 0;
            const float width = bar.Text(kLayerText, UiGrow(bar.rect, {beside, 0, beside, 0}), kGrTextShadow);
            m_widest = std::max(m_widest, width);  // so that the arrows don't move while the number changes
        }
        bar.Arrows(kLayerText, m_arrows, showsText ? m_widest : 0);
        if (m_overlays) bar.Patch(kFrLayerTop, UiGrow(bar.rect, 2), {kOverlays[m_overlays], {16, 16}}, kBorder16);
    }
    void Tick(float seconds) { Run(m_change, seconds, kFillLayerBits); }
    bool OnMessage(uint32_t code, void* data) {
        switch (code) {
            case UiProgressStatusSetHovered:
            case UiProgressStatusSetSelected: {
                const uint32_t bit = code == UiProgressStatusSetHovered ? kHovered : kSelected;
                return Change(m_overlays, data ? m_overlays | bit : m_overlays & ~bit, FrLayerBit(kFrLayerTop));
            }
            case UiProgressStatusSetMarker:
                return Change(m_marker, UiProgressStatusSetMarker.Read(data), kFillLayerBits);
            case UiProgressSetArrows: return Change(m_arrows, UiProgressSetArrows.Read(data), FrLayerBit(kLayerText));
            case UiProgressStatusSetFill: m_fill = UiProgressStatusSetFill.Read(data); return Select();
            case UiProgressStatusSetTeam: m_team = UiProgressStatusSetTeam.Read(data); return Select();
        }
        return false;
    }

private:
    // Indices in s_fills.
    static constexpr uint32_t kMarkerImage = 7, kFirstTeam = uint32_t(UiStatusFill::kPlain) + 1;
    static constexpr uint32_t kHovered = 1, kSelected = 2;  // bits in m_overlays

    const UiFillImage* Choose() const {
        EdCheck(m_fill <= UiStatusFill::kPlain && m_team <= kUiStatusNoTeam);
        // A team's bar has a picture only for its health, and otherwise plain colours.
        if (m_team != kUiStatusNoTeam) return m_fill == UiStatusFill::kHealth ? &s_fills[kFirstTeam + m_team] : nullptr;
        if (m_fill == UiStatusFill::kPlain) return nullptr;
        auto image = uint32_t(m_fill);
        if (image >= kMarkerImage) ++image;  // the marker isn't a UiStatusFill
        return &s_fills[image];
    }
    bool Select() {
        const UiFillImage* image = Choose();
        if (image == m_image) return true;
        m_before = m_image;
        m_change.left = 0;                                                      // ends an earlier change
        const bool fades = m_before && image && !(m_style & kUiStatusIsFaint);  // faint bars change at once
        if (fades) Start(m_change, kFillLayerBits);
        return Change(m_image, image, kFillLayerBits);
    }

    static inline UiFillImage s_fills[kFirstTeam + kUiStatusNoTeam];
    UiStatusFill m_fill = UiStatusFill::kPlain;
    uint32_t m_team = kUiStatusNoTeam, m_marker = kUiStatusNoMarker, m_overlays = 0;
    int32_t m_arrows = 0;
    const UiFillImage *m_image = nullptr, *m_before = nullptr;
    UiFade m_change = {0.2f};
    float m_widest = 0;
};

template <class Look>
UserWord SkinProc(const FrameMsg& msg, void* data, void* result) {
    auto self = [&]() -> Look& { return CtlInstance<Look>(msg); };
    switch (msg.code) {
        case kFrQueryBase: CtlSetBase(data, CtlProgressProc); break;
        case kFrClassFirst: Look::Load(); break;
        case kFrClassLast: Look::Release(); break;
        case kFrCreate: CtlInstanceCreate<Look>(msg, msg); break;
        case kFrDetached: CtlInstanceDelete<Look>(msg); break;
        case kFrQueryInsets: {
            const bool isCreated = *msg.user;
            FrameData<FrInsets>(result) = isCreated ? self().Insets() : FrInsets{};
            break;
        }
        case kFrMeasure:
            *FrameData<FrMeasure>(data).wanted = {FrameData<FrMeasure>(data).width, self().Height()};
            break;
        case kFrAlphaChanged:
            if (Assign(self().alpha, FrameData<float>(data))) FrameContentClear(msg.frame);
            break;
        case CtlProgressDraw: {
            UiBarPainter painter(msg.frame, CtlProgressDraw.Read(data), self().alpha);
            self().Paint(painter);
            break;
        }
        case CtlProgressRedraw: {
            const uint32_t parts = CtlProgressRedraw.Read(data);
            FrameContentClearLayers(msg.frame,
                                    (parts & kCtlProgressBarChanged ? kFillLayerBits : 0) |
                                        (parts & kCtlProgressTextChanged ? FrLayerBit(Look::kLayerText) : 0));
            break;
        }
        case kFrTick:
            self().Tick(FrameData<FrUpdate>(data).smoothedTime);
            // Subscribes to this message again: CtlProgressProc unsubscribes when its bar stops, but the skin may still
            // be fading.
            FrameDefaultProc(msg, data, result);
            if (FrameIsValid(msg.frame)) FrameSubscribe(msg.frame, kFrTick);
            break;
        default:
            if (msg.code < kFrFirstOwnCode || !self().OnMessage(msg.code, data))
                return FrameDefaultProc(msg, data, result);
    }
    return 0;
}

}  // namespace

UserWord UiCtlProgressBarProc(const FrameMsg& msg, void* data, void* result) {
    return SkinProc<BarSkin>(msg, data, result);
}
UserWord UiCtlProgressTintProc(const FrameMsg& msg, void* data, void* result) {
    return SkinProc<TintSkin>(msg, data, result);
}
UserWord UiCtlProgressThinProc(const FrameMsg& msg, void* data, void* result) {
    return SkinProc<ThinSkin>(msg, data, result);
}
UserWord UiCtlProgressStatusProc(const FrameMsg& msg, void* data, void* result) {
    return SkinProc<StatusSkin>(msg, data, result);
}
