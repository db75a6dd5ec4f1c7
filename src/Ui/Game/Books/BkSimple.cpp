// The two simple books: a collection with a slot for each page, and a single sheet.

#include "Ui/Game/Books/BkContext.h"
#include "Ui/Game/Common/GmDrag.h"
#include "Ui/Game/Common/GmTipItem.h"
#include "Ui/Widgets/UiTip.h"

namespace {

constexpr Vec2 kSlotSize = {64, 64};

class BkGridSlot : public UiWindow {
    void OnCreate(UserWord page) override {
        m_page = uint32_t(page);
        const BkPageInfo info = BkContextGet().GetPage(m_page);
        if (!info.entry) return;
        BkSetImage(FrameCreate(Frame(), kFrFillsParent, 0, CtlImgProc), BkImageOf(*info.entry, info.isFilled));
        if (info.isFilled) return UiSetTip(Frame(), info.texts.title);
        if (!info.fittingItem) return;
        const CodedString name = ItCliItemComposeText(info.fittingItem);
        if (name)
            UiSetTip(Frame(), name);
        else
            GmSetItemTip(Frame(), {info.fittingItem});  // looks the name up when the tip appears
    }
    void OnPaint(const FrPaint& paint) override {
        if (paint.Wants(kFrLayerFace)) BkArtDraw(Frame(), paint.Client(), {332775}, kFrLayerFace);
    }

    void OnMouseDown(const FrameMouseMsg& mouse) override { m_pressedAt = Vec2{mouse.x, mouse.y}; }
    void OnMouseUp(const FrameMouseMsg&) override { m_pressedAt.reset(); }
    void OnMouseMove(const FrameMouseMsg& mouse) override {
        const BkPageInfo info = BkContextGet().GetPage(m_page);
        if (!m_pressedAt || !info.HasRemovableItem()) return;
        const float distance = std::hypot(mouse.x - m_pressedAt->x, mouse.y - m_pressedAt->y);
        if (distance < 3) return;
        m_pressedAt.reset();
        BkSetImage(FrameCursorAttach(0, CtlImgProc, 0, kSlotSize, kSlotSize * 0.5f), BkImageOf(*info.entry, true));
        GmDragBegin(Frame(), GmBookPageDrag{BkContextGet().item, m_page - 1});
    }
    void OnOwnDragMove(const FrameDragMsg& drag) override { GmDragShowAnswer(Frame(), drag); }
    void OnOwnDragEnd(const FrameDragMsg&) override { FrameClearCursor(Frame()); }

    uint32_t m_page;
    std::optional<Vec2> m_pressedAt;
};

// A book with a grid of slots, one for each page. A slot's id is the number of its page.
class BkGridBook : public BkWindow {
    static constexpr uint32_t kColumns = 3;

    void OnCreated() override {
        FrameHandlerPush(Frame(), UiCtlDlgProc, kUiDlgHasClose | kUiDlgHasTitle | kUiDlgIsQuiet);
        FrameSetMouseFlags(Frame(), kFrTakesDrops, 0);
    }
    bool OnMessage(uint32_t, void*, void*) override {
        FrameSetTitle(Frame(), BkContextGet().Name());
        FrameDestroyChildren(Frame());
        for (uint32_t page = 1; page < BkContextGet().PageCountWithContents(); ++page)
            FrameCreate(Frame(), 0, int32_t(page), UiWindowProc<BkGridSlot>, page);
        Rearrange();
        return true;
    }
    void OnCloseRequest(uint32_t& isRefused) override {
        isRefused = true;
        FrameNotifyParent(Frame(), kBkWantsClose);
    }

    static uint32_t FindEmptyPage(const FrameDragMsg& drag) {
        const uint32_t page = drag.value == kGmDragItem ? BkContextGet().FindPageForItem(GmDragGetItem(drag)) : 0;
        return BkContextGet().GetPage(page).isFilled ? 0 : page;  // page 0 always counts as filled
    }
    bool TryAnswerDropQuery(const FrameDragMsg& drag) override {
        if (FindEmptyPage(drag)) *drag.result = kGmDropPut;
        return true;
    }
    void OnDrop(const FrameDragMsg& drag) override { BkContextGet().PutFittingItem(FindEmptyPage(drag)); }

    void OnPaint(const FrPaint& paint) override {
        if (paint.Wants(kFrLayerFill)) BkArtDraw(Frame(), paint.Client(), {332773, {1, 0.5f}}, kFrLayerFill);
    }
    void StackChildren(UiStack& stack) const override {
        const uint32_t count = BkContextGet().PageCountWithContents() - 1, rows = (count + kColumns - 1) / kColumns;
        const Vec2 grid = kSlotSize * Vec2{float(kColumns), float(rows)};
        stack.neededSize = {256, std::max(256.0f, grid.y)};
        if (stack.IsMeasuring()) return;
        const Vec2 corner = {(stack.rect.Width() - grid.x) / 2, (stack.rect.Height() + grid.y) / 2 - kSlotSize.y};
        for (uint32_t i = 0; i < count; ++i)
            if (const HFrame slot = Get(int32_t(i + 1)))
                FrameSetRect(slot, corner + kSlotSize * Vec2{float(i % kColumns), -float(i / kColumns)}, kSlotSize);
    }
};

class BkSheetBook : public BkWindow {
    enum Child { kClose, kBody };
    static constexpr Vec2 kSize = {400, 500};

    void OnCreate(UserWord) override {
        AddCornerButton(kClose, kClosesBook, {391, 450});
        AddScrolling(kBody, BkTextBodyProc);
    }
    bool OnMessage(uint32_t, void*, void*) override {
        ShowOrHideText(Get(kBody), BkContextGet().GetPage(1).texts.text);
        return true;
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId == kClose && notify.code == kCtlBtnActivated) FrameNotifyParent(Frame(), kBkWantsClose);
    }
    void OnPaint(const FrPaint& paint) override {
        if (paint.Wants(kFrLayerFace)) BkArtDraw(Frame(), paint.Client(), {329768, kSize * (1.0f / 512)}, kFrLayerFace);
    }
    void StackChildren(UiStack& stack) const override {
        stack.Gap(kMarginsTop | kMarginsBottom, 80);
        stack.Gap(kMarginsLeft | kMarginsRight, 30);
        stack.Place(Get(kBody), kMarginsFill);
        stack.neededSize = kSize;
    }
};

}  // namespace

UserWord BkGridBookProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<BkGridBook>(msg, data, result);
}
UserWord BkSheetBookProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<BkSheetBook>(msg, data, result);
}
