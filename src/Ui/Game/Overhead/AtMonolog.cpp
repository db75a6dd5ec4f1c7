// A speech bubble, whose tail points at the speaker.
#include <algorithm>

#include "Client/Chat/CtFilter.h"
#include "Engine/Controls/CtlText.h"
#include "Engine/Frame/FrText.h"
#include "Engine/Graphics/GrModel.h"
#include "Settings/Pref.h"
#include "Ui/Game/Common/GmApi.h"
#include "Ui/Game/Overhead/AtBase.h"
#include "Ui/Game/Overhead/AtRules.h"

namespace {

constexpr float kRim = 4, kTailWidth = 8, kTailHeight = 10;
constexpr float kWidest = 256, kHighest = 4096;
constexpr uint32_t kBubbleLayer = 1;  // behind kFrLayerText

// Makes the bubble. Its picture is stretched between the corners and the tail.
Owned<HGrModel> CreateBubble(const FrRect& rect, float tailLeft) {
    struct Line {
        float place, texture;
    };
    const Line columns[] = {{rect.x0, 0},
                            {rect.x0 + kRim, 0.0625f},
                            {tailLeft, 0.4375f},
                            {tailLeft + kTailWidth, 0.5625f},
                            {rect.x1 - kRim, 0.9375f},
                            {rect.x1, 1}};
    const Line rows[] = {{rect.y1, 0}, {rect.y1 - kRim, 0.0625f}, {rect.y0 + kTailHeight, 0.84375f}, {rect.y0, 1}};
    constexpr size_t kRows = std::size(rows);

    std::vector<AtVertex> vertices;
    for (const Line& column : columns)
        for (const Line& row : rows) vertices.push_back({{column.place, row.place, 0}, {column.texture, row.texture}});
    // Adds two triangles for each cell.
    std::vector<uint16_t> indices;
    for (size_t corner = 0; corner + kRows < vertices.size(); ++corner) {
        if (corner % kRows == kRows - 1) continue;  // the end of a column, where no cell begins
        for (size_t step : {size_t(0), kRows, kRows + 1, size_t(0), kRows + 1, size_t(1)})
            indices.push_back(uint16_t(corner + step));
    }
    const Owned geoset = AtCreateGeoset(vertices, indices);
    const GrModelPartDesc part = {geoset.Get(), AtGetArt().bubble};
    Owned model(GrModelCreate({&part, 1}));
    AtScaleModel(model, 1);  // new models have a scale of 0
    return model;
}

class AtMonolog : public AtFrame {
    static constexpr int32_t kDecoder = 3;  // a hidden text, which decodes the speech
    static constexpr uint32_t kEndTimer = 0;

    void OnCreate(UserWord createParam) override {
        const AtSpeech& speech = *reinterpret_cast<const AtSpeech*>(createParam);
        m_agent = speech.agent;
        m_cutsLongText = speech.cutsLongText;
        m_hasOwnTime = speech.ms != 0;
        if (m_hasOwnTime) FrameSetTimer(Frame(), kEndTimer, float(speech.ms) / 1000);
        FrameEnable(Frame(), false);  // lets the mouse through
        Listen(kPrefFlagChanged, [this](const PrefChange& change) {
            if (change.index == kPrefFilterStrictly || change.index == kPrefFilterNothing) Prepare();
        });
        RegisterForStacking();
        CtlTextSetText(FrameCreate(Frame(), kFrHidden, kDecoder, CtlTextProc), speech.text);
    }

    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId != kDecoder || notify.code != kCtlTextArrived) return;
        m_said = CtlTextGetText(notify.child);
        Prepare();
        if (!m_hasOwnTime) FrameSetTimer(Frame(), kEndTimer, GmTextDisplaySeconds(m_shown));
    }

    void Prepare() {
        m_shown = m_said;
        AtRemoveSpeechMarkup(m_shown);
        CtFilterText(m_shown, PrefGetChatFilterLevel());
        if (m_cutsLongText) AtShortenSpeech(m_shown);
        m_textSize = m_shown.empty() ? Vec2{} : FrameMeasureText(Frame(), {m_shown, {0, 0, kWidest, kHighest}});
        FrameInvalidate(Frame());
        FrameContentClear(Frame());
    }

    bool UpdatePlace() override {
        if (m_said.empty() || !AtFrame::UpdatePlace()) return false;
        const float tail = std::clamp(m_anchorPoint.x - Rect().x0, 0.0f, Rect().Width());
        // Moves the tail if the speaker walks on while the edge of the view stops the bubble.
        if (std::abs(tail - m_tail) >= 1) {
            m_tail = tail;
            FrameContentClearLayers(Frame(), FrLayerBit(kBubbleLayer));
        }
        return true;
    }

    void OnTimer(const FrTimer&) override { FrameFadeOutAndDestroy(Frame(), 1); }
    void OnGetInsets(FrInsets& insets) override { insets = {kRim, kTailHeight, kRim, kRim}; }
    void OnMeasure(const FrMeasure& measure) override { *measure.wanted = m_textSize + Vec2{2, 2}; }

    void OnPaint(const FrPaint& paint) override {
        if (paint.Wants(kBubbleLayer)) {
            const FrRect& rect = paint.outer;
            // In a bubble that is too narrow for the tail, the left rim counts. std::clamp doesn't allow that case.
            const float tail = std::max(std::min(m_tail - kTailWidth / 2, rect.Width() - kRim - kTailWidth), kRim);
            const Owned bubble = CreateBubble(rect, rect.x0 + tail);
            const HGrModel model = bubble;
            FrameContentAddModels(Frame(), {&model, 1}, kBubbleLayer);
        }
        if (paint.Wants(kFrLayerText) && !m_shown.empty())
            FrameContentAddText(Frame(), {.text = m_shown, .rect = paint.Client(), .color = 0xFFFFFFFF});
    }

    std::u16string m_said, m_shown;
    Vec2 m_textSize = {};
    float m_tail = 0;  // from the bubble's left edge
    bool m_cutsLongText = false, m_hasOwnTime = false;
};

}  // namespace

UserWord AtCreateMonolog(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<AtMonolog>(msg, data, result);
}
