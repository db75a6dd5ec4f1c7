#include "Ui/Widgets/UiRequirement.h"

#include "Engine/Controls/CtlText.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Kit/UiWindow.h"

namespace {

UiImages s_marks(kUiMarksFile, {32, 32}, {64, 64}, 4);

class Requirement : public UiWindow {
public:
    static void LoadShared() { s_marks.Load(); }
    static void ReleaseShared() { s_marks.Release(); }

private:
    static constexpr int32_t kText = 0;
    // The picture has margins of its own. Those above and below the mark may reach into the neighbouring lines.
    static constexpr float kMarkSize = 32, kIndent = kMarkSize, kLeastHeight = 22;

    void OnCreate(UserWord text) override {
        FrameCreate(Frame(), kFrArrangedByParent | kFrSizesParent | kCtlTextIsMiddle, kText, CtlTextProc, text);
    }
    void OnPaint(const FrPaint& paint) override {
        const float bottom = (paint.height - kMarkSize) / 2;
        if (paint.Wants(kFrLayerImage))
            s_marks.Draw(Frame(), {0, bottom, kMarkSize, bottom + kMarkSize}, m_isMet ? kUiMarkPassed : kUiMarkFailed,
                         kFrLayerImage);
    }
    void OnArrange(const FrArrange& arrange) override {
        FrameSetRect(Get(kText), {kIndent, 0}, {std::max(arrange.width - kIndent, 0.0f), arrange.height});
    }
    void OnMeasure(const FrMeasure& measure) override {
        const Vec2 text = FrameMeasure(Get(kText), {std::max(measure.width - kIndent, 0.0f), measure.height});
        *measure.wanted = {kIndent + text.x, std::max(text.y, kLeastHeight)};
    }
    bool OnMessage(uint32_t code, void* data, void*) override {
        if (code == UiRequirementSetText) CtlTextSetText(Get(kText), UiRequirementSetText.Read(data));
        if (code == UiRequirementSetMet && Assign(m_isMet, UiRequirementSetMet.Read(data))) FrameContentClear(Frame());
        return true;
    }

    bool m_isMet = false;
};

}  // namespace

UserWord UiRequirementProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Requirement>(msg, data, result);
}
