// The base of the game's windows: a class whose functions are called for a frame's messages.
//
//     class Greeting : public UiWindow {
//         void OnCreate(UserWord) override { FrameCreate(Frame(), 0, kText, CtlTextProc, UserWord(TextEncodeId(8))); }
//     };
//     FrameCreate(parent, 0, 7, UiWindowProc<Greeting>);
//
// After the window, the frame's lower procedures get the message, too. The object is created with its frame. It gets no
// messages after OnDestroy, but lives until the outermost message has returned. So a function may destroy its own frame
// and continue, as long as it checks IsAlive before it uses the frame again.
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

    // Chooses the procedure that the window is based on, and may change the frame's style. Derived classes hide this
    // function with their own. It is static, because there is no object yet.
    static void ChooseBaseAndStyle(FrBaseQuery&) {}
    // Load and release what all windows of a class share. LoadShared is called before the first window is created,
    // ReleaseShared when all windows are gone.
    static void LoadShared() {}
    static void ReleaseShared() {}

    HFrame Frame() const { return m_frame; }
    bool IsAlive() const { return m_isAlive; }
    HFrame Get(int32_t id) const { return FrameGetChild(m_frame, id); }  // returns 0 if there is no such child
    // Destroys the child if it exists.
    void DestroyChild(int32_t id) const {
        if (HFrame child = FrameGetChild(m_frame, id)) FrameDestroy(child);
    }
    float LineHeight() const { return FrameGetFontHeight(m_frame); }
    // Arranges the children again. The window may get a different size, too.
    void Rearrange() const {
        FrameInvalidate(m_frame);
        FrameInvalidateLayout(m_frame);
    }

    // Calls a function, which may be a member of the window, each time this notice of the game arrives (FrNotice.h).
    template <class Notice, class Function>
    void Listen(Notice notice, Function function) {
        m_listener.Listen(notice, function);
    }
    template <class Notice, class Window, class... Records>
    void Listen(Notice notice, void (Window::*function)(Records...)) {
        Listen(notice, [this, function](Records... records) { (static_cast<Window*>(this)->*function)(records...); });
    }
    template <class Notice>
    void StopListening(Notice notice) {
        m_listener.Forget(notice);
    }

    virtual void OnCreate(UserWord /*createParam*/) {}
    virtual void OnCreated() {}  // all procedures are in place, and the parent has been notified
    virtual void OnDestroy() {}
    // The window's own messages, from kFrFirstOwnCode on. Return true to keep a message from the frame's lower
    // procedures.
    virtual bool OnMessage(uint32_t /*code*/, void* /*data*/, void* /*result*/) { return false; }

    virtual void OnUpdate(const FrUpdate&) {}  // once per step, after the input
    virtual void OnTick(const FrUpdate&) {}    // once per step, before the input
    virtual void OnPreDraw(float /*seconds*/) {}
    virtual void OnRender(const FrRender&) {}
    virtual void OnAfterDraw() {}
    virtual void OnScreenChanged() {}
    virtual void OnPaint(const FrPaint&) {}
    virtual void OnDrawElement(const FrDrawElement&) {}

    virtual void OnShow(bool /*isShown*/) {}
    virtual void OnEnable(bool /*isEnabled*/) {}
    virtual void OnActivate(bool /*isActive*/) {}
    virtual void OnAlphaChanged(float /*alpha*/) {}
    virtual void OnFontChanged() {}
    virtual void OnMoveStartOrEnd(bool /*hasEnded*/) {}  // the player begins or ends moving the window
    virtual void OnSizeStartOrEnd(bool /*hasEnded*/) {}
    virtual void OnFocus(bool /*hasFocus*/) {}
    virtual void OnCloseRequest(uint32_t& /*isRefused*/) {}
    virtual void OnGetInsets(FrInsets&) {}
    virtual void OnLayout(const FrPlaced&) {}    // the window itself has been placed
    virtual void OnArrange(const FrArrange&) {}  // places the children
    virtual void OnMeasure(const FrMeasure&) {}

    virtual void OnChildNotify(const FrNotify&) {}
    // Called when the window itself notifies its parent, before the parent gets the notification. If `isTaken` is set,
    // the parent doesn't get it.
    virtual void OnNotify(const FrNotify&, uint32_t& /*isTaken*/) {}
    virtual void OnPostedMessage(const FrPosted&) {}
    virtual void OnTextReady(const FrTextReady&) {}
    virtual void OnTimer(const FrTimer&) {}
    virtual void OnLanguageChanged(const FrLanguage&) {}

    virtual void OnCharacter(const FrameKeyMsg&) {}
    virtual void OnKeyDown(const FrameKeyMsg&) {}
    virtual void OnKeyUp(const FrameKeyMsg&) {}
    virtual void OnKeyBindingsChanged() {}
    virtual void OnMouseDown(const FrameMouseMsg&) {}
    virtual void OnMouseMove(const FrameMouseMsg&) {}
    virtual void OnMouseUp(const FrameMouseMsg&) {}
    virtual void OnMouseWheel(const FrameMouseMsg&) {}
    virtual void OnMouseLook(const FrameMouseMsg&) {}
    virtual void OnMouseOver(bool /*isOver*/) {}
    virtual void OnHoveredFrameChanged(const FrChange&) {}
    virtual void OnPartChanged(const FrPartStateChanged&) {}
    // If these return true, the frame's lower procedures aren't asked. TryAnswerDropQuery accepts a drop by setting
    // `*result` of the message.
    virtual bool TryAnswerHitTest(const FrHitTest&) { return false; }
    virtual bool TryAnswerHitTestOuter(const FrHitTest&) { return false; }
    virtual bool TryAnswerDropQuery(const FrameDragMsg&) { return false; }
    virtual void OnDropOver(bool /*isOver*/) {}
    virtual void OnDrop(const FrameDragMsg&) {}
    // The pointer has moved during a drag that began in this window, or that drag has ended.
    virtual void OnOwnDragMove(const FrameDragMsg&) {}
    virtual void OnOwnDragEnd(const FrameDragMsg&) {}

private:
    template <class Window>
    friend UserWord UiWindowProc(const FrameMsg& msg, void* data, void* result);
    friend bool UiWindowIntercepts(UiWindow& window, uint32_t code, void* data, void* result);
    HFrame m_frame = 0;
    bool m_isAlive = true;
    NoticeListener m_listener;
};

std::vector<HFrame> UiGetChildren(HFrame parent);  // all children, in the order of FrameEnumChild
// For OnLayout: returns the position of the frame's centre, in fractions of the screen from its lower left.
Vec2 UiGetMiddleInScreenFractions(HFrame frame, const FrPlaced& placed);

// Calls the window's function for a message. Returns true if the frame's lower procedures mustn't get the message.
bool UiWindowIntercepts(UiWindow& window, uint32_t code, void* data, void* result);

template <class Window>
UserWord UiWindowProc(const FrameMsg& msg, void* data, void* result) {
    if (msg.code == kFrQueryBase) {
        Window::ChooseBaseAndStyle(FrameData<FrBaseQuery>(data));
    } else if (msg.code == kFrClassFirst) {
        Window::LoadShared();
    } else if (msg.code == kFrClassLast) {
        Window::ReleaseShared();
    } else {
        if (msg.code == kFrCreate) CtlInstanceCreate<Window>(msg).m_frame = msg.frame;
        if (*msg.user && UiWindowIntercepts(CtlInstance<Window>(msg), msg.code, data, result)) return 0;
        if (msg.code == kFrDetached) CtlInstanceDelete<Window>(msg);
    }
    return FrameDefaultProc(msg, data, result);
}
