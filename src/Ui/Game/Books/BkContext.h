// The open book, as its pages see it, and the building blocks of the pages. Page 0 is the table of contents.
#pragma once

#include "Client/Item/ItCli.h"
#include "Engine/Controls/CtlImg.h"
#include "Ui/Game/Common/GmParts.h"

struct BkPageInfo {
    CodedString Title() const;  // may be null
    bool HasRemovableItem() const { return isFillable && isFilled && entry->flags & ConstBook::Page::kRemovable; }

    const ConstBook::Page* entry = nullptr;  // null: the table of contents
    ItBookPage texts = {};
    bool isFillable = false, isFilled = true;
    uint32_t fittingItem = 0;  // an item that the player carries, and that would fill the page; 0: none
};

struct BkContext {
    uint32_t PageCountWithContents() const { return uint32_t(type->pages.size()) + 1; }
    BkPageInfo GetPage(uint32_t page) const;
    uint32_t FindPageForItem(uint32_t item) const;  // 0: the item fits no page
    CodedString Name() const;

    // Requests to the server. They do nothing if there is no fitting item, or if the page can't hold one.
    void PutFittingItem(uint32_t page) const;
    void TakeItemFrom(uint32_t page) const;

    HFrame window = 0;
    uint32_t item = 0;  // the book itself
    const ConstBook* type = nullptr;
    uint32_t filledPages = 0;  // bit 0 is page 1
};
const BkContext& BkContextGet();

// Each BkKind has a procedure, whose frame fills the window.
FrameProcedure BkTurningBookProc;
FrameProcedure BkCodexProc;
FrameProcedure BkGridBookProc;
FrameProcedure BkSheetBookProc;
constexpr CtlMessage<void()> BkBegin{64};    // the player has opened the book
constexpr CtlMessage<void()> BkChanged{65};  // the server has filled or emptied a page
constexpr CtlMessage<void()> BkRefresh{66};  // the player's items have changed
constexpr uint32_t kBkWantsClose = 6;        // notification to the window

// The pages send the player's choices directly to BkGetBookFrame(), with the number of the page: to put the fitting
// item into it, to take the item out, or to go to the page by its link in the table of contents.
constexpr CtlMessage<void(uint32_t)> BkChoosePut{80}, BkChooseTake{81}, BkChooseLink{82};
HFrame BkGetBookFrame();

struct BkArt {
    uint32_t file;
    Vec2 part = {1, 1};  // the part of the picture that is used, from the upper left corner
};
constexpr Vec2 kBkPageSize = {256, 450};
constexpr Vec2 kBkPagePart = {1, kBkPageSize.y / 512};  // the part of its texture that a page fills
Owned<HGrMaterial> BkArtMaterial(const BkArt& art);
void BkArtDraw(HFrame frame, const FrRect& rect, const BkArt& art, uint32_t layer, bool isMirrored = false);

class BkWindow : public UiStackWindow {
protected:
    enum CornerAction { kClosesBook, kOpensContents };
    HFrame AddLine(int32_t id, TxtStyle font, CodedString text = nullptr, uint32_t style = kCtlTextIsCentered) const;
    HFrame AddMarkup(int32_t id) const;
    HFrame AddScrolling(int32_t id, FrameProc content) const;
    HFrame AddImage(int32_t id, const BkArt& art, Vec2 size) const;
    HFrame AddCornerButton(int32_t id, CornerAction action, Vec2 place) const;
    static void ShowOrHideText(HFrame body, CodedString text);  // null hides the frame
};
FrameProcedure BkTextBodyProc;

// A small round button, for the table of contents and for filling a page.
FrameProcedure BkListButtonProc;
// The indexes of groups of images in the button's picture. No button shows the first two groups. With kBkButtonNone,
// the button is invisible.
enum BkButtonImage : uint32_t { kBkButtonCodex = 2, kBkButtonFilled, kBkButtonPut, kBkButtonNone };
void BkListButtonSetImage(HFrame button, BkButtonImage image);

// A page's picture.
struct BkImage {
    uint32_t file;
    bool isIcon = false, isSmall = false, isGrey = false;
};
BkImage BkImageOf(const ConstBook::Page& entry, bool isFilled);  // the picture has the size of a slot
void BkSetImage(HFrame picture, const BkImage& image);           // `picture` is a frame of CtlImgProc

// Pages. BkAddHolder puts a page into a frame. If the frame is narrower than the page, a part of the page is cut off.
HFrame BkAddHolder(HFrame parent, int32_t id, FrameProc page, UserWord createParam = 0);
constexpr CtlMessage<void(uint32_t)> BkShowPage{66};  // for pages; BkRefresh has the same code, but is for books
FrameProcedure BkLeftPageProc;
FrameProcedure BkRightPageProc;
FrameProcedure BkTocProc;     // creation parameter: true for the right-hand page
FrameProcedure BkTocRowProc;  // creation parameter: the page

// Paper with a title and a line below it.
class BkPage : public BkWindow {
protected:
    enum Paper { kLeft, kLeftWithoutPicture, kRight, kCodex };
    enum { kTitle = 20, kRule };  // ids of children; derived pages use some of the ids below 20

    void AddPaperAndTitle(Paper paper, TxtStyle font);
    void SetPaper(Paper paper, bool hasCurl);
    void StackTitle(UiStack& stack) const;

private:
    void OnPaint(const FrPaint& paint) override;
    void OnGetInsets(FrInsets& insets) override;

    Paper m_paper = kLeft;
    bool m_hasCurl = false;
};
