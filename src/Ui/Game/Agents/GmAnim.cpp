// GmAnimProc (GmAgentWindows.h): shows developers the animation that each agent plays.
#include "Engine/Controls/CtlFrameList.h"
#include "Engine/Controls/CtlView.h"
#include "Ui/Game/Agents/GmAgentWindows.h"
#include "Ui/Game/Common/GmParts.h"
#include "Ui/Widgets/UiSmall.h"

namespace {

struct Column {
    const char16_t* title;
    float start, width;  // fractions of the row's width
};
constexpr Column kColumns[] = {
    {u"Agent", 0, 0.085f}, {u"Name", 0.1f, 0.335f}, {u"Sequence", 0.45f, 0.16f}, {u"Animation", 0.625f, 0.39f}};

// One agent, or the table's header. Creation parameter: a RowKind.
enum RowKind : UserWord { kAgentRow, kHeaderRow };
class Row : public GmWindow {
    void OnCreate(UserWord kind) override {
        const bool isHeader = kind == kHeaderRow;
        int32_t id = 0;
        for (const Column& column : kColumns) {
            const HFrame cell = AddMarkup(id++, kUiStacked, isHeader ? TextEncodePlain(column.title) : nullptr);
            CtlTextMlSetColor(cell, isHeader ? 0xFF80FFFF : kUiCaption);
            CtlTextMlSetGlyphFlags(cell, kGrTextOutline);
        }
    }
    bool OnMessage(uint32_t code, void* data, void*) override {
        if (code != GmAnimShow) return false;
        const GmAnimRow row = GmAnimShow.Read(data);
        int32_t id = 0;
        for (CodedString text : {TextEncodeNumber(row.agent), row.name, row.sequence, row.animation})
            CtlTextMlSetText(Get(id++), text);
        return true;
    }
    void OnArrange(const FrArrange& arrange) override {
        int32_t id = 0;
        for (const Column& column : kColumns)
            FrameSetRect(Get(id++), {column.start * arrange.width, 0}, {column.width * arrange.width, arrange.height});
    }
    void OnMeasure(const FrMeasure& measure) override {
        float height = LineHeight();
        int32_t id = 0;
        for (const Column& column : kColumns)
            height = std::max(height, FrameMeasure(Get(id++), {column.width * measure.width, 0}).y);
        *measure.wanted = {measure.width, height};
    }
};

class Monitor : public GmWindow {
    enum Child : int32_t { kHeader, kRule, kList };

    void OnCreate(UserWord) override {
        FrameSetTitle(Frame(), TextEncodePlain(u"Animation Monitor"));
        FrameCreate(Frame(), kFrArrangedByParent, kHeader, UiWindowProc<Row>, kHeaderRow);
        FrameCreate(Frame(), kFrArrangedByParent, kRule, UiCtlSeparatorProc);
        const CtlViewChild rows = {0, CtlFrameListProc};
        FrameIgnoreMouse(
            FrameCreate(Frame(), kFrArrangedByParent | kCtlViewHasBarRight, kList, UiViewProc, UserWord(&rows)));
        FrameHandlerPush(Frame(), UiCtlDlgProc, kUiDlgHasClose | kUiDlgSizesWidth | kUiDlgSizesHeight);
        FrameShow(Frame(), false);
        Listen(kGmAnimStarted, &Monitor::Show);
        Listen(kGmAnimAgentGone, &Monitor::Remove);
    }
    bool OnMessage(uint32_t code, void* data, void*) override {
        if (code == GmAnimShow) Show(GmAnimShow.Read(data));
        return code == GmAnimShow;
    }
    void Show(const GmAnimRow& row) {
        const auto id = int32_t(row.agent);
        if (!CtlFrameListGetItem(Get(kList), id)) {
            CtlFrameListAddItem(Get(kList), {0, id, UiWindowProc<Row>, kAgentRow});
            FrameShow(Frame(), true);
        }
        GmAnimShow(CtlFrameListGetItem(Get(kList), id), row);
    }
    void Remove(AgentId agent) {
        if (CtlFrameListGetItem(Get(kList), int32_t(agent))) CtlFrameListRemoveItem(Get(kList), int32_t(agent));
        if (CtlFrameListIsEmpty(Get(kList))) FrameShow(Frame(), false);
    }
    void OnCloseRequest(uint32_t& isRefused) override {
        isRefused = true;
        FrameShow(Frame(), false);
    }
    void OnArrange(const FrArrange& arrange) override {
        UiStack stack(arrange);
        stack.Place(Get(kHeader), kUiFullRow);
        stack.Place(Get(kRule), kUiFullRow);
        stack.Place(Get(kList), kMarginsFill);
    }
};

}  // namespace

UserWord GmAnimProc(const FrameMsg& msg, void* data, void* result) { return UiWindowProc<Monitor>(msg, data, result); }
