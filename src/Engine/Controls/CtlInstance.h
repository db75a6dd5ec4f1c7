// Helpers for writing controls: the instance that a procedure keeps for each of its frames, decoded texts, and plain
// surfaces.
#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "Base/rtl/Assign.h"
#include "Base/rtl/Str.h"
#include "Engine/Controls/CtlApi.h"
#include "Engine/Frame/FrText.h"

// An instance is created in kFrCreate and deleted in kFrDetached. After a notification to the parent, the frame may
// be gone. The instance then lives until the outermost message has returned, so clean-up that needs the frame belongs
// in OnDetached, not in the destructor.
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

// Answers kFrQueryBase.
inline void CtlSetBase(void* data, FrameProc base) { *FrameData<FrBaseQuery>(data).base = base; }

// Answers kFrMeasure with the size that the control wants, given the space on offer.
template <class Control>
void CtlMeasure(void* data, const Control& control) {
    const auto& offered = FrameData<FrMeasure>(data);
    *offered.wanted = control.Measure(offered.Available());
}

// Notifies the parent, which may destroy the frame. Does nothing if the frame no longer exists.
void CtlNotify(HFrame frame, uint32_t code, UserWord data = 0);

// Redraws the frame, and has its size measured again.
void CtlRefresh(HFrame frame);

// A control's text: either a coded string, which is decoded again when the language changes, or a plain text, which is
// shown as it is. The controls' messages call a plain text "base text".
class CtlTextStore {
public:
    // For controls with a single text. Their procedures pass on these messages: kFrCreate, whose creation parameter is
    // the text, kFrFontChanged, kFrTextReady and kFrLanguageChanged. Once the text is decoded, this notifies the parent
    // with the code `arrivedNotify`, unless it is 0. The data is FrLanguage::isPreview after a change of language,
    // otherwise 0.
    void OnMessage(const FrameMsg& msg, void* data, uint32_t arrivedNotify = 0);

    // Sets a coded string. kFrTextReady may arrive before this returns. If a frame has several texts, each needs its
    // own `requestId`.
    void Set(HFrame frame, CodedString text, uint32_t requestId = 0);
    void SetPlain(std::u16string_view text);
    void Clear();
    // Shows another text until the coded string is decoded again.
    void ReplaceShown(std::u16string text) { m_shown = std::move(text); }

    // Stores a text that was decoded. Returns false if the text is outdated, because another one has been requested
    // since.
    bool OnReady(const FrTextReady& ready);
    void DecodeAgain(HFrame frame, uint32_t requestId = 0);

    bool IsReady() const { return m_state == kDecoded || m_state == kPlain; }
    bool IsPlain() const { return m_state == kPlain; }
    bool IsUnset() const { return m_state == kUnset; }
    const std::u16string& Shown() const { return m_shown; }  // empty until the text is decoded
    const std::u16string& Source() const { return IsPlain() ? m_shown : m_coded; }

private:
    void Request(HFrame frame, uint32_t requestId);

    enum State { kUnset, kRequested, kDecoded, kPlain };
    State m_state = kUnset;
    uint32_t m_requestId = 0;
    std::u16string m_coded, m_shown;
};

// Formats a text, and cuts it off after 63 characters.
template <class... Args>
std::u16string CtlFormatShort(const char16_t* format, const Args&... args) {
    char16_t text[64];
    StrPrintfW(text, std::size(text), format, args...);
    return text;
}

// Returns the letter that a key stands for in shortcuts. Key codes are positions on a US keyboard, but shortcuts use
// the letter that the user's layout has there, if it is a Latin one.
char16_t CtlShortcutLetter(uint32_t key);

// A text whose tint can change without laying the text out again.
class CtlTintedText {
public:
    CtlTintedText() = default;
    CtlTintedText(const CtlTintedText&) = delete;
    ~CtlTintedText() { CloseModels(); }
    void Draw(HFrame frame, const FrText& text);
    void SetTint(GrArgb tint);

private:
    void CloseModels();
    static constexpr GrArgb kNoTint = 0xFFFFFFFF;
    GrArgb m_tint = kNoTint;
    std::vector<HGrModel> m_models;
};

// CtlAddSolid adds a surface of one colour. CtlDrawSolid answers kFrDrawElement with one.
HGrModel CtlAddSolid(HFrame frame, const FrRect& rect, GrArgb color, uint32_t layer);
void CtlDrawSolid(HFrame frame, const FrDrawElement& part, GrArgb color);
constexpr GrArgb kCtlLinkColor = 0xFF64BEEB, kCtlLinkHoverColor = 0xFF78D2FF;
constexpr GrArgb CtlGrey(uint32_t level) { return 0xFF000000 | level * 0x010101; }
