// Looks up the addresses of hosts (ExeSocket.h).
#include <condition_variable>
#include <mutex>
#include <thread>
#include <vector>

#include "Base/rtl/List.h"
#include "Base/rtl/Str.h"
#include "Host/HostSocket.h"
#include "Platform/ExeIo.h"
#include "Platform/ExeIoParts.h"
#include "Platform/ExeSocket.h"
#include "Platform/ExeThread.h"

namespace {

constexpr size_t kHostSize = 128;

struct Request {
    Link<Request> link;
    uint32_t id;
    ExeLookupCallback callback;
    UserWord user;
    uint16_t port;
    char16_t host[kHostSize];  // as the caller gave it, perhaps with a port
    bool isDone = false;
    std::vector<uint32_t> addresses;
};

// Never destroyed: a look-up can last longer than the program.
struct State {
    std::mutex lock;
    std::condition_variable change;
    List<Request, &Request::link> requests;
    uint32_t lastId = 1;
    bool isStopping = false;
    HostThread* thread = nullptr;
};
State& s_lookups = *new State;

// Returns the next request to answer: one that is done or, when the program ends, any. Needs the lock.
Request* NextToAnswer() {
    for (Request* request : s_lookups.requests)
        if (request->isDone || s_lookups.isStopping) return request;
    return nullptr;
}

void Answer(const Request& request) {
    std::vector<SocketAddress> addresses;
    for (uint32_t address : request.addresses) {
        addresses.push_back({.family = kSocketIpv4, .port = 0, .address = address, .zero = {}});
        SocketHtons(request.port, addresses.back());
    }
    request.callback(request.user, request.host, uint32_t(addresses.size()),
                     addresses.empty() ? nullptr : addresses.data());
}

uint32_t RunAnswers(ExeThreadRecord&) {
    std::unique_lock hold(s_lookups.lock);
    for (;;) {
        s_lookups.change.wait(hold, [] { return NextToAnswer() || s_lookups.isStopping; });
        Request* request = NextToAnswer();
        if (!request) return 0;
        request->link.Unlink();
        hold.unlock();
        Answer(*request);
        delete request;
        hold.lock();
    }
}

// Runs on a thread of its own, as a name server may take long to answer. If the request was cancelled meanwhile, it is
// already done or has been deleted, and this result is dropped.
void LookUp(uint32_t id, const std::string& host) {
    std::vector<uint32_t> addresses = HostLookUp(host);
    std::lock_guard hold(s_lookups.lock);
    for (Request* request : s_lookups.requests) {
        if (request->id != id || request->isDone) continue;
        request->addresses = std::move(addresses);
        request->isDone = true;
        s_lookups.change.notify_one();
        return;
    }
}

}  // namespace

void ExeAddrLookup(uint32_t& id, ExeLookupCallback callback, const char16_t* host, uint32_t defaultPort,
                   UserWord user) {
    EdCheck(callback && host);
    ExeIoEnsureStarted();  // ExeIoShutdown then stops our thread when the process exits
    char name[kHostSize];
    StrToAnsi(name, host, sizeof name);
    std::string_view text = name;
    size_t colon = text.find(':');
    uint32_t port = colon < text.size() ? StrToUIntA(name + colon + 1) : 0;

    auto* request = new Request{
        .link = {}, .callback = callback, .user = user, .port = uint16_t(port ? port : defaultPort), .host = {}};
    StrCopyW(request->host, host, kHostSize);
    std::lock_guard hold(s_lookups.lock);
    if (!s_lookups.thread) s_lookups.thread = ThreadCreate(RunAnswers, 0, u"ExeLookup");
    s_lookups.lastId += 2;  // stays odd, and so never becomes 0
    id = request->id = s_lookups.lastId;
    s_lookups.requests.InsertLast(request);
    std::thread(LookUp, request->id, std::string(text.substr(0, colon))).detach();
}

void ExeAddrLookupCancel(ExeLookupCallback callback, uint32_t id) {
    std::lock_guard hold(s_lookups.lock);
    for (Request* request : s_lookups.requests) {
        const bool isMeant = request->callback == callback && (id == 0 || request->id == id);
        if (!isMeant || request->isDone) continue;
        request->isDone = true;  // without addresses
        s_lookups.change.notify_one();
    }
}

void ExeLookupStop() {
    {
        std::lock_guard hold(s_lookups.lock);
        if (!s_lookups.thread) return;
        s_lookups.isStopping = true;
        s_lookups.change.notify_one();
    }
    HostThreadWait(s_lookups.thread, kHostNoLimit);
    HostThreadClose(s_lookups.thread);
    s_lookups.thread = nullptr;
    s_lookups.isStopping = false;
}
