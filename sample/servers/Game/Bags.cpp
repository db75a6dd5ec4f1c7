#include "sample/servers/Game/Bags.h"

#include <algorithm>
#include <filesystem>
#include <sstream>

#include "sample/servers/Game/Fight.h"
#include "sample/servers/Game/Relay.h"

namespace {

using namespace GameMessages;

constexpr uint32_t kBagSlots = 20, kPouchSlots = 5, kMaterialSlots = 41;
constexpr uint32_t kDyeColours = 14, kMostInStack = 250;

bool CanJoin(const Item& item, const Item& stack) {
    return stack.kind == item.kind && item.kind->Stacks() && stack.quantity + item.quantity <= kMostInStack;
}

bool IsWarden(uint32_t profession) { return FirstArmourOf(profession).set == ArmourSet::kWarden; }

}  // namespace

void Bags::SetBagSizes(Belongings& belongings) {
    belongings.bags[kWorn].resize(kWornSlots);
    belongings.bags[kPouch].resize(kPouchSlots);
    belongings.bags[kMaterials].resize(kMaterialSlots);
    for (Bag bag : {kBackpack, kStorage, kSecondStorage}) belongings.bags[bag].resize(kBagSlots);
}

std::vector<Item> Bags::MakeFirstArmour(uint32_t profession) {
    constexpr std::array kWayfarer = {"coat", "leggings", "boots", "gloves"};
    constexpr std::array kWarden = {"cuirass", "chausses", "greaves", "gauntlets"};
    const ArmourStyle style = FirstArmourOf(profession);
    std::vector<Item> worn(kWornSlots);
    for (const char* key : style.set == ArmourSet::kWarden ? kWarden : kWayfarer) {
        Item& item = worn[FindItemKind(key)->Slot()];
        item = Item::Make(key);
        item.dyes = style.dye;
        item.profession = profession;
    }
    return worn;
}

// While players create a character, it wears its headgear. Afterwards, the headgear is in its bag.
std::vector<Item> Bags::MakePreview(uint32_t profession) {
    std::vector<Item> worn = MakeFirstArmour(profession);
    Item headgear = Item::Make(IsWarden(profession) ? "helm" : "cap");
    headgear.profession = profession;
    worn[headgear.kind->Slot()] = headgear;
    return worn;
}

// Stores the new character's belongings at once: the game may end before the character has left its first map.
void Bags::GiveFirstBelongings(Character& character) const {
    if (!m_belongings) return;
    Belongings belongings = MakeBelongings(m_profession);
    // The player has tried dyes on the preview, which also wears the headgear that is now in the backpack.
    for (const Item& tried : m_belongings->bags[kWorn])
        for (Bag bag : {kWorn, kBackpack})
            for (Item& item : belongings.bags[bag])
                if (tried && item.kind == tried.kind) item.dyes = tried.dyes;
    const std::vector<Item>& worn = belongings.bags[kWorn];
    character.summary = character.Summary({{worn[kChest].dyes, worn[kHands].dyes, worn[kLegs].dyes, worn[kFeet].dyes}});
    character.belongings = Write(belongings);
    m_world.Shared<ByCharacter>()[character.Id()] = belongings;
}

Bags::Belongings Bags::MakeBelongings(uint32_t profession) {
    const bool isWarden = IsWarden(profession);
    Belongings belongings = {.gold = 1500, .storedGold = 10000};
    auto fill = [&](Bag bag, std::initializer_list<std::pair<const char*, uint32_t>> items) {
        for (auto [key, quantity] : items) belongings.bags[bag].push_back(Item::Make(key, quantity));
    };
    fill(kBackpack, {{"keen-sword", 1},
                     {"bow", 1},
                     {"wand", 1},
                     {isWarden ? "helm" : "cap", 1},
                     {"iron", 25},
                     {"wood", 8},
                     {"blue-dye", 2},
                     {"yellow-dye", 2},
                     {"bread", 5},
                     {"lens", 1},
                     {"tools", 1},
                     {"hilt", 1},
                     {"book", 1},
                     {"samples", 1},
                     {"letter", 1},
                     {"codex", 1}});
    fill(kStorage, {{"axe", 1},
                    {"hammer", 1},
                    {"staff", 1},
                    {"cloth", 40},
                    {"amber", 3},
                    {"red-dye", 1},
                    {"white-dye", 1},
                    {isWarden ? "cap" : "helm", 1},
                    {isWarden ? "coat" : "cuirass", 1}});
    std::vector<Item>& worn = belongings.bags[kWorn];
    worn = MakeFirstArmour(profession);
    worn[kMainHand] = Item::Make("sword");
    worn[kOffHand] = Item::Make("shield");
    worn[kOffHand].dyes = FirstArmourOf(profession).dye;
    std::vector<Item>& carried = belongings.bags[kBackpack];
    Item &bow = carried[1], &wand = carried[2];  // as listed above
    // There is a set for each FirstWeapon, in the same order.
    belongings.weaponSets = {{{worn[kMainHand].id, worn[kOffHand].id}, {bow.id, 0}, {wand.id, 0}}};
    const FirstWeapon weapon = FirstWeaponOf(profession);
    belongings.weaponSet = weapon;
    if (weapon != kSwordAndShield) {
        std::swap(worn[kMainHand], weapon == kBow ? bow : wand);
        carried.push_back(std::exchange(worn[kOffHand], {}));
    }
    SetBagSizes(belongings);
    return belongings;
}

// The first line is "GOLD STORED WEAPON-SET". Each item adds "KEY BAG SLOT QUANTITY DYES HANDS PAGES IDENTIFIED
// UPGRADE". HANDS has a bit for each hand in each weapon set.
Bags::Belongings Bags::Read(std::span<const std::u16string> lines) {
    const auto words = [](const std::u16string& line) {
        return std::istringstream(std::string(line.begin(), line.end()));
    };
    Belongings belongings;
    SetBagSizes(belongings);
    words(lines.front()) >> belongings.gold >> belongings.storedGold >> belongings.weaponSet;
    belongings.weaponSet %= belongings.weaponSets.size();
    for (const std::u16string& line : lines.subspan(1)) {
        std::string key, upgrade;
        uint32_t bag, slot, quantity, dyes, hands;
        std::istringstream entry = words(line);
        if (!(entry >> key >> bag >> slot >> quantity >> dyes >> hands) || !FindItemKind(key) ||
            !belongings.bags.contains(bag) || slot >= belongings.bags[bag].size())
            continue;
        Item& item = belongings.bags[bag][slot];
        item = Item::Make(key, quantity);
        item.dyes = dyes;
        if (entry >> item.pages >> item.isIdentified) {
            entry >> upgrade;  // stays empty if the item has none
            item.upgrade = FindItemKind(upgrade);
        }
        for (uint32_t hand = 0; hand < 2 * belongings.weaponSets.size(); ++hand)
            if (hands >> hand & 1) belongings.weaponSets[hand / 2][hand % 2] = item.id;
    }
    return belongings;
}

std::vector<std::u16string> Bags::Write(const Belongings& belongings) {
    std::vector<std::u16string> lines;
    const auto add = [&](const auto& first, const auto&... others) {
        std::ostringstream words;
        words << first;
        ((words << ' ' << others), ...);
        const std::string line = words.str();
        lines.emplace_back(line.begin(), line.end());
    };
    add(belongings.gold, belongings.storedGold, belongings.weaponSet);
    for (const auto& [bag, slots] : belongings.bags) {
        for (uint32_t slot = 0; slot < slots.size(); ++slot) {
            const Item& item = slots[slot];
            if (!item) continue;
            uint32_t hands = 0;
            for (uint32_t hand = 0; hand < 2 * belongings.weaponSets.size(); ++hand)
                if (belongings.weaponSets[hand / 2][hand % 2] == item.id) hands |= 1u << hand;
            add(item.kind->key, bag, slot, item.quantity, item.dyes, hands, item.pages, item.isIdentified,
                item.upgrade ? item.upgrade->key : "");
        }
    }
    return lines;
}

// Saves everybody's belongings at once. Otherwise, if the servers are killed, an item that one player has given to
// another could be in both players' bags in the file, or in neither.
void Bags::SaveForEverybodyInMap() {
    for (const Player* player : PlayersInMap()) {
        Bags& bags = player->Get<Bags>();
        bags.m_msUntilSaved = kSaveMs;
        if (Character* saved = player->FindInAccount()) saved->belongings = Write(*bags.m_belongings);
    }
    m_world.accounts.Save();
}

uint32_t Bags::Owner() const { return m_player.map ? m_player.number : 1; }

bool Bags::Exists(Spot spot) const {
    return m_belongings->bags.contains(spot.bag) && spot.slot < m_belongings->bags[spot.bag].size();
}

std::optional<Bags::Spot> Bags::SpotOf(uint32_t item) const {
    if (!item) return {};
    for (const auto& [bag, slots] : m_belongings->bags) {
        auto found = std::ranges::find(slots, item, &Item::id);
        if (found != slots.end()) return Spot{bag, uint32_t(found - slots.begin())};
    }
    return {};
}

std::optional<Bags::Spot> Bags::FreeSpot() const {
    for (const auto& [bag, slots] : m_belongings->bags) {
        auto free = std::ranges::find(slots, 0u, &Item::id);
        if (IsCarried(bag) && free != slots.end()) return Spot{bag, uint32_t(free - slots.begin())};
    }
    return {};
}

Bags::Spot Bags::Resolve(uint32_t bag, uint32_t slot) const {
    if (!m_belongings->bags.contains(bag)) bag = kBackpack;
    const std::vector<Item>& slots = m_belongings->bags[bag];
    if (slot < slots.size()) return {bag, slot};
    const auto free = std::ranges::find(slots, 0u, &Item::id);
    return {bag, uint32_t(free - slots.begin())};  // in a full bag, this slot doesn't exist
}

const Item* Bags::Find(uint32_t item) const {
    const std::optional<Spot> spot = SpotOf(item);
    return spot ? &At(*spot) : nullptr;
}

bool Bags::IsPutAway(uint32_t slot) const { return slot == kOffHand && Wielded() && Wielded()->kind->IsTwoHanded(); }

uint32_t Bags::HealthOfHeldItems() const {
    uint32_t health = 0;
    for (uint32_t hand : {kMainHand, kOffHand})
        if (const Item& held = At({kWorn, hand}); held && !IsPutAway(hand)) health += held.Find(kLineHealth).argument;
    return health;
}

uint32_t Bags::FreeSlots() const {
    uint32_t free = 0;
    for (const auto& [bag, slots] : m_belongings->bags)
        if (IsCarried(bag)) free += uint32_t(std::ranges::count(slots, 0u, &Item::id));
    return free;
}

void Bags::OnEnter() {
    auto [entry, isNew] = m_world.Shared<ByCharacter>().try_emplace(m_player.character.Id());
    m_profession = ProfessionOfLooks(m_player.character.looks);
    const std::vector<std::u16string>& written = m_player.character.belongings;
    if (isNew) entry->second = written.empty() ? MakeBelongings(m_profession) : Read(written);
    Open(entry->second);

    constexpr uint32_t kBook = 0, kLetter = 2, kCodex = 3, kPages = 3;
    constexpr uint32_t kBookTexts = 98760, kLetterText = 98821, kCodexTexts = 98830;  // the ids of texts
    const auto send = [&](uint32_t book, uint32_t page, std::u16string_view title, std::u16string_view text,
                          std::u16string_view hint) {
        Bytes message = Message(kBookPage).U32(book).U8(page);
        Send(message.CountedText(title).CountedText(u"").CountedText(text).CountedText(hint));
    };
    for (uint32_t page = 0; page < kPages; ++page) {
        const uint32_t first = kBookTexts + 2 * page;
        send(kBook, page, EncodeText(first), EncodeText(first + 1), u"");
    }
    send(kLetter, 0, u"", EncodeText(kLetterText), u"");
    for (uint32_t page = 0; page < kPages; ++page) {
        const uint32_t first = kCodexTexts + 3 * page;
        send(kCodex, page, EncodeText(first), EncodeText(first + 1), EncodeText(first + 2));
    }
}

void Bags::Open(Belongings& belongings) {
    constexpr uint32_t kCarried = 1, kEquipment = 2, kStored = 4, kOfMaterials = 5;  // kinds of bags
    constexpr uint32_t kMaterialsPosition = 5, kFirstStorage = 7;
    m_belongings = &belongings;
    const uint32_t owner = Owner();
    SetBagSizes(belongings);
    Send(Message(kInventoryCreated).U16(owner).U8(0));
    Send(Message(kWeaponSetChosen).U16(owner).U8(m_belongings->weaponSet));
    const auto attach = [&](Bag bag, uint32_t bagKind, uint32_t position, const char* key = nullptr) {
        const Item item = key ? Item::Make(key) : Item();
        if (item) Send(item.Describe());
        Send(Message(kBagAdded)
                 .U16(owner)
                 .U8(bagKind)
                 .U8(position)
                 .U16(bag)
                 .U8(uint32_t(m_belongings->bags[bag].size()))
                 .U32(item.id));
    };
    attach(kWorn, kEquipment, 0);
    attach(kBackpack, kCarried, 0, "backpack");
    attach(kPouch, kCarried, 1, "pouch");
    attach(kStorage, kStored, kFirstStorage);
    attach(kSecondStorage, kStored, kFirstStorage + 1);
    attach(kMaterials, kOfMaterials, kMaterialsPosition);
    for (const auto& [bag, slots] : m_belongings->bags)
        for (uint32_t slot = 0; slot < slots.size(); ++slot)
            if (slots[slot]) Put(slots[slot], {bag, slot});  // it is there already, but the client doesn't know
    for (uint32_t set = 0; const auto& [mainHand, offHand] : m_belongings->weaponSets)
        Send(Message(kWeaponSetItems).U16(owner).U8(set++).U32(mainHand).U32(offHand));
    Send(Message(kGoldGained).U16(owner).U32(m_belongings->gold));
    Send(Message(kStoredGoldGained).U16(owner).U32(m_belongings->storedGold));
}

// Armour adapts to the profession of its new owner.
void Bags::Put(const Item& item, Spot spot) {
    At(spot) = item;
    At(spot).profession = m_profession;
    Send(At(spot).Describe());
    Send(Message(kItemPlaced).U16(Owner()).U32(item.id).U16(spot.bag).U8(spot.slot));
}

Item* Bags::StackFor(const Item& item) const {
    for (auto& [bag, slots] : m_belongings->bags)
        for (Item& stack : slots)
            if (IsCarried(bag) && CanJoin(item, stack)) return &stack;
    return nullptr;
}

// Tests on a copy of the bags: takes the items in `leaving` out, and puts the others in.
bool Bags::HasRoomFor(std::span<const Item> items, const Quantities& leaving) const {
    std::vector<Item> slots;
    for (const auto& [bag, inBag] : m_belongings->bags)
        if (IsCarried(bag)) slots.insert(slots.end(), inBag.begin(), inBag.end());
    for (Item& item : slots) {
        const auto taken = leaving.find(item.id);
        if (taken == leaving.end()) continue;
        item.quantity -= std::min(taken->second, item.quantity);
        if (!item.quantity) item = {};
    }
    for (const Item& item : items) {
        const auto stack = std::ranges::find_if(slots, [&](const Item& other) { return CanJoin(item, other); });
        if (stack != slots.end()) {
            stack->quantity += item.quantity;
            continue;
        }
        const auto free = std::ranges::find(slots, 0u, &Item::id);
        if (free == slots.end()) return false;
        *free = item;
    }
    return true;
}

void Bags::Give(const Item& item) {
    Item* stack = StackFor(item);
    if (!stack) return Put(item, FreeSpot().value());
    stack->quantity += item.quantity;
    Send(Message(kItemQuantity).U32(stack->id).U32(stack->quantity));
}

Item Bags::Take(uint32_t id, uint32_t quantity) {
    if (!Find(id) || !quantity) return {};
    const Spot spot = *SpotOf(id);
    Item& item = At(spot);
    if (quantity < item.quantity) {
        item.quantity -= quantity;
        Send(Message(kItemQuantity).U32(id).U32(item.quantity));
        return Item::Make(item.kind->key, quantity);
    }
    const Item taken = std::exchange(item, {});
    Send(Message(kItemTakenOut).U16(Owner()).U32(id));
    ForgetInSets(id);
    UpdateWeaponSets(spot);
    return taken;
}

void Bags::SetIdentified(uint32_t id) {
    if (!Find(id)) return;
    At(*SpotOf(id)).isIdentified = true;
    Send(Find(id)->Describe());
}

void Bags::SetUpgrade(uint32_t id, const ItemKind* upgrade) {
    At(*SpotOf(id)).upgrade = upgrade;
    Send(Find(id)->Describe());
}

void Bags::SetPageFilled(uint32_t book, uint32_t page, bool isFilled) {
    uint32_t& pages = At(*SpotOf(book)).pages;
    if (isFilled)
        pages |= 1u << page;
    else
        pages &= ~(1u << page);
    Send(Find(book)->Describe());
}

void Bags::AddGold(int64_t amount) {
    m_belongings->gold = uint32_t(m_belongings->gold + amount);
    Send(Message(amount < 0 ? kGoldSpent : kGoldGained).U16(Owner()).U32(uint32_t(std::abs(amount))));
}

void Bags::MoveGold(uint32_t newCarried, uint32_t newStored) {
    if (uint64_t(newCarried) + newStored != uint64_t(m_belongings->gold) + m_belongings->storedGold) return;
    const int64_t withdrawn = int64_t(newCarried) - m_belongings->gold;  // negative if the player stores gold
    AddGold(withdrawn);
    m_belongings->storedGold = newStored;
    Send(Message(withdrawn < 0 ? kStoredGoldGained : kStoredGoldSpent).U16(Owner()).U32(uint32_t(std::abs(withdrawn))));
}

// Moves the item. If another one is already there, they form a stack or change places.
void Bags::Move(uint32_t id, Spot to) {
    if (!Find(id) || !Exists(to)) return;
    const Spot from = *SpotOf(id);
    auto fits = [](const Item& item, Spot spot) {
        return !item || spot.bag != kWorn || item.kind->Slot() == spot.slot;
    };
    if (from == to || !fits(At(from), to) || !fits(At(to), from)) return;
    if (Item& stack = At(to); CanJoin(At(from), stack)) {
        stack.quantity += Take(id, UINT32_MAX).quantity;
        return Send(Message(kItemQuantity).U32(stack.id).U32(stack.quantity));
    }
    if (const Item& other = At(to))
        Send(Message(kItemsSwapped).U16(Owner()).U32(id).U32(other.id));
    else
        Send(Message(kItemMoved).U16(Owner()).U32(id).U16(to.bag).U8(to.slot));
    std::swap(At(from), At(to));
    UpdateWeaponSets(from);
    UpdateWeaponSets(to);
}

// Called after an item has come into this slot or left it. The client updates its weapon sets by itself.
void Bags::UpdateWeaponSets(Spot changed) {
    if (changed.bag == kStorage || changed.bag == kSecondStorage) ForgetInSets(At(changed).id);
    if (changed.bag != kWorn) return;
    m_belongings->weaponSets[m_belongings->weaponSet] = {At({kWorn, kMainHand}).id, At({kWorn, kOffHand}).id};
    m_isOutfitSent = false;
}

void Bags::ForgetInSets(uint32_t item) {
    for (auto& set : m_belongings->weaponSets) std::ranges::replace(set, item, 0u);
}

void Bags::Split(uint32_t id, uint32_t quantity, Spot to) {
    const Item* item = Find(id);
    if (!item || !quantity || !Exists(to) || to.bag == kWorn || At(to)) return;
    if (quantity >= item->quantity) return Move(id, to);
    Put(Take(id, quantity), to);
}

void Bags::ChooseWeaponSet(uint32_t set) {
    constexpr uint32_t kWeaponSet = 3;      // the kind of request that is refused
    const bool hasRoom = FreeSlots() >= 2;  // for what both hands hold now
    if (set >= m_belongings->weaponSets.size() || !hasRoom)
        return Send(Message(kItemRequestRefused).U8(kWeaponSet).U32(set));
    m_belongings->weaponSet = set;
    const auto wanted = m_belongings->weaponSets[set];  // a copy, because each move changes the current set
    Send(Message(kWeaponSetChosen).U16(Owner()).U8(set));
    for (uint32_t hand : {kMainHand, kOffHand}) {
        if (wanted[hand])
            Move(wanted[hand], {kWorn, hand});
        else
            Move(At({kWorn, hand}).id, *FreeSpot());
    }
}

void Bags::Dye(uint32_t id, ByteCursor dyes) {
    if (!Find(id) || Find(id)->kind->Slot() == kNotWorn) return;
    uint32_t mixture = 0;
    for (uint32_t dye; ByteCursorTake(dyes, dye);) {
        const bool isDye = Find(dye) && Find(dye)->kind->type == kTypeDye;
        if (isDye) mixture = mixture << 4 | Take(dye, 1).dyes;  // each dye has four bits of the mixture
    }
    if (!mixture) return;
    Item& item = At(*SpotOf(id));
    item.dyes = mixture;
    Send(item.Describe());
    m_isOutfitSent = false;
}

// The client waits for an answer about an item. If the character wears nothing in this slot, the answer names the coat.
void Bags::DyeNewCharacter(uint32_t slot, uint32_t dye) {
    if (slot >= kWornSlots || dye >= kDyeColours) return;
    const uint32_t answered = At({kWorn, slot}) ? slot : kChest;
    Item& item = At({kWorn, answered});
    if (answered == slot) {
        item.dyes = dye;
        Send(item.Describe());
    }
    Send(Message(kItemRenewed).U32(item.id).U32(item.id));
}

void Bags::UndressNewCharacter() {
    if (!m_belongings || m_player.map) return;
    for (Item& item : m_belongings->bags[kWorn]) {
        if (!item) continue;
        Send(Message(kItemTakenOut).U16(Owner()).U32(item.id));
        item = {};
    }
}

void Bags::DressNewCharacter(uint32_t profession) {
    m_profession = profession;
    for (uint32_t slot = 0; const Item& item : MakePreview(profession)) {
        if (item) Put(item, {kWorn, slot});
        ++slot;
    }
}

void Bags::Use(uint32_t id) {
    const Item* item = Find(id);
    if (!item) return;
    if (item->kind->type == kTypeBook) return Send(Message(kBookOpened).U32(id).U32(0));
    if (item->kind->type == kTypeProvisions) {
        constexpr uint32_t kOnlyForTheWounded = 100297;
        Fight& fight = m_player.Get<Fight>();
        if (!fight.CanBeHealed()) return Notify(m_player, EncodeText(kOnlyForTheWounded));
        Take(id, 1);
        return fight.HealPlayer(m_player.number);
    }
    Move(id, {kWorn, item->kind->Slot()});
}

// Shows players who create a character what it will wear.
void Bags::OnEarlyMessage(const ClientMessage& message) {
    if (m_player.map) return;
    if (message.id == kReadyToCreate && !m_belongings) {
        m_preview.bags[kWorn] = MakePreview(m_profession);
        return Open(m_preview);
    }
    if (!m_belongings) return;
    if (message.id == kChooseProfession) DressNewCharacter(message.Number(1));
    if (message.id == kPreviewDye) DyeNewCharacter(message.Number(0), message.Number(1));
}

void Bags::OnMessage(const ClientMessage& message) {
    auto number = [&](size_t field) { return message.Number(field); };
    switch (message.id) {
        case kDropBundle:  // the character holds its weapons again
        case kShowPieces: m_isOutfitSent = false; return;
        case kEquipItem:
        case kUseItem:
        case kConsumeItem: return Use(number(0));
        case kChooseWeaponSet: return ChooseWeaponSet(number(0));
        case kUnequipItem:
            if (number(0) < kWornSlots) Move(At({kWorn, number(0)}).id, Resolve(number(1), number(2)));
            return;
        case kDestroyItem:
            // 0: the client gets no other item for it.
            if (Take(number(0), UINT32_MAX)) Send(Message(kItemExchanged).U32(0).U32(number(0)));
            return;
        case kDyeItem: return Dye(number(0), message.Bytes(1));
        case kMoveItem: return Move(number(0), Resolve(number(1), number(2)));
        case kSwapBags:
            // Positions 0 and 1 are the backpack and the pouch. The client may name them in either order.
            if (number(0) + number(1) == 1) Send(Message(kBagsSwapped).U16(Owner()).U8(0).U8(1));
            return;
        case kSplitItem: return Split(number(0), number(1), Resolve(number(2), number(3)));
        case kStoreGold: return MoveGold(number(0), number(1));
    }
}

void Bags::ShowWornTo(Player& viewer) const {
    if (!m_player.HasAgent()) return;
    Bytes worn = Message(kWornItems).U32(m_player.number);
    const Relay& relay = m_player.Get<Relay>();
    for (uint32_t slot : kSlotsAsTold) {
        const Item& item = m_belongings->bags[kWorn][slot];
        if (item && &viewer != &m_player) viewer.Tell(item.Describe());
        const bool isHidden = IsPutAway(slot) || (slot == kHead && relay.IsHidden(Relay::kHeadgear));
        worn.U32(isHidden ? 0 : item.id);
    }
    viewer.Tell(worn);
    viewer.Tell(Message(kCapeShown).U32(m_player.number).U8(!relay.IsHidden(Relay::kCape)));
}

void Bags::OnTick(uint32_t ms) {
    if (CountDownEnds(m_msUntilSaved, ms)) SaveForEverybodyInMap();
    if (std::exchange(m_isOutfitSent, true)) return;
    for (Player* viewer : PlayersInMap()) ShowWornTo(*viewer);
}

bool Bags::OnCommand(std::u16string_view line) {
    constexpr uint32_t kNoSuchItem = 100358;  // the id of a text
    constexpr std::u16string_view kGive = u"give ";
    if (!line.starts_with(kGive)) return false;
    const std::string key = std::filesystem::path(line.substr(kGive.size())).string();  // converts it to UTF-8
    if (!FindItemKind(key))
        Notify(m_player, EncodeText(kNoSuchItem));
    else if (const Item item = Item::Make(key); HasRoomFor(item))
        Give(item);
    return true;
}
