#include "Ui/Widgets/UiTip.h"

#include "Engine/Controls/CtlTextMl.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiWindow.h"

namespace {

class Tip : public UiWindow {
public:
    static void ChooseBase(FrBaseQuery& query) { *query.base = UiCtlTipProc; }

protected:
    void CreateText(CodedString text) const {
        EdCheck(text);
        FrameSetMouseFlags(FrameCreate(Frame(), kFrFillsParent | kFrSizesParent, 0, CtlTextMlProc, UserWord(text)), 0,
                           kFrTakesAll);
    }

private:
    void OnMeasure(const FrMeasure& measure) override {
        const float most = FrameGetStyle(Frame(), kUiTipIsNarrow) ? 200
                           : FrameGetStyle(Frame(), kUiTipIsWide) ? 600
                                                                  : 400;
        *measure.wanted = FrameMeasure(Get(0), {std::min(most, measure.width), measure.height});
    }
};

class TextTip : public Tip {
    void OnCreate(UserWord text) override { CreateText(reinterpret_cast<CodedString>(text)); }
};

class LiveTip : public Tip {
    void OnCreate(UserWord record) override {
        const auto& factory = *reinterpret_cast<const UiTipFactory*>(record);
        m_provider = factory.make(factory);
        CreateText(m_provider->GetText());
        m_provider->ListNotifications(m_notices, [this] { CtlTextMlSetText(Get(0), m_provider->GetText()); });
    }
    void OnDestroy() override { m_notices.ForgetAll(); }

    std::unique_ptr<UiTipProvider> m_provider;
    NoticeListener m_notices;
};

}  // namespace

UserWord UiTipTextProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<TextTip>(msg, data, result);
}
UserWord UiTipProviderProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<LiveTip>(msg, data, result);
}

void UiSetTip(HFrame owner, CodedString text, uint32_t style) {
    if (!text) return FrameClearTooltip(owner);
    FrameSetTooltip(owner, style, UiTipTextProc, text, uint32_t((StrLenW(text) + 1) * sizeof *text));
}
