#include "Ui/Game/Skills/GmSkBarSlot.h"

#include <cmath>

#include "Client/Char/ChCliHeroes.h"
#include "Client/Char/ChCliRequests.h"
#include "Client/Char/ChCliSkills.h"
#include "Client/Mission/MsCli.h"
#include "Settings/Pref.h"
#include "Ui/Controls/Skill/GmSk.h"
#include "Ui/Controls/Skill/GmTipSkill.h"
#include "Ui/Game/Common/GmApi.h"
#include "Ui/Game/Common/GmChat.h"
#include "Ui/Game/Common/GmDrag.h"
#include "Ui/Game/Common/GmNotices.h"
#include "Ui/Game/Common/GmRecent.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Kit/UiWindow.h"
#include "View/Stage/AvSelect.h"

namespace {

bool IsInField() { return MsCliGetInstanceType() == kInstanceField; }
bool IsInTown() { return MsCliGetInstanceType() == kInstanceTown; }

class Shade : public UiWindow {
    void OnCreate(UserWord) override {
        FrameIgnoreMouse(Frame());
        FrameSetSortKey(Frame(), 1);  // in front of the slot's picture
    }
    void OnPaint(const FrPaint& paint) override {
        if (paint.Wants(kFrLayerFace)) CtlAddSolid(Frame(), paint.outer, 0xA0000000, kFrLayerFace);
    }
};

class Slot : public UiWindow {
    enum Child { kShade = 0, kImage = 2 };  // 1 is free

    bool Is(GmSkBarStyle style) const { return FrameGetStyle(Frame(), style); }
    uint32_t Index() const { return uint32_t(FrameGetId(Frame())); }
    HFrame Image() const { return Get(kImage); }
    bool IsOwn() const { return m_agent && m_agent == ChCliGetOwnAgentId(); }
    bool UsesSkillOnClick() const { return Is(kSkBarIsActive) && m_held.skill && IsInField(); }

    void OnCreate(UserWord) override {
        FrameIgnoreMouse(FrameCreate(Frame(), kFrFillsParent | kSkImageMarksUnmet, kImage, GmCtlSkImageProc));
        FrameSetMouseFlags(Frame(), kFrTakesDrops, 0);
        FrameSubscribe(Frame(), kFrKeysChanged);
        if (Is(kSkBarOpensDeck)) FrameSubscribe(Frame(), kFrMouseOverChanged);

        Listen(kChCliSkillBarChanged, &Slot::OnBarChanged);
        Listen(kChCliAdrenalineGained, [this](const ChCliAdrenalineGain& gain) {
            if (gain.agent == m_agent) SkImageMsgSetAdrenalineTimer(Image(), gain.secondsLeft);
        });
        Listen(kChCliAdrenalineChanged, [this](AgentId agent) {
            if (agent == m_agent) ShowAdrenaline();
        });
        Listen(kChCliSlotToggled, [this](const ChCliSlotToggled& slot) {
            if (slot.agent != m_agent || slot.slot != Index()) return;
            SkImageMsgShowDisabled(Image(), slot.isOff);
            SetTip();
        });
        Listen(kChCliSkillPending, [this](const ChCliSkillState& state) {
            if (Holds(state)) SkImageMsgShowPending(Image(), state.isOn);
        });
        Listen(kChCliSkillActive, [this](const ChCliSkillState& state) {
            if (Holds(state)) SkImageMsgShowActivating(Image(), state.isOn);
        });
        Listen(kChCliSkillRecharging, [this](const ChCliSkillRecharge& recharge) {
            if (Holds(recharge)) SkImageMsgSetRecharge(Image(), {recharge.secondsLeft, recharge.seconds});
        });
        Listen(kPrefFlagChanged, [this](const PrefChange& change) {
            if (change.index == kPrefHideHotkeyTips) SetTip();
        });
        Listen(kGmDeckBuilderShows, [this](AgentId agent) { FollowDeckBuilder(agent != 0); });
        Listen(kGmHintAppeared, [this](uint32_t what) {
            const bool isAboutSlot = what == kGmHintFirstSkillSlot + Index() && IsOwn();
            if (isAboutSlot) SkImageMsgPlayCapture(Image());  // the flash shows the player which slot is meant
        });
    }
    template <class Record>
    bool Holds(const Record& record) const {
        return record.agent == m_agent && record.skill == m_held;
    }

    bool OnMessage(uint32_t code, void* data, void*) override {
        if (code != SkSlotSetAgent || !Assign(m_agent, SkSlotSetAgent.Read(data))) return false;
        SkImageMsgSetOwner(Image(), m_agent);
        Refresh();
        ShowKey();
        AgentId inDeckBuilder = 0;
        FrameBroadcast(kGmQueryDeckBuilderAgent, inDeckBuilder);
        FollowDeckBuilder(inDeckBuilder != 0);
        return true;
    }
    void OnBarChanged(const AgentId& agent) {
        if (agent != m_agent) return;
        const uint32_t before = m_held.skill;
        Refresh();
        if (m_held.skill && m_held.skill != before && IsInField()) SkImageMsgPlayCapture(Image());
    }
    void OnKeyBindingsChanged() override { ShowKey(); }
    void ShowKey() const {
        const bool hasKey = Is(kSkBarIsActive) && IsOwn();
        SkImageMsgSetKeyLabel(Image(), hasKey ? GmCommandGetKey(kCmdSkill + Index()) : kKeyCount);
    }

    void Refresh() {
        m_held = m_agent ? ChCliGetSkillBarSkill(m_agent, Index()) : SkillCopy{};
        const HFrame image = Image();
        SkImageMsgSetSkill(image, m_held.skill);
        ShowAdrenaline();
        SkImageMsgShowDisabled(image, m_held.skill && ChCliSkillBarSlotIsOff(m_agent, Index()));
        SkImageMsgShowPending(image, m_held.skill && ChCliSkillBarSlotIsPending(m_agent, Index()));
        SkImageMsgShowActivating(image, m_held.skill && ChCliSkillBarSlotIsActive(m_agent, Index()));
        SkImageMsgSetRecharge(image, GetRecharge());
        SkImageMsgShowUnusable(image, !GmSkIsUsableHere(m_held.skill));
        SkImageMsgSetHighlight(image, UsesSkillOnClick());
        SetTip();
    }
    SkSeconds GetRecharge() const {
        const uint32_t ms = m_held.skill ? ChCliSkillBarRechargeRemaining(m_agent, Index()) : 0;
        if (ms == kSkillDisabled) return {INFINITY, INFINITY};  // looks like a recharge that doesn't move
        const uint32_t usual = ConstSkillGet(m_held.skill).rechargeSeconds;
        const float left = float(ms) / 1000;
        if (usual == SkillRecord::kNoRecharge) return {left, left};
        return {left, std::max(left, float(usual))};  // a recharge can be longer than usual
    }
    void ShowAdrenaline() const {
        if (!m_held.skill || !IsInField()) return SkImageMsgSetAdrenaline(Image(), {});
        SkImageMsgSetAdrenaline(Image(),
                                {ChCliSkillBarGetAdrenaline(m_agent, Index()), ConstSkillGet(m_held.skill).adrenaline});
    }
    void SetTip() const {
        if (!Is(kSkBarAlwaysHasTips) && PrefGetFlag(kPrefHideHotkeyTips)) return FrameClearTooltip(Frame());
        GmTipSkill tip = {m_held.skill, GmTipSkill::kNoHero, GmTipSkill::kAtAgentsRank, m_agent};
        if (ChCliHeroFindByAgent(m_agent))
            tip.hero = ChCliSkillBarSlotIsOff(m_agent, Index()) ? GmTipSkill::kHeroIgnoresIt : GmTipSkill::kHeroUsesIt;
        GmTipSkillSet(Frame(), tip);
    }
    void FollowDeckBuilder(bool isOpen) const {
        const bool isDim = isOpen && Is(kSkBarOpensDeck);
        SkImageMsgSetDimmed(Image(), isDim);
        DestroyChild(kShade);
        if (isDim) FrameCreate(Frame(), kFrFillsParent, kShade, UiWindowProc<Shade>);
    }

    void OnMouseOver(bool isOver) override {
        if (!Is(kSkBarOpensDeck)) SkImageMsgShowHover(Image(), isOver && m_held.skill);
    }
    // For kSkBarOpensDeck: the whole bar is one button, so all of its slots light up together.
    void OnHoveredFrameChanged(const FrChange& change) override {
        SkImageMsgShowHover(Image(), FrameIsValid(change.now) && FrameContains(FrameGetParent(Frame()), change.now));
    }
    void OnMouseDown(const FrameMouseMsg& mouse) override {
        if (mouse.button != kEvtLeftButton || !m_agent) return;
        // The key for selecting without acting has a second use: with it, a click switches a hero's skill off or on.
        bool togglesSkill = false;
        if (m_held.skill && ChCliHeroFindByAgent(m_agent)) FrameBroadcast(kGmQuerySelectKeyHeld, togglesSkill);
        if (togglesSkill)
            ChCliHeroToggleSkill(m_agent, Index());
        else if (GmIsReportKeyDown() && IsInTown())
            ChCliCallOut(kReportSkillBar, m_agent);
        else if (Is(kSkBarOpensDeck))
            FrameBroadcast(kGmToggleDeckBuilder, m_agent);
        else if (UsesSkillOnClick())
            Use();
        else if (m_held.skill)
            SkDragBegin(Frame(), {m_held.skill, m_agent, Index()}, FrameGetPlacement(Image()).size);
    }
    void Use() const {
        if (IsOwn())
            GmSkUseSkillSlot(m_agent, Index());
        else if (ChCliSkillBarSlotIsActive(m_agent, Index()))
            ChCliSkillRequestUse(m_agent, Index());  // makes the hero stop
        else
            ChCliSkillRequestUseOn(m_agent, Index(), AvSelectGetTarget());
    }

    bool Accepts(const SkDrag* drag) const {
        if (!drag || !m_agent || drag->agent != m_agent || drag->skill == m_held.skill) return false;
        const bool isOnBar = drag->slot != SkDrag::kFromNoBar;
        return isOnBar || IsInTown();
    }
    bool TryAnswerDropQuery(const FrameDragMsg& drag) override {
        const bool accepts = Accepts(GmDragAs<SkDrag>(drag));
        SkImageMsgShowDropTarget(Image(), accepts);
        *drag.result = accepts ? kGmDropPut : kGmDropRefused;
        return true;
    }
    void OnDropOver(bool isOver) override {
        if (!isOver) SkImageMsgShowDropTarget(Image(), false);
    }
    void OnDrop(const FrameDragMsg& drag) override {
        SkImageMsgShowDropTarget(Image(), false);
        const SkDrag* dragged = GmDragAs<SkDrag>(drag);
        if (!Accepts(dragged)) return;
        if (dragged->slot == SkDrag::kFromNoBar) return GmSkBarSlotPlaceSkill(m_agent, Index(), dragged->skill);
        // The server may have put another skill there during the drag.
        const bool isStillThere = ChCliGetSkillBarSkill(m_agent, dragged->slot).skill == dragged->skill;
        if (isStillThere) ChCliSkillBarRequestMove(m_agent, dragged->slot, Index());
    }
    void OnOwnDragMove(const FrameDragMsg& drag) override { GmDragShowAnswer(Frame(), drag); }
    void OnOwnDragEnd(const FrameDragMsg& drag) override {
        FrameClearCursor(Frame());
        FrameCursorDetach();
        if (*drag.result != kGmDropTakeOut) return;
        // The server may have put another skill here during the drag.
        const SkDrag* dragged = GmDragAs<SkDrag>(drag);
        const bool isStillHere = dragged && dragged->agent == m_agent && dragged->skill == m_held.skill;
        if (isStillHere) ChCliSkillBarRequestSlot(m_agent, Index(), {});
    }

    AgentId m_agent = 0;
    SkillCopy m_held{};
};

}  // namespace

UserWord GmSkBarSlotProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Slot>(msg, data, result);
}

uint32_t GmSkAnswerDropOffBar(const FrameDragMsg& drag) {
    const SkDrag* dragged = GmDragAs<SkDrag>(drag);
    const bool accepts = dragged && dragged->slot != SkDrag::kFromNoBar && IsInTown();
    return accepts ? kGmDropTakeOut : kGmDropRefused;
}
