// Notices: how the game tells whoever cares that something has happened. Each is declared once, in the header of the
// module that posts it, with its record; posting or reading it with another one doesn't compile.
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

// To all who listen, in the order in which they began. Who begins meanwhile is left out.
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

// Hears notices for as long as it lives, which may end in the middle of one.
class NoticeListener {
public:
    NoticeListener() = default;
    NoticeListener(const NoticeListener&) = delete;
    ~NoticeListener() { ForgetAll(); }

    // The function may leave out the record. Listening to a notice again replaces it.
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

    // For the frames' own messages, which go the same way.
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
