#include "Ui/Controls/UiNameCreator.h"

#include "Engine/Controls/CtlDropList.h"
#include "Engine/Controls/CtlEdit.h"
#include "Engine/Controls/CtlText.h"
#include "Engine/Controls/CtlTextMl.h"
#include "Net/Client/GcLogin.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiStack.h"
#include "Ui/Widgets/UiRequirement.h"

namespace {

// The rules, in the order of the checklist. `texts` has the text for a broken rule, by writing system. The text with
// the next id is for a rule that is met.
struct Rule {
    uint32_t faults;
    TextId texts[kGmNameScripts];
};
constexpr Rule kRules[] = {
    {kGmNameTooLong, {1179, 1179, 1179, 1179, 1179}},
    {kGmNameTooShort, {1181, 1181, 1181, 1181, 1181}},
    {kGmNameLacksScript, {18430, 1185, kTextNone, 1187, 1189}},
    {kGmNameOneWord, {1191, 1191, 1191, 1191, 1191}},
    {kGmNameHasSpaces, {1205, 1205, 1205, 1205, 1205}},
    {kGmNameWrongCharacter | kGmNameHasDigits, {1193, 1195, 1197, 1199, 1201}},
};

CodedString Wording(const Rule& rule, GmNameKind kind, GmNameScript script, bool isKept) {
    constexpr TextId kTextKoreanLetters = 1201, kTextKoreanTagLetters = 1203;
    TextId text = rule.texts[uint32_t(script)];
    if (text == kTextKoreanLetters && kind == GmNameKind::kTag) text = kTextKoreanTagLetters;
    const GmNameRules limits = GmNameGetRules(kind, script);
    const uint32_t limit = rule.faults == kGmNameTooLong ? limits.maximum : limits.minimum;
    return TextEncodeFormat(isKept ? text + 1 : text, {{kNum1, limit}});
}

class NameCreator : public UiStackWindow {
    enum Child { kScripts, kEdit, kHint, kLabel, kSummary, kFirstRule };

    void OnCreate(UserWord kind) override {
        constexpr TextId kTextLabel = 1165, kTextFirstScript = 1166;
        EdCheck(kind <= UserWord(GmNameKind::kTag));
        m_kind = GmNameKind(kind);
        const bool isTag = m_kind == GmNameKind::kTag;
        const uint32_t letters = kCtlEditLetters | kCtlEditDigits | kCtlEditComposes | kCtlEditSingleBlanks;
        FrameCreate(Frame(), kUiStacked, kScripts, UiCtlDropListProc);
        FrameCreate(Frame(), kUiStacked | letters | (isTag ? 0u : kCtlEditCapitalizes), kEdit, UiCtlEditFieldProc);
        FrameCreate(Frame(), kUiStacked, kHint, CtlTextProc);
        FrameCreate(Frame(), kUiStacked, kLabel, CtlTextProc, UserWord(TextEncodeId(kTextLabel)));
        FrameCreate(Frame(), kUiStacked, kSummary, CtlTextMlProc);
        for (size_t i = 0; i < std::size(kRules); ++i)
            FrameCreate(Frame(), kUiStacked, kFirstRule + int32_t(i), UiRequirementProc);

        const auto region = uint32_t(GcGetHomeRegion());
        const auto scripts = isTag ? GmNameGetRegionTagScripts(region) : GmNameGetRegionScripts(region);
        for (GmNameScript script : scripts)
            CtlDropListAddItem(Get(kScripts), {TextEncodeId(kTextFirstScript + uint32_t(script)), uint32_t(script)});
        CtlDropListSelect(Get(kScripts), 0);
        for (Child child : {kScripts, kLabel}) FrameShow(Get(child), scripts.size() > 1);
        ApplyScript();
    }

    void ApplyScript() {
        // A hint's id is this plus the number of the writing system. Simplified Chinese has no hint.
        constexpr TextId kTextHints = 1174;
        m_script = GmNameScript(CtlDropListGetItemValue(Get(kScripts), CtlDropListGetSelection(Get(kScripts))));
        const bool hasHint = m_kind != GmNameKind::kTag && m_script != GmNameScript::kSimplifiedChinese;
        if (hasHint) CtlTextSetText(Get(kHint), TextEncodeId(kTextHints + uint32_t(m_script)));
        FrameShow(Get(kHint), hasHint);
        Check();
        Rearrange();
    }

    void Check() {
        constexpr TextId kTextRoomLeft = 1171, kTextFull = 1172, kTextTooLong = 1173;
        const std::u16string name = CtlEditGetText(Get(kEdit));
        const GmNameVerdict verdict = GmNameCheck(m_kind, m_script, name);
        m_isAcceptable = !verdict.faults;

        // GmNameCheck has put a # in place of each wrong character, and has cut off a name that is much too long.
        std::vector<uint32_t> marks(name.size());
        for (size_t i = 0; i < marks.size(); ++i) {
            const bool isWrong = i >= verdict.marked.size() || verdict.marked[i] == u'#';
            marks[i] = isWrong ? 1 : 0;
        }
        CtlEditSetCharMarks(Get(kEdit), marks);
        const CodedString summary = verdict.faults & kGmNameTooLong ? TextEncodeId(kTextTooLong)
                                    : verdict.remaining ? TextEncodeFormat(kTextRoomLeft, {{kNum1, verdict.remaining}})
                                                        : TextEncodeId(kTextFull);
        CtlTextMlSetText(Get(kSummary), summary);
        int32_t child = kFirstRule;
        for (const Rule& rule : kRules) {
            const HFrame line = Get(child++);
            const bool applies = rule.faults & GmNameGetRules(m_kind, m_script).faults;
            const bool isKept = !(rule.faults & verdict.faults);
            FrameShow(line, applies);
            if (!applies) continue;
            UiRequirementSetText(line, Wording(rule, m_kind, m_script, isKept));
            UiRequirementSetMet(line, isKept);
        }
    }

    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId == kScripts && notify.code == kCtlDropListChosen)
            ApplyScript();
        else if (notify.childId == kEdit && notify.code == kCtlEditChanged)
            Check();
        else
            return;
        FrameNotifyParent(Frame(), kUiNameChanged);
    }
    void OnEnable(bool isEnabled) override {
        for (int32_t id = 0; Get(id); ++id) FrameEnable(Get(id), isEnabled);
    }
    void OnFocus(bool hasFocus) override {
        if (hasFocus) FrameSetFocus(Get(kEdit));
    }
    bool OnMessage(uint32_t code, void*, void* result) override {
        switch (code) {
            case UiNameCreatorGetName: UiNameCreatorGetName.Answer(result) = CtlEditGetText(Get(kEdit)); return true;
            case UiNameCreatorGetLength:
                UiNameCreatorGetLength.Answer(result) = CtlEditGetTextLength(Get(kEdit));
                return true;
            case UiNameCreatorIsAcceptable: UiNameCreatorIsAcceptable.Answer(result) = m_isAcceptable; return true;
        }
        return false;
    }

    void StackChildren(UiStack& stack) const override {
        const float line = LineHeight();
        auto putAfter = [&](float gap, HFrame frame) {
            if (FrameIsVisible(frame)) stack.Gap(kMarginsTop, gap);
            stack.Place(frame, kUiLeftLine);
        };
        if (FrameIsVisible(Get(kLabel))) {
            stack.Place(Get(kLabel), kUiLeftLine);
            stack.Place(Get(kScripts), kUiLeftLine);
            stack.Gap(kMarginsTop, line / 4);
        }
        stack.Place(Get(kEdit), kUiLeftLine, UiFixed(250, line + 14));  // as tall as other edit boxes
        putAfter(line / 2, Get(kSummary));
        putAfter(line, Get(kHint));
        for (int32_t id = kFirstRule; Get(id); ++id) putAfter(line / 2, Get(id));
    }

    GmNameKind m_kind = GmNameKind::kCharacter;
    GmNameScript m_script = GmNameScript::kLatin;
    bool m_isAcceptable = false;
};

}  // namespace

UserWord UiNameCreatorProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<NameCreator>(msg, data, result);
}
