#include "Base/rtl/Assign.h"
#include "Base/rtl/Log.h"
#include "Client/Party/PyCliContext.h"

using PartyClient::SearchEntry;

namespace {

using namespace MsgTable;

PyCliContext::Search& State() { return PyCliState::Get().search; }

void OnEntry(uint32_t id, uint32_t district, uint32_t h, uint32_t i, uint32_t j, uint32_t category, uint32_t f,
             const char16_t* description, const char16_t* name, uint32_t k, uint32_t l, uint32_t m, uint32_t n) {
    const bool isNew = !PyCliSearchGet(id);
    const SearchEntry& entry =
        State().entries.Put(id, {id, district, category, description, name, f, h, i, j, k, l, m, n});
    if (isNew)
        FrameBroadcast(kPartySearchAdded, entry);
    else
        FrameBroadcast(kPartySearchChanged, {&entry, PartySearchChanged::kAll});
}

void OnValues(uint32_t id, uint32_t i, uint32_t j) {
    SearchEntry* entry = State().entries.Get(id);
    if (!entry) return;
    entry->valueI = i;
    entry->valueJ = j;
    FrameBroadcast(kPartySearchChanged, {entry, PartySearchChanged::kValuesIJ});
}

void OnCategory(uint32_t id, uint32_t category, uint32_t f) {
    SearchEntry* entry = State().entries.Get(id);
    if (!entry) return;
    uint32_t what = 0;
    if (Assign(entry->category, category)) what |= PartySearchChanged::kCategory;
    if (Assign(entry->valueF, f)) what |= PartySearchChanged::kValueF;
    if (what) FrameBroadcast(kPartySearchChanged, {entry, what});
}

void OnEntryGone(uint32_t id) {
    if (!PyCliSearchGet(id)) return LogPrintf(kLogProblem, "Party search: there is no entry %u", id);
    if (PyCliSearchIsLinkedTo(id) || PyCliSearchIsLinkedFrom(id)) {
        State().linkedTo.Reset(id);
        State().linkedFrom.Reset(id);
        FrameBroadcast(kPartySearchJoinRequestEnded, id);
    }
    // The notice may have made a window end the game, which removes all entries.
    if (PyCliSearchGet(id)) State().entries.Erase(id);
    FrameBroadcast(kPartySearchRemoved, id);
}

void OnOwnEntry(uint32_t id) {
    State().linkedTo.Clear();
    State().linkedFrom.Clear();
    State().ownId = id;
    FrameBroadcast(kPartySearchOwnChanged, id);
}

// Only links from or to the player's own entry are kept.
template <bool IsLinked>
void OnJoinRequestChanged(uint32_t from, uint32_t to) {
    if (!PyCliSearchGet(from) || !PyCliSearchGet(to)) return;
    if (from == State().ownId) {
        State().linkedTo.WriteBits(to, 1, IsLinked);
        FrameBroadcast(IsLinked ? kPartySearchJoinRequestSent : kPartySearchJoinRequestEnded, to);
    } else if (to == State().ownId) {
        State().linkedFrom.WriteBits(from, 1, IsLinked);
        FrameBroadcast(IsLinked ? kPartySearchJoinRequestReceived : kPartySearchJoinRequestEnded, from);
    }
}

constexpr MsgRecvDef kReceives[] = {
    R<473, OnJoinRequestChanged<true>, U16, U16>,
    R<474, OnJoinRequestChanged<false>, U16, U16>,
    R<475, OnEntry, U16, U16, U8, U8, U8, U8, U8, Str<32>, Str<20>, U8, U8, U8, U32>,
    R<476, OnOwnEntry, U16>,
    R<477, OnEntryGone, U16>,
    R<478, OnValues, U16, U8, U8>,
    R<480, OnCategory, U16, U8, U8>,
};

}  // namespace

std::span<const MsgRecvDef> PyCliSearchReceives() { return kReceives; }

uint32_t PyCliSearchGetOwnId() { return State().ownId; }
const SearchEntry* PyCliSearchGet(uint32_t id) { return State().entries.Get(id); }
const SearchEntry* PyCliSearchNext(uint32_t& cursor) { return State().entries.Next(cursor); }
bool PyCliSearchIsLinkedTo(uint32_t id) { return State().linkedTo.Get(id); }
bool PyCliSearchIsLinkedFrom(uint32_t id) { return State().linkedFrom.Get(id); }

void PyCliSearchPost(uint32_t category, const char16_t* description, uint32_t id) {
    if (PyCliIsLeader()) PyMsgSend<kPySearchPost>(category, description, PyCliSearchGet(id) ? id : 0);
}

void PyCliSearchWithdraw() {
    if (PyCliIsLeader()) PyMsgSend<kPySearchWithdraw>();
}

void PyCliSearchSetCategory(uint32_t category) {
    if (State().ownId) PyMsgSend<kPySearchCategory>(category);
}

void PyCliSearchLink(uint32_t id) {
    if (PyCliSearchGet(id)) PyMsgSend<kPySearchLink>(id);
}

void PyCliSearchUnlink(uint32_t id) {
    if (PyCliSearchGet(id)) PyMsgSend<kPySearchUnlink>(id);
}
