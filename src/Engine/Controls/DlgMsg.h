// Message boxes: a marked-up text that scrolls, up to three buttons and, depending on the style, an icon or a check
// box. A box notifies its parent of the player's choice, and closes.
//
//     HFrame box = FrameCreate(parent, kDlgMsgHasOk | kDlgMsgHasCancel, 7, DlgMsgProc, UserWord(TextEncodeId(40000)));
//     DlgMsgSetOkText(box, TextEncodeId(23));
//     DlgMsgSetCancelText(box, TextEncodeId(kTextCancel));
#pragma once

#include "Engine/Controls/CtlImg.h"
#include "Engine/Text/Text.h"

FrameProcedure DlgMsgProc;  // creation parameter: a CodedString, or nothing

enum DlgMsgStyle : uint32_t {
    kDlgMsgHasCancel = 0x400,  // a box without other buttons always has this one
    kDlgMsgHasCheckBox = 0x800,
    kDlgMsgHasOk = 0x2000,
    kDlgMsgHasYesNo = 0x5000,
    kDlgMsgHasIcon2 = 0x8000,  // kDlgMsgHasIcon0 to 2 show an image of DlgMsgSetIconImageList
    kDlgMsgHasIcon1 = 0x10000,
    kDlgMsgHasIcon0 = 0x20000,
    kDlgMsgStays = 0x40000,  // doesn't close after the player's choice
    kDlgMsgIsWide = 0x100000,
};
enum DlgMsgNotify : uint32_t {
    kDlgMsgLink = 6,  // data: the number of the link that the player has clicked
    kDlgMsgCancel = 7,
    kDlgMsgChecked = 8,  // the player has clicked the check box; data: 1 if it is checked now, or 0
    kDlgMsgNo = 9,
    kDlgMsgOk = 10,
    kDlgMsgYes = 11,
};

constexpr CtlMessage<bool()> DlgMsgIsChecked{65};
constexpr CtlMessage<void(CodedString)> DlgMsgSetText{66};
constexpr CtlMessage<void(CodedString)> DlgMsgSetCancelText{67};
constexpr CtlMessage<void(bool)> DlgMsgSetChecked{68};
constexpr CtlMessage<void(CodedString)> DlgMsgSetCheckBoxText{69};
constexpr CtlMessage<void(CodedString)> DlgMsgSetNoText{70};
constexpr CtlMessage<void(CodedString)> DlgMsgSetOkText{71};
constexpr CtlMessage<void(CodedString)> DlgMsgSetYesText{72};
constexpr CtlMessage<void(CtlImgPicture)> DlgMsgSetIcon{73};
void DlgMsgSetIconImageList(HFrameImageList icons);  // for all boxes

// A skin can answer DlgMsgGetSkins with procedures for the buttons and the text, to put on top of the usual ones.
struct DlgMsgSkins {
    FrameProc button, text;
};
constexpr CtlMessage<DlgMsgSkins()> DlgMsgGetSkins{64};
