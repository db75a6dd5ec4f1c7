#include "Client/Trade/TrdCli.h"

#include <optional>
#include <string>

#include "Client/HasRoom.h"
#include "Client/Item/ItCli.h"
#include "Client/Service.h"

namespace {

using namespace MsgTable;

enum Request : uint16_t { kJoin, kCancel, kAdd, kSubmit, kUnaccept, kRemove, kRetract, kAccept };
using Sends = SendTable<S<kJoin, U32>,        // partner
                        S<kCancel>,           //
                        S<kAdd, U32, U8>,     // item, count
                        S<kSubmit, U32>,      // gold
                        S<kUnaccept>,         //
                        S<kRemove, U32, U8>,  // item, count
                        S<kRetract>,          //
                        S<kAccept>>;

enum Result : uint32_t { kDone, kRefused, kEnded, kLocked };

struct Pending {
    Request request;
    TrdOffer::Item item = {};
    uint32_t gold = 0;
};

struct Trade {
    bool isOpen = false;
    bool hasSubmitted = false, hasAccepted = false;  // set when the request is sent, and reset if the server refuses
    std::optional<Pending> pending;
    TrdOffer own, partner;
};

struct TrdCliContext {
    Trade trade;
    std::optional<std::u16string> partnerName;
};
using State = ServiceState<TrdCliContext, kPropTrade>;
Trade& TheTrade() { return State::Get().trade; }

// Sends a request with these values, and remembers what Apply will need if the server accepts it.
template <Request Id, class... Values>
bool Ask(const Pending& details, const Values&... values) {
    if (TheTrade().pending || !GcGetGameConn()) return false;
    TheTrade().pending = details;
    GameMsgSend<Sends, Id>(values...);
    return true;
}
template <Request Id>
bool Ask() {
    return Ask<Id>({Id});
}

void TrdCliReset() { TheTrade() = {}; }  // keeps partnerName, which the trade window resets

void ReleaseItems() {
    const std::vector<TrdOffer::Item> items = TheTrade().own.items;  // a copy: listeners may change the offer
    for (const TrdOffer::Item& item : items) FrameBroadcast(kTrdItemReleased, item.id);
}

void End(UiEventCode<> how) {
    ReleaseItems();
    FrameBroadcast(how);
    TrdCliReset();
}

void Apply(Trade& trade, const Pending& done) {
    std::vector<TrdOffer::Item>& items = trade.own.items;
    switch (done.request) {
        case kCancel: ReleaseItems(); return TrdCliReset();  // without kTrdCancelled, as the player knows
        case kAdd: items.push_back(done.item); return FrameBroadcast(kTrdItemOffered, done.item.id);
        case kRemove:
            if (auto found = std::ranges::find(items, done.item); found != items.end()) {
                items.erase(found);
                FrameBroadcast(kTrdItemReleased, done.item.id);
            }
            break;
        case kSubmit: trade.own.gold = done.gold; break;
        case kRetract: trade.hasSubmitted = false; break;
        case kUnaccept: trade.hasSubmitted = trade.hasAccepted = false; break;
        case kJoin:
        case kAccept: break;
    }
}

void Undo(Trade& trade, const Pending& refused) {
    if (refused.request == kAccept) trade.hasAccepted = false;
    if (refused.request == kSubmit) trade.hasSubmitted = false;
}

void OnResult(uint32_t result) {
    Trade& trade = TheTrade();
    if (!trade.isOpen) return;
    if (result == kEnded) return End(kTrdCancelled);
    if (result == kLocked) return FrameBroadcast(kTrdLocked);  // no answer: the request stays pending
    if (result != kDone && result != kRefused) return;
    if (const auto pending = trade.pending) {  // a copy, because Apply may reset the trade
        if (result == kDone)
            Apply(trade, *pending);
        else
            Undo(trade, *pending);
    }
    trade.pending.reset();
    FrameBroadcast(result == kDone ? kTrdActionSucceeded : kTrdActionFailed);
}

template <bool PartnerAsks>
void OnOpened(uint32_t partner) {
    if (!GameMsgRequire(!TheTrade().isOpen)) return;
    TheTrade().isOpen = true;
    if (PartnerAsks) GameMsgSend<Sends, kJoin>(partner);  // joins at once; the player can still cancel
    FrameBroadcast(kTrdOpened, {PartnerAsks, partner});
}

void OnPartnerItemCount(uint32_t /*zero*/, uint32_t itemCount) { FrameBroadcast(kTrdPartnerItemCount, itemCount); }
void OnPartnerItem(uint32_t item, uint32_t count) {
    std::vector<TrdOffer::Item>& items = TheTrade().partner.items;
    if (GameMsgRequire(count && ItCliItemExists(item) && HasRoom(items))) items.push_back({item, count});
}

void OnPartnerSubmitted(uint32_t gold) {
    TheTrade().partner.gold = gold;
    FrameBroadcast(kTrdPartnerSubmitted);
}

// The partner's offer has ended, but the player's acceptance stays.
void OnPartnerOfferVoid() {
    TheTrade().partner = {};
    FrameBroadcast(kTrdPartnerRetracted);
}

void OnPartnerRetracted() {
    TheTrade().hasAccepted = false;
    OnPartnerOfferVoid();
}

constexpr MsgRecvDef kReceives[] = {
    R<0, OnOpened<true>, U32>,
    R<1, OnResult, U8>,
    R<2, OnPartnerItemCount, Below<1, U8>, U32>,  // the first field is always 0
    R<3, OnPartnerSubmitted, U32>,
    R<4, OnPartnerItem, U32, U8>,
    R<5, OnOpened<false>, U32>,
    R<6, GameMsgToNotice<kTrdPartnerAccepted>>,
    R<7, OnPartnerRetracted>,
    R<8, OnPartnerOfferVoid>,
    R<9, [] { End(kTrdCompleted); }>,
};

}  // namespace

void TrdCliRegister() {
    State::RegisterSlot();
    GameMsgJoin(Sends::kRows, kReceives);
    ServiceAddMapReset(ServiceResetTurn::kTrade, TrdCliReset);
}

bool TrdCliAddItem(uint32_t item, uint32_t count) { return Ask<kAdd>({kAdd, {item, count}}, item, count); }

bool TrdCliRemoveItem(uint32_t item) {
    const auto& items = TheTrade().own.items;
    auto found = std::ranges::find(items, item, &TrdOffer::Item::id);
    return found != items.end() && Ask<kRemove>({kRemove, *found}, item, found->count);
}

bool TrdCliSubmitOffer(uint32_t gold) {
    if (TheTrade().hasSubmitted || !Ask<kSubmit>({kSubmit, {}, gold}, gold)) return false;
    TheTrade().hasSubmitted = true;
    return true;
}

bool TrdCliAccept() {
    if (!Ask<kAccept>()) return false;
    TheTrade().hasAccepted = true;
    return true;
}

bool TrdCliRetractOffer() { return TheTrade().hasSubmitted && Ask<kRetract>(); }
bool TrdCliUnaccept() { return TheTrade().hasAccepted && Ask<kUnaccept>(); }
bool TrdCliCancel() { return !TheTrade().isOpen || Ask<kCancel>(); }
bool TrdCliIsRequestPending() { return TheTrade().pending.has_value(); }

const TrdOffer& TrdCliGetOwnOffer() { return TheTrade().own; }
const TrdOffer& TrdCliGetPartnerOffer() { return TheTrade().partner; }

void TrdCliSetPartnerName(const char16_t* name) {
    State::Get().partnerName = name ? std::optional<std::u16string>(name) : std::nullopt;
}
bool TrdCliIsPartnerName(const char16_t* name) { return name && State::Get().partnerName == name; }
