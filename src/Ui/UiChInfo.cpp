#include <algorithm>

#include "Engine/Controls/CtlText.h"
#include "Ui/UiChSelect.h"
#include "Ui/UiChSummary.h"
#include "Ui/UiLook.h"
#include "Ui/UiWindow.h"

namespace {

enum Child : int32_t { kLevel = 1, kName = 3, kNothing = 5, kKind = 6 };
constexpr TextId kTextFemale = 10, kTextMale = 11;
constexpr TextId kTextAdventurer = 456, kTextFighter = 457, kTextLevel = 458, kTextNothing = 460;

class ChInfo : public UiWindow {
    void OnCreate(UserWord) override {
        for (Child child : {kName, kKind, kLevel, kNothing}) FrameCreate(Frame(), 0, child, CtlTextProc);
        FrameSetFont(Text(kName), kUiFontTitle);
        CtlTextSetColor(Text(kNothing), kUiQuietText);
        CtlTextSetColor(Text(kLevel), kUiQuietText);
    }

    // One below the other, from the top.
    void OnArrange(const FrArrange& arrange) override {
        constexpr float kGap = 10;
        float top = arrange.height;
        for (Child child : {kName, kKind, kLevel, kNothing}) {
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
        const size_t size = std::min<size_t>(character.summarySize, character.summary.size());
        const auto summary = UiChSummaryRead({character.summary.data(), size});
        auto gendered = [&](CodedString text) {
            return TextAppendId(text, summary && !summary->IsFemale() ? kTextMale : kTextFemale);
        };
        CtlTextSetBaseText(Text(kName), character.name);
        for (Child child : {kKind, kLevel}) FrameShow(Text(child), summary.has_value());
        FrameShow(Text(kNothing), !summary);
        if (summary) {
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
