// The codex: a book that is shown as a 3D model, with one page beside it. It closes while the server puts an item in or
// takes one out.

#include "Base/rtl/NameKey.h"
#include "Engine/Archive/File.h"
#include "Engine/Controls/CtlFrameList.h"
#include "Engine/Controls/CtlModel.h"
#include "Engine/Model/Model.h"
#include "Ui/Game/Books/BkContext.h"
#include "Ui/Game/Inventory/InvSlot.h"

namespace {

constexpr CtlMessage<void(uint32_t)> BkShowChoice{67};  // the item that the player has laid on the codex, or 0
constexpr CtlMessage<void()> BkDropChoice{83};

class BkCodexPage : public BkPage {
    enum Child { kTake, kBody = 2 };

    void OnCreate(UserWord) override {
        constexpr TextId kTextTake = 69950;
        AddPaperAndTitle(kCodex, kStyleBookTitle);
        AddScrolling(kBody, BkTextBodyProc);
        FrameCreate(Frame(), kUiStacked | kUiBtnHasFace, kTake, UiCtlBtnProc, UserWord(TextEncodeId(kTextTake)));
    }
    bool OnMessage(uint32_t, void* data, void*) override {
        m_page = BkShowPage.Read(data);
        const BkPageInfo info = BkContextGet().GetPage(m_page);
        ShowOrHideText(Get(kBody), info.texts.text);
        CtlTextSetText(Get(kTitle), info.Title() ? info.Title() : TextEncodeId(kTextEmpty));
        return true;
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId == kTake && notify.code == kCtlBtnActivated) BkChooseTake(BkGetBookFrame(), m_page);
    }
    void StackChildren(UiStack& stack) const override {
        StackTitle(stack);
        stack.Gap(kMarginsTop, LineHeight() / 2);
        stack.Place(Get(kTake), kMarginsBottom | kMarginsCenter | kMarginsSubtractHeight);
        stack.Place(Get(kBody), kMarginsFill);
    }

    uint32_t m_page = 0;
};

// Shows the chosen item, which can be dragged away again.
class BkCodexSlot : public UiWindow {
    void OnCreate(UserWord) override { FrameSetRect(FrameCreate(Frame(), 0, 0, CtlImgProc), {6, 0}, {52, 64}); }
    bool OnMessage(uint32_t, void* data, void*) override {
        m_item = BkShowChoice.Read(data);
        // The first page if there is no item.
        const uint32_t page = std::max(BkContextGet().FindPageForItem(m_item), 1u);
        const BkPageInfo info = BkContextGet().GetPage(page);
        const bool isGrey = !info.isFilled && !m_item;
        if (info.entry) BkSetImage(Get(0), BkImageOf(*info.entry, !isGrey));
        FrameSetAlpha(Get(0), 1);  // the whole slot fades, not only its picture
        FrameSetAlpha(Frame(), isGrey ? 0.5f : 1);
        return true;
    }
    void OnPaint(const FrPaint& paint) override {
        if (paint.Wants(kFrLayerFace)) BkArtDraw(Frame(), paint.Client(), {335309}, kFrLayerFace);
    }
    void OnMouseDown(const FrameMouseMsg& mouse) override { m_dragDetector.Press(mouse); }
    void OnMouseMove(const FrameMouseMsg& mouse) override { m_dragDetector.BeginDragIfMoved(Frame(), mouse, m_item); }
    void OnMouseUp(const FrameMouseMsg&) override { m_dragDetector.Release(); }
    void OnOwnDragMove(const FrameDragMsg& drag) override { GmDragShowAnswer(Frame(), drag); }
    void OnOwnDragEnd(const FrameDragMsg& drag) override {
        FrameClearCursor(Frame());
        if (*drag.result) BkDropChoice(BkGetBookFrame());
    }

    uint32_t m_item = 0;
    InvDragDetector m_dragDetector;
};

class BkTocCipher : public BkPage {
    enum Child { kDescription, kSlot = 2, kRows, kAdvice = 5 };

    void OnCreate(UserWord) override {
        AddPaperAndTitle(kCodex, kStyleBookHeading);
        AddMarkup(kAdvice);
        AddMarkup(kDescription);
        FrameCreate(Frame(), 0, kSlot, UiWindowProc<BkCodexSlot>);
        AddScrolling(kRows, CtlFrameListProc);
    }
    bool OnMessage(uint32_t, void* data, void*) override {
        constexpr TextId kTextLayItemHere = 72194, kTextChoosePage = 77603;
        constexpr uint32_t kMostRows = 9;
        const BkContext& book = BkContextGet();
        const uint32_t item = BkShowChoice.Read(data);
        const std::optional<uint32_t> key = ItCliItemGetCollectionKey(item);
        CodedString description = TextEncodeId(kTextLayItemHere);
        CtlFrameListClear(Get(kRows));
        if (key) {
            for (uint32_t page = 1; page < std::min(kMostRows + 1, book.PageCountWithContents()); ++page) {
                if (book.type->pages[page - 1].itemKey != int32_t(*key)) continue;
                CtlFrameListAddItem(Get(kRows), {0, int32_t(page), BkTocRowProc, page});
                description = book.GetPage(page).texts.description;
            }
        }
        CtlTextSetText(Get(kTitle), book.Name());
        BkShowChoice(Get(kSlot), item);
        ShowOrHideText(Get(kDescription), description);
        ShowOrHideText(Get(kAdvice), item ? TextEncodeId(kTextChoosePage) : nullptr);
        Rearrange();
        return true;
    }
    void StackChildren(UiStack& stack) const override {
        StackTitle(stack);
        stack.Place(Get(kSlot), kUiCenteredLine, UiFixed(64, 64));
        stack.Gap(kMarginsBottom, 32);
        stack.Gap(kMarginsLeft, 20);
        stack.Gap(kMarginsRight, 10);
        for (Child child : {kDescription, kAdvice, kRows}) {
            stack.Gap(kMarginsTop, LineHeight() / 2);
            stack.Place(Get(child), child == kRows ? uint32_t(kMarginsFill) : kUiFullRow);
        }
    }
};

class BkCodex : public BkWindow {
    enum Child { kClose, kModel, kContents, kPage, kCover };
    static constexpr Vec2 kSize = {512, 490};

    void OnCreate(UserWord) override {
        constexpr GrColorBytes kWhite = {255, 255, 255};
        const HFrame model = FrameIgnoreMouse(FrameCreate(Frame(), kFrView, kModel, Ctl3dModelProc));
        FrameSetSortKey(model, 3);
        FrameSetRect(model, {}, {kSize.x / 2, kSize.y});
        Ctl3dModelSetEye(model, {0, 39.5f, 0});
        Ctl3dModelSetLight(model, {{1, -1, -1}, kWhite, 0.75f, kWhite, 0.1f});
        Ctl3dModelSetModel(model, FileIdToName(329762));
        FrameSetSortKey(AddImage(kCover, {329763, kBkPagePart}, {128, 512}), 1);
        AddCornerButton(kClose, kClosesBook, {});
        BkAddHolder(Frame(), kContents, UiWindowProc<BkTocCipher>);
        BkAddHolder(Frame(), kPage, UiWindowProc<BkCodexPage>);
        FrameSetMouseFlags(Frame(), kFrTakesDrops, 0);
        FrameFade(Frame(), kFrFadeFromStart, 0, 1, 0.5f);
        FrameSubscribe(Frame(), kFrUpdate);
        Listen(kItemRemoved, [this](const ItSlot& removed) {
            if (removed.item == m_chosen) Choose(0);
        });
    }

    static uint32_t LastFilledPage() { return uint32_t(std::bit_width(BkContextGet().filledPages)); }
    void Choose(uint32_t item) {
        m_chosen = item;
        BkShowChoice(Get(kContents), item);
    }
    void GoTo(uint32_t page) {
        m_page = page;
        if (page)
            BkShowPage(Get(kPage), page);
        else
            Choose(m_chosen);
    }
    void Shut() {
        constexpr uint32_t kTurnPage = NameKey("icust");
        Ctl3dModelPlaySequence(Get(kModel), {kModelPlayOnce, kTurnPage});
        m_opening.target = 0;
        for (Child side : {kContents, kPage}) FrameEnable(Get(side), false);
    }
    void Open() {
        m_opening.target = 1;
        const Child shown = m_page ? kPage : kContents;
        for (Child side : {kContents, kPage}) {
            FrameEnable(Get(side), true);
            FrameShow(Get(side), side == shown);
        }
    }

    bool OnMessage(uint32_t code, void* data, void*) override {
        const BkContext& book = BkContextGet();
        const auto page = uint32_t(FrameValue(data));
        switch (code) {
            case BkBegin:
                GoTo(LastFilledPage());
                Open();
                break;
            case BkChanged:
                GoTo(m_page && book.GetPage(m_page).isFilled ? m_page : LastFilledPage());
                if (m_opening.target == 1) Open();
                break;
            case BkRefresh: Choose(m_chosen); break;
            case BkDropChoice: Choose(0); break;
            case BkChoosePut:
            case BkChooseLink:
                Shut();
                book.PutFittingItem(page);
                GoTo(page);
                break;
            case BkChooseTake:
                Shut();
                book.TakeItemFrom(page);
                m_chosen = 0;
                GoTo(0);
                break;
        }
        return true;
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId == kClose && notify.code == kCtlBtnActivated) FrameNotifyParent(Frame(), kBkWantsClose);
    }
    bool TryAnswerDropQuery(const FrameDragMsg& drag) override {
        const uint32_t item = drag.value == kGmDragItem ? GmDragGetItem(drag) : 0;
        const bool isEmpty = !BkContextGet().filledPages;  // the codex takes no second item
        if (item != m_chosen && isEmpty && BkContextGet().FindPageForItem(item)) *drag.result = kGmDropPut;
        return true;
    }
    void OnDrop(const FrameDragMsg& drag) override { Choose(GmDragGetItem(drag)); }

    // Unfolds or folds the codex. The cover is the last part to unfold, and the first to fold. A folded codex unfolds
    // again when the server's answer matches the page that is shown.
    void OnUpdate(const FrUpdate& update) override {
        constexpr float kShut = 0.1f, kLeastCover = 0.1f, kBottom = 20, kHeight = kSize.y - 2 * kBottom;
        constexpr float kCoverWidth = kSize.x / 4, kPageWidth = 3 * kCoverWidth;
        MathSmoothDampUpdate(m_opening, update.smoothedTime);
        const bool showsPage = m_page != 0, hasFilledPage = LastFilledPage() != 0;
        if (m_opening.target == 0 && m_opening.current < kShut && showsPage == hasFilledPage) {
            m_opening.current = kShut;
            Open();
        }
        const float open = std::clamp(m_opening.current, 0.01f, 1.0f);  // some of the page always stays visible
        // The page unfolds during the first three quarters, and the cover during the last.
        constexpr float kPageEnd = 0.75f, kOverlap = 0.5f;  // kOverlap: the page covers the edge of the cover
        const float pageShare = std::min(open / kPageEnd, 1.0f);
        const float coverShare = std::max(0.0f, (open - kPageEnd) / (1 - kPageEnd));
        const float left = kCoverWidth * (1 + coverShare) - kOverlap, width = kPageWidth * pageShare;
        FrameShow(Get(kCover), coverShare >= kLeastCover);
        if (coverShare >= kLeastCover)
            FrameSetRect(Get(kCover), {kCoverWidth, kBottom}, {coverShare * kCoverWidth, kHeight});
        for (Child side : {kContents, kPage}) {
            FrameSetRect(Get(side), {left, kBottom}, {width, kHeight});
            FrameSetScrollOffset(Get(side), {width - kPageWidth, 0});
        }
        FrameMove(Get(kClose), {left + width - 139, 400});
    }
    void StackChildren(UiStack& stack) const override { stack.neededSize = kSize; }

    MathSmoothDamp m_opening = {.smoothTime = 1, .current = 1, .target = 1, .velocity = 0};  // 0: folded, 1: unfolded
    uint32_t m_page = 0, m_chosen = 0;
};

}  // namespace

UserWord BkCodexProc(const FrameMsg& msg, void* data, void* result) { return UiWindowProc<BkCodex>(msg, data, result); }
