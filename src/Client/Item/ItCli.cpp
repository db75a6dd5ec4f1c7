// Registers and resets the item client, and downloads the files that items need.

#include "Client/AgentViews.h"
#include "Client/HasRoom.h"
#include "Client/Item/ItCliContext.h"
#include "Client/Mission/MsCli.h"
#include "Download/DnApi.h"

using namespace ItemClient;

namespace {

void OnFilesArrived() {
    ItCliFiles& files = ItCliState::Get().files;
    for (uint32_t item : std::exchange(files.waiting, {}))
        if (files.notifies && ItCliItemExists(item)) FrameBroadcast(kItemFilesArrived, item);
}

void ForgetFiles(ItCliFiles& files) {
    DnRemoveIdleCallback(OnFilesArrived);
    files = {};
}

// Forgets everything except the texts of books, which are the same on every map.
void ItCliReset() {
    ItCliContext& context = ItCliState::Get();
    context.own = nullptr;
    context.inventories.clear();
    context.bags.clear();
    context.items.clear();
    ForgetFiles(context.files);
    ItCliMarketReset();
}

// The notices remain on until ItCliReset.
void ItCliEnableFileNotify() { ItCliState::Get().files.notifies = true; }

template <class Table, class Record>
bool IsNullOrIn(const Table& table, const Record* record) {
    return !record || std::ranges::any_of(table, [&](const auto& entry) { return &entry.second == record; });
}

bool IsConsistent(const ItCliContext& context, const CItem& item) {
    if (!IsNullOrIn(context.bags, item.holder) || !IsNullOrIn(context.bags, item.standsFor)) return false;
    if (item.standsFor && item.standsFor->item != &item) return false;
    if (!item.holder) return true;
    const bool isInSlot = item.holder->At(item.slot) == &item;
    const auto timesSpilled = std::ranges::count(item.holder->spilled, &item);
    return isInSlot ? timesSpilled == 0 : timesSpilled == 1;
}

bool IsConsistent(const ItCliContext& context, const CBag& bag) {
    auto isHeldHere = [&](const CItem* item) { return IsNullOrIn(context.items, item) && item->holder == &bag; };
    size_t used = bag.spilled.size();
    for (uint32_t slot = 0; slot < bag.slots.size(); ++slot) {
        const CItem* item = bag.slots[slot];
        if (!item) continue;
        if (!isHeldHere(item) || item->slot != slot) return false;
        ++used;
    }
    return used == bag.used && std::ranges::all_of(bag.spilled, isHeldHere) &&
           IsNullOrIn(context.inventories, bag.inventory) && IsNullOrIn(context.items, bag.item) &&
           (!bag.item || bag.item->standsFor == &bag);
}

bool IsConsistent(const ItCliContext& context, const ItCliInventory& inventory) {
    for (uint32_t position = 0; position < inventory.bags.size(); ++position)
        if (const CBag* bag = inventory.bags[position])
            if (!IsNullOrIn(context.bags, bag) || bag->inventory != &inventory || bag->position != position)
                return false;
    for (auto [mainHand, offHand] : inventory.weaponSets)
        if (!IsNullOrIn(context.items, mainHand) || !IsNullOrIn(context.items, offHand)) return false;
    return IsNullOrIn(context.items, inventory.held);
}

template <class Record>
Record& Required(Record* record) {
    EdCheck(record);
    return *record;
}

}  // namespace

ItCliContext::ItCliContext() { ItCliWorldRegisterKind(); }  // ItCliRegister runs before there is an agent world
ItCliContext::~ItCliContext() { ForgetFiles(files); }

void ItCliRegister() {
    ItCliState::RegisterSlot();
    ItCliItemRegister();
    ItCliInvRegister();
    ItCliWorldRegister();
    ItCliMarketRegister();
    ItCliRequestsRegister();
    ServiceAddMapReset(ServiceResetTurn::kItem, ItCliReset);
    g_msCliCallbacks.ItCliEnableFileNotify = ItCliEnableFileNotify;
}

bool ItCliIsConsistent() {
    const ItCliContext& context = ItCliState::Get();
    auto holds = [&](const auto& entry) { return IsConsistent(context, entry.second); };
    return std::ranges::all_of(context.items, holds) && std::ranges::all_of(context.bags, holds) &&
           std::ranges::all_of(context.inventories, holds) && IsNullOrIn(context.inventories, context.own);
}

CItem& ItCliGetItem(uint32_t id) { return Required(ItCliFindItem(id)); }
ItCliInventory& ItCliGetInventory(uint32_t owner) { return Required(ItCliFindInventory(owner)); }
ItCliInventory& ItCliGetOwnInventory() { return Required(ItCliState::Get().own); }

void ItCliRequestFiles(uint32_t item, std::span<const uint32_t> ids) {
    ItCliFiles& files = ItCliState::Get().files;
    if (!GameMsgRequire(HasRoom(files.requested) && HasRoom(files.waiting))) return;
    const size_t knownCount = files.requested.size();
    files.requested.insert(ids.begin(), ids.end());
    const bool hasNew = files.requested.size() != knownCount;
    if (hasNew) DnRequestFiles(ids, kDnFetchFirst | kDnFetchAlone);
    if (!hasNew && files.waiting.empty()) return;  // no new files, and nothing pending: all have arrived
    files.waiting.push_back(item);                 // before the next line, which may call back at once
    DnAddIdleCallback(OnFilesArrived, DnWhen::kUrgentStored);
}

void ItCliPrefetchComposite(uint32_t composite) {
    std::vector<uint32_t> files;
    Views().CpsCollectManifestFiles({&composite, 1}, files);
    DnRequestFiles(files, kDnFetchFirst);
}
