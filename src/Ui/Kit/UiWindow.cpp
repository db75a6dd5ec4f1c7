#include "Ui/Kit/UiWindow.h"

bool UiWindowIntercepts(UiWindow& window, uint32_t code, void* data, void* result) {
    // Where a function gets a bool, `data` is that value itself, not a pointer to it.
    switch (code) {
        case kFrDrawElement: window.OnDrawElement(FrameData<FrDrawElement>(data)); break;
        case kFrCharacter: window.OnCharacter(FrameData<FrameKeyMsg>(data)); break;
        case kFrQueryClose: window.OnCloseRequest(FrameData<uint32_t>(result)); break;
        case kFrPaint: window.OnPaint(FrameData<FrPaint>(data)); break;
        case kFrCreate: window.OnCreate(FrameData<UserWord>(data)); break;
        case kFrCreated: window.OnCreated(); break;
        case kFrDetached:
            window.m_listener.ForgetAll();
            window.OnDestroy();
            window.m_isAlive = false;
            break;
        case kFrActivated: window.OnActivate(data); break;
        case kFrAlphaChanged: window.OnAlphaChanged(FrameData<float>(data)); break;
        case kFrFontChanged: window.OnFontChanged(); break;
        case kFrMoveStart:
        case kFrMoveEnd: window.OnMoveStartOrEnd(code == kFrMoveEnd); break;
        case kFrSizeStart:
        case kFrSizeEnd: window.OnSizeStartOrEnd(code == kFrSizeEnd); break;
        case kFrEnabledChanged: window.OnEnable(data); break;
        case kFrFocusChanged: window.OnFocus(data); break;
        case kFrQueryInsets: window.OnGetInsets(FrameData<FrInsets>(result)); break;
        case kFrKeyDown: window.OnKeyDown(FrameData<FrameKeyMsg>(data)); break;
        case kFrKeyUp: window.OnKeyUp(FrameData<FrameKeyMsg>(data)); break;
        case kFrMouseDown: window.OnMouseDown(FrameData<FrameMouseMsg>(data)); break;
        case kFrMouseOver: window.OnMouseOver(data); break;
        case kFrMouseMove: window.OnMouseMove(FrameData<FrameMouseMsg>(data)); break;
        case kFrMouseUp: window.OnMouseUp(FrameData<FrameMouseMsg>(data)); break;
        case kFrMouseWheel: window.OnMouseWheel(FrameData<FrameMouseMsg>(data)); break;
        case kFrMouseLook: window.OnMouseLook(FrameData<FrameMouseMsg>(data)); break;
        case kFrMouseOverChanged: window.OnHoveredFrameChanged(FrameData<FrChange>(data)); break;
        case kFrPartChanged: window.OnPartChanged(FrameData<FrPartStateChanged>(data)); break;
        case kFrHitTest: return window.TryAnswerHitTest(FrameData<FrHitTest>(data));
        case kFrHitTestOuter: return window.TryAnswerHitTestOuter(FrameData<FrHitTest>(data));
        case kFrQueryDrop: return window.TryAnswerDropQuery(FrameData<FrameDragMsg>(data));
        case kFrDropOver: window.OnDropOver(data); break;
        case kFrDrop: window.OnDrop(FrameData<FrameDragMsg>(data)); break;
        case kFrDragMove: window.OnOwnDragMove(FrameData<FrameDragMsg>(data)); break;
        case kFrDragEnd: window.OnOwnDragEnd(FrameData<FrameDragMsg>(data)); break;
        case kFrChildNotify: window.OnChildNotify(FrameData<FrNotify>(data)); break;
        case kFrNotify: window.OnNotify(FrameData<FrNotify>(data), FrameData<uint32_t>(result)); break;
        case kFrPlaced: window.OnLayout(FrameData<FrPlaced>(data)); break;
        case kFrRender: window.OnRender(FrameData<FrRender>(data)); break;
        case kFrShownChanged: window.OnShow(data); break;
        case kFrArrange: window.OnArrange(FrameData<FrArrange>(data)); break;
        case kFrMeasure: window.OnMeasure(FrameData<FrMeasure>(data)); break;
        case kFrTextReady: window.OnTextReady(FrameData<FrTextReady>(data)); break;
        case kFrTimer: window.OnTimer(FrameData<FrTimer>(data)); break;
        case kFrUpdate: window.OnUpdate(FrameData<FrUpdate>(data)); break;
        case kFrTick: window.OnTick(FrameData<FrUpdate>(data)); break;
        case kFrKeysChanged: window.OnKeyBindingsChanged(); break;
        case kFrLanguageChanged: window.OnLanguageChanged(FrameData<FrLanguage>(data)); break;
        case kFrPosted: window.OnPostedMessage(FrameData<FrPosted>(data)); break;
        case kFrPreDraw: window.OnPreDraw(FrameData<float>(data)); break;
        case kFrAfterDraw: window.OnAfterDraw(); break;
        case kFrScreenChanged: window.OnScreenChanged(); break;
        default: return code >= kFrFirstOwnCode && window.OnMessage(code, data, result);
    }
    return false;
}

std::vector<HFrame> UiGetChildren(HFrame parent) {
    std::vector<HFrame> children;
    for (HFrame child = FrameEnumChild(parent, FrEnum::kFirst); child;
         child = FrameEnumChild(parent, FrEnum::kNext, child))
        children.push_back(child);
    return children;
}

Vec2 UiGetMiddleInScreenFractions(HFrame frame, const FrPlaced& placed) {
    Vec2 middle = {placed.x + placed.width / 2, placed.y + placed.height / 2};
    if (const HFrame parent = FrameGetParent(frame)) middle = FrameMapPoint(parent, middle, kFrRoot);
    const Vec2 screen = FrameGetPlacement(kFrRoot).size;
    return {middle.x / screen.x, middle.y / screen.y};
}
