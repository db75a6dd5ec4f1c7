// A line of text that rises from a head and fades.
#include <algorithm>

#include "Engine/Controls/CtlText.h"
#include "Engine/Frame/FrText.h"
#include "Engine/Graphics/GrFont.h"
#include "Ui/Game/Overhead/AtBase.h"

namespace {

constexpr float kStart = -15, kRise = 50, kGap = 4;

struct Timing {
    float speed;
    float fadedIn, fadesOut;  // how far up (0 to 1) the text is fully visible, and how far up it begins to fade
};
constexpr Timing kFast = {40, 0.05f, 0.5f}, kSlow = {25, 0.25f, 0.75f};

class AtFloat : public AtFrame {
    static constexpr int32_t kText = 2;

    void OnCreate(UserWord createParam) override {
        const AvFloatingText& record = *reinterpret_cast<const AvFloatingText*>(createParam);
        m_agent = record.agent;
        m_offset.y = kStart;
        m_color = record.color;
        m_timing = record.isFast ? kFast : kSlow;

        const HFrame text = FrameCreate(
            Frame(), (kFrFillsParent | kFrSizesParent) | (kCtlTextHasTint | kCtlTextIsOneLine | kCtlTextIsCentered),
            kText, CtlTextProc, UserWord(record.text));
        CtlTextSetColor(text, record.color);
        CtlTextSetGlyphFlags(text, kGrTextShadow);
        FrameSetFont(text, record.font);
        StepAsideAndFloat(kGap);
    }

    void OnMeasure(const FrMeasure& measure) override {
        *measure.wanted = FrameMeasure(Get(kText), measure.Available());
    }

    void OnUpdate(const FrUpdate& update) override {
        m_offset.y += m_timing.speed * update.smoothedTime;
        const float way = (m_offset.y - kStart) / kRise;
        if (way > 1) return FrameDestroy(Frame());
        const float alpha = std::min({way / m_timing.fadedIn, (1 - way) / (1 - m_timing.fadesOut), 1.0f});
        CtlTextSetTint(Get(kText), uint32_t(255 * alpha) << 24 | (m_color & 0xFFFFFF));
        if (UpdatePlace()) MoveToPlace();
    }

    GrArgb m_color = 0;
    Timing m_timing = kSlow;
};

}  // namespace

UserWord AtCreateFloat(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<AtFloat>(msg, data, result);
}
