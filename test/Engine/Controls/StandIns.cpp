// Letters of 10 x 16, until there are fonts.
#if !__has_include("Engine/Frame/FrFont.h")

#include "Engine/Frame/FrPart.h"
#include "Engine/Frame/FrText.h"

#define STAND_IN __attribute__((weak))

STAND_IN void FrTextBegin(HFrame, HFrame) {}
STAND_IN void FrTextEnd(HFrame) {}
STAND_IN void FrFormBegin(HFrame) {}
STAND_IN void FrFormEnd(HFrame) {}
STAND_IN void FrCellsEnd(HFrame) {}
STAND_IN bool FrFormHasEntry(HFrame) { return false; }
STAND_IN FrPoint FrFormGetDesignSize(HFrame) { return {}; }
STAND_IN FrPoint FrFormGetMinSize(HFrame) { return {}; }
STAND_IN FrPoint FrFormGetSize(HFrame, FrPoint) { return {}; }
STAND_IN FrPoint FrFormGetPlace(HFrame, FrPoint, FrPoint, FrPoint) { return {}; }
STAND_IN void FrCellsArrange(HFrame, Vec2) {}
STAND_IN Vec2 FrCellsMeasure(HFrame, Vec2) { return {}; }
STAND_IN void FrFontSelect(uint32_t, int32_t) {}
STAND_IN void FrFontShutdown() {}
STAND_IN float FrameGetTextScale() { return 1; }
STAND_IN void FrameFontDefine(uint32_t, uint32_t, uint32_t, const FrFont&, std::span<const FrFontRange>) {}
STAND_IN void FrameTextStyleDefine(uint32_t, uint32_t, uint32_t, GrArgb, const char16_t*) {}
STAND_IN float FrameGetFontHeight(HFrame) { return 16; }
STAND_IN void FrameRequestText(HFrame, CodedString, uint32_t) {}
STAND_IN Vec2 FrameMeasureText(HFrame, const FrText& text, const FrTextOutput& output) {
    const auto count = std::min(uint32_t(text.text.size()), uint32_t(std::max(0.0f, text.rect.Width()) / 10));
    if (output.count) *output.count = count;
    return {count * 10.f, 16};
}
STAND_IN void FrameContentAddText(HFrame, const FrText&, const FrTextOutput&, Array<HGrModel>*, uint32_t) {}

#endif
