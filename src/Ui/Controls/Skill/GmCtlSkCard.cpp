#include "Ui/Controls/Skill/GmCtlSkCard.h"

#include "Engine/Controls/CtlText.h"
#include "Engine/Controls/CtlTextMl.h"
#include "Engine/Controls/CtlView.h"
#include "Ui/Controls/Skill/GmCtlSkImage.h"
#include "Ui/Controls/Skill/GmSk.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiLook.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Kit/UiWindow.h"

namespace {

class Card : public UiWindow {
    enum Child { kImage, kFirstStat, kDescription = kFirstStat + kSkStatColumns, kTag, kName };

    void OnCreate(UserWord) override {
        const CtlViewChild text = {0, CtlTextMlProc};
        FrameIgnoreMouse(FrameCreate(Frame(), 0, kImage, GmCtlSkImageProc, 0, u"ImgIcon"));
        FrameCreate(Frame(), kCtlViewHasBarRight, kDescription, UiViewProc, UserWord(&text), u"TxtDesc");
        FrameSetFont(FrameCreate(Frame(), kCtlTextIsOneLine | kCtlTextIsRight, kTag, CtlTextProc, 0, u"TxtTag"),
                     kStyleDetail);
        FrameSetFont(FrameCreate(Frame(), kCtlTextIsOneLine, kName, CtlTextProc, 0, u"TxtName"), kStyleLabel);
        Describe();
        GmSkFollowDescription(
            FrameGetListener(Frame()),
            [this] {
                return GmSkOfAgent{m_skill, m_agent};
            },
            [this] { Describe(); });
    }

    bool OnMessage(uint32_t code, void* data, void*) override {
        switch (code) {
            case SkCardMsgSetAgent:
                if (Assign(m_agent, SkCardMsgSetAgent.Read(data))) Describe();
                break;
            case SkCardMsgSetFlags:
                if (!Assign(m_flags, SkCardMsgSetFlags.Read(data))) break;
                SkImageMsgSetDimmed(Get(kImage), m_flags & kSkIsDimmed);
                Describe();
                break;
            case SkCardMsgSetSkill:
                if (Assign(m_skill, SkCardMsgSetSkill.Read(data))) ShowSkill();
                break;
            default: return false;
        }
        return true;
    }

    void ShowSkill() const {
        constexpr const char16_t* kNames[kSkStatColumns] = {u"SkillStat1", u"SkillStat2", u"SkillStat3", u"SkillStat4"};
        SkImageMsgSetSkill(Get(kImage), m_skill);
        SkImageMsgShowUnusable(Get(kImage), !GmSkIsUsableHere(m_skill));
        for (uint32_t column = 0; column < kSkStatColumns; ++column) {
            const SkStat stat = {m_skill, SkGetStatOfColumn(m_skill, column)};
            const int32_t id = kFirstStat + int32_t(column);
            DestroyChild(id);
            if (stat.kind != kSkStatNone) FrameCreate(Frame(), 0, id, GmCtlSkStatProc, UserWord(&stat), kNames[column]);
        }
        Describe();
        CtlViewSetVertPos(Get(kDescription), 0);
    }

    void Describe() const {
        CtlTextMlSetText(Get(kDescription),
                         m_skill ? GmSkGetDescriptionTextFor(m_skill, m_agent) : TextEncodeId(kTextEmpty));
        CtlTextSetText(Get(kName), m_skill ? GmSkGetName(m_skill) : TextEncodeId(kTextEmpty));
        const TextId tag = SkGetKnownOrLockedTag(m_flags);
        const bool hasTag = tag != kTextNone;
        if (hasTag) CtlTextSetText(Get(kTag), TextEncodeId(tag));
        FrameShow(Get(kTag), hasTag);
        FrameSetForm(Frame(), hasTag ? u"GmCtlSkList-Description-Tag" : u"GmCtlSkList-Description-NoTag");
    }

    void OnMouseDown(const FrameMouseMsg& mouse) override {
        if (m_skill && mouse.button == kEvtLeftButton)
            SkDragBeginIfAllowed(Frame(), m_skill, m_agent, kSkAsksMayDrag, kSkAsksDragSize);
    }
    void OnOwnDragEnd(const FrameDragMsg&) override { FrameCursorDetach(); }

    uint32_t m_skill = 0, m_flags = 0;
    AgentId m_agent = 0;
};

}  // namespace

UserWord GmCtlSkCardProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Card>(msg, data, result);
}

TextId SkGetKnownOrLockedTag(uint32_t showFlags) {
    constexpr TextId kTextKnown = 903, kTextLocked = 904;
    return showFlags & kSkIsKnown ? kTextKnown : showFlags & kSkIsLocked ? kTextLocked : kTextNone;
}

HFrame SkDragBeginIfAllowed(HFrame from, uint32_t skill, AgentId agent, uint32_t asksMayDrag, uint32_t asksDragSize) {
    bool may = false;
    FrameNotifyParent(from, asksMayDrag, nullptr, &may);
    if (!may || !FrameIsValid(from)) return 0;
    Vec2 size = {56, 56};
    FrameNotifyParent(from, asksDragSize, nullptr, &size);
    return FrameIsValid(from) ? SkDragBegin(from, {skill, agent}, size) : 0;
}
