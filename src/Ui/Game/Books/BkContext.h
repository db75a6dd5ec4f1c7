// The book that is open, as its pages see it, and what they are put together from. Page 0 is the contents.
#pragma once

#include "Client/Item/ItCli.h"
#include "Engine/Controls/CtlImg.h"
#include "Ui/Game/Common/GmParts.h"

enum BkKind : uint32_t { kBkTurning, kBkCodex, kBkGrid, kBkSheet, kBkKinds };

struct BkPageInfo {
    CodedString Title() const;  // may be null
    bool CanBeTaken() const { return isFillable && isFilled && entry->flags & ConstBook::Page::kRemovable; }

    const ConstBook::Page* entry = nullptr;  // the contents have none
    ItBookPage texts = {};
    bool isFillable = false, isFilled = true;
    uint32_t carriedItem = 0;  // that would fill it
};

struct BkContext {
    uint32_t PageCount() const { return uint32_t(type->pages.size()) + 1; }
    BkPageInfo GetPage(uint32_t page) const;
    uint32_t PageOfItem(uint32_t item) const;  // 0: it fits none
    CodedString Name() const;

    // These ask the server.
    void Put(uint32_t page) const;
    void Take(uint32_t page) const;

    HFrame window = 0;
    uint32_t item = 0;
    const ConstBook* type = nullptr;
    uint32_t filledPages = 0;  // bit 0 is page 1
};
const BkContext& BkContextGet();

// Each kind has a procedure, whose frame fills the window.
FrameProcedure BkTurningBookProc;
FrameProcedure BkCodexProc;
FrameProcedure BkGridBookProc;
FrameProcedure BkSheetBookProc;
constexpr CtlMessage<void()> BkBegin{64}, BkChanged{65};
constexpr CtlMessage<void()> BkRefresh{66};  // what the player carries has changed
constexpr uint32_t kBkWantsClose = 6;        // what it notifies the window of

// What the player has chosen on a page goes straight to that frame.
constexpr CtlMessage<void(uint32_t)> BkChoosePut{80}, BkChooseTake{81}, BkChooseLink{82};
HFrame BkGetBookFrame();

// Art.
struct BkArt {
    uint32_t file;
    Vec2 part = {1, 1};  // that is used, from the upper left
};
constexpr Vec2 kBkPageSize = {256, 450};
constexpr Vec2 kBkPagePart = {1, 450.0f / 512};
Owned<HGrMaterial> BkArtMaterial(const BkArt& art);
void BkArtDraw(HFrame frame, const FrRect& rect, const BkArt& art, uint32_t layer, bool isMirrored = false);

class BkWindow : public UiStackWindow {
protected:
    HFrame AddLine(int32_t id, TxtStyle font, CodedString text = nullptr, uint32_t style = kCtlTextIsCentered) const;
    HFrame AddBody(int32_t id) const;  // marked up
    HFrame AddScrolling(int32_t id, FrameProc content) const;
    HFrame AddImage(int32_t id, const BkArt& art, Vec2 size) const;
    HFrame AddCorner(int32_t id, bool closes, Vec2 place) const;
    static void ShowText(HFrame body, CodedString text);  // null hides it
};
FrameProcedure BkTextBodyProc;

// A small round button.
FrameProcedure BkListButtonProc;
enum BkButtonImage : uint32_t { kBkButtonCodex = 2, kBkButtonFilled, kBkButtonPut, kBkButtonNone };
void BkListButtonSetImage(HFrame button, BkButtonImage image);

// A page's picture.
struct BkImage {
    uint32_t file;
    bool isIcon = false, isSmall = false, isGrey = false;
};
BkImage BkImageOf(const ConstBook::Page& entry, bool isFilled);  // as small as a slot
void BkSetImage(HFrame picture, const BkImage& image);           // of CtlImgProc

// Pages. They keep their size in a holder, which shows as much of them as it is wide.
HFrame BkAddHolder(HFrame parent, int32_t id, FrameProc page, UserWord createParam = 0);
constexpr CtlMessage<void(uint32_t)> BkShowPage{66};
FrameProcedure BkLeftPageProc;
FrameProcedure BkRightPageProc;
FrameProcedure BkTocProc;     // create parameter: whether it is the right one
FrameProcedure BkTocRowProc;  // create parameter: the page

// Paper with a title and a rule.
class BkPage : public BkWindow {
protected:
    enum Paper { kLeft, kLeftWithoutPicture, kRight, kCodex };
    enum { kTitle = 20, kRule };

    void AddHead(Paper paper, TxtStyle font);
    void SetPaper(Paper paper, bool hasCurl);
    void StackHead(UiStack& stack) const;

private:
    void OnPaint(const FrBuildContent& build) override;
    void OnGetInsets(FrInsets& insets) override;

    Paper m_paper = kLeft;
    bool m_hasCurl = false;
};
