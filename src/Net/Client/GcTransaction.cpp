#include "Net/Client/GcTransaction.h"

#include <algorithm>

#include "Net/Client/GcAuth.h"
#include "Net/Client/GcConn.h"
#include "Net/Client/GcPortal.h"

namespace {

constexpr uint32_t kLoggedOutElsewhere = 14;

List<GcTransaction, &GcTransaction::link> s_queue;

uint32_t NextSequence() {
    static uint32_t s_last = 0;
    if (++s_last == 0) ++s_last;  // 0: no request
    return s_last;
}

// Runs a request as far as possible. Returns false if it has to wait.
bool Run(GcTransaction& transaction) {
    using State = GcTransaction::State;
    while (transaction.result == 0 && transaction.state != State::kAnswered) {
        if (transaction.state == State::kNew) {
            if (!transaction.Start()) return false;
            transaction.state = State::kWaiting;
        }
        uint32_t connection = 0;
        int32_t status = transaction.GetConnStatus(connection);
        bool wasSent = transaction.state == State::kSent;
        if (status > 0) {
            transaction.result = uint32_t(status);  // a GcError
        } else if (!wasSent) {
            if (status < 0) return false;  // the connection isn't ready yet
            transaction.connection = connection;
            transaction.Send();
            transaction.state = State::kSent;
        } else {
            const bool canBeAnswered = status == 0 && connection == transaction.connection;
            if (canBeAnswered) return false;
            transaction.result = kGcConnectionLost;
        }
    }
    return true;
}

// Sends a request if it is an upload that still waits behind another request. Nothing needs its answer.
void SendWaitingUpload(GcTransaction& transaction) {
    const bool isUpload =
        transaction.kind == GcRequest::kUploadPreferences || transaction.kind == GcRequest::kCharacterData;
    const bool isWaiting = transaction.result == 0 && transaction.state < GcTransaction::State::kSent;
    uint32_t connection;
    if (isUpload && isWaiting && transaction.GetConnStatus(connection) == 0) transaction.Send();
}

}  // namespace

GcTransaction::GcTransaction(GcRequest itsKind) : kind(itsKind), sequence(NextSequence()) { s_queue.InsertLast(this); }

bool GcTransaction::Start() {
    GcConnSelectAuth();
    return true;
}

int32_t GcTransaction::GetConnStatus(uint32_t& connection) { return GcAuthStatus(connection); }

void GcRunTransactions() {
    while (GcTransaction* first = s_queue.First()) {
        if (!Run(*first)) return;
        first->ApplyAndPostResult();
        if (first->changesLoginState || first->result == kLoggedOutElsewhere) GcNotifyLoginState();
        delete first;
    }
}

void GcDiscardTransactions() {
    GcCancelTransactions();  // sends the uploads
    while (GcTransaction* first = s_queue.First()) delete first;
}

void GcCancelTransactions() {
    for (GcTransaction* transaction : s_queue) {
        SendWaitingUpload(*transaction);
        transaction->result = kGcCancelled;
    }
}

// It is too late to cancel a request that has been answered, even if its result hasn't been posted yet. For example, a
// game server may accept a connection, and in the same moment send the player to another map.
void GcCancelTransactions(std::initializer_list<GcRequest> kinds) {
    for (GcTransaction* transaction : s_queue) {
        const bool isAnswered = transaction->state == GcTransaction::State::kAnswered;
        if (!isAnswered && std::ranges::find(kinds, transaction->kind) != kinds.end())
            transaction->result = kGcCancelled;
    }
}

void GcCancelPending(GcRequest kind) {
    if (kind == GcRequest::kLogin) GcPortalCancelLogin();
    GcCancelTransactions({kind});
    GcRunTransactions();
}

GcTransaction* GcTransactionFind(uint32_t sequence) {
    for (GcTransaction* transaction : s_queue)
        if (transaction->sequence == sequence)
            return transaction->state == GcTransaction::State::kSent ? transaction : nullptr;
    return nullptr;
}

bool GcTransactionFinish(uint32_t sequence, uint32_t result) {
    GcTransaction* transaction = GcTransactionFind(sequence);
    if (!transaction) return false;
    transaction->state = GcTransaction::State::kAnswered;
    transaction->result = result;
    return result == 0;
}

void GcNotifyLoginState() { GcPostEvent(GcPosted::kLoginState, uint32_t(GcIsLoggedIn())); }
