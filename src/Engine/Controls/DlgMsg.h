// Message boxes: a marked-up text that scrolls, up to three buttons, and an icon or a check box if they are asked for.
// A box notifies its parent of what the player chose, and goes.
//
//     HFrame box = FrameCreate(parent, kDlgMsgHasOk | kDlgMsgHasCancel, 7, DlgMsgProc, UserWord(TextEncodeId(40000)));
//     DlgMsgSetOkText(box, TextEncodeId(23));
//     DlgMsgSetCancelText(box, TextEncodeId(kTextCancel));
#pragma once

#include "Engine/Controls/CtlImg.h"
#include "Engine/Text/Text.h"

FrameProcedure DlgMsgProc;  // create parameter: a CodedString, or nothing

enum DlgMsgStyle : uint32_t {
    kDlgMsgHasCancel = 0x400,  // a box without buttons has this one
    kDlgMsgHasCheckBox = 0x800,
    kDlgMsgHasOk = 0x2000,
    kDlgMsgHasYesNo = 0x5000,
    kDlgMsgHasIcon2 = 0x8000,  // of DlgMsgSetIconImageList
    kDlgMsgHasIcon1 = 0x10000,
    kDlgMsgHasIcon0 = 0x20000,
    kDlgMsgStays = 0x40000,
    kDlgMsgIsWide = 0x100000,
};
enum DlgMsgNotify : uint32_t {
    kDlgMsgLink = 6,  // data: the link of the text
    kDlgMsgCancel = 7,
    kDlgMsgChecked = 8,  // data: 1 or 0; the box stays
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

// What a skin can answer: procedures that go on top of those of the parts.
struct DlgMsgSkins {
    FrameProc button, text;
};
constexpr CtlMessage<DlgMsgSkins()> DlgMsgGetSkins{64};
