#include "Const/ConstChar.h"
#include "Engine/Controls/CtlText.h"
#include "Ui/Characters/UiChSelect.h"
#include "Ui/Characters/UiChSummary.h"
#include "Ui/Kit/UiLook.h"
#include "Ui/Kit/UiWindow.h"

namespace {

enum Child : int32_t { kChapter = 0, kLevel = 1, kName = 3, kProfessions = 4, kNothing = 5, kKind = 6 };
constexpr Child kTexts[] = {kName, kProfessions, kKind, kChapter, kLevel, kNothing};  // from the top
constexpr TextId kTextFemale = 10, kTextMale = 11;
constexpr TextId kTextAdventurer = 456, kTextFighter = 457, kTextLevel = 458, kTextNothing = 460;
constexpr TextId kTextUnknown = 3, kTextProfessions = 767;

CodedString Professions(const UiChSummary& summary) {
    const uint32_t first = summary.Profession(), second = summary.secondProfession;
    if (!first || first >= kConstProfessions) return TextEncodeId(kTextUnknown);
    const CodedString name = TextEncodeId(ConstCharGetProfessionName(first));
    if (!second || second >= kConstProfessions) return name;
    return TextEncodeFormat(kTextProfessions, {{10, name}, {11, TextEncodeId(ConstCharGetProfessionName(second))}});
}

class ChInfo : public UiWindow {
    void OnCreate(UserWord) override {
        for (Child child : kTexts) FrameCreate(Frame(), 0, child, CtlTextProc);
        FrameSetFont(Text(kName), kUiFontTitle);
        FrameSetFont(Text(kProfessions), kUiFontLabel);
        for (Child child : {kNothing, kKind, kChapter, kLevel}) CtlTextSetColor(Text(child), kUiQuietText);
    }

    void OnArrange(const FrArrange& arrange) override {
        constexpr float kGap = 10;
        float top = arrange.height;
        for (Child child : kTexts) {
            if (!FrameIsVisible(Text(child))) continue;
            const float height = FrameMeasure(Text(child), {arrange.width, top}).y;
            FrameSetRect(Text(child), {0, top - height}, {arrange.width, height});
            top -= height + kGap;
        }
    }

    bool OnMessage(uint32_t code, void* data, void*) override {
        if (code != UiChInfoShow) return false;
        Show(UiChInfoShow.Read(data));
        return true;
    }

    void Show(const GcCharacterInfo& character) const {
        const auto summary = UiChSummaryRead(character);
        auto gendered = [&](CodedString text) {
            return TextAppendId(text, summary && !summary->IsFemale() ? kTextMale : kTextFemale);
        };
        CtlTextSetBaseText(Text(kName), character.name);
        for (Child child : {kProfessions, kKind, kChapter, kLevel}) FrameShow(Text(child), summary.has_value());
        FrameShow(Text(kNothing), !summary);
        if (summary) {
            constexpr uint32_t kLastChapter = 5;
            const bool hasChapter = !summary->isForArena && summary->campaign && summary->campaign <= kLastChapter;
            FrameShow(Text(kChapter), hasChapter);
            if (hasChapter)
                CtlTextSetText(Text(kChapter), gendered(TextEncodeId(ConstChapterGetNameText(summary->campaign))));
            CtlTextSetText(Text(kProfessions), gendered(Professions(*summary)));
            CtlTextSetText(Text(kKind), gendered(TextEncodeId(summary->isForArena ? kTextFighter : kTextAdventurer)));
            CtlTextSetText(Text(kLevel), gendered(TextEncodeFormat(kTextLevel, {{1, summary->level}})));
        } else {
            CtlTextSetText(Text(kNothing), gendered(TextEncodeId(kTextNothing)));
        }
        FrameInvalidateLayout(Frame());
    }

    HFrame Text(Child child) const { return FrameGetChild(Frame(), child); }
};

}  // namespace

UserWord UiChInfoProc(const FrameMsg& msg, void* data, void* result) { return UiWindowProc<ChInfo>(msg, data, result); }
