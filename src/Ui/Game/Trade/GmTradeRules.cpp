#include "Ui/Game/Trade/GmTradeRules.h"

#include <utility>

GmTradeRules::GmTradeRules(Display& display, bool partnerAsks)
    : m_display(display), m_state(partnerAsks ? kPrompt : kComposing) {
    m_listener.Listen(kTrdActionSucceeded, [this] { OnAnswer(true); });
    m_listener.Listen(kTrdActionFailed, [this] { OnAnswer(false); });
    m_listener.Listen(kTrdPartnerSubmitted, [this] { OnPartnerOffer(true); });
    m_listener.Listen(kTrdPartnerRetracted, [this] { OnPartnerOffer(false); });
    m_listener.Listen(kTrdLocked, [this] { OnTradeLocked(); });
    m_listener.Listen(kTrdCancelled, [this] { End(false); });
    m_listener.Listen(kTrdCompleted, [this] { End(true); });
}

bool GmTradeRules::CanSendRequest() const {
    return m_state != kEnded && m_request == kNone && !TrdCliIsRequestPending();
}

bool GmTradeRules::CanAccept() const {
    // The window can't show more items than kMostItems, and players mustn't accept what they can't see.
    return m_state == kOffered && CanSendRequest() && m_shownPartnerOffer &&
           m_shownPartnerOffer->items.size() <= kMostItems;
}

void GmTradeRules::AcceptPrompt() {
    if (m_state != kPrompt || !CanSendRequest()) return;
    m_state = kComposing;
    m_display.ShowState();
}

void GmTradeRules::Add(TrdOffer::Item item) {
    constexpr uint32_t kMostOfOne = UINT8_MAX;  // the request has only one byte for the count
    const bool isPossible = m_state == kComposing && CanSendRequest() && item.count <= kMostOfOne;
    const bool isSent = isPossible && TrdCliAddItem(item.id, item.count);
    if (isSent)
        AwaitAnswer(kAdd);
    else
        m_display.SettleAddition(false);
}

void GmTradeRules::Remove(uint32_t item) {
    if (m_state >= kLocked) return;
    m_removals.push_back(item);
    SendNextInQueue();
}

// The player may lose gold while an offer is being submitted. Such an offer is withdrawn when the server has answered.
void GmTradeRules::WithdrawIfUnaffordable(uint32_t affordableGold) {
    const bool isOffered = m_state == kOffered || m_state == kAccepted;
    if (m_request == kSubmit || (isOffered && affordableGold < TrdCliGetOwnOffer().gold)) WithdrawWhenPossible();
}

void GmTradeRules::SubmitOrWithdraw(uint32_t gold) {
    if (!CanSubmitOrWithdraw()) return;
    if (m_state != kComposing) {
        Withdraw();
        return;
    }
    const bool isSent = TrdCliSubmitOffer(gold);
    if (isSent) AwaitAnswer(kSubmit);
}

void GmTradeRules::Accept() {
    if (!CanAccept()) return;
    // If the partner's items have changed, shows them instead of accepting. There is no notice when they arrive, only
    // when the gold follows.
    if (m_shownPartnerOffer->items != TrdCliGetPartnerOffer().items) return OnPartnerOffer(true);
    const bool isSent = TrdCliAccept();
    if (isSent) AwaitAnswer(kAccept);
}

void GmTradeRules::CancelTrade() {
    if (!CanSendRequest()) return;
    const bool isCancelled = TrdCliCancel();
    if (!isCancelled) return;
    const bool isSent = TrdCliIsRequestPending();  // false: there is no trade any more, so there was nothing to send
    if (isSent)
        AwaitAnswer(kCancel);
    else
        End(false);
}

void GmTradeRules::AwaitAnswer(Request request) {
    m_request = request;
    m_display.ShowState();
}

// Takes the offer back. Taking back an acceptance does this, too. But the acceptance may be gone already, if the
// partner has withdrawn the other offer.
bool GmTradeRules::Withdraw() {
    const bool takesAcceptanceBack = m_state == kAccepted && TrdCliUnaccept();
    const bool isSent = takesAcceptanceBack || TrdCliRetractOffer();
    if (isSent) AwaitAnswer(takesAcceptanceBack ? kUnaccept : kRetract);
    return isSent;
}

void GmTradeRules::WithdrawWhenPossible() {
    if (m_state >= kLocked) return;
    m_mustWithdraw = true;
    SendNextInQueue();
}

// Removes the waiting items from the offer. If the offer has been submitted, it is withdrawn first.
void GmTradeRules::SendNextInQueue() {
    const bool isIdle = m_removals.empty() && !m_mustWithdraw;
    if (isIdle || !CanSendRequest()) return;
    if (m_state != kComposing) {
        const bool isSent = Withdraw();
        if (isSent) return;
        ClearQueue();  // the items stay in the offer, so the cart has to show them again
        return m_display.UpdateOwnCart();
    }
    m_mustWithdraw = false;  // the offer isn't submitted now
    while (!m_removals.empty()) {
        const uint32_t item = m_removals.front();
        m_removals.pop_front();
        const bool isSent = TrdCliRemoveItem(item);  // false: the item was never in the offer
        if (isSent) return AwaitAnswer(kRemove);
    }
}

void GmTradeRules::ClearQueue() {
    m_removals.clear();
    m_mustWithdraw = false;
}

void GmTradeRules::OnAnswer(bool isGranted) {
    const Request request = std::exchange(m_request, kNone);
    if (request == kCancel && isGranted) return End(false);
    if (request == kAdd) m_display.SettleAddition(isGranted);
    if (isGranted && m_state != kLocked) {
        ApplyGranted(request);
        SendNextInQueue();
    } else {  // the offer stays as it was
        ClearQueue();
        m_display.UpdateOwnCart();
    }
    m_display.ShowState();
}

void GmTradeRules::ApplyGranted(Request request) {
    if (request == kAccept) m_state = kAccepted;
    if (request == kSubmit) m_state = kOffered;
    if (request == kUnaccept || request == kRetract) m_state = kComposing;
}

void GmTradeRules::OnPartnerOffer(bool isSubmitted) {
    if (m_shownPartnerOffer || !isSubmitted) m_hasPartnerEverChangedOffer = true;
    m_shownPartnerOffer = isSubmitted ? std::optional(TrdCliGetPartnerOffer()) : std::nullopt;
    // Withdraws the offer if the player's acceptance is on its way, or has reached the server: it would now apply to
    // goods that the player hasn't seen.
    if (m_request == kAccept || (m_state == kAccepted && isSubmitted))
        WithdrawWhenPossible();
    else if (m_state == kAccepted)
        m_state = kOffered;  // without the partner's offer, there is nothing left to accept
    m_display.UpdatePartnerOffer();
    m_display.ShowState();
}

void GmTradeRules::OnTradeLocked() {
    m_state = kLocked;
    ClearQueue();
    m_display.ShowState();
    m_display.UpdateOwnCart();
}

void GmTradeRules::StopListening() {
    m_listener.ForgetAll();
    m_state = kEnded;
}

void GmTradeRules::End(bool isCompleted) {
    StopListening();
    m_display.End(isCompleted);
}
