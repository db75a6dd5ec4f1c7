// The buttons with menus above a skill list.
#include "Ui/Controls/Skill/GmCtlSkListParts.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Kit/UiWindow.h"
#include "Ui/Widgets/UiDropMenu.h"
#include "Ui/Widgets/UiSmall.h"
#include "Ui/Widgets/UiTip.h"

namespace {

struct Option {
    SkOptionKind kind;
    uint32_t value;
    uint32_t symbol;  // the symbol's cell; while the menu is open, the next cell is shown
    TextId label, tip;
};
constexpr Option kOptions[] = {
    {kSkOptionMode, kSkListByAttribute, 18, 901, 57811},    {kSkOptionMode, kSkListByProfession, 24, 57816, 57817},
    {kSkOptionMode, kSkListByType, 28, 57825, 57826},       {kSkOptionMode, kSkListByCost, 22, 57814, 57815},
    {kSkOptionMode, kSkListByActivation, 30, 57827, 57828}, {kSkOptionMode, kSkListByRecharge, 26, 57823, 57824},
    {kSkOptionMode, kSkListByElite, 12, 59867, 59868},      {kSkOptionMode, kSkListByChapter, 20, 57812, 57813},
    {kSkOptionEntryKind, kSkRows, 0, 57751, 57752},         {kSkOptionEntryKind, kSkSmallIcons, 2, 57755, 57756},
    {kSkOptionEntryKind, kSkLargeIcons, 4, 57753, 57754},   {kSkOptionSealedDeck, true, 34, 89070, 89071},
    {kSkOptionSealedDeck, false, 32, 89072, 89073},
};

UiImages s_faces(293022, {24, 24}, {64, 64}, 3, kUiTintedLook);
UiImages s_symbols(277156, {24, 24}, {256, 128}, 36, kUiTintedLook);
UiImages s_highlight(152636, {32, 32}, {32, 32}, 1, kUiTintedLook);

void DrawPart(HFrame frame, const FrDrawElement& part) {
    constexpr uint32_t kSymbolOff = 11;  // for any option
    const bool isOn = FrameIsEnabled(frame);
    auto draw = [&](const UiImages& images, UserWord cell) {
        images.Draw(frame, part.rect, uint32_t(cell), part.layer);
    };
    switch (part.kind) {
        case kUiToggleFace: return draw(s_faces, isOn ? 1 : 0);
        case kUiToggleFaceOpen: return draw(s_faces, isOn ? 2 : 0);
        case kUiToggleHighlight: return draw(s_highlight, 0);
        case kUiTogglePicture: return draw(s_symbols, isOn ? part.value : kSymbolOff);
        case kUiTogglePictureOpen: return draw(s_symbols, isOn ? part.value + 1 : kSymbolOff);
    }
}

UserWord SkListOptionImageProc(const FrameMsg& msg, void* data, void* result) {
    UiKeepImages(msg.code, s_faces, s_symbols, s_highlight);
    switch (msg.code) {
        case kFrQueryBase: CtlSetBase(data, UiCtlToggleProc); break;
        case kFrEnabledChanged: FrameContentClear(msg.frame); break;
        case kFrMeasure: *FrameData<FrMeasure>(data).wanted = {23, 23}; return 0;
        case kFrDrawElement: DrawPart(msg.frame, FrameData<FrDrawElement>(data)); return 0;
    }
    return FrameDefaultProc(msg, data, result);
}

class OptionButton : public UiWindow {
    static constexpr int32_t kMenu = 0;

    void OnCreate(UserWord kind) override {
        const UiMenuButton button = {SkListOptionImageProc};
        m_kind = SkOptionKind(kind);
        FrameCreate(Frame(), kFrFillsParent | kFrSizesParent, kMenu, UiCtlDropMenuProc, UserWord(&button));
    }
    void OnEnable(bool isEnabled) override { FrameEnable(Get(kMenu), isEnabled); }
    void OnMeasure(const FrMeasure& measure) override {
        *measure.wanted = FrameMeasure(Get(kMenu), measure.Available());
    }
    bool OnMessage(uint32_t code, void* data, void*) override {
        if (code == SkOptionShow) Show(SkOptionShow.Read(data));
        return true;
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.code == kUiMenuWantsEntries) AddEntries(notify.child);
        if (notify.code == kUiMenuPicked) {
            Show(uint32_t(FrameValue(notify.data)));
            FrameNotifyParent(Frame(), kSkOptionChosen, notify.data);
        }
    }
    void AddEntries(HFrame menu) const {
        for (const Option& option : kOptions)
            if (option.kind == m_kind)
                UiDropMenuAdd(
                    menu, {option.value, nullptr, SkListOptionImageProc, option.symbol, TextEncodeId(option.label)});
    }
    void Show(uint32_t value) const {
        for (const Option& option : kOptions)
            if (option.kind == m_kind && option.value == value) {
                UiDropMenuSetButtonValue(Get(kMenu), option.symbol);
                UiSetTip(UiDropMenuGetButton(Get(kMenu)), TextEncodeId(option.tip));
            }
    }

    SkOptionKind m_kind = kSkOptionMode;
};

}  // namespace

UserWord GmCtlSkListOptionProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<OptionButton>(msg, data, result);
}
