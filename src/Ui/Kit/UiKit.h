// The game's look on frames and controls. Each of these is a frame procedure: some stand on a control and are given to
// FrameCreate, others are pushed on top of a frame, with flags that say how it looks.
//
//     HFrame button = FrameCreate(dialog, kUiBtnHasFace, kSave, UiCtlBtnProc, UserWord(TextEncodeId(kTextSave)));
//     FrameHandlerPush(dialog, UiCtlDlgProc, kUiDlgHasClose | kUiDlgHasTitle);
//
// The pictures are content files: sample/content/interface.
#pragma once

#include "Engine/Controls/CtlApi.h"

// A dialog's frame, to be pushed on top.
FrameProcedure UiCtlDlgProc;
enum UiDlgFlags : uint32_t {
    kUiDlgHasClose = 0x1,     // Escape closes it too, unless the player wants windows to stay,
    kUiDlgKeepsEscape = 0x2,  // or with this
    kUiDlgIsQuiet = 0x4,      // tells nobody when it was moved or resized
    kUiDlgSizesWidth = 0x8,   // by its corner
    kUiDlgSizesHeight = 0x10,
    kUiDlgIsNarrow = 0x20,
    kUiDlgHasTitle = 0x40,  // FrameSetTitle
    kUiDlgIsTranslucent = 0x80,
};
void UiCtlDlgEscapeUpdate(HFrame frame, bool hasClose, bool allowsEscape);  // it gets Escape if that is to close it
constexpr CtlMessage<void(GrArgb)> UiCtlSetBodyColor{0x7FFFFFFF};           // of dialogs and tooltips; alpha 0: none
constexpr UiEventCode<HFrame> kUiDlgPlaced{0x10000083};                     // the player has moved or resized this one

// Buttons, on CtlBtnProc. With a style that takes Enter they stand out.
FrameProcedure UiCtlBtnProc;
constexpr uint32_t kUiBtnHasFace = 0x8000;  // a style; without it there is only the caption, or a check box
enum UiBtnFlags : uint32_t { kUiBtnIsCompact = 0x1, kUiBtnIsWide = 0x2, kUiBtnIsWider = 0x4 };
FrameProcedure UiCtlBtnExpandProc;  // shows and hides a group
FrameProcedure UiCtlRowBtnProc;     // a row to choose
FrameProcedure UiCtlNextBtnProc;
FrameProcedure UiCtlPrevBtnProc;
FrameProcedure UiArtCaptionButton;  // a window's, for the whole screen
enum UiCaptionStyle : uint32_t { kUiCaptionMinimizes = 0x200000, kUiCaptionRestores = 0x400000 };  // if not, it closes

// Texts to type into, and what scrolls.
FrameProcedure UiCtlEditFieldProc;  // on CtlEditProc
FrameProcedure UiCtlEditBoxProc;    // for other edit boxes, to be pushed on top
FrameProcedure UiCtlScrollProc;     // on CtlScrollProc
FrameProcedure UiViewProc;          // on CtlViewProc

// Lists: one that drops down, on CtlDropListProc; one in a box, and one without, both on CtlListProc.
FrameProcedure UiCtlDropListProc;
FrameProcedure UiCtlListBoxProc;
FrameProcedure UiCtlListProc;

// What an input method shows beside an edit box: its candidates, how a text is read, and the parts of the first.
FrameProcedure UiCtlImeCandProc;
FrameProcedure UiCtlImeItemProc;
FrameProcedure UiCtlImeRowProc;
FrameProcedure UiCtlImeTextProc;

// Message boxes, on DlgMsgProc, and pages with tabs, on CtlPageProc.
FrameProcedure UiMsgBoxProc;
FrameProcedure UiCtlPageProc;
FrameProcedure UiCtlPagePanelProc;  // what it puts on its pages,
FrameProcedure UiCtlTabBtnProc;     // and on their tabs

// Panels, to be pushed on top.
FrameProcedure UiCtlTipProc;
constexpr uint32_t kUiTipHasClose = 0x1;
FrameProcedure UiCtlHintProc;
enum UiHintFlags : uint32_t { kUiHintHasClose = 0x1, kUiHintIsUrgent = 0x2, kUiHintIsCalm = 0x4 };
FrameProcedure UiCtlImageBorderProc;
enum UiBorderFlags : uint32_t {
    kUiBorderLiesAbove = 0x1,  // the picture, and takes no room
    kUiBorderIsHover = 0x2,
    kUiBorderIsBright = 0x4,
    kUiBorderGlows = 0x8,
    kUiBorderIsPlain = 0x10,
    kUiBorderIsFaint = 0x20,
};
FrameProcedure UiCtlTitleTextProc;   // a text on a band, on CtlTextProc
FrameProcedure UiCtlHoverFrameProc;  // dim until the mouse is over it
