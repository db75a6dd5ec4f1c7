// The part of CtlEditBox that deals with input methods.

#include <algorithm>

#include "Engine/Controls/CtlEditBox.h"
#include "Engine/Controls/CtlIme.h"

namespace {

constexpr int32_t kCandidates = 1, kReading = 2;  // ids of children, beside kCapsLockHint and the scroll bar
constexpr uint32_t kBoxComposes = 5;              // a value of EvtImeState::flags beside those of ImeLanguage

void DestroyWindow(HFrame box, int32_t id) {
    if (HFrame window = FrameGetChild(box, id)) FrameDestroy(window);
}

}  // namespace

void CtlEditBox::TurnImeOn() {
    m_isImeOn = true;
    ImeEnable();
    EvtOsSetImeState({.value = m_ime.status, .flags = kBoxComposes});
}

// Drops text that is still being composed.
void CtlEditBox::TurnImeOff() {
    m_text.CancelComposition();
    m_runs.clear();
    ImeCancelComposition();
    for (int32_t window : {kCandidates, kReading}) DestroyWindow(m_frame, window);
    ImeDisable();
    EvtOsSetImeState({.value = m_ime.status});
    m_ime.language = 0;
    m_isImeOn = false;
}

void CtlEditBox::CompleteComposition() {
    if (!m_text.IsComposing()) return;
    m_text.CompleteComposition();
    m_runs.clear();
    ImeCompleteComposition();
    SendTextToIme();
}

void CtlEditBox::SendTextToIme() const {
    if (!m_isImeOn) return;
    ImeSetText(m_text.Get());
    const uint32_t start = m_text.Caret(), end = m_text.Anchor();  // in either order
    ImeSetSelection(m_text.Caret(), start, end);
}

void CtlEditBox::OnImeState(const EvtImeState& state) {
    if (!m_isImeOn) return;
    const CtlEditIndicatorState before = std::exchange(m_ime, {.language = state.flags, .status = state.value});
    if (before.language != m_ime.language || before.status != m_ime.status) CtlRefresh(m_frame);
}

void CtlEditBox::OnImeSelection(const EvtImeSelection& selection) {
    if (!m_isImeOn) return;
    const uint32_t caret = selection.caret;
    const uint32_t anchor = selection.end == caret ? selection.start : selection.end;
    m_text.Select(caret, anchor);
    CtlRefresh(m_frame);
}

void CtlEditBox::OnComposition(const EvtComposition& composition) {
    if (!m_isImeOn || m_isReadOnly || !m_ime.language) return;
    const std::u16string text = composition.Text();
    const bool wasComposing = m_text.IsComposing();
    // Ignore an input method that only confirms the text that the box has already.
    if (!wasComposing && !composition.isComposing && text == m_text.Get()) return;
    m_isComposingSyllable = composition.isSingleCharacter;
    m_runs.assign(composition.Runs(), composition.Runs() + composition.runCount);
    m_text.SetFromIme(text, composition.start, composition.end, composition.isComposing);
    if (m_text.Get() != text) SendTextToIme();  // the box has left out a part
    ScrollToCaret();
    CtlRefresh(m_frame);
    CtlNotify(m_frame, kCtlEditChanged);
}

void CtlEditBox::OnImeWindowMessage(uint32_t code, void* data) {
    const bool isReading = code == kFrReadingChanged || code == kFrReadingClosed;
    const int32_t id = isReading ? kReading : kCandidates;
    if (code == kFrReadingClosed || code == kFrCandidatesClosed) return DestroyWindow(m_frame, id);
    HFrame window = FrameGetChild(m_frame, id);
    // The candidates have kFrCandidatesOpened, but a reading opens with its first change.
    if (!window && code != kFrCandidatesChanged) {
        const CtlEditWindows windows = CtlEditGetWindows(m_frame);
        if (FrameProc proc = isReading ? windows.reading : windows.candidates)
            window = FrameCreate(m_frame, kFloatingWindowStyle, id, proc);
    }
    if (window) FrameSend(window, kCtlImeUpdate, data);
}

void CtlEditBox::SetImeAnchor(Vec2 place) {
    m_imeAnchor = place;
    PlaceImeWindows();
}

// Places the input method's windows below the caret: first the one that shows how the text is read, then the candidates
// on its right. Also tells the desktop where the caret is, because the input method may open windows of its own.
void CtlEditBox::PlaceImeWindows() {
    if (!m_isImeOn) return;
    float x = m_imeAnchor.x;
    for (int32_t id : {kReading, kCandidates}) {
        const HFrame window = FrameGetChild(m_frame, id);
        if (!window) continue;
        const Vec2 size = FrameMeasure(window, m_size);
        x = std::max(0.0f, std::min(x, m_size.x - size.x));
        FrameSetRect(window, {x, m_imeAnchor.y - size.y}, size);
        x += size.x;
    }
    const Vec2 topLeft = FrameMapPoint(m_frame, {m_imeAnchor.x, m_size.y}, kFrRoot);
    const Vec2 bottomRight = FrameMapPoint(m_frame, {m_size.x, m_imeAnchor.y}, kFrRoot);
    const float pixel = FrameGetPixelSize();
    const auto height = float(EvtOsGetWindowSize().height);
    // Only the lower edge is rounded to the nearest pixel. The others are truncated.
    ImeSetCaretRect(int32_t(topLeft.x / pixel), int32_t(height - topLeft.y / pixel), int32_t(bottomRight.x / pixel),
                    MathRoundInt(height - bottomRight.y / pixel));
}
