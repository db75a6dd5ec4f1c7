// Asks whether a new character is for adventures or for the arenas: UiPlayModeProc of UiChSelect.h.
#include "Engine/Controls/CtlBtn.h"
#include "Ui/Characters/UiCardSelect.h"
#include "Ui/Characters/UiChSelect.h"
#include "Ui/Kit/UiArt.h"
#include "Ui/Kit/UiForm.h"
#include "Ui/Login/UiSounds.h"
#include "Ui/Widgets/UiPagedScreen.h"

namespace {

class PlayMode : public UiForm {
    enum Child : int32_t { kTitle = 1, kCards, kBack, kNext };
    enum Card : int32_t { kAdventure = 0, kArena = 1 };  // the numbers are the data of kUiPlayModeChosen

    void OnCreate(UserWord) override {
        constexpr TextId kTextTitle = 379, kTextAdventure = 380, kTextArena = 382;
        constexpr uint32_t kAdventurePicture = 164471, kArenaPicture = 164473;
        AddButton(kBack, u"Back", kTextBack, kCtlBtnTakesEscape);
        AddButton(kNext, u"Next", kTextNext, kCtlBtnTakesEnter);
        UiAddBanner(Frame(), kTitle, u"Title", kTextTitle);
        const HFrame cards = UiCardSelectCreate(Frame(), kCards,
                                                {.cardWidth = 0.6f,
                                                 .cardHeight = 0.6f,
                                                 .edgeDepth = -0.2f,
                                                 .centreDepth = 0,
                                                 .textDepth = 1,
                                                 .slotCount = 4});
        UiCardSelectAddPicture(cards, kAdventure, kAdventurePicture, kTextAdventure);
        UiCardSelectAddPicture(cards, kArena, kArenaPicture, kTextArena);
        CardSelectSetSelection(cards, kAdventure);
        FrameSetForm(Frame(), u"CharCreate-PvpPvm");
    }

    void OnPaint(const FrPaint& paint) override {
        if (paint.Wants(kFrLayerFace)) UiArtBanner(Frame(), paint.width, kFrLayerFace);
    }
    void OnShow(bool isShown) override {
        if (isShown) CardSelectRestartIntro(Get(kCards));
    }

    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId == kCards && notify.code == kCardChosen)
            if (FrameData<CardChoice>(notify.data).isDoubleClick) Confirm();
        if (notify.code != kCtlBtnActivated || (notify.childId != kBack && notify.childId != kNext)) return;
        UiPlaySound(kUiSoundClick);
        if (notify.childId == kNext)
            Confirm();
        else
            FrameNotifyParent(Frame(), kUiPlayModeBack);
    }
    void Confirm() const { CtlNotify(Frame(), kUiPlayModeChosen, UserWord(CardSelectGetSelection(Get(kCards)))); }
};

}  // namespace

UserWord UiPlayModeProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<PlayMode>(msg, data, result);
}
