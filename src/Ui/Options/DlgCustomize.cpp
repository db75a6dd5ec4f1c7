// The options page for the positions of the game's windows.
#include "Engine/Controls/CtlView.h"
#include "Settings/Pref.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Options/UiOptions.h"
#include "Ui/Options/UiOptionsPage.h"

namespace {

// A check box for each window that the player can switch off. Its id is the number of the window's preference.
class CheckList : public UiOptionsPage {
    void OnCreate(UserWord param) override {
        const auto& placeable = *reinterpret_cast<const UiPlaceableWindows*>(param);
        for (const UiPlaceableWindow& window : placeable.windows) {
            if (!window.isListed || !FrameGetChild(placeable.view, window.childId)) continue;
            const HFrame box = AddCheckBox(int32_t(window.preference), window.title);
            CtlBtnSetChecked(box, PrefGetWindowOpen(window.preference));
        }
        Listen(kPrefWindowChanged, [this](const PrefWindowChange& change) {
            if (const HFrame box = Get(int32_t(change.index)))
                CtlBtnSetChecked(box, change.record->flags & kPrefWindowOpen);
        });
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (IsToggle(notify)) PrefSetWindowOpen(uint32_t(notify.childId), notify.code == kCtlBtnChecked);
    }
    void OnGetInsets(FrInsets& insets) override { insets = {6, 4, 6, 4}; }
    void StackChildren(UiStack& stack) const override {
        for (HFrame box : UiGetChildren(Frame())) {
            stack.Place(box, kUiFullRow);
            stack.Gap(kMarginsTop, 4);
        }
    }
};

class Customize : public UiOptionsPage {
    enum Child { kReset, kUndo, kHowToMove, kHowToHide, kHeader, kList };
    struct Window {
        uint32_t preference;
        PrefWindowRecord atFirst;
    };

    void OnCreate(UserWord) override {
        constexpr TextId kTextHeader = 38704, kTextReset = 41930, kTextUndo = 41982, kTextHowToMove = 758,
                         kTextHowToHide = 760;
        UiPlaceableWindows placeable;
        FrameBroadcast(kUiQueryPlaceableWindows, placeable);
        AddButton(kReset, kTextReset);
        AddButton(kUndo, kTextUndo);
        AddNote(kHowToMove, kTextHowToMove);
        AddNote(kHowToHide, kTextHowToHide);
        AddHeader(kHeader, kTextHeader);
        const CtlViewChild boxes = {0, UiWindowProc<CheckList>, UserWord(&placeable)};
        const HFrame list =
            FrameCreate(Frame(), kFrArrangedByParent | kCtlViewHasBarRight, kList, UiViewProc, UserWord(&boxes));
        FrameHandlerPush(list, UiCtlImageBorderProc, kUiBorderIsPlain);

        for (int32_t id = placeable.firstFreeId; const UiPlaceableWindow& window : placeable.windows) {
            m_windows.push_back({window.preference, PrefGetWindow(window.preference)});
            const UiMoveHandleCreate handle = {window, Frame()};
            FrameCreate(placeable.view, 0, id++, UiCtlPlaceProc, UserWord(&handle));
        }
        FrameActivate(Frame());  // in front of the handles
        Listen(kPrefWindowChanged, [this] { EnableButtons(); });
        EnableButtons();
    }
    void OnDestroy() override { FrameBroadcast(kUiCustomizingEnded); }

    void EnableButtons() const {
        FrameEnable(Get(kReset), !std::ranges::all_of(m_windows, PrefIsWindowDefault, &Window::preference));
        FrameEnable(Get(kUndo), std::ranges::any_of(m_windows, [](const Window& window) {
                        return !PrefWindowRecordsEqual(PrefGetWindow(window.preference), window.atFirst);
                    }));
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.code != kCtlBtnActivated) return;
        if (notify.childId != kReset && notify.childId != kUndo) return;
        for (const Window& window : m_windows)
            if (notify.childId == kReset)
                PrefResetWindow(window.preference);
            else
                PrefSetWindow(window.preference, window.atFirst);
    }

    void OnArrange(const FrArrange& arrange) override {
        constexpr float kRightWidth = 210;
        const float line = LineHeight();
        UiStack left = StackInside(arrange);
        left.Place(Get(kHeader), kUiFullRow);
        left.Gap(kMarginsTop, line / 2);
        UiStack right = left;
        right.rect.x0 = std::max(left.rect.x1 - kRightWidth, left.rect.x0);
        for (Child id : {kHowToMove, kHowToHide, kReset, kUndo}) {
            right.Place(Get(id), kUiFullRow);
            right.Gap(kMarginsTop, id == kReset ? line / 4 : line);
        }
        left.Gap(kMarginsRight, kRightWidth + line);
        left.Place(Get(kList), kMarginsFill);
    }

    std::vector<Window> m_windows;
};

}  // namespace

UserWord DlgCustomizeProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Customize>(msg, data, result);
}
