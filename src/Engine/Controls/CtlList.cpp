#include "Engine/Controls/CtlList.h"

#include "Engine/Controls/CtlListBox.h"
#include "Engine/Frame/FrKey.h"

UserWord CtlListProc(const FrameMsg& msg, void* data, void* result) {
    auto self = [&]() -> CtlListBox& { return CtlInstance<CtlListBox>(msg); };
    switch (msg.code) {
        case kFrQueryBase: CtlSetBase(data, CtlDefProc); break;
        case kFrCreate:
            CtlInstanceCreate<CtlListBox>(msg, msg.frame, msg.style);
            self().SetUp(CtlCreateParam<const CtlListColumns*>(data));
            break;
        case kFrCreated: self().OnCreated(); break;
        case kFrDetached: CtlInstanceDelete<CtlListBox>(msg); break;
        case kFrPaint: self().Draw(FrameData<FrPaint>(data)); break;
        case kFrArrange: self().Arrange(FrameData<FrArrange>(data).ClientSize()); break;
        case kFrMeasure: CtlMeasure(data, self()); break;
        case kFrFontChanged: self().Refresh(); break;
        case kFrTextReady: self().OnText(FrameData<FrTextReady>(data)); break;
        case kFrLanguageChanged: self().OnLanguage(); break;
        case kFrChildNotify: {
            const auto& notify = FrameData<FrNotify>(data);
            if (notify.childId == CtlListBox::kBar && notify.code >= kFrFirstOwnNotify) self().OnBar(notify);
            break;
        }

        case kFrKeyDown: self().OnKey(FrameData<FrameKeyMsg>(data).code); break;
        case kFrMouseDown: self().OnMouseDown(FrameData<FrameMouseMsg>(data)); break;
        case kFrMouseMove: self().OnMouseMove(FrameData<FrameMouseMsg>(data)); break;
        case kFrMouseUp: self().OnMouseUp(FrameData<FrameMouseMsg>(data)); break;
        case kFrMouseWheel: self().OnWheel(FrameData<FrameMouseMsg>(data).WheelTurn()); break;
        case kFrMouseOver:
            if (!data) self().OnMouseLeave();
            break;
        case kFrDragEnd: self().OnDrag(kCtlListDragEnd, FrameData<FrameDragMsg>(data)); break;
        case kFrDragMove: self().OnDrag(kCtlListDragMove, FrameData<FrameDragMsg>(data)); break;
        case kFrDrop: self().OnDrag(kCtlListDrop, FrameData<FrameDragMsg>(data)); break;
        case kFrQueryDrop: self().OnDrag(kCtlListQueryDrop, FrameData<FrameDragMsg>(data)); break;

        case CtlListAddRow: self().Add(CtlListAddRow.Read(data)); break;
        case CtlListClear: self().Clear(); break;
        case CtlListDeleteRow: self().Delete(CtlListDeleteRow.Read(data)); break;
        case CtlListRedraw: self().Refresh(); break;
        case CtlListFindRow: CtlListFindRow.Answer(result) = self().Find(CtlListFindRow.Read(data)); break;
        case CtlListHitTest: CtlListHitTest.Answer(result) = self().HitTest(CtlListHitTest.Read(data)); break;
        case CtlListGetCell: CtlListGetCell.Answer(result) = self().Get(CtlListGetCell.Read(data)); break;
        case CtlListGetRowCount: CtlListGetRowCount.Answer(result) = self().Count(); break;
        case CtlListGetFirstRow: CtlListGetFirstRow.Answer(result) = self().FirstVisible(); break;
        case CtlListGetSelectedRow: CtlListGetSelectedRow.Answer(result) = self().Selected(); break;
        case CtlListRelease: self().NotifyMouseUp(kCtlListReleased, CtlListRelease.Read(data)); break;
        case CtlListReleaseRight: self().NotifyMouseUp(kCtlListRightReleased, CtlListReleaseRight.Read(data)); break;
        case CtlListMoveRow: self().Move(CtlListMoveRow.Read(data)); break;
        case CtlListSetImages: self().SetImages(CtlListSetImages.Read(data)); break;
        case CtlListSetCell: self().Set(CtlListSetCell.Read(data)); break;
        case CtlListSetFirstRow: self().ScrollTo(CtlListSetFirstRow.Read(data)); break;
        case CtlListPushBarSkin:
            FrameHandlerPush(FrameGetChild(msg.frame, CtlListBox::kBar), CtlListPushBarSkin.Read(data), 0);
            break;
        case CtlListSelectRow: self().Select(CtlListSelectRow.Read(data)); break;

        case CtlListDrawText:
        case CtlListDrawDisabledText:
        case CtlListDrawSelectedText:
            // Other texts keep their own colour (0), even selected ones, which only skins draw differently.
            self().DrawText(CtlListDrawText.Read(data), msg.code == CtlListDrawDisabledText ? CtlGrey(128) : 0);
            break;
    }
    return FrameDefaultProc(msg, data, result);
}
