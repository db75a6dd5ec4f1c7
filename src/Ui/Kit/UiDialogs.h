// Small windows that speak to the player. They stand in the middle of the screen, and what lies below gets no input.
#pragma once

#include "Engine/Controls/DlgMsg.h"
#include "Ui/Kit/UiError.h"

// A message that only has to be read, and what went wrong. They notify their parent when they were answered, and go.
// Links in their texts open the game's web pages.
enum UiDialogNotify : uint32_t {
    kUiDialogClosed = 6,
    kUiDialogAgreed = 7,  // where the error is a question
};
enum UiMessageStyle : uint32_t {
    kUiMessageIsPlain = 0x400,  // without an icon
    kUiMessageIsWide = 0x800,   // for long texts
};
HFrame UiMessageDialogCreate(HFrame parent, int32_t childId, CodedString text, uint32_t style = 0);
HFrame UiErrorDialogCreate(HFrame parent, int32_t childId, const UiError& error);
constexpr uint32_t kUiErrorLoggedOut = 14;                    // it is answered in this dialog:
HFrame UiReauthDialogCreate(HFrame parent, int32_t childId);  // the player has to log in again, and agrees by doing so
void UiReauthDialogSetProc(FrameProc proc);                   // the login has that window, and names it at the start

// A box in place of the child of this id. By its style it asks for "Yes" or "No", and notifies kDlgMsgYes or kDlgMsgNo.
HFrame UiAsk(HFrame parent, int32_t childId, CodedString question, uint32_t style = kDlgMsgHasYesNo | kDlgMsgHasIcon1);
void UiDialogDress(HFrame box);  // the look of all these and the usual words on the buttons, for others on UiMsgBoxProc

// Stands for a request that runs. The player sees it when that takes long, and can cancel: kDlgMsgCancel. Whoever made
// it destroys it with the request.
FrameProcedure DlgNetCancel;

// A question that answers itself with kDlgMsgNo when its time is over. It begins to count with
// FrameSetTimer(box, seconds, 0).
FrameProcedure DlgTimeout;
