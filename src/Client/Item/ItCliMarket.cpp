// Lists of items that are on offer. The server sends the entries one by one, and then the number of the list.

#include "Base/rtl/Time.h"
#include "Client/HasRoom.h"
#include "Client/Item/ItCliContext.h"

using namespace MsgTable;

namespace {

constexpr uint32_t kLists = std::tuple_size_v<decltype(ItCliMarket::lists)>;

ItCliMarket& Market() { return ItCliState::Get().market; }

void OnOffer(uint32_t item, uint32_t valueA, uint32_t valueB, uint32_t age) {
    if (GameMsgRequire(HasRoom(Market().arriving)))
        Market().arriving.push_back({item, valueA, valueB, TimeGetSeconds() - age});
}

void OnList(uint32_t index, uint32_t value) {
    auto& list = Market().lists[index];
    list = {std::exchange(Market().arriving, {}), value};
    FrameBroadcast(kMarketListChanged, {index, uint32_t(list->offers.size())});
}

constexpr MsgRecvDef kReceives[] = {
    R<345, OnOffer, U32, U32, U32, U32>,
    R<346, OnList, Below<kLists, U8>, U8>,
};

}  // namespace

void ItCliMarketRegister() { GameMsgJoin({}, kReceives); }

void ItCliMarketRemove(uint32_t item) {
    for (uint32_t index = 0; index < kLists; ++index) {
        if (!Market().lists[index]) continue;
        auto& offers = Market().lists[index]->offers;
        auto found = std::ranges::find(offers, item, &ItCliMarket::Offer::item);
        if (found == offers.end()) continue;
        *found = offers.back();
        offers.pop_back();
        // The notice has the count before the removal.
        FrameBroadcast(kMarketListChanged, {index, uint32_t(offers.size() + 1)});
    }
}

void ItCliMarketReset() {
    const ItCliMarket old = std::exchange(Market(), {});
    for (uint32_t index = 0; index < kLists; ++index)
        if (old.lists[index]) FrameBroadcast(kMarketListChanged, {index, 0});
}
