// How the game's windows are written: a class whose functions are called for a frame's messages.
//
//     class Greeting : public UiWindow {
//         void OnCreate(UserWord) override { FrameCreate(Frame(), 0, kText, CtlTextProc, UserWord(TextEncodeId(8))); }
//     };
//     FrameCreate(parent, 0, 7, UiWindowProc<Greeting>);
//
// After a window has seen a message, so do the procedures below it. Its object is made with the frame. It hears nothing
// after OnDestroy, but lives until the outermost message has returned: a function may destroy its own frame and go on,
// as long as it asks IsAlive before it uses the frame again.
#pragma once

#include "Engine/Controls/CtlInstance.h"
#include "Engine/Frame/FrContent.h"
#include "Engine/Frame/FrKey.h"
#include "Engine/Frame/FrLayout.h"
#include "Engine/Frame/FrMouse.h"

class UiWindow {
public:
    UiWindow() = default;
    UiWindow(const UiWindow&) = delete;
    virtual ~UiWindow() = default;

    // Without a window yet: the procedure that it stands on. Classes have their own.
    static void ChooseBase(FrBaseQuery&) {}
    // For what all windows of a class share: before the first is made, and when all frames are gone.
    static void OnFirstUse() {}
    static void OnLastUse() {}

    HFrame Frame() const { return m_frame; }
    bool IsAlive() const { return m_isAlive; }
    HFrame Get(int32_t id) const { return FrameGetChild(m_frame, id); }  // 0: there is no such child
    void DestroyChild(int32_t id) const {                                // if there is one
        if (HFrame child = FrameGetChild(m_frame, id)) FrameDestroy(child);
    }
    float LineHeight() const { return FrameGetFontHeight(m_frame); }
    // The children want other places, and the window perhaps another size.
    void Rearrange() const {
        FrameInvalidate(m_frame);
        FrameInvalidateLayout(m_frame);
    }

    // The game's notices (FrNotice.h), with a member function or any other.
    template <class Notice, class Function>
    void Listen(Notice notice, Function function) {
        m_listener.Listen(notice, function);
    }
    template <class Notice, class Window, class... Records>
    void Listen(Notice notice, void (Window::*function)(Records...)) {
        Listen(notice, [this, function](Records... records) { (static_cast<Window*>(this)->*function)(records...); });
    }
    template <class Notice>
    void Forget(Notice notice) {
        m_listener.Forget(notice);
    }

    virtual void OnCreate(UserWord /*createParam*/) {}
    virtual void OnCreated() {}  // all procedures are there, and the parent knows
    virtual void OnDestroy() {}
    // The window's own messages, from kFrFirstOwnCode on. True: it was for this class alone.
    virtual bool OnMessage(uint32_t /*code*/, void* /*data*/, void* /*result*/) { return false; }

    virtual void OnUpdate(const FrUpdate&) {}
    virtual void OnTick(const FrUpdate&) {}
    virtual void OnPreDraw(float /*seconds*/) {}
    virtual void OnRender(const FrCustomDraw&) {}
    virtual void OnAfterDraw() {}
    virtual void OnScreenChanged() {}
    virtual void OnPaint(const FrBuildContent&) {}
    virtual void OnDrawElement(const FrPaintPart&) {}

    virtual void OnShow(bool /*isShown*/) {}
    virtual void OnEnable(bool /*isEnabled*/) {}
    virtual void OnActivate(bool /*isActive*/) {}
    virtual void OnAlphaChanged(float /*alpha*/) {}
    virtual void OnFontChanged() {}
    virtual void OnMoved(bool /*hasEnded*/) {}  // by the player: when that begins, and when it ends
    virtual void OnSized(bool /*hasEnded*/) {}
    virtual void OnFocus(bool /*hasFocus*/) {}
    virtual void OnCloseRequest(uint32_t& /*isRefused*/) {}
    virtual void OnGetInsets(FrInsets&) {}
    virtual void OnLayout(const FrPlaced&) {}
    virtual void OnArrange(const FrArrange&) {}
    virtual void OnMeasure(const FrMeasure&) {}

    virtual void OnChildNotify(const FrNotify&) {}
    virtual void OnNotify(const FrNotify&, uint32_t& /*isTaken*/) {}
    virtual void OnPostedMessage(const FrPosted&) {}
    virtual void OnTextReady(const FrTextReady&) {}
    virtual void OnTimer(const FrTimer&) {}
    virtual void OnLanguageChanged(const FrLanguage&) {}

    virtual void OnHotkey(const FrameKeyMsg&) {}
    virtual void OnKeyDown(const FrameKeyMsg&) {}
    virtual void OnKeyUp(const FrameKeyMsg&) {}
    virtual void OnKeyBindingsChanged() {}
    virtual void OnMouseDown(const FrameMouseMsg&) {}
    virtual void OnMouseMove(const FrameMouseMsg&) {}
    virtual void OnMouseUp(const FrameMouseMsg&) {}
    virtual void OnMouseWheel(const FrameMouseMsg&) {}
    virtual void OnMouseLook(const FrameMouseMsg&) {}
    virtual void OnMouseOver(bool /*isOver*/) {}
    virtual void OnMouseOverChanged(const FrChange&) {}
    virtual void OnPartChanged(const FrPartChanged&) {}
    // True, for these three: the procedures below aren't asked.
    virtual bool OnHitTest(const FrHitTest&) { return false; }
    virtual bool OnHitTestOuter(const FrHitTest&) { return false; }
    virtual bool OnQueryDrop(const FrameDragMsg&) { return false; }  // it accepts by setting the result

    virtual void OnDropOver(bool /*isOver*/) {}
    virtual void OnDrop(const FrameDragMsg&) {}
    virtual void OnDragMove(const FrameDragMsg&) {}  // of what was picked up here
    virtual void OnDragEnd(const FrameDragMsg&) {}

private:
    template <class Window>
    friend UserWord UiWindowProc(const FrameMsg& msg, void* data, void* result);
    friend bool UiWindowDispatch(UiWindow& window, uint32_t code, void* data, void* result);
    HFrame m_frame = 0;
    bool m_isAlive = true;
    NoticeListener m_listener;
};

std::vector<HFrame> UiGetChildren(HFrame parent);  // in their order
// For OnLayout: where the frame's middle is, in fractions of the screen from its lower left.
Vec2 UiGetMiddleOnScreen(HFrame frame, const FrPlaced& placed);

// True: the procedures below don't get it.
bool UiWindowDispatch(UiWindow& window, uint32_t code, void* data, void* result);

template <class Window>
UserWord UiWindowProc(const FrameMsg& msg, void* data, void* result) {
    if (msg.code == kFrQueryBase) {
        Window::ChooseBase(FrameData<FrBaseQuery>(data));
    } else if (msg.code == kFrClassFirst) {
        Window::OnFirstUse();
    } else if (msg.code == kFrClassLast) {
        Window::OnLastUse();
    } else if (msg.user) {
        if (msg.code == kFrAttached) CtlInstanceCreate<Window>(msg).m_frame = msg.frame;
        if (*msg.user && UiWindowDispatch(CtlInstance<Window>(msg), msg.code, data, result)) return 0;
        if (msg.code == kFrDetached) CtlInstanceDelete<Window>(msg);
    }
    return FrameDefaultProc(msg, data, result);
}
