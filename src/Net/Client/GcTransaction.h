// Requests to the servers. They wait in one queue, and only the oldest one runs: it waits for its connection, sends its
// message, waits for the answer and posts its result. Most consist of a record, a function that sends it, and a
// function that applies a successful result:
//
//     GcQueueRequest(GcRequest::kDeleteCharacter, GcPosted::kCharacterDeleted, GcDeleteResult{.name = name},
//                    [](auto& request) { AuthSend<7>(request.sequence, request.record.name); });
#pragma once

#include "Base/rtl/List.h"
#include "Net/Client/Gc.h"

class GcTransaction {
public:
    enum class State { kNew, kWaiting, kSent, kAnswered };

    explicit GcTransaction(GcRequest itsKind);  // adds itself to the queue, which deletes it in the end
    virtual ~GcTransaction() = default;

    virtual bool Start();  // false: try again later
    // Returns the state of the connection that the request needs: 0 if it is ready, -1 to wait, or a GcError.
    virtual int32_t GetConnStatus(uint32_t& connection);
    virtual void Send() = 0;
    virtual void ApplyAndPostResult() = 0;

    Link<GcTransaction> link;
    const GcRequest kind;
    const uint32_t sequence;  // repeated in the server's answers
    State state = State::kNew;
    uint32_t result = 0;             // any value but 0 ends the request
    uint32_t connection = 0;         // the connection on which the request was sent
    bool changesLoginState = false;  // the interface gets the login's state when the request ends
};

void GcRunTransactions();  // call it after each new request, and after each event that a request may wait for

// Cancelled requests post their results in the next GcRunTransactions.
void GcCancelTransactions(std::initializer_list<GcRequest> kinds);  // spares requests that have been answered
constexpr std::initializer_list<GcRequest> kGcTravelRequests = {GcRequest::kDistrictCounts, GcRequest::kTicket,
                                                                GcRequest::kGameConnection};
// Cancels all requests. Uploads that still wait for their turn are sent, but nothing waits for their answers.
void GcCancelTransactions();
void GcDiscardTransactions();  // calls GcCancelTransactions, and deletes all requests without posting their results

// Answers that no request is waiting for are ignored.
GcTransaction* GcTransactionFind(uint32_t sequence);           // null: no request is waiting for this answer
bool GcTransactionFinish(uint32_t sequence, uint32_t result);  // returns whether the request succeeded

void GcNotifyLoginState();
void GcNotifyChatResult(uint32_t result, uint32_t value, const char16_t* name, const char16_t* text);
void GcPostEvent(GcPosted id, const void* data, uint32_t size);
template <class Record>
void GcPostEvent(GcPosted id, const Record& record) {
    static_assert(std::is_trivially_copyable_v<Record>);
    GcPostEvent(id, &record, sizeof record);
}

template <class Record>
class GcRecordTransaction : public GcTransaction {
public:
    GcRecordTransaction(GcRequest itsKind, const Record& itsRecord) : GcTransaction(itsKind), record(itsRecord) {}

    Record record;
};

// Finds the request that an answer belongs to, if it has a record of this type.
template <class Record>
GcRecordTransaction<Record>* GcFindWaiting(uint32_t sequence) {
    return dynamic_cast<GcRecordTransaction<Record>*>(GcTransactionFind(sequence));
}

template <class Record, class SendFunction, class SuccessFunction>
class GcSimpleTransaction final : public GcRecordTransaction<Record> {
public:
    GcSimpleTransaction(GcRequest kind, GcPosted posted, const Record& record, SendFunction send,
                        SuccessFunction succeed)
        : GcRecordTransaction<Record>(kind, record), m_posted(posted), m_send(send), m_succeed(succeed) {}

    void Send() override { m_send(*this); }
    void ApplyAndPostResult() override {
        this->record.result = this->result;
        if (this->result == 0) m_succeed(*this);
        GcPostEvent(m_posted, this->record);
    }

private:
    GcPosted m_posted;
    SendFunction m_send;
    SuccessFunction m_succeed;
};

constexpr auto kGcNothing = [](auto&) {};

template <class Record, class SendFunction, class SuccessFunction = decltype(kGcNothing)>
void GcQueueRequest(GcRequest kind, GcPosted posted, const Record& record, SendFunction send,
                    SuccessFunction succeed = kGcNothing) {
    new GcSimpleTransaction(kind, posted, record, send, succeed);
    GcRunTransactions();
}
