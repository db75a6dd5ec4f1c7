// An entry of a skill list: an icon, or a row with the skill's name and costs.
#include "Engine/Controls/CtlFrameList.h"
#include "Engine/Controls/CtlText.h"
#include "Engine/Frame/Margins.h"
#include "Ui/Controls/Skill/GmCtlSkImage.h"
#include "Ui/Controls/Skill/GmCtlSkListParts.h"
#include "Ui/Controls/Skill/GmSk.h"
#include "Ui/Controls/Skill/GmTipSkill.h"
#include "Ui/Kit/UiLook.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Kit/UiStack.h"
#include "Ui/Kit/UiWindow.h"
#include "Ui/Widgets/GmCtlSelection.h"

namespace {

class Entry : public UiWindow {
    enum Child { kHighlight, kImage, kFirstStat, kLastStat = kFirstStat + kSkStatColumns - 1, kName, kTag };

    void OnCreate(UserWord record) override {
        m_entry = *reinterpret_cast<const SkListSkill*>(record);
        EdCheck(m_entry.skill);
        GmTipSkillSet(Frame(), m_entry.skill);
        FrameSubscribe(Frame(), kFrLanguageChanged);
        FrameRequestText(Frame(), GmSkGetName(m_entry.skill));
    }
    // Shows the name in the new language. The list isn't sorted again if the player only previews that language.
    void OnLanguageChanged(const FrLanguage& language) override {
        FrameRequestText(Frame(), GmSkGetName(m_entry.skill), language.isPreview);
    }
    void OnTextReady(const FrTextReady& ready) override {
        const bool isPreview = ready.item;
        m_name = ready.text;
        ShowName();
        // An entry without a kind is sorted when its group opens.
        if (!isPreview && m_kind) FrameNotifyParent(Frame(), kSkPartRenamed);
    }

    bool OnMessage(uint32_t code, void* data, void* result) override {
        switch (code) {
            case CtlListItemDeselect:
            case CtlListItemSelect:
                m_isMarked = code == CtlListItemSelect && !FrameGetStyle(Frame(), kSkListHasNoCard);
                ShowMark();
                break;
            case SkEntryGetName: SkEntryGetName.Answer(result) = m_name; break;
            case SkEntryGetSkill: SkEntryGetSkill.Answer(result) = m_entry; break;
            case SkPartSetAgent:
                if (Assign(m_agent, SkPartSetAgent.Read(data))) GmTipSkillSet(Frame(), m_entry.skill, m_agent);
                break;
            case SkPartSetEntryKind:
                if (Assign(m_kind, std::optional(SkPartSetEntryKind.Read(data)))) Build();
                break;
            default: return false;
        }
        return true;
    }

    HFrame Add(int32_t id, FrameProc proc, UserWord createParam = 0) const {
        const HFrame child = FrameCreate(Frame(), kFrArrangedByParent, id, proc, createParam);
        FrameIgnoreMouse(child);
        return child;
    }
    void Dress(HFrame image) const {
        SkImageMsgShowUnusable(image, !GmSkIsUsableHere(m_entry.skill));
        SkImageMsgSetDimmed(image, m_entry.flags & kSkIsDimmed);
        SkImageMsgSetSkill(image, m_entry.skill);
    }
    void Build() const {
        FrameDestroyChildren(Frame());
        Dress(Add(kImage, GmCtlSkImageProc));
        if (m_kind == kSkRows) BuildRow();
        ShowMark();
        Rearrange();
    }
    void BuildRow() const {
        constexpr GrArgb kElite = 0xFFE6B932;
        FrameSetSortKey(Add(kHighlight, GmCtlSelectionProc), -1);
        const HFrame name = FrameCreate(Frame(), kFrArrangedByParent | kCtlTextIsOneLine, kName, CtlTextProc);
        FrameSetFont(name, kStyleText);
        if (ConstSkillGet(m_entry.skill).flags & kSkillElite) CtlTextSetColor(name, kElite);
        ShowName();
        // A dimmed skill has its tag in place of its costs. Other tags follow the name: see ShowName.
        if (const TextId tag = SkGetKnownOrLockedTag(m_entry.flags); tag != kTextNone && m_entry.flags & kSkIsDimmed)
            return FrameSetFont(Add(kTag, CtlTextProc, UserWord(TextEncodeId(tag))), kStyleDetail);
        for (uint32_t column = 0; column < kSkStatColumns; ++column) {
            const SkStat stat = {m_entry.skill, SkGetStatOfColumn(m_entry.skill, column)};
            if (stat.kind != kSkStatNone) Add(kFirstStat + int32_t(column), GmCtlSkStatProc, UserWord(&stat));
        }
    }

    void ShowName() const {
        constexpr TextId kTextNameAndTag = 31485;
        const TextId tag = SkGetKnownOrLockedTag(m_entry.flags);
        if (!Get(kName)) return;
        if (tag == kTextNone || m_entry.flags & kSkIsDimmed) return CtlTextSetBaseText(Get(kName), m_name.c_str());
        CtlTextSetText(Get(kName),
                       TextEncodeFormat(kTextNameAndTag, {{kStr1, m_name.c_str()}, {kCoded2, TextEncodeId(tag)}}));
    }
    // A selected icon gets the frame that otherwise marks a drop target.
    void ShowMark() const {
        if (Get(kHighlight)) return SelectionSetSelected(Get(kHighlight), m_isMarked);
        if (Get(kImage)) SkImageMsgShowDropTarget(Get(kImage), m_isMarked);
    }
    void OnMouseOver(bool isOver) override {
        if (Get(kHighlight)) return SelectionSetHovered(Get(kHighlight), isOver);
        if (Get(kImage)) SkImageMsgShowHover(Get(kImage), isOver);
    }

    void OnMouseDown(const FrameMouseMsg& mouse) override {
        if (mouse.button != kEvtLeftButton) return;
        CtlNotify(Frame(), kCtlListItemWantsSelect);
        if (!IsAlive()) return;
        if (const HFrame image =
                SkDragBeginIfAllowed(Frame(), m_entry.skill, m_agent, kSkPartAsksMayDrag, kSkPartAsksDragSize))
            Dress(image);
    }
    void OnOwnDragEnd(const FrameDragMsg&) override { FrameCursorDetach(); }

    void OnLayout(const FrPlaced& placed) override {
        if (m_kind != kSkRows) return FrameSetTooltipPlacement(Frame());
        const bool isAtRight = UiGetMiddleInScreenFractions(Frame(), placed).x > 0.5f;
        FrameSetTooltipPlacement(Frame(), kFrTipBottom | (isAtRight ? kFrTipLeft : kFrTipRight),
                                 kFrTipTop | (isAtRight ? kFrTipRight : kFrTipLeft));
    }
    void OnMeasure(const FrMeasure& measure) override {
        const Vec2 sizes[] = {{84, 84}, {44, 44}, {measure.width, 26}};  // in the order of SkEntryKind
        *measure.wanted = m_kind ? sizes[*m_kind] : Vec2{};
    }
    void OnArrange(const FrArrange& arrange) override {
        FrRect rect = {0, 0, arrange.width, arrange.height};
        if (m_kind == kSkRows) return ArrangeRow(rect);
        MarginsInsetRect(kMarginsBottom | kMarginsLeft | kMarginsRight | kMarginsTop, rect, 2);
        if (Get(kImage)) MarginsPlaceFrame(Get(kImage), kMarginsFill, rect);
    }
    void ArrangeRow(FrRect rect) const {
        MarginsInsetRect(kMarginsBottom, rect, 1);
        MarginsPlaceFrame(Get(kHighlight), kMarginsFill, rect);
        MarginsInsetRect(kMarginsLeft, rect, 1);
        const float side = std::max(rect.Height() - 2, 0.0f);
        MarginsPlaceFrame(Get(kImage), kUiFromLeft, rect, {kMarginsFixedWidth | kMarginsFixedHeight, side, side});
        MarginsInsetRect(kMarginsRight, rect, 2);
        if (Get(kTag))
            MarginsPlaceFrame(Get(kTag), kUiFromRight, rect);
        else
            for (int32_t id = kLastStat; id >= kFirstStat; --id)  // from right to left
                if (Get(id))
                    MarginsPlaceFrame(Get(id), kUiFromRight, rect, {kMarginsMinWidth, kSkStatWidth});
                else if (id != kFirstStat)  // the leftmost column takes no room if it is empty
                    MarginsInsetRect(kMarginsRight, rect, kSkStatWidth);
        MarginsInsetRect(kMarginsLeft, rect, 3);
        MarginsInsetRect(kMarginsRight, rect, 5);
        MarginsPlaceFrame(Get(kName), kMarginsCenter | kMarginsFillWidth, rect);
    }

    SkListSkill m_entry;
    AgentId m_agent = 0;
    std::u16string m_name;
    std::optional<SkEntryKind> m_kind;  // empty: shows nothing until the group chooses a kind
    bool m_isMarked = false;
};

}  // namespace

UserWord GmCtlSkListEntryProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Entry>(msg, data, result);
}
