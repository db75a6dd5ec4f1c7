// The messages that create, change and remove items.

#include "Base/rtl/Log.h"
#include "Client/AgentViews.h"
#include "Client/HasRoom.h"
#include "Client/Item/ItCliContext.h"

using namespace ItemClient;
using namespace MsgTable;

namespace {

constexpr uint32_t kFetchNow = 0x80000000;  // set in a file's number if the client should download the file at once

// The fields of the messages, in their order.
struct Basics {
    uint32_t id, file, type, tint, dye;
    uint32_t recipe;  // from 1; 0: none
    uint32_t recipeByte, flags, value;
};
using Modifiers = Repeat<64, U32>;
struct Particulars {
    uint32_t key;
    uint32_t quantity;  // only the lowest 8 bits count
    CodedString name;
    Modifiers::Type modifiers;
};

uint32_t BookOf(const CItem& item) {
    const auto book = item.info.type == kItemTypeBook ? item.FindModifier(kModifierBook) : std::nullopt;
    return book ? book->Value() : kBookNone;
}

void Compose(CItem& item) {
    if (item.details) item.details->wording = ItemWordingCompose(item.Facts(), kItTextsAll);
}

void Announce(const CItem& item) {
    if (item.agent) Views().AvItemRebuild(item.agent);
    FrameBroadcast(kItemChanged, item.id);
    Views().CpsItemChanged(item.id);
}

void Destroy(CItem& item) {
    ItCliEndPickUpReservation(item);
    ItCliTakeFromAll(item);
    const uint32_t id = item.id;  // a copy, because `item` is destroyed
    ItCliState::Get().items.erase(id);
}

ItItemInfo InfoOf(const Basics& basics) {
    return {basics.file & ~kFetchNow, basics.type, basics.tint, basics.dye, basics.value, basics.flags};
}

bool AreValid(const Basics& basics, CodedString nameForLog = nullptr) {
    constexpr size_t kMostItems = 0x40000;
    const bool hasRoom = HasRoomFor(ItCliState::Get().items, basics.id, kMostItems);
    const bool hasFile = InfoOf(basics).file != 0;
    if (hasFile) return GameMsgRequire(basics.id != 0 && basics.recipe <= kRecipeNone + 1 && hasRoom);
    if (nameForLog) {
        // The log identifies the name by its first two words. The first may already be the terminator.
        const int secondWord = nameForLog[0] ? nameForLog[1] : 0;
        LogPrintf(kLogProblem, "FileId=0, item name=%d. type=%d", nameForLog[0] | secondWord << 16, basics.type);
    } else {
        LogPrintf(kLogProblem, "FileId=0, type=%d", basics.type);
    }
    return false;
}

// Creates an item without details, or resets a known one, which then stays in its slot. With `Replaces`, a known item
// is destroyed first. Returns true if a known item was reset.
template <bool Replaces>
bool SetBasics(const Basics& basics) {
    if (CItem* old = ItCliFindItem(basics.id); old && Replaces) {
        Destroy(*old);
        ItCliMarketRemove(basics.id);  // Destroy leaves the market lists alone
    }
    auto [entry, isNew] = ItCliState::Get().items.try_emplace(basics.id);
    CItem& item = entry->second;
    ItCliEndPickUpReservation(item);
    item.id = basics.id;
    item.info = InfoOf(basics);
    item.recipe = basics.recipe ? basics.recipe - 1 : kRecipeNone;
    item.recipeByte = item.recipe == kRecipeNone ? 0 : basics.recipeByte;
    item.profession = kConstProfessions;
    item.customText.reset();
    if (item.details) item.hasLostDetails = true;
    item.details.reset();
    if (!item.isInBag) {  // it may still be in a bag that has been detached
        ItCliLeaveSlot(item);
        item.weaponSets = 0;
    }
    if (basics.file & kFetchNow && !(basics.flags & kItemIsComposite)) ItCliRequestFiles(item.id, {&item.info.file, 1});
    return !isNew;
}

// Creates a separate item with the new details, and composes its texts to check them. Returns nothing if the details
// are invalid.
std::optional<CItem> Draft(const ItItemInfo& info, uint32_t extraValue, const Particulars& told) {
    CItem draft = {.info = info, .extraValue = extraValue, .details = CItem::Details{told.name}};
    draft.info.key = told.key;
    draft.info.quantity = uint8_t(told.quantity);
    std::vector<uint32_t>& modifiers = draft.details->modifiers;
    for (auto [word] : told.modifiers) modifiers.push_back(word);
    Compose(draft);
    // The server leaves out the mark that ends a list.
    const bool hasEnd = !modifiers.empty() && modifiers.back() == ItemModifier::kEndOfList;
    if (!GameMsgRequire(draft.details->wording.isValid && !hasEnd && BookOf(draft) <= kBookNone)) return {};
    return draft;
}

void SetDetails(CItem& item, CItem&& draft) {
    item.info = draft.info;
    item.details = std::move(draft.details);
    item.hasLostDetails = false;
    if (BookOf(item) == kBookNone) return;
    const ConstBook& book = ConstBookGet(BookOf(item));
    std::vector<uint32_t> images;
    for (const ConstBook::Page& page : book.pages) images.push_back(page.image);
    images.push_back(book.picture);
    std::erase(images, 0);
    ItCliRequestFiles(item.id, images);
}

template <bool Replaces>
void OnItem(const Basics& basics) {
    if (AreValid(basics) && SetBasics<Replaces>(basics)) Announce(ItCliGetItem(basics.id));
}

void OnDetails(uint32_t id, const Particulars& told) {
    CItem* item = ItCliFindItem(id);
    if (!GameMsgRequire(item)) return;
    std::optional<CItem> draft = Draft(item->info, item->extraValue, told);
    if (!draft) return;
    const bool isShown = item->isInBag || item->hasLostDetails;
    SetDetails(*item, std::move(*draft));
    if (isShown) FrameBroadcast(kItemChanged, id);
}

template <bool Replaces>
void OnWholeItem(const Basics& basics, const Particulars& told) {
    if (!AreValid(basics, told.name)) return;
    const CItem* old = Replaces ? nullptr : ItCliFindItem(basics.id);
    std::optional<CItem> draft = Draft(InfoOf(basics), old ? old->extraValue : 0, told);
    if (!draft) return;
    const bool wasKnown = SetBasics<Replaces>(basics);
    CItem& item = ItCliGetItem(basics.id);
    SetDetails(item, std::move(*draft));
    if (wasKnown) Announce(item);
}

template <class Change>
void ChangeItem(uint32_t id, Change change) {
    CItem* item = ItCliFindItem(id);
    if (!GameMsgRequire(item)) return;
    change(*item);
    Compose(*item);
    Announce(*item);
}
void OnQuantity(uint32_t id, uint32_t quantity) {
    ChangeItem(id, [&](CItem& item) { item.info.quantity = uint8_t(quantity); });
}
void OnCustomText(uint32_t id, const char16_t* text) {
    ChangeItem(id, [&](CItem& item) { item.customText = text; });
}
void OnExtraValue(uint32_t id, uint32_t value) {
    ChangeItem(id, [&](CItem& item) { item.extraValue = value; });
}

void OnProfession(uint32_t id, uint32_t profession) {
    if (CItem* item = ItCliFindItem(id); GameMsgRequire(item)) item->profession = profession;
}

void OnFileNeeded(uint32_t id, uint32_t file) {
    if (GameMsgRequire(ItCliItemExists(id))) ItCliRequestFiles(id, {&file, 1});
}

// The server sends the item's number twice. Different numbers are ignored.
void OnRenewed(uint32_t newItem, uint32_t oldItem) {
    if (newItem && newItem == oldItem) FrameBroadcast(kItemRenewed, newItem);
}

void OnExchanged(uint32_t newItem, uint32_t oldItem) {
    if (newItem && newItem == oldItem) return FrameBroadcast(kItemReplacedSame, newItem);
    if (CItem* item = ItCliFindItem(oldItem)) {
        Destroy(*item);
        FrameBroadcast(kItemReplacedOld, oldItem);
    }
    if (newItem) FrameBroadcast(kItemReplacedNew, newItem);
}

void OnBookPage(uint32_t book, uint32_t page, CodedString title, CodedString emptyTitle, CodedString text,
                CodedString description) {
    auto& pages = ItCliState::Get().bookPages;
    const std::pair key = {book, page};
    if (GameMsgRequire(HasRoomFor(pages, key))) pages[key] = {title, emptyTitle, text, description};
}

using BasicsFields = Struct<Basics, U32, U32, U8, U8, U16, U16, U8, U32, U32>;
using ParticularsFields = Struct<Particulars, U32, U32, Str<64>, Modifiers>;

constexpr MsgRecvDef kReceives[] = {
    R<313, OnBookPage, Entry, U8, Str<8>, Str<8>, Str<8>, Str<8>>,
    R<314, OnQuantity, U32, U32>,
    R<315, OnCustomText, U32, Str<32>>,
    R<316, OnFileNeeded, U32, FileNumber>,
    R<318, GameMsgIgnore, U32, U16, U8>,
    R<343, OnExtraValue, U32, U32>,
    R<344, [](uint32_t id) { OnExtraValue(id, 0); }, U32>,
    R<348, OnProfession, U32, Below<kConstProfessions + 1, U8>>,
    R<349, OnRenewed, U32, U32>,
    R<351, OnExchanged, U32, U32>,
    R<352, OnItem<false>, BasicsFields>,
    R<353, OnItem<true>, BasicsFields>,
    R<354, OnDetails, U32, ParticularsFields>,
    R<355, OnWholeItem<false>, BasicsFields, ParticularsFields>,
    R<356, OnWholeItem<true>, BasicsFields, ParticularsFields>,
};

}  // namespace

void ItCliItemRegister() { GameMsgJoin(ItemSends::kRows, kReceives); }

ItemFacts CItem::Facts() const {
    return {details->baseName.c_str(), info.quantity, info.type, info.flags, info.value, extraValue,
            details->modifiers};
}

std::optional<ItemModifier> CItem::FindModifier(uint32_t modifier) const {
    if (!details) return {};
    for (uint32_t word : details->modifiers)
        if (ItemModifier{word}.Id() == modifier) return ItemModifier{word};
    return {};
}
