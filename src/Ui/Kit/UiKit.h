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
UserWord UiCtlDlgProc(const FrameMsg& msg, void* data, void* result);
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
UserWord UiCtlBtnProc(const FrameMsg& msg, void* data, void* result);
constexpr uint32_t kUiBtnHasFace = 0x8000;  // a style; without it there is only the caption, or a check box
enum UiBtnFlags : uint32_t { kUiBtnIsCompact = 0x1, kUiBtnIsWide = 0x2, kUiBtnIsWider = 0x4 };
UserWord UiCtlBtnExpandProc(const FrameMsg& msg, void* data, void* result);  // shows and hides a group
UserWord UiCtlRowBtnProc(const FrameMsg& msg, void* data, void* result);     // a row to choose
UserWord UiCtlNextBtnProc(const FrameMsg& msg, void* data, void* result);
UserWord UiCtlPrevBtnProc(const FrameMsg& msg, void* data, void* result);
UserWord UiArtCaptionButton(const FrameMsg& msg, void* data, void* result);  // a window's, for the whole screen
enum UiCaptionStyle : uint32_t { kUiCaptionMinimizes = 0x200000, kUiCaptionRestores = 0x400000 };  // if not, it closes

// Texts to type into, and what scrolls.
UserWord UiCtlEditFieldProc(const FrameMsg& msg, void* data, void* result);  // on CtlEditProc
UserWord UiCtlEditBoxProc(const FrameMsg& msg, void* data, void* result);  // for other edit boxes, to be pushed on top
UserWord UiCtlScrollProc(const FrameMsg& msg, void* data, void* result);   // on CtlScrollProc
UserWord UiViewProc(const FrameMsg& msg, void* data, void* result);        // on CtlViewProc

// Lists: one that drops down, on CtlDropListProc; one in a box, and one without, both on CtlListProc.
UserWord UiCtlDropListProc(const FrameMsg& msg, void* data, void* result);
UserWord UiCtlListBoxProc(const FrameMsg& msg, void* data, void* result);
UserWord UiCtlListProc(const FrameMsg& msg, void* data, void* result);

// What an input method shows beside an edit box: its candidates, how a text is read, and the parts of the first.
UserWord UiCtlImeCandProc(const FrameMsg& msg, void* data, void* result);
UserWord UiCtlImeItemProc(const FrameMsg& msg, void* data, void* result);
UserWord UiCtlImeRowProc(const FrameMsg& msg, void* data, void* result);
UserWord UiCtlImeTextProc(const FrameMsg& msg, void* data, void* result);

// Message boxes, on DlgMsgProc, and pages with tabs, on CtlPageProc.
UserWord UiMsgBoxProc(const FrameMsg& msg, void* data, void* result);
UserWord UiCtlPageProc(const FrameMsg& msg, void* data, void* result);
UserWord UiCtlPagePanelProc(const FrameMsg& msg, void* data, void* result);  // what it puts on its pages,
UserWord UiCtlTabBtnProc(const FrameMsg& msg, void* data, void* result);     // and on their tabs

// Panels, to be pushed on top.
UserWord UiCtlTipProc(const FrameMsg& msg, void* data, void* result);
constexpr uint32_t kUiTipHasClose = 0x1;
UserWord UiCtlHintProc(const FrameMsg& msg, void* data, void* result);
enum UiHintFlags : uint32_t { kUiHintHasClose = 0x1, kUiHintIsUrgent = 0x2, kUiHintIsCalm = 0x4 };
UserWord UiCtlImageBorderProc(const FrameMsg& msg, void* data, void* result);
enum UiBorderFlags : uint32_t {
    kUiBorderLiesAbove = 0x1,  // the picture, and takes no room
    kUiBorderIsHover = 0x2,
    kUiBorderIsBright = 0x4,
    kUiBorderGlows = 0x8,
    kUiBorderIsPlain = 0x10,
    kUiBorderIsFaint = 0x20,
};
UserWord UiCtlTitleTextProc(const FrameMsg& msg, void* data, void* result);   // a text on a band, on CtlTextProc
UserWord UiCtlHoverFrameProc(const FrameMsg& msg, void* data, void* result);  // dim until the mouse is over it
