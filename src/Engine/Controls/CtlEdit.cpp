#include "Engine/Controls/CtlEdit.h"

#include "Engine/Controls/CtlEditMultiLine.h"
#include "Engine/Controls/CtlIme.h"
#include "Engine/Controls/CtlScroll.h"

namespace {

void CheckStyle(uint32_t style) {
    EdCheck(!(style & kCtlEditComposes && style & kCtlEditIsPassword));
    if (style & kCtlEditSingleBlanks)
        EdCheck(style & (kCtlEditLetters | kCtlEditDigits) && !(style & kCtlEditRefusesBlanks));
}

}  // namespace

UserWord CtlEditProc(const FrameMsg& msg, void* data, void* result) {
    auto self = [&]() -> CtlEditBox& { return CtlInstance<CtlEditBox>(msg); };
    switch (msg.code) {
        case kFrDrawElement: self().DrawElement(FrameData<FrDrawElement>(data)); return 0;
        case kFrQueryBase: {
            uint32_t& style = *FrameData<FrBaseQuery>(data).style;
            CheckStyle(style);
            style |= kCtlTakesFocus;
            CtlSetBase(data, CtlDefProc);
            break;
        }
        case kFrCreate:
            if (msg.style & kCtlEditHasLines)
                CtlInstanceCreate<CtlEditMultiLine>(msg, msg.frame, msg.style);
            else
                CtlInstanceCreate<CtlEditBox>(msg, msg.frame, msg.style);
            break;
        case kFrCreated: self().OnCreated(); break;
        case kFrDetached: CtlInstanceDelete<CtlEditBox>(msg); break;  // also deletes a CtlEditMultiLine
        case kFrPaint: self().Draw(FrameData<FrPaint>(data)); break;
        case kFrQueryInsets: FrameData<FrInsets>(result) = {4, 4, 4, 4}; break;
        case kFrArrange: self().OnArrange(FrameData<FrArrange>(data)); break;
        case kFrMeasure: CtlMeasure(data, self()); break;
        case kFrFontChanged:
        case kFrTextReady:
        case kFrLanguageChanged: self().ForwardToHint(msg, data); break;
        case kFrChildNotify: self().OnNotify(FrameData<FrNotify>(data)); break;

        case kFrCharacter: self().OnChar(char16_t(FrameData<FrameKeyMsg>(data).code)); break;  // a typed character
        case kFrKeyDown: self().OnKey(FrameData<FrameKeyMsg>(data)); break;
        case kFrFocusChanged: self().OnFocus(data); break;
        case kFrMouseDown: self().OnMouseDown(FrameData<FrameMouseMsg>(data)); break;
        case kFrMouseMove: self().OnMouseMove(FrameData<FrameMouseMsg>(data)); break;
        case kFrMouseWheel: self().OnWheel(FrameData<FrameMouseMsg>(data)); break;

        case kFrImeState: self().OnImeState(FrameData<EvtImeState>(data)); break;
        case kFrImeSelection: self().OnImeSelection(FrameData<EvtImeSelection>(data)); break;
        case kFrComposition: self().OnComposition(FrameData<EvtComposition>(data)); break;
        case kFrCandidatesOpened:
        case kFrCandidatesChanged:
        case kFrCandidatesClosed:
        case kFrReadingChanged:
        case kFrReadingClosed: self().OnImeWindowMessage(msg.code, data); break;

        case CtlEditGetReadOnly: CtlEditGetReadOnly.Answer(result) = self().IsReadOnly(); break;
        case CtlEditGetText: CtlEditGetText.Answer(result) = self().Text().WithoutSpareBlank(); break;
        case CtlEditGetTextLength:
            CtlEditGetTextLength.Answer(result) = uint32_t(self().Text().WithoutSpareBlank().size());
            break;
        case CtlEditSetCharMarks: self().SetCharMarks(CtlEditSetCharMarks.Read(data)); break;
        case CtlEditSetMaxCount: self().SetMaxCount(CtlEditSetMaxCount.Read(data)); break;
        case CtlEditSetReadOnly: self().SetReadOnly(CtlEditSetReadOnly.Read(data)); break;
        case CtlEditSetHint: self().SetHint(CtlEditSetHint.Read(data)); break;
        case CtlEditSetSelection: self().Select(CtlEditSetSelection.Read(data)); break;
        case CtlEditSetText: self().SetText(CtlEditSetText.Read(data)); break;
        case CtlEditIsComposing: CtlEditIsComposing.Answer(result) = self().Text().IsComposing(); break;
        case CtlEditDrawText: FrameContentAddText(msg.frame, CtlEditDrawText.Read(data)); break;
        case CtlEditGetWindows: {
            CtlEditWindows& windows = CtlEditGetWindows.Answer(result);
            const bool hasSkinAnswered = windows.scrollBar;  // every answer has a scroll bar
            if (!hasSkinAnswered) windows = {CtlImeCandProc, CtlImeReadingProc, CtlScrollProc};
            break;
        }
    }
    return FrameDefaultProc(msg, data, result);
}
