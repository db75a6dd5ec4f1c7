#include "Ui/Widgets/UiTip.h"

#include "Engine/Controls/CtlTextMl.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiWindow.h"

namespace {

class Tip : public UiWindow {
public:
    static void ChooseBaseAndStyle(FrBaseQuery& query) { *query.base = UiCtlTipProc; }

protected:
    void CreateText(CodedString text) const {
        EdCheck(text);
        const HFrame child = FrameCreate(Frame(), kFrFillsParent | kFrSizesParent, 0, CtlTextMlProc, UserWord(text));
        FrameIgnoreMouse(child);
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
    void OnDestroy() override { m_notices.ForgetAll(); }  // this object can outlive its frame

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

void UiSetLiveTip(HFrame owner, CodedString (*makeText)(uint32_t value), uint32_t value, uint32_t noticeCode) {
    struct Record : UiTipFactory {
        CodedString (*makeText)(uint32_t);
        uint32_t value, noticeCode;
    };
    struct Provider : UiTipProvider {
        explicit Provider(const Record& itsRecord) : record(itsRecord) {}
        CodedString GetText() const override { return record.makeText(record.value); }
        void ListNotifications(NoticeListener& listener, std::function<void()> refresh) override {
            listener.ListenToCode(record.noticeCode, [refresh](const void*, void*) { refresh(); });
        }
        Record record;
    };
    const auto make = [](const UiTipFactory& record) -> std::unique_ptr<UiTipProvider> {
        return std::make_unique<Provider>(static_cast<const Record&>(record));
    };
    const Record record = {{make}, makeText, value, noticeCode};
    FrameSetTooltip(owner, 0, UiTipProviderProc, &record, sizeof record);
}
