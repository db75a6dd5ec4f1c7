// The icons of an effects strip. Their creation parameter points to an EffectIconSubject.
#pragma once

#include "Base/rtl/Owned.h"
#include "Client/Char/ChCliSkills.h"
#include "Ui/Game/Skills/GmEffect.h"
#include "Ui/Kit/UiWindow.h"

struct EffectIconSubject {
    AgentId agent;
    uint32_t skill = 0;
    // These are only set for effects that the agent maintains on others.
    uint32_t buff = 0;
    AgentId target = 0;
};
FrameProcedure GmEffectSkillIconProc;  // one icon for all effects of a skill
FrameProcedure GmEffectUpkeepIconProc;
FrameProcedure GmEffectAreaIconProc;
FrameProcedure GmEffectCounterIconProc;
FrameProcedure GmEffectMoraleIconProc;

constexpr CtlMessage<void()> EffectIconPop{64};                 // animates the icon, as if it had just appeared
constexpr CtlMessage<void(BuffTargetEntry)> EffectIconAdd{66};  // one more effect of the icon's skill
enum EffectIconNotify : uint32_t { kEffectIconRenewed = 6, kEffectIconEnded = 7 };

int32_t EffectGetMoraleChange(AgentId agent);  // in percent

// The base class of the icons. It shows a picture; while the icon appears, an animated copy takes the picture's place.
class EffectIcon : public UiWindow {
protected:
    enum Child { kPicture, kFloater, kText, kBar };

    virtual void Build() = 0;
    virtual Owned<HGrModel> CopyPicture() const = 0;  // in the unit square
    virtual void ShowPicture(bool isShown) const { FrameShow(Get(kPicture), isShown); }
    virtual void SetTip() const = 0;
    virtual bool IsTipOptional() const { return true; }  // true: a preference hides it
    virtual void OnClick(bool isDouble) = 0;

    void RenewTip() const;
    bool OnMessage(uint32_t code, void* data, void* result) override;

    EffectIconSubject m_subject{};

private:
    void OnCreate(UserWord record) final;
    void OnChildNotify(const FrNotify& notify) final;
    void OnMouseDown(const FrameMouseMsg& mouse) final;
    void OnMouseOver(bool isOver) final;

    // Whether the first click of a double click went to this icon, not to one that has just vanished and made room for
    // it. Reset when the pointer enters or leaves, which it doesn't do during a double click.
    bool m_isClicked = false;
};
