// The table of contents, and the two sides of a spread: a page's picture on the left, its text on the right.

#include "Client/Mission/MsCli.h"
#include "Engine/Controls/CtlFrameList.h"
#include "Engine/Controls/CtlView.h"
#include "Ui/Game/Books/BkContext.h"

namespace {

// The height that stays free at the bottom of a page, for the page number and the curled corner.
constexpr float kFoot = 32;

class BkTocRow : public BkWindow {
    enum Child { kButton, kLink, kLeader, kNumber };

    void OnCreate(UserWord page) override {
        constexpr GrArgb kInk = 0xFF054B50, kLitInk = 0xFF09828B;
        m_page = uint32_t(page);
        const BkPageInfo info = BkContextGet().GetPage(m_page);
        const bool isCodex = BkContextGet().type->pageKind == kBkCodex;
        FrameIgnoreMouse(Frame());
        BkListButtonSetImage(FrameCreate(Frame(), kFrArrangedByParent, kButton, BkListButtonProc),
                             info.isFilled       ? kBkButtonFilled
                             : !info.fittingItem ? kBkButtonNone
                             : isCodex           ? kBkButtonCodex
                                                 : kBkButtonPut);
        if (info.Title()) {
            const HFrame link = FrameCreate(Frame(), kUiStacked, kLink, CtlTextBtnProc, UserWord(info.Title()));
            FrameSetFont(link, kStyleBook);
            CtlTextBtnSetColor(link, kInk);
            CtlTextBtnSetHoverColor(link, kLitInk);
        }
        if (isCodex) return;
        std::u16string dots;
        for (int i = 0; i < 32; ++i) dots += u" .";
        AddLine(kLeader, kStyleBook, TextEncodePlain(dots.c_str()), kCtlTextIsOneLine);
        AddLine(kNumber, kStyleBook, TextEncodeNumber(m_page), kCtlTextIsOneLine);
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.code != kCtlBtnActivated) return;
        if (notify.childId == kButton) BkChoosePut(BkGetBookFrame(), m_page);
        if (notify.childId == kLink) BkChooseLink(BkGetBookFrame(), m_page);
    }
    void OnGetInsets(FrInsets& insets) override { insets = {0, 4, 0, 4}; }
    void StackChildren(UiStack& stack) const override {
        const float line = FrameFontGetHeight(kStyleBook);
        stack.Place(Get(kButton), kUiFromLeft);
        stack.Gap(kMarginsLeft, 2);
        stack.Gap(kMarginsRight, 4);
        stack.Place(Get(kNumber), kUiFromRight);
        stack.Gap(kMarginsRight, line / 2);
        stack.Place(Get(kLink), kUiFromLeft, {kMarginsMaxHeight, 0, 2 * line});
        if (stack.IsMeasuring() || !Get(kLeader)) return;
        FrameShow(Get(kLeader), stack.rect.Width() > 2 * line);
        stack.Gap(kMarginsLeft, line / 2);
        stack.Place(Get(kLeader), kMarginsFillWidth | kMarginsCenter);
    }

    uint32_t m_page;
};

class BkToc : public BkPage {
    enum Child { kPicture = 1, kRows, kText };
    static constexpr uint32_t kRowsPerPage = 9;

    void OnCreate(UserWord isRight) override {
        const Paper paper = isRight ? kRight : kLeft;
        m_firstPage = isRight ? 1 + kRowsPerPage : 1;
        AddPaperAndTitle(paper, kStyleBookHeading);
        SetPaper(paper, isRight);  // takes the curl from the left side, because nothing comes before it
        FrameCreate(Frame(), kUiStacked, kPicture, CtlImgProc);
        AddScrolling(kRows, CtlFrameListProc);
        AddLine(kText, kStyleBookTitle, nullptr, kCtlTextIsCentered);
    }
    bool OnMessage(uint32_t, void*, void*) override {
        const BkContext& book = BkContextGet();
        const bool isEmpty = m_firstPage >= book.PageCountWithContents();
        CtlTextSetText(Get(kTitle), book.Name());
        CtlFrameListClear(Get(kRows));
        const uint32_t end = std::min(m_firstPage + kRowsPerPage, book.PageCountWithContents());
        for (uint32_t page = m_firstPage; page < end; ++page)
            CtlFrameListAddItem(Get(kRows), {0, int32_t(page), BkTocRowProc, page});
        FrameShow(Get(kRows), !isEmpty);
        FrameShow(Get(kPicture), isEmpty && book.type->picture);
        FrameShow(Get(kText), isEmpty && book.type->contents != kTextNone);
        if (FrameIsVisible(Get(kPicture))) BkSetImage(Get(kPicture), {book.type->picture});
        if (FrameIsVisible(Get(kText))) CtlTextSetText(Get(kText), TextEncodeId(book.type->contents));
        Rearrange();
        return true;
    }
    void StackChildren(UiStack& stack) const override {
        StackTitle(stack);
        if (FrameIsVisible(Get(kPicture))) {
            stack.Place(Get(kPicture), kUiCenteredLine);
            stack.Gap(kMarginsTop, LineHeight() / 2);
        }
        stack.Place(Get(kText), kUiFullRow);
        stack.Gap(kMarginsBottom, kFoot);
        stack.Place(Get(kRows), kMarginsFill);
    }

    uint32_t m_firstPage;  // the number of the first page that is listed here
};

class BkLeftPage : public BkPage {
    enum Child { kTake, kAction, kPicture = 3 };

    void OnCreate(UserWord) override {
        constexpr TextId kTextTake = 69950, kTextAction = 31437;
        AddPaperAndTitle(kLeft, kStyleBookTitle);
        FrameCreate(Frame(), kUiStacked | kUiBtnHasFace, kTake, UiCtlBtnProc, UserWord(TextEncodeId(kTextTake)));
        FrameCreate(Frame(), kUiStacked | kUiBtnHasFace, kAction, UiCtlBtnProc, UserWord(TextEncodeId(kTextAction)));
        FrameCreate(Frame(), kUiStacked, kPicture, CtlImgProc);
    }
    bool OnMessage(uint32_t, void* data, void*) override {
        const BkContext& book = BkContextGet();
        m_page = BkShowPage.Read(data);
        const BkPageInfo info = book.GetPage(m_page);
        const bool hasPicture = info.isFilled && info.entry && info.entry->image;
        CtlTextSetText(Get(kTitle), book.Name());
        SetPaper(hasPicture ? kLeft : kLeftWithoutPicture, true);
        FrameShow(Get(kPicture), hasPicture);
        if (hasPicture) {
            BkImage image = BkImageOf(*info.entry, true);
            image.isSmall = info.entry->flags & ConstBook::Page::kImageIsSmall;
            BkSetImage(Get(kPicture), image);
        }
        FrameShow(Get(kTake), info.HasRemovableItem());
        FrameShow(Get(kAction), book.type->flags & ConstBook::kHasAction);
        FrameEnable(Get(kAction), MsCliGetInstanceType() == kInstanceTown);
        Rearrange();
        return true;
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.code != kCtlBtnActivated) return;
        if (notify.childId == kTake) BkChooseTake(BkGetBookFrame(), m_page);
        if (notify.childId == kAction) ItCliBookAction(BkContextGet().item);
    }
    void StackChildren(UiStack& stack) const override {
        StackTitle(stack);
        for (Child button : {kAction, kTake})
            stack.Place(Get(button), kMarginsBottom | kMarginsCenter | kMarginsSubtractHeight, {kMarginsMinWidth, 100});
        stack.Place(Get(kPicture), kMarginsCenter);
    }

    uint32_t m_page = 0;
};

class BkRightPage : public BkPage {
    enum Child { kPut, kMissingPicture = 2, kBody, kPutLabel, kMissingText = 6, kNumber };

    void OnCreate(UserWord) override {
        constexpr TextId kTextPut = 69948, kTextMissing = 69949;
        AddPaperAndTitle(kRight, kStyleBookTitle);
        AddScrolling(kBody, BkTextBodyProc);
        AddImage(kMissingPicture, {329765, {101.0f / 128, 103.0f / 128}}, {101, 103});
        AddLine(kMissingText, kStyleBookTitle, TextEncodeId(kTextMissing));
        BkListButtonSetImage(FrameCreate(Frame(), kFrArrangedByParent, kPut, BkListButtonProc), kBkButtonPut);
        AddLine(kPutLabel, kStyleBookTitle, TextEncodeId(kTextPut), kCtlTextIsOneLine);
        AddLine(kNumber, kStyleBookHeading);
    }
    bool OnMessage(uint32_t, void* data, void*) override {
        if (Assign(m_page, BkShowPage.Read(data))) CtlViewSetVertPos(Get(kBody), 0);
        const BkPageInfo info = BkContextGet().GetPage(m_page);
        SetPaper(kRight, m_page + 1 < BkContextGet().PageCountWithContents());
        CtlTextSetText(Get(kNumber), TextEncodeNumber(m_page));
        CtlTextSetText(Get(kTitle), info.Title() ? info.Title() : TextEncodeId(kTextEmpty));
        ShowOrHideText(Get(kBody), info.isFilled ? info.texts.text : nullptr);
        for (int32_t child : {kTitle, kRule}) FrameShow(Get(child), info.isFilled);
        for (Child child : {kMissingPicture, kMissingText}) FrameShow(Get(child), !info.isFilled);
        for (Child child : {kPut, kPutLabel}) FrameShow(Get(child), !info.isFilled && info.fittingItem);
        Rearrange();
        return true;
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId == kPut && notify.code == kCtlBtnActivated) BkChoosePut(BkGetBookFrame(), m_page);
    }
    void StackChildren(UiStack& stack) const override {
        constexpr float kGap = 10;
        stack.Place(Get(kNumber), kMarginsBottom | kMarginsCenter);
        stack.Gap(kMarginsBottom, kFoot);
        StackTitle(stack);
        stack.Place(Get(kBody), kMarginsFill);

        // If the page is missing, these are shown instead of the body.
        stack.Gap(kMarginsTop, 100);
        for (Child child : {kMissingPicture, kMissingText}) {
            stack.Place(Get(child), kUiCenteredLine);
            stack.Gap(kMarginsTop, 20);
        }
        // Centres the button together with its label, in a line at the top of what remains.
        const Vec2 button = FrameMeasure(Get(kPut), {}), label = FrameMeasure(Get(kPutLabel), {stack.rect.Width(), 0});
        stack.Gap(kMarginsLeft, std::max(stack.rect.Width() - button.x - kGap - label.x, 0.0f) / 2);
        stack.Gap(kMarginsBottom, std::max(stack.rect.Height() - std::max(button.y, label.y), 0.0f));
        stack.Place(Get(kPut), kUiFromLeft);
        stack.Gap(kMarginsLeft, kGap);
        stack.Place(Get(kPutLabel), kUiFromLeft);
    }

    uint32_t m_page = 0;
};

}  // namespace

UserWord BkTocRowProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<BkTocRow>(msg, data, result);
}
UserWord BkTocProc(const FrameMsg& msg, void* data, void* result) { return UiWindowProc<BkToc>(msg, data, result); }
UserWord BkLeftPageProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<BkLeftPage>(msg, data, result);
}
UserWord BkRightPageProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<BkRightPage>(msg, data, result);
}
