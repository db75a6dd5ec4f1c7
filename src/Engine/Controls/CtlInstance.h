// For those who write controls: what a procedure keeps for each of its frames, texts on their way through the decoder,
// plain surfaces.
#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "Base/rtl/Str.h"
#include "Engine/Controls/CtlApi.h"
#include "Engine/Frame/FrText.h"

// Made in kFrAttached, given up in kFrDetached. Whoever notifies the parent may find the frame gone afterwards; the
// instance stays until the outermost message has returned, so what needs the frame belongs into its OnDetached.
template <class T>
T& CtlInstance(const FrameMsg& msg) {
    EdCheck(*msg.user);
    return *reinterpret_cast<T*>(*msg.user);
}
template <class T, class... Args>
T& CtlInstanceCreate(const FrameMsg& msg, Args&&... args) {
    EdCheck(!*msg.user);
    T* instance = new T(std::forward<Args>(args)...);
    *msg.user = reinterpret_cast<UserWord>(instance);
    return *instance;
}
template <class T>
void CtlInstanceDelete(const FrameMsg& msg) {
    if constexpr (requires(T instance) { instance.OnDetached(); }) CtlInstance<T>(msg).OnDetached();
    FrameDeleteAfterMessages(&CtlInstance<T>(msg), [](void* instance) { delete static_cast<T*>(instance); });
    *msg.user = 0;
}

template <class T>
T CtlCreateParam(void* data) {
    return reinterpret_cast<T>(FrameData<UserWord>(data));
}

// The answer to kFrQueryBase.
inline void CtlSetBase(void* data, FrameProc base) { *FrameData<FrBaseQuery>(data).base = base; }

// The answer to kFrMeasure: what the control wants of the space that there is.
template <class Control>
void CtlMeasure(void* data, const Control& control) {
    const auto& offered = FrameData<FrMeasure>(data);
    *offered.wanted = control.Measure(offered.Size());
}

// True: it was another value.
template <class T>
bool CtlAssign(T& to, const T& value) {
    return std::exchange(to, value) != value;
}

// False: the frame has gone.
bool CtlNotify(HFrame frame, uint32_t code, UserWord data = 0);

// It looks different, and may want another size.
void CtlChanged(HFrame frame);

// A control's text: a coded string, which is decoded again when the language changes, or one that is shown as it is.
class CtlTextStore {
public:
    // For controls with a single text, whose procedures hand on kFrAttached, with the text as its parameter, and
    // kFrFontChanged, kFrTextReady and kFrLanguageChanged. The parent hears of `arrived`; 0: of nothing.
    void OnMessage(const FrameMsg& msg, void* data, uint32_t arrived = 0);

    // The frame may get its text, and all that follows, before this returns. Each text of a frame needs its own item.
    void Set(HFrame frame, CodedString text, uint32_t item = 0);
    void SetBase(std::u16string_view text);
    void Clear();
    void Replace(std::u16string text) { m_shown = std::move(text); }  // until it is decoded again

    // True: the text is there. False: it was one that nobody waits for any more.
    bool OnReady(const FrTextReady& ready);
    void OnLanguage(HFrame frame, uint32_t item);

    bool IsShown() const { return m_state == kShown || m_state == kBase; }
    bool IsBase() const { return m_state == kBase; }
    bool IsEmpty() const { return m_state == kEmpty; }
    const std::u16string& Shown() const { return m_shown; }  // empty while it isn't there
    const std::u16string& Source() const { return IsBase() ? m_shown : m_coded; }

private:
    void Request(HFrame frame, uint32_t item);

    enum State { kEmpty, kRequested, kShown, kBase };
    State m_state = kEmpty;
    uint32_t m_item = 0;
    std::u16string m_coded, m_shown;
};

// For numbers.
template <class... Args>
std::u16string CtlFormat(const char16_t* format, const Args&... args) {
    char16_t text[64];
    StrPrintfW(text, std::size(text), format, args...);
    return text;
}

// Key codes are places on a keyboard. Shortcuts go by what is printed there, as long as that is Latin.
char16_t CtlKeyLetter(uint32_t key);

// Letters that can be coloured without being laid out anew.
class CtlTintedText {
public:
    CtlTintedText() = default;
    CtlTintedText(const CtlTintedText&) = delete;
    ~CtlTintedText() { Drop(); }
    void Draw(HFrame frame, const FrText& text);
    void SetTint(GrArgb tint);

private:
    void Drop();
    static constexpr GrArgb kNoTint = 0xFFFFFFFF;
    GrArgb m_tint = kNoTint;
    std::vector<HGrModel> m_models;
};

// A surface of one colour; the second, as the answer to kFrPaintPart.
HGrModel CtlAddSolid(HFrame frame, const FrRect& rect, GrArgb color, uint32_t layer);
void CtlPaintSolid(HFrame frame, const FrPaintPart& part, GrArgb color);
constexpr GrArgb CtlGrey(uint32_t level) { return 0xFF000000 | level * 0x010101; }
