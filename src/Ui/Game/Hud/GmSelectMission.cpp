// The window in which the player chooses a mission and one of its options.
#include <algorithm>

#include "Base/rtl/Random.h"
#include "Client/Party/PyCliEntry.h"
#include "Const/ConstMission.h"
#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlDropList.h"
#include "Engine/Controls/CtlFrameList.h"
#include "Engine/Controls/CtlText.h"
#include "Engine/Controls/CtlTextMl.h"
#include "Engine/Controls/CtlView.h"
#include "Ui/Controls/UiIcon.h"
#include "Ui/Game/Hud/GmHud.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Kit/UiStack.h"
#include "Ui/Widgets/GmCtlSelection.h"
#include "Ui/Widgets/UiSmall.h"

namespace {

constexpr uint32_t kAnyMap = 0;
CodedString NameOf(uint32_t map) {
    constexpr TextId kTextAnyMap = 841;
    return TextEncodeId(map == kAnyMap ? kTextAnyMap : ConstMissionGet(map).name);
}

HFrame AddDescription(HFrame parent, int32_t id, TextId text) {
    const CtlViewChild content = {0, CtlTextMlProc, UserWord(TextEncodeId(text))};
    return FrameCreate(parent, kFrArrangedByParent | kCtlViewHasBarRight, id, UiViewProc, UserWord(&content));
}

class Row : public UiStackWindow {
public:
    static constexpr uint32_t kDoubleClicked = 8;

private:
    enum Child { kHighlight, kDescription, kName, kPicture };
    static constexpr float kHeight = 100;

    void OnCreate(UserWord param) override {
        constexpr TextId kTextAnyMapDescription = 840;
        const auto map = uint32_t(param);
        FrameSetSortKey(FrameCreate(Frame(), kFrFillsParent, kHighlight, GmCtlSelectionProc), -1);
        FrameIgnoreMouse(CtlViewGetContent(AddDescription(
            Frame(), kDescription, map == kAnyMap ? kTextAnyMapDescription : ConstMissionGet(map).description)));
        FrameCreate(Frame(), kUiStacked | kCtlTextIsOneLine, kName, UiCtlHeadingTextProc, UserWord(NameOf(map)));
        FrameCreate(Frame(), kFrArrangedByParent, kPicture, UiMissionImageProc, map);
        std::ranges::for_each(UiGetChildren(Frame()), FrameIgnoreMouse);
    }
    void OnMouseOver(bool isOver) override { SelectionSetHovered(Get(kHighlight), isOver); }
    void OnMouseDown(const FrameMouseMsg& mouse) override {
        CtlNotify(Frame(), kCtlListItemWantsSelect);
        if (mouse.isDoubleClick) CtlNotify(Frame(), kDoubleClicked);
    }
    bool OnMessage(uint32_t code, void*, void*) override {
        if (code == CtlListItemSelect || code == CtlListItemDeselect)
            SelectionSetSelected(Get(kHighlight), code == CtlListItemSelect);
        return true;
    }
    void OnMeasure(const FrMeasure& measure) override { *measure.wanted = {measure.width, kHeight}; }
    void StackChildren(UiStack& stack) const override {
        constexpr float kMargin = 6;
        stack.Gap(kMarginsLeft | kMarginsRight | kMarginsTop | kMarginsBottom, kMargin);
        stack.Place(Get(kPicture), kUiFromTopLeft, UiFixed(kHeight - 2 * kMargin, kHeight - 2 * kMargin));
        stack.Gap(kMarginsLeft, LineHeight() / 2);
        stack.Place(Get(kName), kUiFullRow);
        stack.Gap(kMarginsTop, 4);
        stack.Place(Get(kDescription), kMarginsFill);
    }
};

class SelectMission : public UiWindow {
    enum Child { kAccept, kCancel, kMaps, kChosenMap, kOptionsLabel, kOptions, kOptionDescription };
    static constexpr TextId kTextAnyOptionDescription = 839;
    static constexpr uint32_t kAnyOption = 0;  // the first row of kOptions; the rows after it are the options

    void OnCreate(UserWord param) override {
        constexpr TextId kTextAccept = 31436, kTextOptions = 837, kTextAnyOption = 838;
        m_choices = *reinterpret_cast<const PartyMissionChoices*>(param);
        EdCheck(!m_choices.maps.empty() && !m_choices.options.empty());
        auto add = [&](Child id, uint32_t style, FrameProc proc, TextId text) {
            return FrameCreate(Frame(), kUiStacked | style, id, proc, text ? UserWord(TextEncodeId(text)) : 0);
        };
        add(kAccept, kUiBtnHasFace, UiCtlBtnProc, kTextAccept);
        add(kCancel, kUiBtnHasFace, UiCtlBtnProc, kTextCancel);
        add(kChosenMap, kCtlTextIsOneLine, UiCtlHeadingTextProc, 0);
        add(kOptionsLabel, kCtlTextIsOneLine, CtlTextProc, kTextOptions);
        const HFrame options = add(kOptions, 0, UiCtlDropListProc, 0);
        CtlDropListAddItem(options, {TextEncodeId(kTextAnyOption), 0});
        for (const auto& option : m_choices.options) CtlDropListAddItem(options, {TextEncodeId(option.name), 0});
        CtlDropListSelect(options, kAnyOption);
        AddDescription(Frame(), kOptionDescription, kTextAnyOptionDescription);

        const CtlViewChild list = {kCtlListMovesSelection | kCtlListSelectsFirst, CtlFrameListSelectProc};
        const HFrame maps =
            FrameCreate(Frame(), kFrArrangedByParent | kCtlViewHasBarRight, kMaps, UiViewProc, UserWord(&list));
        FrameHandlerPush(maps, UiCtlImageBorderProc, kUiBorderIsPlain);
        CtlFrameListAddItem(maps, {0, kAnyMap, UiWindowProc<Row>, kAnyMap});
        for (uint32_t map : m_choices.maps)
            if (map < kConstMaps && !CtlFrameListGetItem(maps, int32_t(map)))
                CtlFrameListAddItem(maps, {0, int32_t(map), UiWindowProc<Row>, map});
        FrameSetMinSize(Frame(), 360, 380);
    }

    void Accept() const {
        auto chooseRandom = [](const auto& list) { return list[RandomGetU32() % list.size()]; };
        const auto selectedMap = uint32_t(CtlFrameListGetSelection(Get(kMaps)).id);
        const auto row = size_t(CtlDropListGetSelection(Get(kOptions)));
        const uint32_t map = selectedMap == kAnyMap ? chooseRandom(m_choices.maps) : selectedMap;
        const auto option = row == kAnyOption ? chooseRandom(m_choices.options) : m_choices.options[row - 1];
        const GmMissionPick pick = {map, option.value};
        CtlNotify(Frame(), kGmMissionPicked, UserWord(&pick));
        FrameDestroy(Frame());
    }
    void OnChildNotify(const FrNotify& notify) override {
        auto is = [&](Child child, uint32_t code) { return notify.childId == child && notify.code == code; };
        const auto value = uint32_t(FrameValue(notify.data));  // the chosen row of kOptions, or the chosen map
        if (is(kOptions, kCtlDropListChosen)) {
            const TextId description =
                value == kAnyOption ? kTextAnyOptionDescription : m_choices.options[value - 1].description;
            CtlTextMlSetText(Get(kOptionDescription), TextEncodeId(description));
        }
        if (is(kMaps, kCtlListSelected)) CtlTextSetText(Get(kChosenMap), NameOf(value));
        if (is(kCancel, kCtlBtnActivated)) FrameDestroy(Frame());
        if (is(kAccept, kCtlBtnActivated) ||
            (is(kMaps, kCtlListItemNotified) && FrameData<FrNotify>(notify.data).code == Row::kDoubleClicked))
            Accept();
    }

    void OnArrange(const FrArrange& area) override {
        UiStack buttons(area), stack = buttons;
        float buttonHeight = 0;
        for (Child id : {kCancel, kAccept}) {
            const FrRect button =
                buttons.Place(Get(id), kMarginsBottom | kMarginsRight | kMarginsSubtractWidth, {kMarginsMinWidth, 100});
            buttonHeight = std::max(buttonHeight, button.Height());
        }
        stack.Gap(kMarginsBottom, buttonHeight);
        stack.Place(Get(kOptionDescription), kUiLastRow, {kMarginsFixedHeight, 0, 56});
        for (Child id : {kOptions, kOptionsLabel, kChosenMap}) {
            stack.Gap(kMarginsBottom, 4);
            stack.Place(Get(id), kUiLastRow);
        }
        stack.Gap(kMarginsBottom, 8);
        stack.Place(Get(kMaps), kMarginsFill);
    }

    PartyMissionChoices m_choices;
};

}  // namespace

UserWord GmSelectMissionProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<SelectMission>(msg, data, result);
}
