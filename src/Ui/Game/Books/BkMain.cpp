// The window of the open book, and the data that its pages use.
#include "Client/Char/ChCli.h"
#include "Settings/Pref.h"
#include "Ui/Game/Books/Bk.h"
#include "Ui/Game/Books/BkContext.h"
#include "View/Agent/AvApi.h"
#include "View/Stage/AvSound.h"

namespace {

constexpr uint32_t kFillablePages = 18;  // the book's item has a bit for each; later pages can only be read
constexpr int32_t kBookFrame = 0;        // id of the child that shows the open book
BkContext s_book;

void PlayAtPlayer(uint32_t sound) {
    if (sound && AvAgentIsValid(ChCliGetOwnAgentId()))
        AvPlaySoundAt(sound, {.position = AvGetAgentPosition(ChCliGetOwnAgentId()), .isImportant = true});
}

class BkMain : public UiWindow {
    enum Cause { kOpenedByPlayer, kChangedByServer };

    void OnCreate(UserWord) override {
        s_book = {.window = Frame()};
        FrameIgnoreMouse(Frame());
        RegisterEscape();
        Listen(kPrefFlagChanged, [this] { RegisterEscape(); });
        Listen(kItemPlaced, [this] { Refresh(); });
        Listen(kItemRemoved, [this](const ItSlot& removed) {
            if (removed.item == s_book.item)
                FrameDestroy(Frame());
            else
                Refresh();
        });
        Listen(kItemReplacedOld, [this](uint32_t item) {  // the server has replaced the book with another item
            if (item == s_book.item) FrameDestroy(Frame());
        });
        Listen(kItemChanged, [this](uint32_t item) {
            if (item != s_book.item) return;
            if (BkIsBook(item))
                Show(item, kChangedByServer);
            else
                FrameDestroy(Frame());
        });
        Listen(kBookClosed, [this](uint32_t sound) {
            PlayAtPlayer(sound);
            FrameDestroy(Frame());
        });
    }
    void OnDestroy() override { s_book = {}; }
    void RegisterEscape() const {
        if (PrefGetFlag(kPrefEscapeKeepsWindows))
            FrameKeyUnregister(Frame(), kKeyEscape, 0);
        else
            FrameKeyRegister(Frame(), kKeyEscape, 0);
    }
    void Refresh() const {
        if (Get(kBookFrame)) BkRefresh(Get(kBookFrame));
    }

    bool OnMessage(uint32_t code, void* data, void*) override {
        if (code != BkOpen) return false;
        const ItBookOpened opened = BkOpen.Read(data);
        if (opened.book == s_book.item) {
            FrameDestroy(Frame());
            return true;
        }
        PlayAtPlayer(opened.soundFile);
        Show(opened.book, kOpenedByPlayer);
        return true;
    }
    void Show(uint32_t item, Cause cause) const {
        constexpr FrameProc kProcs[] = {BkTurningBookProc, BkCodexProc, BkGridBookProc, BkSheetBookProc};
        static_assert(std::size(kProcs) == kBkKinds);
        const ConstBook* type = &ConstBookGet(ItCliItemGetBookKind(item));
        if (type != s_book.type) DestroyChild(kBookFrame);
        const uint32_t allPages = (1u << std::min<size_t>(type->pages.size(), kFillablePages)) - 1;
        s_book = {.window = Frame(), .item = item, .type = type, .filledPages = ItCliItemGetBookPages(item) & allPages};
        if (!Get(kBookFrame))
            BkBegin(FrameCreate(Frame(), kFrSizesParent | kFrFillsParent, kBookFrame, kProcs[type->pageKind]));
        else if (cause == kOpenedByPlayer)
            BkBegin(Get(kBookFrame));
        else
            BkChanged(Get(kBookFrame));
    }

    void OnKeyDown(const FrameKeyMsg&) override { FrameClose(Frame()); }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.code == kBkWantsClose) FrameClose(Frame());
    }
    void OnMeasure(const FrMeasure& measure) override {
        if (Get(kBookFrame)) *measure.wanted = FrameMeasure(Get(kBookFrame), measure.Available());
    }
};

}  // namespace

UserWord BkMainProc(const FrameMsg& msg, void* data, void* result) { return UiWindowProc<BkMain>(msg, data, result); }

bool BkIsBook(uint32_t item) {
    return ItCliItemExists(item) && ItCliItemGetBookKind(item) < kConstBooks &&
           ConstBookGet(ItCliItemGetBookKind(item)).pageKind < kBkKinds;
}

const BkContext& BkContextGet() { return s_book; }
HFrame BkGetBookFrame() { return FrameGetChild(s_book.window, kBookFrame); }

CodedString BkPageInfo::Title() const {
    constexpr TextId kTextContents = 71972;
    if (!entry) return TextEncodeId(kTextContents);
    return isFilled || !texts.emptyTitle ? texts.title : texts.emptyTitle;
}

BkPageInfo BkContext::GetPage(uint32_t page) const {
    if (!page || page >= PageCountWithContents() || !ItCliItemExists(item)) return {};
    const ConstBook::Page& entry = type->pages[page - 1];
    const bool isFillable = page <= kFillablePages;
    return {.entry = &entry,
            .texts = ItCliItemGetStrings(item, page - 1).value_or(ItBookPage{}),
            .isFillable = isFillable,
            .isFilled = !isFillable || filledPages >> (page - 1) & 1,
            .fittingItem = entry.itemKey < 0 ? 0 : ItCliFindItemByKey(uint32_t(entry.itemKey))};
}

uint32_t BkContext::FindPageForItem(uint32_t other) const {
    if (const std::optional<uint32_t> key = ItCliItemGetCollectionKey(other))
        for (uint32_t i = 0; i < type->pages.size(); ++i)
            if (type->pages[i].itemKey == int32_t(*key)) return i + 1;
    return 0;
}

CodedString BkContext::Name() const {
    const CodedString name = ItCliItemExists(item) ? ItCliItemComposeText(item) : nullptr;
    return name ? name : GetPage(0).Title();
}

void BkContext::PutFittingItem(uint32_t page) const {
    if (const uint32_t fitting = GetPage(page).fittingItem) ItCliBookPutItem(item, fitting, page - 1);
}

void BkContext::TakeItemFrom(uint32_t page) const {
    // kBagAny twice: any slot of any bag.
    if (GetPage(page).isFillable) ItCliBookTakeItem(item, page - 1, kBagAny, kBagAny);
}
