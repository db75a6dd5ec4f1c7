// GmDmgMonitorProc (GmAgentWindows.h): the skills that have just hurt the player.
#include "Client/Char/ChCli.h"
#include "Client/Mission/MsCli.h"
#include "Const/ConstSkill.h"
#include "Ui/Controls/Skill/GmCtlSkImage.h"
#include "Ui/Controls/Skill/GmTipSkill.h"
#include "Ui/Controls/UiIcon.h"
#include "Ui/Game/Agents/GmAgentWindows.h"
#include "Ui/Game/Common/GmParts.h"
#include "Ui/Game/Common/GmRecent.h"
#include "Ui/Game/Skills/GmEffectFloater.h"
#include "View/Agent/AvApi.h"

namespace {

constexpr float kIconSize = 32;

struct Hits {
    uint32_t skill = 0;  // 0: the row has faded, and is free
    uint32_t count = 0;
    float age = 0;  // seconds since the last hit
};
constexpr CtlMessage<Hits()> RowGetHits{66};
// Counts a hit by this skill. The count begins at 1 if the row had another skill.
constexpr CtlMessage<void(uint32_t)> RowHit{68};

class Row : public GmWindow {
    enum Child : int32_t { kIcon, kName, kCount };

    void OnCreate(UserWord) override {
        FrameIgnoreMouse(Frame());
        for (Child id : {kName, kCount}) {
            const HFrame text = AddText(id, kFrArrangedByParent | (id == kCount ? kCtlTextIsRight : 0u));
            FrameSetFont(text, kStyleList);
            CtlTextSetColor(text, 0xFFFF8080);
            CtlTextSetGlyphFlags(text, kGrTextShadow);
        }
        FrameSubscribe(Frame(), kFrTick);
    }
    bool OnMessage(uint32_t code, void* data, void* result) override {
        if (code == RowGetHits) RowGetHits.Answer(result) = m_hits;
        if (code == RowHit) Hit(RowHit.Read(data));
        return true;
    }
    void Hit(uint32_t skill) {
        constexpr TextId kTextTimes = 55319;
        m_hits = {skill, skill == m_hits.skill ? m_hits.count + 1 : 1};
        GmSetAlphaNow(Frame(), 1);
        CtlTextSetText(Get(kName), TextEncodeId(ConstSkillGet(skill).name));
        CtlTextSetText(Get(kCount), TextEncodeFormat(kTextTimes, {{kNum1, m_hits.count}}));
        FrameShow(Get(kCount), m_hits.count > 1);
        PopIcon();
    }
    void PopIcon() const {
        static constexpr FloaterKey<float> kOpacities[] = {{0, FloaterCurve::kHeld, 1}};
        static constexpr FloaterKey<Vec2> kPlaces[] = {{0, FloaterCurve::kHeld, {kIconSize / 2, kIconSize / 2}}};
        static constexpr FloaterKey<float> kSizes[] = {{0, FloaterCurve::kHeld, 8},
                                                       {0.05f, FloaterCurve::kSlowStart, 48},
                                                       {0.1f, FloaterCurve::kSlowStart, kIconSize}};
        UiIconSetSkillImage(m_images, 0, m_hits.skill);
        FrTextureArea place;
        const Owned material(FrameImageListGetImage(m_images, 0, place));
        const Owned<HGrModel> quad = GmCtlSkBuildQuad({0, 0, 1, 1}, material, place.origin, place.size);
        const GmEffectFloaterDef floater = {
            .model = quad, .opacities = kOpacities, .positions = kPlaces, .scales = kSizes};
        DestroyChild(kIcon);
        const HFrame icon = FrameCreate(Frame(), kFrArrangedByParent, kIcon, GmEffectFloaterProc, UserWord(&floater));
        FrameSetMouseFlags(icon, kFrTakesHover, kFrTakesAll);
        GmTipSkillSet(icon, m_hits.skill);
    }
    // Fades the row a few seconds after the last hit. While the player is dead the row stays, to show the cause of
    // death.
    void OnTick(const FrUpdate& update) override {
        constexpr float kFreshSeconds = 4.75f;
        m_hits.age += update.stepTime;
        const bool isDead = !MsCliIsObserving() && AvGetHealthMeter(ChCliGetOwnAgentId()).status & kStatusDead;
        if (!m_hits.skill || m_hits.age <= kFreshSeconds || isDead || FrameIsMouseOver(Get(kIcon))) return;
        FrameFadeOut(Frame(), 0.25f);  // continues the fade that the last tick began
        if (FrameGetAlpha(Frame()) < 0.05f) m_hits.skill = 0;
    }
    // Near the right edge of the screen, the row is mirrored.
    void OnArrange(const FrArrange& arrange) override {
        constexpr float kCountWidth = 25, kLeastNameWidth = 100;
        if (!Get(kIcon)) return;
        const bool isMirrored =
            FrameMapPoint(Frame(), {arrange.width, 0}, kFrRoot).x > 0.75f * GmGetWholeScreenSize(Frame()).x;
        const uint32_t side = isMirrored ? kMarginsRight : kMarginsLeft;
        const uint32_t outer = isMirrored ? kFrTipRight : kFrTipLeft, inner = isMirrored ? kFrTipLeft : kFrTipRight;
        FrameSetTooltipPlacement(Get(kIcon), inner | kFrTipTop, outer | kFrTipTop);
        UiStack stack(arrange);
        stack.Gap(kMarginsBottom, LineHeight() / 2);
        stack.Place(Get(kIcon), side | kMarginsTop, UiFixed(kIconSize, kIconSize));
        stack.Gap(side, LineHeight() / 2 + kIconSize);
        stack.Place(Get(kCount), side | kMarginsCenter, {kMarginsFixedWidth, kCountWidth});
        stack.Gap(side, kCountWidth + LineHeight());
        FrameShow(Get(kName), stack.rect.Width() >= kLeastNameWidth);
        stack.Place(Get(kName), side | kMarginsCenter);
    }

    Owned<HFrameImageList> m_images = UiIconImageListCreate(1, UiIconFading::kNever);
    Hits m_hits;
};

class Monitor : public GmWindow {
    void OnCreate(UserWord) override {
        FrameIgnoreMouse(Frame());
        Listen(kAvDamageToOwnSide, [this](const AvDamageToOwnSide& damage) {
            if (!damage.skill) return;
            GmHelpGuideNoteSkill(damage.skill);
            RowHit(FindOrAddRow(damage.skill), damage.skill);
        });
    }
    float RowHeight() const { return LineHeight() / 2 + kIconSize; }

    // Returns the row that shows this skill, or else a free row, a new row, or the row whose last hit was longest ago.
    HFrame FindOrAddRow(uint32_t skill) const {
        const std::vector<HFrame> rows = UiGetChildren(Frame());
        for (uint32_t wanted : {skill, 0u})
            for (HFrame row : rows)
                if (RowGetHits(row).skill == wanted) return row;
        if (rows.empty() || FrameGetPlacement(Frame()).size.y >= RowHeight() * float(rows.size() + 1))
            return FrameCreate(Frame(), kFrArrangedByParent, int32_t(rows.size()), UiWindowProc<Row>);
        return *std::ranges::max_element(rows, {}, [](HFrame row) { return RowGetHits(row).age; });
    }
    void OnArrange(const FrArrange& arrange) override {
        if (arrange.width <= 0 || arrange.height <= 0) return;
        float top = arrange.height;
        for (HFrame row : UiGetChildren(Frame())) {
            if (top < 0)  // a row that fits only in part stays
                FrameDestroy(row);
            else
                FrameSetRect(row, {0, top - RowHeight()}, {arrange.width, RowHeight()});
            top -= RowHeight();
        }
    }
};

}  // namespace

UserWord GmDmgMonitorProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Monitor>(msg, data, result);
}
