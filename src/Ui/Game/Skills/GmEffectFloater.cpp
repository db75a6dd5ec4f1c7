#include "Ui/Game/Skills/GmEffectFloater.h"

#include <algorithm>
#include <cmath>

#include "Engine/Graphics/GrModel.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Kit/UiWindow.h"

namespace {

float Shape(FloaterCurve curve, float share) {
    switch (curve) {
        case FloaterCurve::kEven: return share;
        case FloaterCurve::kSlowStart: return share * share * share;
        case FloaterCurve::kFastStart: return std::cbrt(share);
        case FloaterCurve::kHeld: break;  // the old value stays until the key frame
    }
    return 0;
}
float Mix(float from, float to, float share) { return std::lerp(from, to, share); }
Vec2 Mix(Vec2 from, Vec2 to, float share) { return {Mix(from.x, to.x, share), Mix(from.y, to.y, share)}; }

template <class Value>
class Track {
public:
    void Set(std::span<const FloaterKey<Value>> keys) {
        EdCheck(!keys.empty());
        m_keys.assign(keys.begin(), keys.end());
    }
    float Seconds() const {
        float sum = 0;
        for (size_t i = 1; i < m_keys.size(); ++i) sum += m_keys[i].delay;
        return sum;
    }
    Value At(float seconds) const {
        for (size_t i = 1; i < m_keys.size(); ++i) {
            const FloaterKey<Value>& key = m_keys[i];
            if (seconds < key.delay) return Mix(m_keys[i - 1].value, key.value, Shape(key.curve, seconds / key.delay));
            seconds -= key.delay;
        }
        return m_keys.back().value;
    }

private:
    std::vector<FloaterKey<Value>> m_keys;
};

class Floater : public UiWindow {
    void OnCreate(UserWord record) override {
        const auto& def = *reinterpret_cast<const GmEffectFloaterDef*>(record);
        EdCheck(def.model && def.rect.Width() > 0 && def.rect.Height() > 0);
        m_model.Reset(HandleDuplicate(def.model));
        m_rect = def.rect;
        m_fullSize = def.fullSize;
        m_opacity.Set(def.opacities);
        m_position.Set(def.positions);
        m_scale.Set(def.scales);
        FrameIgnoreMouse(Frame());
        FrameSubscribe(Frame(), kFrTick);
    }
    void OnTick(const FrUpdate& update) override {
        m_elapsed += update.smoothedTime;
        FrameContentClear(Frame());
        if (m_elapsed < std::max({m_opacity.Seconds(), m_position.Seconds(), m_scale.Seconds()})) return;
        FrameUnsubscribe(Frame(), kFrTick);
        FrameNotifyParent(Frame(), kFloaterEnded);
    }
    void OnPaint(const FrPaint& paint) override {
        if (!paint.Wants(kFrLayerImage)) return;
        const Vec2 unit =
            FrameGetStyle(Frame(), kFloaterScalesWithFrame) ? Vec2{paint.width, paint.height} : Vec2{1, 1};
        const Vec2 size = m_fullSize * unit * m_scale.At(m_elapsed);
        if (size.x <= 0 || size.y <= 0) return;
        const Vec2 scale = {size.x / m_rect.Width(), size.y / m_rect.Height()};
        const Vec2 middle = scale * Vec2{(m_rect.x0 + m_rect.x1) / 2, (m_rect.y0 + m_rect.y1) / 2};
        const Vec2 offset = m_position.At(m_elapsed) * unit - middle;
        UiTransformModel(m_model, {{scale.x, 0, 0, offset.x}, {0, scale.y, 0, offset.y}, {0, 0, 1, 0}});
        GrModelSetAlpha(m_model, uint8_t(std::lrint(255 * std::clamp(m_opacity.At(m_elapsed), 0.0f, 1.0f))));
        FrameContentAddModels(Frame(), std::array{m_model.Get()}, kFrLayerImage);
    }

    Owned<HGrModel> m_model;
    FrRect m_rect{};
    Vec2 m_fullSize{};
    Track<float> m_opacity, m_scale;
    Track<Vec2> m_position;
    float m_elapsed = 0;
};

}  // namespace

UserWord GmEffectFloaterProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Floater>(msg, data, result);
}
