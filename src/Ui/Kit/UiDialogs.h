// Small windows with a message or a question, in the middle of the screen. The windows below them get no input.
#pragma once

#include "Engine/Controls/DlgMsg.h"
#include "Ui/Kit/UiError.h"

// UiMessageDialogCreate shows a message, and UiErrorDialogCreate an error report. When the player has answered, these
// dialogs notify their parent and close. Links in the texts open the game's web pages.
enum UiDialogNotify : uint32_t {
    kUiDialogClosed = 6,
    kUiDialogAgreed = 7,  // the error came with a question, and the player agreed
};
enum UiMessageStyle : uint32_t {
    kUiMessageIsPlain = 0x400,  // without an icon
    kUiMessageIsWide = 0x800,   // for long texts
};
HFrame UiMessageDialogCreate(HFrame parent, int32_t childId, CodedString text, uint32_t style = 0);
HFrame UiErrorDialogCreate(HFrame parent, int32_t childId, const UiError& error);
constexpr uint32_t kUiErrorLoggedOut = 14;  // for this code, UiErrorDialogCreate opens the dialog below
// Says that the player has to log in again. After the new login, the parent is notified with kUiDialogAgreed.
HFrame UiReauthDialogCreate(HFrame parent, int32_t childId);
void UiReauthDialogSetProc(FrameProc proc);  // the login screens register their dialog at the start

// Asks a question, in place of any child with this id. By default it has the buttons "Yes" and "No", and notifies its
// parent with kDlgMsgYes or kDlgMsgNo.
HFrame UiAsk(HFrame parent, int32_t childId, CodedString question, uint32_t style = kDlgMsgHasYesNo | kDlgMsgHasIcon1);
// For questions that appear by themselves, or when a server answers: ignores all keys for half a second. The player may
// just be pressing Space to attack, Enter to send a chat line, or Escape to stop, and here they mean "Yes" and "No".
void UiDialogDelayKeys(HFrame box);
// Gives other message boxes that are based on UiMsgBoxProc the same look, and the usual captions on their buttons.
void UiDialogDressAndLabelButtons(HFrame box);

// A box for a running request. It appears if the request takes long, and lets the player cancel: kDlgMsgCancel. The
// caller destroys it when the request ends.
FrameProcedure DlgNetCancel;

// A question that answers itself with kDlgMsgNo when its time is up. FrameSetTimer(box, seconds, 0) starts the
// countdown.
FrameProcedure DlgTimeout;
