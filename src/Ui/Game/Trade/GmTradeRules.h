// The player's side of a trade, without any frames: which request may go out when, and what the window has to show
// after it. It sends one request at a time and moves only when the server has answered.
//
//     kPrompt -> kComposing <-> kOffered -> kAccepted -> kLocked
//                     ^------------------------'
//
// Whatever the order of clicks and messages: the player accepts only the offer that is shown, and whenever no request
// is under way the own cart holds just what the server has as the own offer.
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
        virtual void ShowPartnerOffer() = 0;  // it is another one, or none: questions about the last are void
        virtual void ShowOwnOffer() = 0;      // as the trade client has it, whatever the player did to the cart
        virtual void SettleAddition(bool isAccepted) = 0;
        virtual void End(bool isCompleted) = 0;  // both offers can still be read if it is

    protected:
        ~Display() = default;
    };
    GmTradeRules(Display& display, bool partnerAsks);

    State GetState() const { return m_state; }
    bool IsBusy() const;
    bool CanModify() const { return !IsBusy() && m_state >= kComposing && m_state <= kAccepted; }
    bool CanAccept() const;
    const TrdOffer* GetPartnerOffer() const { return m_shown ? &*m_shown : nullptr; }  // null: there is none yet
    bool HasPartnerChangedOffer() const { return m_hasChanged; }

    // What the player does. What doesn't fit the moment does nothing.
    void View();
    void Add(TrdOffer::Item item);
    void Remove(uint32_t item);
    void LimitGold(uint32_t gold);  // there is no more than this to offer
    void Modify(uint32_t gold);     // submits the offer, or takes it back
    void Accept();
    void Cancel();
    void Abandon();  // the display goes, and is told nothing more

private:
    enum Request { kNone, kCancel, kAccept, kUnaccept, kAdd, kRemove, kSubmit, kRetract };
    static constexpr uint32_t kWithdrawal = 0;  // in the queue: the offer is to be taken back, and no more

    bool Begin(Request request, bool isSent);
    bool Withdraw();
    void RunQueue();
    void OnAnswer(bool isDone);
    void Advance(Request request);
    void OnPartnerOffer(bool isSubmitted);
    void OnLocked();
    void End(bool isCompleted);

    Display& m_display;
    State m_state;
    Request m_request = kNone;
    std::deque<uint32_t> m_removals;
    std::optional<TrdOffer> m_shown;
    bool m_hasChanged = false;
    NoticeListener m_listener;
};
