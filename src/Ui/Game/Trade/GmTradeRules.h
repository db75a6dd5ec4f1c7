// The player's side of a trade, without the frames: which request may be sent when, and what the window shows then.
// There is only one request at a time, and the state changes only when the server has answered.
//
//     kPrompt -> kComposing <-> kOffered -> kAccepted -> kLocked
//                     ^------------------------'
//
// In whatever order clicks and messages arrive, the player accepts only the offer that is shown. While no request is
// pending, the player's cart holds exactly what the server has as the player's offer.
#pragma once

#include <deque>
#include <optional>

#include "Client/Trade/TrdCli.h"

class GmTradeRules {
public:
    enum State { kPrompt, kComposing, kOffered, kAccepted, kLocked, kEnded };
    static constexpr size_t kMostItems = 7;

    class Display {
    public:
        virtual void ShowState() = 0;
        // The partner has made or withdrawn an offer. Removes any question about the old one.
        virtual void UpdatePartnerOffer() = 0;
        virtual void UpdateOwnCart() = 0;                  // makes the cart match the trade client's record
        virtual void SettleAddition(bool isAccepted) = 0;  // the result of Add()
        virtual void End(bool isCompleted) = 0;            // if `isCompleted`, both offers can still be read

    protected:
        ~Display() = default;
    };
    GmTradeRules(Display& display, bool partnerAsks);

    State GetState() const { return m_state; }
    bool CanSendRequest() const;  // false while an answer is pending, and when the trade has ended
    bool CanSubmitOrWithdraw() const { return CanSendRequest() && m_state >= kComposing && m_state <= kAccepted; }
    bool CanAccept() const;
    // Returns null while the partner has no offer.
    const TrdOffer* GetPartnerOffer() const { return m_shownPartnerOffer ? &*m_shownPartnerOffer : nullptr; }
    bool HasPartnerEverChangedOffer() const { return m_hasPartnerEverChangedOffer; }

    // The player's actions. They do nothing when they aren't possible.
    void AcceptPrompt();
    void Add(TrdOffer::Item item);
    void Remove(uint32_t item);
    void WithdrawIfUnaffordable(uint32_t affordableGold);  // how much of the offered gold the player still has
    void SubmitOrWithdraw(uint32_t gold);                  // submits the offer, or takes it back
    void Accept();
    void CancelTrade();
    void StopListening();  // call this when the display is being destroyed: it gets no more calls

private:
    enum Request { kNone, kCancel, kAccept, kUnaccept, kAdd, kRemove, kSubmit, kRetract };

    void AwaitAnswer(Request request);  // call this when the request has been sent
    bool Withdraw();                    // false: there is no offer that could be taken back
    void WithdrawWhenPossible();
    void SendNextInQueue();
    void ClearQueue();
    void OnAnswer(bool isGranted);
    void ApplyGranted(Request request);
    void OnPartnerOffer(bool isSubmitted);
    void OnTradeLocked();
    void End(bool isCompleted);

    Display& m_display;
    State m_state;
    Request m_request = kNone;
    std::deque<uint32_t> m_removals;              // items that wait to be removed from the player's offer
    bool m_mustWithdraw = false;                  // the offer has to be taken back as soon as a request can be sent
    std::optional<TrdOffer> m_shownPartnerOffer;  // the partner's offer, as the player sees it
    bool m_hasPartnerEverChangedOffer = false;    // also true if the partner has only withdrawn an offer
    NoticeListener m_listener;
};
