#include "Host/HostBus.h"

#include <dbus/dbus.h>

#include <chrono>
#include <deque>
#include <type_traits>
#include <utility>

namespace {

using Clock = std::chrono::steady_clock;
constexpr std::chrono::milliseconds kNoWait(0);
constexpr std::chrono::milliseconds kPatience(250);  // how long Ask waits for an answer
constexpr std::chrono::seconds kLimit(5);            // how late an answer may be before the connection closes

// An open container in a message that is being written.
class Container {
public:
    Container(DBusMessageIter* outer, int type, const char* signature = nullptr) : m_outer(outer) {
        dbus_message_iter_open_container(outer, type, signature, &m_inner);
    }
    Container(const Container&) = delete;
    ~Container() { dbus_message_iter_close_container(m_outer, &m_inner); }
    operator DBusMessageIter*() { return &m_inner; }

private:
    DBusMessageIter* m_outer;
    DBusMessageIter m_inner;
};

void WriteText(DBusMessageIter* at, const std::string& text) {
    const char* data = text.c_str();
    dbus_message_iter_append_basic(at, DBUS_TYPE_STRING, &data);
}

// IBus sends an object as a structure: the name of its class, a list of attachments, and then its own members.
void WriteObjectHead(DBusMessageIter* at, const char* name) {
    WriteText(at, name);
    const Container noAttachments(at, DBUS_TYPE_ARRAY, "{sv}");
}

void WriteImeText(DBusMessageIter* at, const std::string& text) {
    Container variant(at, DBUS_TYPE_VARIANT, "(sa{sv}sv)");
    Container object(variant, DBUS_TYPE_STRUCT);
    WriteObjectHead(object, "IBusText");
    WriteText(object, text);
    Container looks(object, DBUS_TYPE_VARIANT, "(sa{sv}av)");
    Container list(looks, DBUS_TYPE_STRUCT);
    WriteObjectHead(list, "IBusAttrList");
    const Container noLooks(list, DBUS_TYPE_ARRAY, "v");
}

void Write(DBusMessageIter* at, const HostBusArgument& argument) {
    std::visit(
        [&](const auto& value) {
            using T = std::decay_t<decltype(value)>;
            if constexpr (std::is_same_v<T, std::string>)
                WriteText(at, value);
            else if constexpr (std::is_same_v<T, HostBusImeText>)
                WriteImeText(at, value.text);
            else
                dbus_message_iter_append_basic(at, std::is_signed_v<T> ? DBUS_TYPE_INT32 : DBUS_TYPE_UINT32, &value);
        },
        argument);
}

HostBusValue Read(DBusMessageIter* at);

HostBusValue ReadAll(DBusMessageIter* at) {
    HostBusValue list;
    for (; dbus_message_iter_get_arg_type(at) != DBUS_TYPE_INVALID; dbus_message_iter_next(at))
        list.items.push_back(Read(at));
    return list;
}

HostBusValue Read(DBusMessageIter* at) {
    const int type = dbus_message_iter_get_arg_type(at);
    if (dbus_type_is_container(type)) {
        DBusMessageIter inner;
        dbus_message_iter_recurse(at, &inner);
        return type == DBUS_TYPE_VARIANT ? Read(&inner) : ReadAll(&inner);
    }
    HostBusValue value;
    if (!dbus_type_is_basic(type) || type == DBUS_TYPE_UNIX_FD) return value;  // reading an open file would copy it
    DBusBasicValue basic{};
    dbus_message_iter_get_basic(at, &basic);
    switch (type) {
        case DBUS_TYPE_STRING:
        case DBUS_TYPE_OBJECT_PATH:
        case DBUS_TYPE_SIGNATURE: value.text = basic.str; break;
        case DBUS_TYPE_INT16: value.number = basic.i16; break;
        case DBUS_TYPE_INT32: value.number = basic.i32; break;
        default: value.number = basic.i64;  // smaller types have zeros in the upper bytes
    }
    return value;
}

HostBusValue ReadArguments(DBusMessage* message) {
    DBusMessageIter at;
    return dbus_message_iter_init(message, &at) ? ReadAll(&at) : HostBusValue{};
}

struct Unref {
    void operator()(DBusMessage* message) const { dbus_message_unref(message); }
};
using Message = std::unique_ptr<DBusMessage, Unref>;

class Bus final : public HostBus {
public:
    explicit Bus(DBusConnection* connection) : m_connection(connection) {
        dbus_connection_set_exit_on_disconnect(connection, false);
    }
    ~Bus() override {
        dbus_connection_close(m_connection);
        dbus_connection_unref(m_connection);
    }

    bool IsOpen() const override { return dbus_connection_get_is_connected(m_connection); }

    void Listen(const char* interface) override {
        const std::string rule = std::string("type='signal',interface='") + interface + '\'';
        dbus_bus_add_match(m_connection, rule.c_str(), nullptr);
    }

    void SendOrDrop(const HostBusCall& call) override {
        // Drops the message if earlier ones are still waiting. If the other side doesn't read, they would pile up here.
        if (dbus_connection_get_outgoing_size(m_connection)) return;
        const Message message = Make(call);
        dbus_message_set_no_reply(message.get(), true);
        dbus_connection_send(m_connection, message.get(), nullptr);
    }

    // Waits in its own loop, because the library's own function has no time limit while the connection is full.
    std::optional<HostBusValue> Ask(const HostBusCall& call) override {
        Receive(kNoWait);  // the late answer to an earlier question may have come
        if (m_question) return std::nullopt;
        dbus_connection_send(m_connection, Make(call).get(), &m_question);
        m_asked = Clock::now();
        auto left = kPatience;
        while (m_question && left.count() > 0) {  // Keep resets m_question when the answer arrives
            if (!Receive(left)) return std::nullopt;
            left = std::chrono::ceil<std::chrono::milliseconds>(m_asked + kPatience - Clock::now());
        }
        return m_question ? std::nullopt : std::exchange(m_answer, {});
    }

    bool IsAnswerLate() const override { return m_question != 0; }

    bool Next(HostBusSignal& signal) override {
        Receive(kNoWait);
        if (m_question && Clock::now() - m_asked > kLimit) dbus_connection_close(m_connection);
        if (m_signals.empty()) return false;
        signal = std::move(m_signals.front());
        m_signals.pop_front();
        return true;
    }

private:
    static Message Make(const HostBusCall& call) {
        Message message(dbus_message_new_method_call(call.service, call.path.c_str(), call.interface, call.method));
        DBusMessageIter at;
        dbus_message_iter_init_append(message.get(), &at);
        for (const HostBusArgument& argument : call.arguments) Write(&at, argument);
        return message;
    }

    // Waits until a message arrives, or `patience` is over. Returns false if the connection has closed.
    bool Receive(std::chrono::milliseconds patience) {
        if (!dbus_connection_read_write(m_connection, int(patience.count()))) return false;
        while (const Message message{dbus_connection_pop_message(m_connection)}) Keep(message.get());
        return true;
    }

    void Keep(DBusMessage* message) {
        const int type = dbus_message_get_type(message);
        if (type == DBUS_MESSAGE_TYPE_SIGNAL) {
            m_signals.push_back({dbus_message_get_member(message), ReadArguments(message)});
        } else if (m_question && dbus_message_get_reply_serial(message) == m_question) {
            m_question = 0;
            m_answer.reset();
            if (type != DBUS_MESSAGE_TYPE_ERROR) m_answer = ReadArguments(message);
        }
    }

    DBusConnection* const m_connection;
    uint32_t m_question = 0;  // the serial number of the call that waits for an answer; 0: none
    Clock::time_point m_asked;
    std::optional<HostBusValue> m_answer;
    std::deque<HostBusSignal> m_signals;
};

}  // namespace

const HostBusValue& HostBusValue::operator[](size_t i) const {
    static const HostBusValue s_none;
    return i < items.size() ? items[i] : s_none;
}

std::unique_ptr<HostBus> HostBus::Open(const std::string& address) {
    DBusConnection* connection = dbus_connection_open_private(address.c_str(), nullptr);
    if (!connection) return nullptr;
    auto bus = std::make_unique<Bus>(connection);
    constexpr char kBus[] = "org.freedesktop.DBus";
    // Registers with the bus as dbus_bus_register does, but without waiting longer than Ask.
    const auto name = bus->Ask({kBus, "/org/freedesktop/DBus", kBus, "Hello"});
    if (!name || !dbus_bus_set_unique_name(connection, (*name)[0].text.c_str())) return nullptr;
    return bus;
}

std::string HostBusMachineId() {
    char* id = dbus_try_get_local_machine_id(nullptr);
    const std::string copy = id ? id : "";
    dbus_free(id);
    return copy;
}
