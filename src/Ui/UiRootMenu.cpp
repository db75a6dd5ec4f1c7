// The options, and the questions before the player leaves: UiRootMenuProc of UiScreens.h.
#include "Const/ConstKey.h"
#include "Engine/Controls/DlgMsg.h"
#include "Ui/Kit/UiDialogs.h"
#include "Ui/Kit/UiEvents.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiWindow.h"
#include "Ui/Options/UiOptions.h"
#include "Ui/UiScreens.h"

namespace {

constexpr TextId kTextOptions = 1345;

bool CanLogOut(UiState state) {
    return state != UiState::kLogin && state != UiState::kLoading && state != UiState::kLeaving;
}

class RootMenu : public UiWindow {
    void OnCreate(UserWord) override {
        for (KeyCommand command : {kCmdLogOut, kCmdOptions, kCmdInterfaceOptions})
            FrameKeyRegister(Frame(), command, kFrKeyAnyModifiers);
        Listen(kUiAskLogOut, &RootMenu::AskLogOut);
        Listen(kUiToggleOptions, [this] { ToggleOptions(); });
        Listen(kUiAskLeave, &RootMenu::AskLeave);
        Listen(kUiQueryAskedToLeave, [this](bool& wasAsked) { wasAsked = m_wasPlayerAsked; });
        Listen(kMsConnecting, [this] {
            for (UiRootChild child : {kUiRootLogOut, kUiRootOptions, kUiRootLeave}) DestroyChild(child);
        });
        Listen(kMsGameLost, [this] { CloseWhatNeedsGame(); });
    }

    void OnKeyDown(const FrameKeyMsg& key) override {
        if (key.code == kCmdLogOut) AskLogOut();
        if (key.code == kCmdOptions || key.code == kCmdInterfaceOptions)
            ToggleOptions(key.code == kCmdInterfaceOptions);
    }

    void ToggleOptions(bool atInterfacePage = false) {
        const UiState state = UiGetState();
        if (state == UiState::kLoading || state == UiState::kNothing) return;
        if (atInterfacePage && state != UiState::kGame) return;
        if (Get(kUiRootOptions)) return DestroyChild(kUiRootOptions);
        const uint32_t style = state != UiState::kGame ? kUiOptionsBeforeGame
                               : atInterfacePage       ? kUiOptionsCustomizes
                                                       : 0u;
        const HFrame options = FrameCreate(Frame(), kFrTopLevel | style, kUiRootOptions, UiOptionsProc, 0, u"Options");
        FrameHandlerPush(options, UiCtlDlgProc, kUiDlgHasClose | kUiDlgHasTitle | kUiDlgSizesWidth | kUiDlgSizesHeight);
        FrameSetTitle(options, TextEncodeId(kTextOptions));
        uint32_t cursor = 0;
        if (OsKeyCode key; FrameKeyFindBinding(kCmdOptions, cursor, key))
            FrameSetShortcutText(options, ConstKeyGetName(key));
        FrameSetForm(Frame(), u"UiOptions");
    }

    // Asks before logging out. In a map there is another button, which leads to the character selection.
    void AskLogOut() {
        constexpr TextId kTextQuestion = 1145, kTextCharacters = 58772, kTextNo = 26;
        const UiState state = UiGetState();
        // Over the account screen, the player isn't asked. But a question from before still counts if it is answered.
        if (!CanLogOut(state) || state == UiState::kAccount) return;
        const bool isInMap = state == UiState::kGame;
        const HFrame box = UiAsk(Frame(), kUiRootLogOut, TextEncodeId(kTextQuestion),
                                 kDlgMsgHasYesNo | kDlgMsgHasIcon1 | (isInMap ? kDlgMsgHasCancel : 0u));
        if (!isInMap) return;
        DlgMsgSetNoText(box, TextEncodeId(kTextCharacters));
        DlgMsgSetCancelText(box, TextEncodeId(kTextNo));
    }

    void AskLeave(const bool& asks) {
        constexpr TextId kTextQuestion = 87737;
        m_wasPlayerAsked = asks;
        if (!asks) return;
        UiDialogDelayKeys(UiAsk(Frame(), kUiRootLeave, TextEncodeId(kTextQuestion),
                                kDlgMsgHasOk | kDlgMsgHasCancel | kDlgMsgHasIcon0));
    }

    // Closes the question of AskLeave, because agreeing would log the player out now. Also closes options that were
    // opened in the game, because undoing changes there could give this player's key bindings to the next account.
    void CloseWhatNeedsGame() const {
        DestroyChild(kUiRootLeave);
        const HFrame options = Get(kUiRootOptions);
        if (options && !FrameGetStyle(options, kUiOptionsBeforeGame)) DestroyChild(kUiRootOptions);
    }

    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId == kUiRootLeave && notify.code == kDlgMsgOk) {
            m_wasPlayerAsked = true;  // kUiAskLeave may have reset this while the question was open
            FrameBroadcast(kUiLeaveGame, {.isWanted = true, .toCharacters = true});
        }
        if (notify.childId != kUiRootLogOut || (notify.code != kDlgMsgYes && notify.code != kDlgMsgNo)) return;
        const UiState state = UiGetState();
        const bool toCharacters = notify.code == kDlgMsgNo;  // in a map, AskLogOut has renamed this button
        if (!CanLogOut(state) || (toCharacters && state != UiState::kGame)) return;
        FrameBroadcast(kUiLeaveGame, {.isWanted = true, .toCharacters = toCharacters});
        DestroyChild(kUiRootOptions);
    }

    bool m_wasPlayerAsked = false;  // whether to leave; stays true if the answer is no
};

}  // namespace

UserWord UiRootMenuProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<RootMenu>(msg, data, result);
}
