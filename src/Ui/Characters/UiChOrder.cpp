#include "Ui/Characters/UiChOrder.h"

#include <algorithm>
#include <bitset>
#include <map>

#include "Settings/Pref.h"
#include "Ui/Characters/UiChSummary.h"

namespace {

constexpr uint32_t kMostCards = 255, kNoCard = kMostCards;
using Order = std::map<std::u16string, uint32_t>;  // from the characters' names to their cards

void Save(const Order& order) {
    std::u16string saved;
    for (const auto& [name, card] : order) saved += char16_t(card + 1);  // 0 would end the string
    PrefSetString(kPrefSlotOrder, saved.c_str());
}

uint32_t FirstFree(const Order& order) {
    std::bitset<kMostCards + 1> taken;  // including kNoCard
    for (const auto& [name, card] : order) taken.set(card);
    uint32_t card = 0;
    while (card < kMostCards && taken[card]) ++card;
    return card;
}
bool IsTaken(const Order& order, uint32_t card) {
    return std::ranges::any_of(order, [&](const auto& entry) { return entry.second == card; });
}

// Gives each name its saved card, or else the first free one. Repairs a damaged saved order, but not after a failed
// login, because the account's further slots aren't known then.
void Load(Order& order, uint32_t slots) {
    const std::u16string_view saved = PrefGetString(kPrefSlotOrder);
    const size_t cards = std::min<size_t>(std::max<size_t>(slots, order.size()), kMostCards);
    bool isIntact = true;
    for (size_t i = 0; auto& [name, card] : order) {
        if (i == saved.size()) break;
        const uint32_t wanted = saved[i++] - 1u;  // a damaged 0 wraps, and is too high
        if (wanted < cards && !IsTaken(order, wanted))
            card = wanted;
        else
            isIntact = false;
    }
    for (auto& [name, card] : order)
        if (card == kNoCard) card = FirstFree(order);
    if (!isIntact && GcIsLoggedIn()) Save(order);
}

Order WithoutCards(const std::vector<GcCharacterInfo>& characters) {
    Order order;
    for (const GcCharacterInfo& character : characters) order[character.name.text] = kNoCard;
    return order;
}

}  // namespace

std::vector<GcCharacterInfo> UiChGetUndeletedCharacters() {
    std::vector<GcCharacterInfo> characters;
    GcCharacterInfo info;
    for (uint32_t i = 0; GcGetCharacterInfo(i, info) && characters.size() < kMostCards; ++i)
        if (info.status != kGcCharacterDeleted) characters.push_back(info);
    return characters;
}

uint32_t UiChGetSlotCount() {
    constexpr uint32_t kFreeSlots = 2, kExtraSlotsFeature = 1;
    return std::min(kFreeSlots + GcGetAccountFeature(kExtraSlotsFeature), kMostCards);
}

UiChCards UiChDeal(std::vector<GcCharacterInfo> characters, uint32_t slots, UiChSort sort) {
    UiChCards cards(std::max<size_t>(slots, characters.size()));
    if (sort == UiChSort::kSaved) {
        Order order = WithoutCards(characters);
        Load(order, slots);
        for (const GcCharacterInfo& character : characters) cards[order[character.name.text]] = character;
        return cards;
    }
    std::ranges::sort(characters, {}, [&](const GcCharacterInfo& character) {
        const auto summary = UiChSummaryRead(character);
        // Characters for the arenas come first, and those that were never played last.
        const int kind = !summary || summary->isIncomplete ? 2 : summary->isForArena ? 0 : 1;
        return std::pair(sort == UiChSort::kByKind ? kind : 0, std::u16string_view(character.name));
    });
    std::ranges::copy(characters, cards.begin());
    return cards;
}

void UiChUpdateOrder(const std::vector<GcCharacterInfo>& characters, uint32_t slots, const UiChRosterChange& change) {
    const std::u16string before(change.before), after(change.after);
    // The names from before the change: the saved order has a card for each of them.
    Order order = WithoutCards(characters);
    order.erase(after);
    if (!before.empty()) order[before] = kNoCard;
    Load(order, slots);

    const uint32_t card = before.empty() ? change.cardIfNew : order[before];
    order.erase(before);
    if (!after.empty()) order.emplace(after, IsTaken(order, card) ? FirstFree(order) : card);
    Save(order);
}
