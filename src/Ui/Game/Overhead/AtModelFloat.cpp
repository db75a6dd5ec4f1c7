// The amounts and words that jump out of a character in a fight. They are models, so that they can grow and shrink.
#include <algorithm>

#include "Client/Char/ChCli.h"
#include "Engine/Controls/CtlText.h"
#include "Engine/Frame/FrText.h"
#include "Engine/Graphics/GrFont.h"
#include "Engine/Graphics/GrModel.h"
#include "Settings/Pref.h"
#include "Ui/Controls/UiIcon.h"
#include "Ui/Game/Overhead/AtBase.h"
#include "Ui/Game/Overhead/AtRules.h"
#include "View/Agent/AvApi.h"

namespace {

constexpr float kGlyphSize = 32;

class AtModelFloat : public AtFrame {
protected:
    void Begin(AtFloatStyle style) {
        constexpr float kGap = 10, kTiny = 0.01f;
        m_style = style;
        m_anchor = Anchor::kChest;
        for (HGrModel model : m_models) AtScaleModel(model, kTiny);  // OnUpdate sets the real scale
        m_baseScale = ChooseBaseScale();
        StepAsideAndFloat(kGap, Size().x);
        m_startHeight = m_offset.y;
    }

    std::vector<Owned<HGrModel>> m_models;
    Vec2 m_modelSize = {};

private:
    float ChooseBaseScale() const {
        const float chosenScale = 0.7f + 0.008f * float(PrefGetValue(kPrefFloaterScale));  // 0.7 to 1.5
        // Undoes a text scale above 1, which has enlarged the models of words. This also shrinks digits.
        float scale = std::min(1 / FrameGetTextScale(), 1.0f) * chosenScale;
        if (AvAgentIsValid(m_agent)) scale *= 1.1f - SquaredDistanceToEye() * 1e-7f;  // smaller when farther away
        return std::max(scale, 0.5f);
    }
    Vec2 Size() const { return m_modelSize * m_baseScale; }

    bool UpdatePlace() override {
        if (!Project()) return false;
        CenterOnAnchor(Size());
        return true;
    }

    void OnMeasure(const FrMeasure& measure) override { *measure.wanted = Size(); }

    void OnPaint(const FrPaint& paint) override {
        constexpr uint32_t kLayer = 8;  // in front of kFrLayerText
        if (!paint.Wants(kLayer)) return;
        for (HGrModel model : m_models) FrameContentAddModels(Frame(), {&model, 1}, kLayer);
    }

    void OnUpdate(const FrUpdate& update) override {
        m_age += update.smoothedTime;
        const AtFloatPose pose = AtFloatPoseAt(m_style, m_age);
        if (m_age > kAtFloatSeconds || pose.alpha == 0 || pose.scale == 0) return FrameDestroy(Frame());
        m_offset.y = m_startHeight + pose.height * m_baseScale;
        FrameSetAlpha(Frame(), pose.alpha);
        for (HGrModel model : m_models) AtScaleModel(model, pose.scale * m_baseScale);
        if (UpdatePlace()) MoveToPlace();
    }

    AtFloatStyle m_style = AtFloatStyle::kText;
    float m_age = 0, m_baseScale = 1, m_startHeight = 0;
};

// Squares side by side, each showing a part of a texture.
class Squares {
public:
    void Add(float x, const FrTextureArea& place) {
        const uint16_t first = uint16_t(m_vertices.size());
        for (Vec2 corner : {Vec2{0, 0}, {1, 0}, {0, 1}, {1, 1}})
            m_vertices.push_back({{x + corner.x * kGlyphSize, corner.y * kGlyphSize, 0},
                                  place.origin + place.size * Vec2{corner.x, 1 - corner.y}});
        for (int corner : {0, 1, 2, 2, 1, 3}) m_indices.push_back(uint16_t(first + corner));
    }
    Owned<HGrModel> CreateModel(HGrMaterial material) const {
        const Owned geoset = AtCreateGeoset(m_vertices, m_indices);
        const GrModelPartDesc part = {geoset.Get(), material};
        return Owned(GrModelCreate({&part, 1}));
    }

private:
    std::vector<AtVertex> m_vertices;
    std::vector<uint16_t> m_indices;
};

bool IsFriend(AgentId agent) { return AvAgentIsValid(agent) && AvGetAllegiance(agent) != kAllegianceHostile; }

AtDigits ChooseDigits(const AvModelFloat& number) {
    if (number.kind != kAvFloatOrdinary) return number.kind == kAvFloatGain ? kAtGained : kAtOtherAmount;
    return number.value > 0 ? kAtHealed : IsFriend(number.relatedAgent) ? kAtHurtByFriend : kAtHurtByFoe;
}

class AtModelNumber : public AtModelFloat {
    static constexpr int32_t kSkillName = 2;
    static constexpr float kLineHeight = 20;

    void OnCreate(UserWord createParam) override {
        const AvModelFloat& number = *reinterpret_cast<const AvModelFloat*>(createParam);
        m_agent = number.agent;
        m_offset.y = -kLineHeight;  // the line for the skill's name is below the digits
        AddDigits(number);
        if (number.skill && number.iconMode == kAvFloatIcon) AddIcon(number.skill);
        if (number.skill && number.iconMode == kAvFloatIconAndName) AddSkillName(number);
        Begin(number.value > 0 ? AtFloatStyle::kGain : AtFloatStyle::kLoss);
    }

    void OnDestroy() override {
        if (m_icons) FrameImageListFreeIndex(m_icons, m_iconCell);
        AtFrame::OnDestroy();
    }

    void AddDigits(const AvModelFloat& number) {
        constexpr float kAdvance = 16, kCell = 0.25f;
        const std::vector<uint32_t> glyphs = AtSpellNumber(number.value);
        m_modelSize = {kAdvance * float(glyphs.size()), kGlyphSize + kLineHeight};
        Squares squares;
        // The digits are centred on the model's origin, at the frame's left edge: they grow and shrink around it.
        float x = -m_modelSize.x / 2;
        for (uint32_t glyph : glyphs) {
            squares.Add(x, {.size = {kCell, kCell}, .origin = {float(glyph % 4) * kCell, float(glyph / 4) * kCell}});
            x += kAdvance;
        }
        m_models.push_back(squares.CreateModel(AtGetArt().digits[ChooseDigits(number)]));
    }

    void AddIcon(uint32_t skill) {
        constexpr float kGap = 10;
        m_icons.Reset(HandleDuplicate(AtGetArt().skillIcons.Get()));
        m_iconCell = FrameImageListAllocIndex(m_icons);
        UiIconSetSkillImage(m_icons, m_iconCell, skill);
        FrTextureArea place;
        const Owned material(FrameImageListGetImage(m_icons, m_iconCell, place));
        Squares square;
        square.Add(m_modelSize.x / 2 + kGap, place);
        m_models.push_back(square.CreateModel(material));
        m_modelSize.x += kGap + kGlyphSize;
    }

    void AddSkillName(const AvModelFloat& number) {
        const HFrame name =
            FrameCreate(Frame(), kFrSizesParent | (kCtlTextHasTint | kCtlTextIsOneLine | kCtlTextIsCentered),
                        kSkillName, CtlTextProc, UserWord(number.text));
        CtlTextSetColor(name, IsFriend(number.relatedAgent) ? 0xFFFFFF00 : 0xFFFF8080);
        CtlTextSetGlyphFlags(name, kGrTextShadow);
        FrameSetFont(name, number.font);
        const Vec2 size = FrameMeasure(name, {});
        FrameMove(name, {(m_modelSize.x - size.x) / 2, -kLineHeight});
        m_modelSize = {std::max(m_modelSize.x, size.x), m_modelSize.y + size.y};
    }

    Owned<HFrameImageList> m_icons;
    uint32_t m_iconCell = 0;
};

class AtModelText : public AtModelFloat {
    void OnCreate(UserWord createParam) override {
        const AvModelFloat& record = *reinterpret_cast<const AvModelFloat*>(createParam);
        m_agent = record.agent;
        m_color = record.color;
        FrameSetFont(Frame(), record.font);
        FrameRequestText(Frame(), record.text);
    }

    void OnTextReady(const FrTextReady& ready) override {
        FrText text = {.text = ready.text, .glyphFlags = kGrTextGlow, .color = m_color};
        text.rect = {0, 0, kGlyphSize * float(text.text.size()), kGlyphSize};
        m_modelSize = FrameMeasureText(Frame(), text);
        Array<HGrModel> models;
        FrameLayoutText(Frame(), text, {}, &models);
        for (HGrModel model : models) m_models.emplace_back(model);
        FrameContentClear(Frame());
        Begin(AtFloatStyle::kText);
    }

    GrArgb m_color = 0;
};

}  // namespace

UserWord AtCreateModelNumber(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<AtModelNumber>(msg, data, result);
}

UserWord AtCreateModelText(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<AtModelText>(msg, data, result);
}
