#include "Ui/Game/Heroes/GmCommanderBase.h"

#include "Client/Char/ChCli.h"
#include "Engine/Controls/CtlImg.h"
#include "Ui/Game/Common/GmAgentDoll.h"
#include "Ui/Game/Common/GmAgentStatus.h"
#include "Ui/Game/Skills/GmEffect.h"

namespace {

struct ButtonFace {
    bool operator==(const ButtonFace&) const = default;
    const UiImages* images = nullptr;
    uint32_t image = 0;
};
constexpr CtlMessage<void(ButtonFace)> ButtonSetFace{64};

class OrderButton : public GmWindow {
    void OnCreate(UserWord notifyCode) override { m_notifyCode = uint32_t(notifyCode); }
    bool OnMessage(uint32_t code, void* data, void*) override {
        if (code == ButtonSetFace && Assign(m_face, ButtonSetFace.Read(data))) FrameContentClear(Frame());
        return true;
    }
    void OnMouseOver(bool) override { FrameContentClear(Frame()); }
    void OnMouseDown(const FrameMouseMsg& mouse) override {
        if (mouse.button == kEvtLeftButton) Notify(m_notifyCode);
    }
    void OnPaint(const FrPaint& paint) override {
        constexpr UiPictureFile kHighlight = {31103};
        const float x = paint.width / 2, y = paint.height / 2, halfSide = std::min(16.0f, x);
        const FrRect square = {x - halfSide, y - halfSide, x + halfSide, y + halfSide};
        if (paint.Wants(kFrLayerFace) && m_face.images)
            m_face.images->Draw(Frame(), square, m_face.image, kFrLayerFace);
        if (paint.Wants(kFrLayerImage) && FrameIsMouseOver(Frame()) && FrameIsEnabled(Frame()))
            UiDrawPicture(Frame(), square, kHighlight, kFrLayerImage);
    }

    uint32_t m_notifyCode = 0;
    ButtonFace m_face;
};

}  // namespace

void GmCommanderBase::AddCommonParts() const {
    for (int32_t id = 0; id < kBehaviours; ++id) AddOrderButton(id);
    // A portrait that the player can't turn or zoom.
    GmAgentDollSetInteraction(FrameCreate(Frame(), kGmAgentDollHasBorder, kDoll, GmAgentDollProc), {});
    FrameCreate(Frame(), kFrArrangedByParent | kEffectsHaveLargeIcons, kEffects, GmEffectProc);
    FrameCreate(Frame(), kFrArrangedByParent | kEffectsHaveLargeIcons | kEffectsAreUpkeep, kUpkeep, GmEffectProc);
    FrameCreate(Frame(), kFrArrangedByParent | kGmStatusHasNumbers | kGmStatusHasHealth, kHealth, GmAgentStatusProc);
}

void GmCommanderBase::AddOrderButton(int32_t id) const {
    FrameCreate(Frame(), kFrArrangedByParent, id, UiWindowProc<OrderButton>, kOrderGiven);
}

void GmCommanderBase::SetButtonImage(int32_t id, const UiImages& images, uint32_t image) const {
    ButtonSetFace(Get(id), {&images, image});
}

// Each behaviour has two pictures in a row. The second shows that it is chosen.
void GmCommanderBase::ShowBehaviour(uint32_t id, const UiImages& images, bool isChosen) const {
    SetButtonImage(int32_t(id), images, 2 * id + (isChosen ? 1 : 0));
}

void GmCommanderBase::FillCommonParts() const {
    for (Child effects : {kEffects, kUpkeep}) EffectsWatch(Get(effects), m_agent);
    GmAgentStatusSetAgent(Get(kHealth), m_agent);
    GmAgentDollSetAgent(Get(kDoll), m_agent);
    GmAgentDollSetPreset(Get(kDoll), {.preset = kGmDollPortrait, .isAtOnce = true});
}

void GmCommanderBase::StackDoll(UiStack& stack) const {
    stack.Gap(kMarginsLeft, 3);
    stack.Place(Get(kDoll), kUiFromLeft, UiFixed(stack.rect.Height(), stack.rect.Height()));
    stack.Gap(kMarginsTop | kMarginsBottom, 2);
}

void GmCommanderBase::PlaceEffectsBelowWindow(float width, float upkeepSize, float effectSize) const {
    constexpr float kBelowWindow = 9, kGap = 3;
    float y = -kBelowWindow;
    for (Child id : {kUpkeep, kEffects}) {
        EffectsSetCellSize(Get(id), id == kUpkeep ? upkeepSize : effectSize);
        const Vec2 size = FrameMeasure(Get(id), {width, 0});
        FrameSetRect(Get(id), {0, y - size.y}, size);
        y -= size.y + kGap;
    }
}

bool GmCommanderBase::IsAttackable(AgentId agent) {
    const uint32_t allegiance = AvGetAllegiance(agent);
    return AvAgentIsValid(agent) && AvGetAgentKind(agent) == kAvKindCharacter &&
           (allegiance == kAllegianceAnimal || allegiance == kAllegianceHostile);
}

CodedString GmCommanderBase::GetAttackOrderTip(CodedString attackerName, AgentId lockedTarget) {
    enum : TextId { kTextAttack = 56285, kTextCallOff = 56286, kTextChooseFoe = 56287 };
    const AgentId subject = lockedTarget ? lockedTarget : AvSelectGetTarget();
    if (!lockedTarget && !IsAttackable(subject)) return TextEncodeFormat(kTextChooseFoe, {{kCoded1, attackerName}});
    return TextEncodeFormat(lockedTarget ? kTextCallOff : kTextAttack,
                            {{kCoded1, attackerName}, {kCoded2, GmTextCharacterNameOrSomeone(subject)}});
}
