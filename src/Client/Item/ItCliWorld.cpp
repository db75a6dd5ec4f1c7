// Items on the ground. Each is an agent, and may be reserved for one player for a while.

#include <cmath>

#include "Client/AgentViews.h"
#include "Client/Item/ItCliContext.h"

using namespace ItemClient;
using namespace MsgTable;

namespace {

// Creates or destroys the view of an item on the ground. Notifications are queued, so the item may be gone by now, or
// its number may belong to another item. That is why the agent's record holds the item's number, not a pointer.
void OnAgent(const AgNotifyRecord& notification) {
    CItem* item = ItCliFindItem(uint32_t(UserWord(notification.record)));
    if (notification.code == AgNotifyCode::kCreated && item) {
        item->agent = notification.agent;
        Views().AvCreateItem(item->agent, item->id);
        if (item->reservation) Views().AvItemSetReservedFor(item->agent, item->reservation->owner);
    } else if (notification.code == AgNotifyCode::kRemoved) {
        if (item && item->agent == notification.agent) item->agent = 0;
        Views().AvDestroyItem(notification.agent);
    }
}

AgOwner CreateAgent(AgentId, uint32_t item, uint32_t allegiance) {
    if (!ItCliItemExists(item) || allegiance != 0) return {};  // items have no allegiance
    return {OnAgent, reinterpret_cast<void*>(UserWord(item))};
}

void OnReserved(uint32_t id, AgentId owner, float seconds) {
    constexpr float kLongest = 2'000'000;  // longer times overflow the clock's milliseconds
    CItem* item = ItCliFindItem(id);
    if (!GameMsgRequire(item && item->details && seconds >= 0 && seconds <= kLongest)) return;
    ItCliEndPickUpReservation(*item);
    // The view of an item that is on the ground already doesn't get the new owner.
    item->reservation = std::make_unique<ItemTimer>(*item, owner);
    const auto ms = uint32_t(std::llrint(seconds * 1000.0));
    if (ms != 0)
        AgTimerScheduleServer(*item->reservation, AgGetServerTime() + ms);
    else
        ItCliEndPickUpReservation(*item);  // also tells the view that nobody has a reservation
}

void OnPickedUp(uint32_t id, AgentId picker) {
    CItem* item = ItCliFindItem(id);
    if (!GameMsgRequire(item)) return;
    ItCliEndPickUpReservation(*item);
    item->info.flags &= ~kItemReserved;
    if (item->agent) Views().AvItemPickUp(item->agent, picker);
}

constexpr MsgRecvDef kReceives[] = {
    R<310, OnReserved, U32, U16, FloatBits>,
    R<347, OnPickedUp, U32, U16>,
    R<362, [](AgentId item, AgentId holder) { Views().AvItemDropFrom(item, holder); }, U16, U16>,
};

}  // namespace

ItemTimer::ItemTimer(CItem& itsItem, AgentId itsOwner) : AgTimerEntry(itsItem.id), item(itsItem), owner(itsOwner) {}
void ItemTimer::OnDue() { ItCliEndPickUpReservation(item); }  // also deletes this timer

void ItCliWorldRegister() { GameMsgJoin({}, kReceives); }
void ItCliWorldRegisterKind() { AgRegisterAgentKind(AgKind::kItem, CreateAgent); }

void ItCliEndPickUpReservation(CItem& item) {
    if (!item.reservation) return;
    item.reservation.reset();
    if (item.agent) Views().AvItemSetReservedFor(item.agent, 0);
}
