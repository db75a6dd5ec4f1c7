#include "Ui/Controls/Skill/GmCtlSkImageEffect.h"

#include <cmath>
#include <numbers>

#include "Base/rtl/Random.h"
#include "Engine/Archive/File.h"
#include "Engine/Graphics/GrModel.h"
#include "Ui/Controls/Skill/GmClock.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Kit/UiWindow.h"
#include "Ui/Widgets/UiCtlProgress.h"

namespace {

constexpr FrImageLook kDarkens = {kImgArgb8888, kGrBlendModulate, kGrStageModulates | kGrStageColorFromTint};
constexpr FrImageLook kBrightens = {kImgArgb8888, kGrBlendModulateTwice, kGrStageOverBlack};
constexpr ImgSize kSlot = {56, 56}, kWhole = {64, 64}, kMark = {32, 32}, kFilm = {256, 256};

// The same pictures twice, because each class loads and releases its own.
UiImages s_disabled(kUiMarksFile, kMark, kWhole, 4, kUiTintedLook), s_activating = s_disabled;
UiImages s_adrenaline(143772, kWhole, kFilm, 16, kDarkens);
UiImages s_unusable(122685, kSlot, kWhole, 1, kUiTintedLook);
UiImages s_replaced(265557, kSlot, kWhole, 1, kUiTintedLook);
UiImages s_keys(143032, {24, 24}, {128, 128}, 22, kUiTintedLook);
UiImages s_wait(257172, kSlot, kWhole, 1, kUiTintedLook);
UiImages s_hover(144753, kWhole, kWhole, 1, kBrightens);
UiImages s_pending(143774, kWhole, kFilm, 16, kBrightens);
UiImages s_highlight(143776, kWhole, kWhole, 1, kBrightens);
UiImages s_dropTarget(265562, kSlot, kWhole, 1, kUiTintedLook);
UiImages s_unmet(158162, kSlot, kWhole, 1, kUiTintedLook);
UiImages s_kinds(164476, kMark, {128, 64}, 6, kUiTintedLook);
UiImages s_targets(164477, kMark, {128, 64}, 6, kUiTintedLook);
UiImages s_weapons(158160, {21, 64}, {128, 128}, 9, kUiTintedLook);

template <UiImages&... Images>
class Showing : public UiWindow {
public:
    static void LoadShared() { (Images.Load(), ...); }
    static void ReleaseShared() { (Images.Release(), ...); }
};

template <UiImages& Images, uint32_t Cell = 0, uint8_t Alpha = 255>
class Still : public Showing<Images> {
    void OnPaint(const FrPaint& paint) override {
        if (!paint.Wants(kFrLayerFace)) return;
        if (const HGrModel model = Images.Draw(this->Frame(), paint.outer, Cell, kFrLayerFace))
            GrModelSetAlpha(model, Alpha);
    }
};

// An animation. It starts at a random cell, so that neighbouring images are out of step.
class Film {
public:
    uint32_t Cell() const { return m_cell; }
    bool Advance(float seconds) {
        m_phase += seconds;
        if (m_phase < kCellSeconds) return false;
        m_phase = 0;
        m_cell = (m_cell + 1) % kCells;
        return true;
    }

private:
    static constexpr uint32_t kCells = 16;
    static constexpr float kCellSeconds = 0.0625f;
    uint32_t m_cell = RandomGetU32() % kCells;
    float m_phase = RandomRange(0, kCellSeconds);
};

class Pending : public Showing<s_pending> {
    void OnCreate(UserWord) override { FrameSubscribe(Frame(), kFrTick); }
    void OnTick(const FrUpdate& update) override {
        if (m_film.Advance(update.smoothedTime)) FrameContentClear(Frame());
    }
    void OnPaint(const FrPaint& paint) override {
        if (paint.Wants(kFrLayerFace)) s_pending.Draw(Frame(), paint.outer, m_film.Cell(), kFrLayerFace);
    }

    Film m_film;
};

// Flames that rise as adrenaline builds up. The area above them shows the first row of their picture, which is dark.
class Adrenaline : public Showing<s_adrenaline> {
    void OnCreate(UserWord) override { FrameSubscribe(Frame(), kFrTick); }
    bool OnMessage(uint32_t code, void* data, void*) override {
        constexpr float kWarningSeconds = 4;
        if (code == SkAdrenalineSetFill) m_fill = std::clamp(SkAdrenalineSetFill.Read(data), 0.0f, 1.0f);
        if (code == SkAdrenalineSetCountdown) {
            m_countdown = std::max(SkAdrenalineSetCountdown.Read(data), 0.0f);
            m_nextBlink = std::min(m_countdown, kWarningSeconds);
            m_isOut = false;
        }
        FrameContentClear(Frame());
        return true;
    }
    void OnTick(const FrUpdate& update) override {
        if (m_film.Advance(update.smoothedTime)) FrameContentClear(Frame());
        if (m_countdown <= 0) return;
        m_countdown -= update.smoothedTime;
        if (m_countdown > m_nextBlink) return;
        const bool isOver = m_countdown <= 0;
        m_isOut = isOver || !m_isOut;
        m_nextBlink = std::max(m_countdown - SkBlinkGap(m_countdown), 0.0f);
        FrameContentClear(Frame());
    }
    void OnPaint(const FrPaint& paint) override {
        if (!paint.Wants(kFrLayerFace)) return;
        FrTextureArea cell;
        const Owned material(FrameImageListGetImage(s_adrenaline.List(), m_film.Cell(), cell));
        const FrRect& r = paint.outer;
        const float split = r.y0 + (m_isOut ? 0 : r.Height() * m_fill);
        FrameContentAddQuad(Frame(), {r.x0, split, r.x1, r.y1}, material, {cell.size.x, 0}, cell.origin, kFrLayerFace);
        FrameContentAddQuad(Frame(), {r.x0, r.y0, r.x1, split}, material, {cell.size.x, cell.size.y * m_fill},
                            cell.origin, kFrLayerFace);
    }

    Film m_film;
    float m_fill = 1, m_countdown = INFINITY;
    float m_nextBlink = 0;  // the countdown at which the flames go out or return
    bool m_isOut = false;
};

class Progress : public UiWindow {
    static constexpr int32_t kBar = 0;
    static constexpr uint32_t kSteps = 10000;

    void OnCreate(UserWord) override {
        const HFrame bar = FrameCreate(Frame(), kFrArrangedByParent, kBar, UiCtlProgressThinProc);
        FrameIgnoreMouse(bar);
        CtlProgressSetMaximum(bar, kSteps);
    }
    void OnArrange(const FrArrange& arrange) override { SkPlaceThinBar(Get(kBar), arrange.ClientSize()); }
    bool OnMessage(uint32_t code, void* data, void*) override {
        if (code == SkOverlayProgressSetColor) UiProgressThinSetColor(Get(kBar), SkOverlayProgressSetColor.Read(data));
        if (code == SkOverlayProgressSet) Run(SkOverlayProgressSet.Read(data));
        return true;
    }
    void Run(SkSeconds seconds) const {
        const HFrame bar = Get(kBar);
        const bool isEndless = std::isinf(seconds.left), runs = !isEndless && seconds.total > 0;
        const uint32_t value = isEndless ? kSteps
                               : runs    ? uint32_t(std::min(seconds.left / seconds.total, 1.0f) * kSteps)
                                         : 0;
        if (value > CtlProgressGetValue(bar)) UiProgressThinFlash(bar);
        CtlProgressSetValue(bar, value);
        CtlProgressSetSpeed(bar, runs ? -float(kSteps) / seconds.total : 0);
    }
};

class KeyLabel : public Showing<s_keys> {
    bool OnMessage(uint32_t code, void* data, void*) override {
        if (code == SkKeyLabelSet && Assign(m_glyph, GmKeyGetGlyph(SkKeyLabelSet.Read(data))))
            FrameContentClear(Frame());
        return true;
    }
    void OnMeasure(const FrMeasure& measure) override {
        *measure.wanted = {std::min(measure.width, 24.0f), std::min(measure.height, 24.0f)};
    }
    void OnPaint(const FrPaint& paint) override {
        if (m_glyph && paint.Wants(kFrLayerFace)) s_keys.Draw(Frame(), paint.outer, *m_glyph, kFrLayerFace);
    }

    std::optional<uint32_t> m_glyph;
};

class Wait : public Still<s_wait> {
    void OnCreate(UserWord file) override {
        m_file = uint32_t(file);
        FrameSetTimer(Frame(), 0, 1);
    }
    void OnTimer(const FrTimer&) override {
        if (FileExists(m_file))
            FrameFadeOutAndDestroy(Frame(), 1.5f);
        else
            FrameSetTimer(Frame(), 0, 1);
    }

    uint32_t m_file = 0;
};

class Recharge : public UiWindow {
    bool OnMessage(uint32_t code, void* data, void*) override {
        if (code != SkRechargeStart) return false;
        const auto [left, total] = SkRechargeStart.Read(data);
        // Without a countdown, the whole picture stays dark.
        const float elapsed = left < total && std::isfinite(total) ? total - left : 0;
        m_clock.Start(elapsed, total);
        FrameSubscribe(Frame(), kFrTick);
        return true;
    }
    void OnTick(const FrUpdate& update) override {
        m_clock.Advance(update.smoothedTime);
        if (!m_clock.HasRunOut()) return;
        FrameUnsubscribe(Frame(), kFrTick);
        FrameNotifyParent(Frame(), kSkRechargeEnded);
    }
    void OnPaint(const FrPaint& paint) override { UiDrawStretched(Frame(), paint, m_clock.Model(), kFrLayerFace); }

    GmClock m_clock{{0, 0, 1, 1}};
};

class Needs : public Showing<s_unmet, s_kinds, s_targets, s_weapons> {
    bool OnMessage(uint32_t code, void* data, void*) override {
        if (code == SkNeedsSet && Assign(m_needs, SkNeedsSet.Read(data))) FrameContentClear(Frame());
        return true;
    }
    // The marks have the size of their cells, scaled from a picture of 56 x 56.
    void OnPaint(const FrPaint& paint) override {
        const FrRect& r = paint.outer;
        const Vec2 mark = {r.Width() * 4 / 7, r.Height() * 4 / 7};
        if (m_needs.isUnmet && paint.Wants(kFrLayerFace)) s_unmet.Draw(Frame(), r, 0, kFrLayerFace);
        if (!paint.Wants(kFrLayerImage)) return;
        if (m_needs.skillKind != SkNeeds::kNoKind)
            s_kinds.Draw(Frame(), {r.x1 - mark.x, r.y1 - mark.y, r.x1, r.y1}, m_needs.skillKind, kFrLayerImage);
        if (m_needs.weapon != SkNeeds::kAnyWeapon)
            s_weapons.Draw(Frame(), {r.x0, r.y1 - 2 * mark.y, r.x0 + r.Width() * 0.375f, r.y1}, m_needs.weapon,
                           kFrLayerImage);
        else if (m_needs.target != SkNeeds::kAnyTarget)
            s_targets.Draw(Frame(), {r.x0, r.y1 - mark.y, r.x0 + mark.x, r.y1}, m_needs.target, kFrLayerImage);
    }

    SkNeeds m_needs;
};

// Two stars and a halo that turn in different directions, and shrink onto the picture.
class Capture : public UiWindow {
    static constexpr float kSeconds = 3;
    struct Light {
        Vec2 textureOrigin;
        float textureSide;
        float firstScale, lastScale, halfTurns;
    };
    static constexpr Light kLights[] = {{{-0.0078125f, 0.0234375f}, 0.40625f, 1, 0.75f, 1},
                                        {{-0.0078125f, 0.0234375f}, 0.40625f, 1, 0.75f, -0.6f},
                                        {{0.390625f, 0.375f}, 0.625f, 1.5f, 0.75f, 0.5f}};

    void OnCreate(UserWord) override {
        constexpr uint32_t kFile = 85012;
        const Owned texture(GrTextureLoad(FileIdToName(kFile)));
        const GrMaterialStage stage = {texture, kGrBlendAddByAlpha, kUiStageTinted};
        const Owned material(GrMaterialCreate({&stage, 1}, kFrMaterialFlags));
        for (size_t i = 0; i < m_models.size(); ++i)
            m_models[i] = GmCtlSkBuildQuad({-1, -1, 1, 1}, material, kLights[i].textureOrigin,
                                           {kLights[i].textureSide, kLights[i].textureSide});
        FrameSubscribe(Frame(), kFrPreDraw);
        OnPreDraw(0);
    }
    void OnPaint(const FrPaint& paint) override {
        m_size = {paint.width, paint.height};
        if (!paint.Wants(kFrLayerFill)) return;
        for (const HGrModel model : m_models) FrameContentAddModels(Frame(), {&model, 1}, kFrLayerFill);
    }
    void OnPreDraw(float seconds) override {
        m_elapsed += seconds;
        if (m_elapsed > kSeconds) return FrameDestroy(Frame());
        const float done = m_elapsed / kSeconds;
        // Fades in during the first tenth of the time, and out during the last.
        const float brightness = std::clamp(10 * std::min(done, 1 - done), 0.0f, 1.0f);
        for (size_t i = 0; i < m_models.size(); ++i) {
            const Light& light = kLights[i];
            // At scale 1, a light reaches 0.8 of the image's side from the middle.
            const float scale = std::lerp(light.firstScale, light.lastScale, done) * 0.4f * (m_size.x + m_size.y);
            const float angle = light.halfTurns * done * std::numbers::pi_v<float>;
            const float c = scale * std::cos(angle), s = scale * std::sin(angle);
            UiTransformModel(m_models[i], {{c, s, 0, m_size.x / 2}, {-s, c, 0, m_size.y / 2}, {0, 0, 1, 0}});
            constexpr GrArgb kInAllChannels = 0x01010101;
            GrModelSetColor(m_models[i], uint32_t(brightness * 255) * kInAllChannels);
        }
    }

    std::array<Owned<HGrModel>, std::size(kLights)> m_models;
    Vec2 m_size = {1, 1};
    float m_elapsed = 0;
};

constexpr struct {
    FrameProc proc;
    int32_t sortKey;
} kOverlays[] = {
    // In the order of SkOverlay.
    {UiWindowProc<Still<s_disabled, kUiMarkFailed>>, 8},
    {UiWindowProc<Adrenaline>, 3},
    {UiWindowProc<Capture>, 14},
    {UiWindowProc<Progress>, 2},
    {UiWindowProc<Still<s_unusable, 0, 128>>, 11},
    {UiWindowProc<Still<s_replaced>>, 12},
    {UiWindowProc<KeyLabel>, 10},
    {UiWindowProc<Wait>, 0},
    {UiWindowProc<Still<s_hover>>, 13},
    {UiWindowProc<Pending>, 6},
    {UiWindowProc<Still<s_activating, kUiMarkPassed>>, 9},
    {UiWindowProc<Still<s_highlight>>, 7},
    {UiWindowProc<Recharge>, 4},
    {UiWindowProc<Needs>, 1},
    {UiWindowProc<Still<s_dropTarget>>, 5},
};

}  // namespace

HFrame SkOverlayCreate(HFrame image, SkOverlay overlay, UserWord createParam) {
    const uint32_t style = overlay == kSkOverlayKey ? kFrArrangedByParent : kFrFillsParent;
    const HFrame frame = FrameCreate(image, style, overlay, kOverlays[overlay].proc, createParam);
    FrameSetSortKey(frame, kOverlays[overlay].sortKey);
    FrameIgnoreMouse(frame);
    return frame;
}

void SkPlaceThinBar(HFrame bar, Vec2 imageSize) {
    const Vec2 size = {0.85f * imageSize.x, FrameMeasure(bar, imageSize).y};
    const float pixel = FrameGetPixelSize();
    FrameSetRect(bar, {(imageSize.x - size.x) / 2, std::floor(imageSize.y * 0.04f / pixel) * pixel}, size);
}
