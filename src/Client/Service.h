// What the services of the game state have in common. A service
//   - keeps its state in a slot of the thread's context (ServiceState),
//   - owns the table of the messages that it receives (GameMsgJoin), with their handlers in the same file,
//   - reports changes by notices (FrNotice.h), and is read through plain getters,
//   - forgets what it knew about a map when the player leaves it (ServiceAddMapReset).
// Its Register function sets all of this up; GameStateRegisterServices calls them all. No service draws anything.
#pragma once

#include "Base/rtl/EdAssert.h"
#include "Base/rtl/Prop.h"
#include "Engine/Frame/FrNotice.h"
#include "Net/Client/GameMsg.h"

template <class State, PropSlot Slot>
struct ServiceState {
    static void RegisterSlot() {
        PropRegisterSlot(Slot, [] { return reinterpret_cast<UserWord>(new State); });
        PropRegisterSlotDestroy(Slot, [](UserWord state) { delete reinterpret_cast<State*>(state); });
    }
    static State& Get() {
        const UserWord state = PropGet(Slot);
        EdCheck(state);
        return *reinterpret_cast<State*>(state);
    }
};

// Finds an entry in any kind of map. Null: there is none.
template <class Map>
auto* ServiceFind(Map& map, const typename Map::key_type& key) {
    auto found = map.find(key);
    return found == map.end() ? nullptr : &found->second;
}
template <class Map>
const typename Map::mapped_type& FindOrBlank(const Map& map, const typename Map::key_type& key) {
    static const typename Map::mapped_type kBlank{};
    const auto* found = ServiceFind(map, key);
    return found ? *found : kBlank;
}

// Whether `key` is at most the highest number that the server has used. All smaller numbers are valid, even without an
// entry.
bool HasKeyOrHigher(const auto& table, uint32_t key) { return !table.empty() && key <= table.rbegin()->first; }

// GameMsgIgnore is the handler for messages that mean nothing to the client. GameMsgToNotice posts a message's fields
// as the record of a notice.
constexpr auto GameMsgIgnore = [](const auto&...) {};
template <const auto& Notice>
constexpr auto GameMsgToNotice = [](const auto&... fields) {
    // Only the parameter of this inner lambda reveals the type of the notice's record.
    [&]<class Record>(UiEventCode<Record> notice) {
        if constexpr (std::is_void_v<Record>)
            FrameBroadcast(notice);
        else
            FrameBroadcast(notice, Record{fields...});
    }(Notice);
};

// The order in which the services are reset when the player leaves a map.
enum class ServiceResetTurn {
    kAccount,
    kCinematics,
    kChat,
    kParty,
    kCharacter,
    kGadget,
    kItem,
    kGuild,
    kTrade,
    kCount
};
void ServiceAddMapReset(ServiceResetTurn turn, void (*reset)());
void ServiceResetMapState();
