// Notices: how the game reports an event to all code that listens for it. Each notice is declared once, with its
// record, in the header of the module that posts it. Posting or reading it with a different record doesn't compile.
//
//     struct ItemMoved { uint32_t item, bag; };
//     constexpr UiEventCode<ItemMoved> kItemMoved{0x100000E5};
//
//     FrameBroadcast(kItemMoved, {item, bag});
//     listener.Listen(kItemMoved, [this](const ItemMoved& moved) { ... });
//
// A notice with a result is a question: `UiEventCode<void, UiState>` is posted as FrameBroadcast(code, state) and heard
// as `[](UiState& state) { ... }`. Notices need no frames, and arrive before FrameBroadcast returns.
#pragma once

#include <functional>
#include <type_traits>

#include "Base/rtl/List.h"
#include "Base/rtl/Types.h"

template <class Record = void, class Result = void>
struct UiEventCode {
    uint32_t code;
};

// Calls all listeners, in the order in which they subscribed. Those that subscribe meanwhile are left out. If a
// listener broadcasts the same code itself, the second notice reaches only the listeners that have had the first one.
void FrameBroadcastCode(uint32_t code, const void* data = nullptr, void* result = nullptr);

inline void FrameBroadcast(UiEventCode<> notice) { FrameBroadcastCode(notice.code); }
template <class Record>
void FrameBroadcast(UiEventCode<Record> notice, const std::type_identity_t<Record>& record) {
    FrameBroadcastCode(notice.code, &record);
}
template <class Result>
void FrameBroadcast(UiEventCode<void, Result> question, Result& result) {
    FrameBroadcastCode(question.code, nullptr, &result);
}
template <class Record, class Result>
void FrameBroadcast(UiEventCode<Record, Result> question, const std::type_identity_t<Record>& record, Result& result) {
    FrameBroadcastCode(question.code, &record, &result);
}

// Listens for notices as long as it lives. It may be destroyed while it handles one.
class NoticeListener {
public:
    NoticeListener() = default;
    NoticeListener(const NoticeListener&) = delete;
    ~NoticeListener() { ForgetAll(); }

    // `function` gets the notice's record and a reference to its result, if the notice has them. It may also have no
    // parameters. Listening to the same notice again replaces the function.
    template <class Record, class Result, class Function>
    void Listen(UiEventCode<Record, Result> notice, Function function) {
        ListenToCode(notice.code, [function]([[maybe_unused]] const void* data, [[maybe_unused]] void* result) {
            if constexpr (std::is_invocable_v<Function>)
                function();
            else if constexpr (std::is_void_v<Result>)
                function(*static_cast<const Record*>(data));
            else if constexpr (std::is_void_v<Record>)
                function(*static_cast<Result*>(result));
            else
                function(*static_cast<const Record*>(data), *static_cast<Result*>(result));
        });
    }
    template <class Record, class Result>
    void Forget(UiEventCode<Record, Result> notice) {
        ForgetCode(notice.code);
    }
    void ForgetAll();

    // These functions listen to codes without a record type, such as those of the messages that frames subscribe to.
    using Call = std::function<void(const void* data, void* result)>;
    void ListenToCode(uint32_t code, Call call);
    void ForgetCode(uint32_t code);

    struct Subscription {
        uint32_t code;
        Call call;
        Link<Subscription> ofCode, ofListener;
    };

private:
    Subscription* Find(uint32_t code) const;

    List<Subscription, &Subscription::ofListener> m_subscriptions;
};
