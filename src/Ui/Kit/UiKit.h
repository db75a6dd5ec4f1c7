// Skins that give frames and controls the game's look. Each is a frame procedure. Some are based on a control, and are
// passed to FrameCreate. Others are pushed on top of a frame, with flags that choose the details.
//
//     HFrame button = FrameCreate(dialog, kUiBtnHasFace, kSave, UiCtlBtnProc, UserWord(TextEncodeId(kTextSave)));
//     FrameHandlerPush(dialog, UiCtlDlgProc, kUiDlgHasClose | kUiDlgHasTitle);
//
// The pictures are content files: see sample/content/interface.
#pragma once

#include "Engine/Controls/CtlApi.h"

// The border and title bar of a dialog. Push it on top of the dialog.
FrameProcedure UiCtlDlgProc;
enum UiDlgFlags : uint32_t {
    kUiDlgHasClose = 0x1,     // Escape closes the dialog, too, unless the player has switched that off
    kUiDlgKeepsEscape = 0x2,  // Escape never closes the dialog
    kUiDlgIsQuiet = 0x4,      // doesn't broadcast kUiDlgPlaced
    kUiDlgSizesWidth = 0x8,   // the player can drag the lower right corner
    kUiDlgSizesHeight = 0x10,
    kUiDlgIsNarrow = 0x20,
    kUiDlgHasTitle = 0x40,  // set it with FrameSetTitle
    kUiDlgIsTranslucent = 0x80,
};
// Registers the frame for Escape if that key should close it.
void UiCtlDlgEscapeUpdate(HFrame frame, bool hasClose, bool allowsEscape);
// Sets the background of dialogs and tooltips. Alpha 0: none. The code is far above those of the windows' own messages,
// because the skin is on top of any window. CtlViewGetHeader has the same one, so don't send that to a view with this
// skin.
constexpr CtlMessage<void(GrArgb)> UiCtlSetBodyColor{0x7FFFFFFF};
constexpr UiEventCode<HFrame> kUiDlgPlaced{0x10000083};  // the player has moved or resized this dialog

// Buttons, based on CtlBtnProc. A button that takes Enter stands out.
FrameProcedure UiCtlBtnProc;
constexpr uint32_t kUiBtnHasFace = 0x8000;  // a style; without it, only the caption or the check box is drawn
enum UiBtnFlags : uint32_t { kUiBtnIsCompact = 0x1, kUiBtnIsWide = 0x2, kUiBtnIsWider = 0x4 };
FrameProcedure UiCtlBtnExpandProc;  // shows and hides a group
FrameProcedure UiCtlRowBtnProc;     // a row that can be selected
FrameProcedure UiCtlNextBtnProc;
FrameProcedure UiCtlPrevBtnProc;
FrameProcedure UiArtCaptionButton;  // for the game's main window in full screen
// A UiArtCaptionButton without one of these styles closes the window.
enum UiCaptionStyle : uint32_t { kUiCaptionMinimizes = 0x200000, kUiCaptionRestores = 0x400000 };

// Edit boxes, and controls that scroll.
FrameProcedure UiCtlEditFieldProc;  // based on CtlEditProc
FrameProcedure UiCtlEditBoxProc;    // push it on top of other edit boxes
FrameProcedure UiCtlScrollProc;     // based on CtlScrollProc
FrameProcedure UiViewProc;          // based on CtlViewProc

// Lists: one that drops down, based on CtlDropListProc; one with a border and one without, based on CtlListProc.
FrameProcedure UiCtlDropListProc;
FrameProcedure UiCtlListBoxProc;
FrameProcedure UiCtlListProc;

// The windows that an input method shows beside an edit box.
FrameProcedure UiCtlImeCandProc;  // the list of candidates
FrameProcedure UiCtlImeItemProc;  // not an item of that list, but the reading of the text that is being composed
FrameProcedure UiCtlImeRowProc;   // a candidate in the list
FrameProcedure UiCtlImeTextProc;  // the counter of the list

// Message boxes, based on DlgMsgProc, and pages with tabs, based on CtlPageProc.
FrameProcedure UiMsgBoxProc;
FrameProcedure UiCtlPageProc;
FrameProcedure UiCtlPagePanelProc;  // the panel behind each page
FrameProcedure UiCtlTabBtnProc;     // the tabs of the pages

// Panels. Push them on top of a frame.
FrameProcedure UiCtlTipProc;
constexpr uint32_t kUiTipHasClose = 0x1;
FrameProcedure UiCtlHintProc;
enum UiHintFlags : uint32_t { kUiHintHasClose = 0x1, kUiHintIsUrgent = 0x2, kUiHintIsCalm = 0x4 };
FrameProcedure UiCtlImageBorderProc;
enum UiBorderFlags : uint32_t {
    kUiBorderLiesAbove = 0x1,  // drawn over the picture, and takes no room
    kUiBorderIsHover = 0x2,
    kUiBorderIsBright = 0x4,
    kUiBorderGlows = 0x8,
    kUiBorderIsPlain = 0x10,
    kUiBorderIsFaint = 0x20,
};
FrameProcedure UiCtlTitleTextProc;   // a text on a band, based on CtlTextProc
FrameProcedure UiCtlHoverFrameProc;  // dim until the mouse is over it
