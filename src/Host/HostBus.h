// Messages to other programs of the desktop, by D-Bus. Only one thread at a time may use a connection.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <variant>
#include <vector>

// A value in a message. Structures and lists have items. A variant is read as the value that it contains.
struct HostBusValue {
    const HostBusValue& operator[](size_t i) const;  // an empty value if there are fewer items

    std::string text;
    int64_t number = 0;
    std::vector<HostBusValue> items;
};

struct HostBusSignal {
    std::string name;
    HostBusValue arguments;
};

struct HostBusImeText {  // a text, which is sent inside the object that input methods expect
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

// Ask waits at most a quarter of a second for the answer. While an answer is late, further calls of Ask fail at once,
// so that a program that hangs delays ours only once. After 5 seconds without the answer, the connection closes.
class HostBus {
public:
    static std::unique_ptr<HostBus> Open(const std::string& address);  // may take long; null: nobody answers there
    virtual ~HostBus() = default;

    virtual bool IsOpen() const = 0;
    virtual void Listen(const char* interface) = 0;        // receives all signals of the interface
    virtual void SendOrDrop(const HostBusCall& call) = 0;  // doesn't wait; drops the call while earlier ones are unsent
    // Returns null if the call failed, or if the answer is late.
    virtual std::optional<HostBusValue> Ask(const HostBusCall& call) = 0;
    virtual bool IsAnswerLate() const = 0;
    virtual bool Next(HostBusSignal& signal) = 0;  // false: none has arrived
};
std::string HostBusMachineId();
