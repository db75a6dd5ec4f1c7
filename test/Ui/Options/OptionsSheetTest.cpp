// The gallery's third sheet: the pages of the options, and the controls in which the player types and chooses.
#include "Const/ConstKey.h"
#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlDropList.h"
#include "Engine/Controls/CtlEdit.h"
#include "Engine/Controls/CtlFrameList.h"
#include "Engine/Controls/CtlText.h"
#include "Engine/Controls/CtlView.h"
#include "Engine/Frame/FrApi.h"
#include "Net/Client/GcTravel.h"
#include "Ui/Controls/UiCtlDistrict.h"
#include "Ui/Controls/UiCtlWebLink.h"
#include "Ui/Controls/UiDistrictCounts.h"
#include "Ui/Controls/UiNameCreator.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Options/UiOptions.h"
#include "Ui/Options/UiOptionsPage.h"
#include "Ui/Widgets/UiCtlInput.h"
#include "test/Ui/Controls/Sheet.h"

namespace {

class OptionsSheet : public Sheet {
protected:
    static std::vector<std::string> GetContent() {
        std::vector<std::string> content = {"forms", "interface", "texts/english", "texts/german"};
        for (const char* language : {"1000000-english", "1000300-german"})
            content.push_back("texts/" + std::string(language) + ".texts");
        for (const char* font : {"1010000-14", "1010100-16", "1010200-18", "1010300-20", "1010400-23"})
            content.push_back("fonts/" + std::string(font) + ".font");
        return content;
    }
    OptionsSheet() : Sheet(GetContent()) {
        UiLanguageStart();
        Live(16);
        UiDistrictCountsCreate();
    }
    ~OptionsSheet() override {
        FrameDestroyChildren(window);
        UiDistrictCountsDestroy();
    }

    void PutInputs(float x) {
        float y = 10;
        auto put = [&](FrameProc proc, float height, uint32_t style = 0, UserWord param = 0) {
            const HFrame frame = Put(proc, {x, y}, {360, height}, style, param);
            y += height + 10;
            return frame;
        };
        for (const auto& [kind, name] : {std::pair{GmNameKind::kCharacter, u"Ada Wr3n"}, {GmNameKind::kTag, u"QM"}}) {
            const HFrame creator = put(UiNameCreatorProc, kind == GmNameKind::kTag ? 150 : 210, 0, UserWord(kind));
            CtlEditSetText(FrameGetChild(creator, 1), name);
            FrameNotifyParent(FrameGetChild(creator, 1), kCtlEditChanged);
        }
        const HFrame link = put(UiCtlWebLinkProc, 20);
        UiWebLinkSetText(link, TextEncodeId(12));
        const UiLabelledEdit labelled = {0, TextEncodeId(171)};
        CtlEditSetText(FrameGetChild(put(UiCtlLabelledEditProc, 26, 0, UserWord(&labelled)), 0), u"Some text");
        CtlEditSetText(put(UiCtlEditLoseFocusProc, 26), u"More text");
        FitInto(put(UiCtlPlusButtonProc, 36));
        FitInto(put(UiCtlTipButtonProc, 36, 0, UserWord(TextEncodeId(35))));
        const HFrame drop = put(UiCtlDistrictDropProc, 30, kUiDistrictFillsWidth);
        UiDistrictSetChoice(drop, {1, 2, 2, 1});
        const HFrame selector = put(UiCtlDistrictDlgProc, 110);
        UiDistrictSetChoice(selector, {1, 2, 2, 1});
        FitInto(selector);
    }
    void FitInto(HFrame frame) {
        Live(100);
        const FramePlace place = FrameGetPlacement(frame);
        FrameSetRect(frame, place.position, FrameMeasure(frame, place.size));
    }

    // Finds the visible texts that are cut off because they don't fit.
    static std::string FindCutTexts(HFrame parent) {
        std::string cut;
        for (const HFrame child : UiGetChildren(parent)) {
            if (!FrameIsVisible(child)) continue;
            cut += FindCutTexts(child);
            const bool isText = FrameHasHandler(child, CtlTextProc), isButton = FrameHasHandler(child, CtlBtnProc);
            if (!isText && !isButton) continue;
            const bool isWrapped = isText && !FrameGetStyle(child, kCtlTextIsOneLine);
            const Vec2 room = FrameGetPlacement(child).size, wanted = FrameMeasure(child, {isWrapped ? room.x : 0, 0});
            if (wanted.x <= room.x + 1 && wanted.y <= room.y + 1) continue;
            cut += std::to_string(FrameGetId(parent)) + "." + std::to_string(FrameGetId(child)) + " wants " +
                   std::to_string(int(wanted.x)) + " x " + std::to_string(int(wanted.y)) + ", has " +
                   std::to_string(int(room.x)) + " x " + std::to_string(int(room.y)) + "\n";
        }
        return cut;
    }
};

TEST_F(OptionsSheet, EveryTextHasRoom) {
    constexpr uint32_t kEnglish = 0, kGerman = 3;
    UiLanguageSet(kGerman, UiLanguageKind::kText);  // German texts are longer, and some inputs adapt their size to them
    Live(2000);
    PutInputs(5);
    // Only controls in view are laid out. So all pages have to be in view, and on a small screen they lie on top of
    // each other.
    float x = 390;
    for (const FrameProc page : {DlgOptGeneralProc, DlgOptGrProc, DlgOptAudioProc, DlgKeyProc}) {
        Put(page, {x, 10}, {500, 620});
        if (s_wide) x += 510;
    }
    for (const uint32_t language : {kGerman, kEnglish}) {
        UiLanguageSet(language, UiLanguageKind::kText);
        Live(2000);
        EXPECT_EQ(FindCutTexts(window), "") << "language " << language;
    }
    Draw();
}

TEST_F(OptionsSheet, ThePageOfKeysOpensWithItsSelectionInSight) {
    constexpr int32_t kActions = 2;
    const HFrame actions = FrameGetChild(Put(DlgKeyProc, {10, 10}, {500, 620}), kActions);
    Live(200);
    const HFrame row = CtlFrameListGetItem(actions, kConstFirstCommand);
    const Vec2 middle = FrameMapPoint(row, FrameGetPlacement(row).size * 0.5f, actions);
    EXPECT_GT(middle.y, 0);
    EXPECT_LT(middle.y, FrameGetPlacement(actions).size.y);
}

TEST_F(OptionsSheet, WindowsAreListedInTheLanguageOfTheOthers) {
    enum { kPart = 3, kRecord = 15, kList = 5 };
    constexpr uint32_t kEnglish = 0, kGerman = 3;
    constexpr TextId kTextSkillBar = 745;
    const HFrame view = Put(CtlDefProc, {520, 10}, {400, 300});
    FrameCreate(view, 0, kPart, CtlDefProc);
    NoticeListener game;
    game.Listen(kUiQueryPlaceableWindows, [&](UiPlaceableWindows& answer) {
        answer = {view, {{kPart, kRecord, true, kTextSkillBar}}, kPart + 1};
    });
    const HFrame page = Put(DlgCustomizeProc, {10, 10}, {500, 620});
    auto widthIn = [&](uint32_t language) {
        UiLanguageSet(language, UiLanguageKind::kText);
        Live(2000);
        return FrameMeasure(FrameGetChild(CtlViewGetContent(FrameGetChild(page, kList)), kRecord), {}).x;
    };
    const float english = widthIn(kEnglish);
    EXPECT_GT(widthIn(kGerman), english + 20);  // the German "Fertigkeitenleiste" needs more room
    EXPECT_EQ(widthIn(kEnglish), english);
}

}  // namespace
