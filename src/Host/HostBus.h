// Messages to other programs of the desktop, by D-Bus. For one thread at a time.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <variant>
#include <vector>

// What a message holds. A structure or a list has items; of a variant, only what is in it counts.
struct HostBusValue {
    const HostBusValue& operator[](size_t i) const;  // an empty one when there are fewer

    std::string text;
    int64_t number = 0;
    std::vector<HostBusValue> items;
};

struct HostBusSignal {
    std::string name;
    HostBusValue arguments;
};

struct HostBusImeText {  // a text in the wrapping that input methods want
    std::string text;
};
using HostBusArgument = std::variant<uint32_t, int32_t, std::string, HostBusImeText>;

struct HostBusCall {
    const char* service;
    std::string path;
    const char* interface;
    const char* method;
    std::vector<HostBusArgument> arguments = {};
};

// A question waits a quarter of a second. As long as its answer is late, others aren't asked: who hangs must not hold
// them up as well. After some seconds without it the connection ends.
class HostBus {
public:
    static std::unique_ptr<HostBus> Open(const std::string& address);  // null: nobody listens there. It may wait long
    virtual ~HostBus() = default;

    virtual bool IsOpen() const = 0;
    virtual void Listen(const char* interface) = 0;                        // to signals that are meant for everybody
    virtual void Send(const HostBusCall& call) = 0;                        // without waiting
    virtual std::optional<HostBusValue> Ask(const HostBusCall& call) = 0;  // null: it was refused, or has no answer yet
    virtual bool IsWaiting() const = 0;                                    // for a late answer
    virtual bool Next(HostBusSignal& signal) = 0;                          // false: nothing has come
};
std::string HostBusMachineId();
