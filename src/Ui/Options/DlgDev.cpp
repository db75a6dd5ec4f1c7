#include "Ui/Options/DlgDev.h"

#include "Const/ConstFont.h"
#include "Engine/Controls/CtlFrameList.h"
#include "Engine/Controls/CtlTextMl.h"
#include "Engine/Controls/CtlView.h"
#include "Engine/Sound/Sound.h"
#include "Ui/Kit/UiLook.h"
#include "Ui/Options/UiOptionsPage.h"
#include "Ui/Widgets/UiSmall.h"

namespace {

CodedString Literal(const std::u16string& text) { return TextEncodePlain(text.c_str()); }

struct DistanceModel {
    int32_t fallOff = 100;                  // in percent
    int32_t nearest = 30, farthest = 1200;  // in percent of `distance`
    int32_t distance = 90;                  // in feet
} s_model;

class DevSound : public UiWindow {
public:
    static void ChooseBaseAndStyle(FrBaseQuery& query) {
        *query.base = UiCtlTipProc;
        *query.style |= kFrTopLevel;
    }

private:
    static constexpr int32_t kWidth = 404, kLineHeight = 24;
    static constexpr struct {
        const char16_t* name;
        CtlSliderRange range;
        int32_t DistanceModel::*value;
    } kSettings[] = {{u"FallOff", {0, 1000}, &DistanceModel::fallOff},
                     {u"MinDist", {0, 100}, &DistanceModel::nearest},
                     {u"MaxDist", {1, 10000}, &DistanceModel::farthest},
                     {u"DefDist", {1, 500}, &DistanceModel::distance}};
    // The children: a label, a slider and a value for each setting, then two texts, and then again a label, a slider
    // and a value for each category.
    static constexpr int32_t kPerLine = 3, kNearest = kPerLine * int32_t(std::size(kSettings)),
                             kFarthest = kNearest + 1, kFirstCategory = kFarthest + 1;
    static constexpr int32_t ValueOf(int32_t setting) { return setting * kPerLine + 2; }
    static constexpr const char16_t* kCategories[] = {
        u"default", u"fires",  u"watfall", u"shrine",  u"skillb",  u"skills",  u"skillw", u"axehit",
        u"hamhit",  u"swohit", u"arrhit",  u"maghit",  u"woosh",   u"plyvoc",  u"monvoc", u"ambloop",
        u"ambone",  u"feet",   u"chamhit", u"caxehit", u"cmaghit", u"carrhit", u"speech"};

    void OnCreate(UserWord) override {
        FrameSetTitle(Frame(), Literal(u"DlgDevSound"));
        std::vector<FrFormControl> form;
        int32_t id = 0, y = 0;
        auto add = [&](FrameProc proc, int32_t x, uint32_t width, const char16_t* text = nullptr) {
            form.push_back({id, x, y, width, kLineHeight, kFrFormLeft | kFrFormTop});
            const uint32_t style = proc == CtlTextProc ? kCtlTextIsMiddle | kCtlTextIsOneLine : 0;
            return FrameCreate(Frame(), style, id++, proc, text ? UserWord(Literal(text)) : 0);
        };
        auto addLine = [&](const char16_t* name, CtlSliderRange range, int32_t value) {
            add(CtlTextProc, 20, 64, name);
            const HFrame slider = add(UiCtlSliderSkinProc, 84, 256);
            CtlSliderSetRange(slider, range);
            CtlSliderSetValue(slider, value);
            add(CtlTextProc, 340, 64, u"0");
            y += kLineHeight;
        };
        for (const auto& setting : kSettings) addLine(setting.name, setting.range, s_model.*setting.value);
        while (id < kFirstCategory) {  // adds kNearest and kFarthest
            add(CtlTextProc, 20, 192);
            y += kLineHeight;
        }
        for (const char16_t* category : kCategories) addLine(category, {-4000, 0}, 0);
        FrameFormDefine(Frame(), u"GmView-DlgDevSound", kWidth, uint32_t(y), form);
        FrameSetRect(Frame(), {0, 0}, {kWidth, float(y + 2 * kLineHeight)});  // leaves two lines free at the bottom
        ShowModel();
    }

    void Show(int32_t id, const std::u16string& text) const { CtlTextSetBaseText(Get(id), text.c_str()); }
    void ShowModel() const {
        // These numbers are indices in kSettings.
        Show(ValueOf(0), CtlFormatShort(u"%.2f", s_model.fallOff * 0.01));
        Show(ValueOf(1), CtlFormatShort(u"%u%%", s_model.nearest));
        Show(ValueOf(2), CtlFormatShort(u"%u%%", s_model.farthest));
        Show(ValueOf(3), CtlFormatShort(u"%u'", s_model.distance));
        Show(kNearest, CtlFormatShort(u"DefMinDist: %.2f'", s_model.distance * s_model.nearest * 0.01));
        Show(kFarthest, CtlFormatShort(u"DefMaxDist: %.2f'", s_model.distance * s_model.farthest * 0.01));
    }
    void OnChildNotify(const FrNotify& notify) override {
        constexpr float kInchesPerFoot = 12;
        if (notify.code != kCtlSliderChanged) return;
        const int32_t value = CtlSliderGetValue(notify.child);
        // The slider of a category only changes the number beside it, not the category's volume.
        if (notify.childId >= kFirstCategory) return Show(notify.childId + 1, CtlFormatShort(u"%d", value));
        s_model.*kSettings[notify.childId / kPerLine].value = value;
        ShowModel();
        SndSetDistanceModel(float(s_model.fallOff) / 100, float(s_model.nearest) / 100, float(s_model.farthest) / 100,
                            float(s_model.distance) * kInchesPerFoot);
    }
};

std::u16string NameEffects(uint32_t flags) {
    std::u16string names;
    // In the order of GrTextFlags.
    for (const char16_t* name : {u"Bold", u"Hotkey", u"Inverse", u"Outline", u"Shadow", u"Shadow Inverse",
                                 u"Shadow Soft", u"Strikeout", u"Underline"}) {
        if (flags & 1) names.append(names.empty() ? u"" : u", ").append(name);
        flags >>= 1;
    }
    if (flags) names += u'?';
    return names.empty() ? names : u" (" + names + u")";
}

std::u16string DescribeTextStyle(uint32_t index) {
    // By TxtStyle, and by ConstTxtStyle::fontStep.
    constexpr const char16_t* kStyles[] = {
        u"BODY",     u"BODY_EMPHASIS", u"BODY_DEEMPHASIS", u"CONTROL",    u"CONTROL_DISABLED", u"CONTROL_HIGHLIGHT",
        u"TITLEBAR", u"HEADER_1",      u"HEADER_2",        u"BANNER_SUB", u"BANNER",           u"CINECAPTION"};
    constexpr const char16_t* kFonts[] = {u"BODY",     u"BODY_EMPHASIS", u"TITLEBAR",   u"HEADER_1",
                                          u"HEADER_2", u"CINECAPTION",   u"BANNER_SUB", u"BANNER"};
    auto name = [](std::span<const char16_t* const> names, uint32_t i) {
        return (i < names.size() ? names[i] : u"?") + CtlFormatShort(u" (%d)\n", i);
    };
    const ConstTxtStyle& style = ConstTxtStyleGetAll()[index];
    const uint32_t red = style.color >> 16 & 0xFF, green = style.color >> 8 & 0xFF, blue = style.color & 0xFF;
    // The parts of the hexadecimal colour have no leading zeros.
    return u"    * Style: " + name(kStyles, index) + u"    * Font: " + name(kFonts, style.fontStep) +
           CtlFormatShort(u"    * Effects: %#x", style.glyphFlags) + NameEffects(style.glyphFlags) +
           CtlFormatShort(u"\n    * Color (RGB): 0x%X%X%X (%u, %u, %u)\n", red, green, blue, red, green, blue) +
           CtlFormatShort(u"    * Height: %.1f\n\n", double(FrameFontGetHeight(index)));
}

class DevText : public UiWindow {
public:
    static void ChooseBaseAndStyle(FrBaseQuery& query) { *query.style |= kFrTopLevel; }

private:
    void OnCreate(UserWord) override {
        constexpr TextId kTextSample = 41;
        const CtlViewChild list = {0, CtlFrameListProc};
        const HFrame view =
            FrameCreate(Frame(), kFrFillsParent | kFrSizesParent | kCtlViewHasBarRight, 0, UiViewProc, UserWord(&list));
        int32_t id = 0;
        auto add = [&](FrameProc proc, CodedString text) {
            return CtlFrameListAddItem(view, {0, id++, proc, UserWord(text)});
        };
        for (uint32_t style = 0; style < ConstTxtStyleGetAll().size(); ++style) {
            FrameSetFont(add(CtlTextProc, TextEncodeId(kTextSample)), style);
            CtlTextSetColor(add(CtlTextProc, Literal(DescribeTextStyle(style))), 0xFFC7F0FE);
        }
        for (std::u16string color : {u"@CinName", u"@ItemCommon", u"@ItemEnhance", u"@ItemUncommon", u"@ItemRare",
                                     u"@ItemUnique", u"@ItemDull", u"@ItemBasic", u"@ItemBonus", u"@ItemAssign",
                                     u"@ItemCustom", u"@ItemRestrict", u"@Label", u"@Quest", u"@Warning"})
            FrameSetFont(add(CtlTextMlProc, Literal(u"<c=" + color + u">" + color + u"</c>")), kStyleTitle);
    }
    void OnCreated() override {
        FrameHandlerPush(Frame(), UiCtlDlgProc, kUiDlgHasClose | kUiDlgHasTitle | kUiDlgSizesWidth | kUiDlgSizesHeight);
        FrameSetTitle(Frame(), Literal(u"DlgDevText"));
    }
    void OnMeasure(const FrMeasure& measure) override { *measure.wanted = FrameMeasure(Get(0), measure.Available()); }
};

}  // namespace

UserWord DlgDevSoundProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<DevSound>(msg, data, result);
}
UserWord DlgDevTextProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<DevText>(msg, data, result);
}
