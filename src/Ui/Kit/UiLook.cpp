#include "Ui/Kit/UiLook.h"

#include "Const/ConstFont.h"
#include "Engine/Archive/File.h"
#include "Engine/Frame/FrApi.h"
#include "Engine/Frame/FrContent.h"
#include "Engine/Frame/FrText.h"

UserWord UiPanelProc(const FrameMsg& msg, void* data, void* result) {
    if (msg.code == kFrPaint) {
        constexpr uint32_t kPanelFile = 192406;
        const auto& paint = FrameData<FrPaint>(data);
        const FileName name = FileIdToName(kPanelFile);
        if (paint.Wants(kFrLayerFace))
            FrameContentAddNinePatch(msg.frame, paint.outer, {name, {128, 128}}, kFrLayerFace);
    }
    if (msg.code == kFrQueryInsets) {
        FrameData<FrInsets>(result) = {16, 16, 16, 16};
        return 0;
    }
    return FrameDefaultProc(msg, data, result);
}

// Gives each text style a font of its own, which has the style's number.
void UiRegisterFonts() {
    constexpr uint32_t kForAllLanguages = 0;  // the set of fonts that languages without their own set use
    const auto ranges = ConstFontGetRanges();
    const auto styles = ConstTxtStyleGetAll();
    for (uint32_t style = 0; style < styles.size(); ++style) {
        for (uint32_t size = 0; size < kConstFontSizes; ++size) {
            const ConstFont& font = ConstFontGet(style, size);
            std::vector<FileName> names;  // `files` points to these
            for (uint32_t i = 0; i < ranges.size(); ++i) names.push_back(FileIdToName(font.firstGlyphFile + i));
            std::vector<FrFontRange> files;
            for (uint32_t i = 0; i < ranges.size(); ++i) files.push_back({ranges[i].first, ranges[i].end, names[i]});
            FrameFontDefine(kForAllLanguages, size, style, {.maxGlyphWidth = 2 * font.height, .height = font.height},
                            files);
        }
        FrameTextStyleDefine(style, style, styles[style].glyphFlags, styles[style].color, styles[style].name);
    }
}
