#include "Ui/UiWindow.h"

bool UiWindowDispatch(UiWindow& window, uint32_t code, void* data, void* result) {
    switch (code) {
        case kFrPaintPart: window.OnDrawElement(FrameData<FrPaintPart>(data)); break;
        case kFrChar: window.OnHotkey(FrameData<FrameKeyMsg>(data)); break;
        case kFrQueryClose: window.OnCloseRequest(FrameData<uint32_t>(result)); break;
        case kFrBuildContent: window.OnPaint(FrameData<FrBuildContent>(data)); break;
        case kFrAttached: window.OnCreate(FrameData<UserWord>(data)); break;
        case kFrDetached: window.OnDestroy(); break;
        case kFrEnabledChanged: window.OnEnable(data); break;
        case kFrFocusChanged: window.OnFocus(data); break;
        case kFrQueryInsets: window.OnGetInsets(FrameData<FrInsets>(result)); break;
        case kFrKeyDown: window.OnKeyDown(FrameData<FrameKeyMsg>(data)); break;
        case kFrKeyUp: window.OnKeyUp(FrameData<FrameKeyMsg>(data)); break;
        case kFrMouseDown: window.OnMouseDown(FrameData<FrameMouseMsg>(data)); break;
        case kFrMouseOver: window.OnMouseOver(data); break;
        case kFrMouseMove: window.OnMouseMove(FrameData<FrameMouseMsg>(data)); break;
        case kFrMouseUp: window.OnMouseUp(FrameData<FrameMouseMsg>(data)); break;
        case kFrNotify: window.OnChildNotify(FrameData<FrNotify>(data)); break;
        case kFrNotifySelf: window.OnNotify(FrameData<FrNotify>(data), FrameData<uint32_t>(result)); break;
        case kFrPlaced: window.OnLayout(FrameData<FrPlaced>(data)); break;
        case kFrCustomDraw: window.OnRender(FrameData<FrCustomDraw>(data)); break;
        case kFrShownChanged: window.OnShow(data); break;
        case kFrArrange: window.OnArrange(FrameData<FrArrange>(data)); break;
        case kFrMeasure: window.OnMeasure(FrameData<FrMeasure>(data)); break;
        case kFrTextReady: window.OnTextReady(FrameData<FrTextReady>(data)); break;
        case kFrTimer: window.OnTimer(FrameData<FrTimer>(data)); break;
        case kFrUpdate: window.OnUpdate(FrameData<FrUpdate>(data)); break;
        case kFrFrameTime: window.OnTick(FrameData<FrUpdate>(data)); break;
        case kFrKeysChanged: window.OnKeyBindingsChanged(); break;
        case kFrLanguageChanged: window.OnLanguageChanged(FrameData<FrLanguage>(data)); break;
        case kFrPosted: window.OnPostedMessage(FrameData<FrPosted>(data)); break;
        case kFrDraw: window.OnPreDraw(FrameData<float>(data)); break;
        case kFrAfterDraw: window.OnAfterDraw(); break;
        case kFrScreenChanged: window.OnScreenChanged(); break;
        default: return code >= kFrFirstOwnCode && window.OnMessage(code, data, result);
    }
    return false;
}
