// What a player wears, carries and has in storage. It is saved every minute, and when the character leaves a map.
// "/give KEY" gives the player an item of Items.cpp.
#pragma once

#include "sample/servers/Common/World.h"
#include "sample/servers/Game/Items.h"

class Bags : public GameService {
public:
    using GameService::GameService;
    void OnEnter() override;
    void OnLeave() override { SaveForEverybodyInMap(); }
    void OnEarlyMessage(const ClientMessage& message) override;
    void OnMessage(const ClientMessage& message) override;
    void OnTick(uint32_t ms) override;
    bool OnCommand(std::u16string_view line) override;

    const Item* Find(uint32_t item) const;
    const Item* Wielded() const { return At({kWorn, kMainHand}) ? &At({kWorn, kMainHand}) : nullptr; }
    uint32_t HealthOfHeldItems() const;               // what they add to the player's health
    uint32_t FreeSlots() const;                       // in the carried bags
    void Give(const Item& item);                      // only call it if there is room
    using Quantities = std::map<uint32_t, uint32_t>;  // by item
    bool HasRoomFor(std::span<const Item> items, const Quantities& leaving) const;
    bool HasRoomFor(const Item& item) const { return HasRoomFor({&item, 1}, {}); }
    // Takes at most what is there. Returns nothing if there is no such item.
    Item Take(uint32_t item, uint32_t quantity);
    void SetIdentified(uint32_t item);
    void SetUpgrade(uint32_t item, const ItemKind* upgrade);  // null removes it
    void SetPageFilled(uint32_t book, uint32_t page, bool isFilled);
    uint32_t Gold() const { return m_belongings->gold; }
    void AddGold(int64_t amount);
    void UndressNewCharacter();
    void GiveFirstBelongings(Character& character) const;           // to a new character, in the chosen dyes
    static std::vector<Item> MakeFirstArmour(uint32_t profession);  // by slot
    void ShowWornTo(Player& viewer) const;

private:
    static constexpr int32_t kSaveMs = 60'000;
    enum Bag : uint32_t { kWorn = 1, kBackpack, kStorage, kPouch, kSecondStorage, kMaterials };
    struct Spot {
        uint32_t bag, slot;
        bool operator==(const Spot&) const = default;
    };
    struct Belongings {
        std::map<uint32_t, std::vector<Item>> bags;
        std::array<std::array<uint32_t, 2>, 4> weaponSets = {};  // the items for the main hand and the off hand
        uint32_t weaponSet = 0;
        uint32_t gold = 0, storedGold = 0;
    };
    using ByCharacter = std::map<Id128, Belongings>;
    static Belongings MakeBelongings(uint32_t profession);
    static std::vector<Item> MakePreview(uint32_t profession);
    static Belongings Read(std::span<const std::u16string> lines);
    static std::vector<std::u16string> Write(const Belongings& belongings);
    void SaveForEverybodyInMap();

    uint32_t Owner() const;  // 1 while the character is being created
    Item& At(Spot spot) const { return m_belongings->bags[spot.bag][spot.slot]; }
    bool Exists(Spot spot) const;
    Item* StackFor(const Item& item) const;  // a stack that the item can join, or null
    std::optional<Spot> SpotOf(uint32_t item) const;
    std::optional<Spot> FreeSpot() const;  // in a carried bag
    bool IsPutAway(uint32_t slot) const;   // a shield, while the weapon takes both hands
    static bool IsCarried(uint32_t bag) { return bag == kBackpack || bag == kPouch; }

    // Returns the bag and the slot. The client may leave the choice of either to the server.
    Spot Resolve(uint32_t bag, uint32_t slot) const;

    static void SetBagSizes(Belongings& belongings);
    void Open(Belongings& belongings);
    void Put(const Item& item, Spot spot);
    void Move(uint32_t item, Spot to);
    void Split(uint32_t item, uint32_t quantity, Spot to);
    void UpdateWeaponSets(Spot changed);
    void ForgetInSets(uint32_t item);
    void ChooseWeaponSet(uint32_t set);
    void Dye(uint32_t item, ByteCursor dyes);
    void DyeNewCharacter(uint32_t slot, uint32_t dye);
    void DressNewCharacter(uint32_t profession);
    void Use(uint32_t item);
    void MoveGold(uint32_t newCarried, uint32_t newStored);

    Belongings* m_belongings = nullptr;  // null until Open
    Belongings m_preview;                // for a character that is being created
    uint32_t m_profession = 1;
    int32_t m_msUntilSaved = kSaveMs;
    bool m_isOutfitSent = true;  // false: the next tick shows everybody what the player wears
};
