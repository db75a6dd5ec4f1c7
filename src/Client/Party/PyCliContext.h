// The state of the party service, and the messages that it sends. Only the service's own files include this.
#pragma once

#include <optional>

#include "Base/rtl/BitArray.h"
#include "Client/Party/PyCli.h"
#include "Client/Party/PyCliEntry.h"
#include "Client/Party/PyCliSearch.h"
#include "Client/Service.h"
#include "Client/SlotTable.h"

struct PartyRecord : PartyClient::Party {
    std::vector<PartyClient::Member> members;  // empty until PyCliPartyGetMembers needs the list
};

struct PyCliContext {
    struct Roster {
        SlotTable<PartyRecord> parties;
        PartyRecord* own = nullptr;
        std::optional<PartyRecord> halfReceived;  // the server is still describing this party, and nobody sees it yet
        std::vector<const PartyClient::Party*> inviting, invited;
        std::vector<uint32_t> markOrder;  // players' numbers; the last one to call a target is at the end
        bool isLeader = false;
        bool isInHardMode = false;
    };
    struct Entering {
        struct Awaited {
            bool battleChoice, cancel, entry;
        };
        struct Line {
            std::u16string text;
            bool canCancel;
            uint32_t seconds, receivedAt;
        };
        Awaited awaited = {};  // the server's answers that are still to come
        Line line = {};
        uint32_t state = 0;  // 0: not entering
        uint32_t locks = 0;  // one for choosing a battle, and one for entering a mission or battle
        bool isChoosingBattle = false, isOtherMissionOffered = false, isToChooseAMap = false;
        SlotTable<PartyClient::BattleGuideEntry> battles;
        std::optional<PartyMissionChoices> choices;
    };
    struct Search {
        SlotTable<PartyClient::SearchEntry> entries;
        uint32_t ownId = 0;
        BitArray linkedTo, linkedFrom;  // a bit for each entry; see PyCliSearchIsLinkedTo
    };

    Roster roster;
    Entering entering;
    uint32_t tournamentFlags = 0;  // see PyCliIsEntryPending; kept when the player travels
    Search search;
};
using PyCliState = ServiceState<PyCliContext, kPropParty>;

PartyRecord* PyCliFindParty(uint32_t party);
uint32_t PyCliIdInNotices(const PartyClient::Party& party);  // or kPartyOwn

std::span<const MsgRecvDef> PyCliRosterReceives();
std::span<const MsgRecvDef> PyCliEntryReceives();
std::span<const MsgRecvDef> PyCliSearchReceives();

enum PartyRequest : uint16_t {
    kPyEnterGuideMode = 156,
    kPyLeaveGuideMode,
    kPyMissionChoices,
    kPySetHardMode,
    kPyAccept,
    kPyCancelInvitation,
    kPyDecline,
    kPyAddHenchman,
    kPyInvite,
    kPyInviteByName,
    kPyLeave,
    kPyCancelEntry,
    kPyEnterBattle,
    kPyEnterMissionOfMap,
    kPyEnterMission,
    kPyAcceptRedirect,
    kPyKickHenchman,
    kPyKickPlayer,
    kPySearchPost,
    kPySearchWithdraw,
    kPySearchLink,
    kPySearchUnlink,
    kPySearchCategory,
    kPySetReady,
    kPyTravelByKey,
    kPyTravelToMap,
    kPyTravelDefault,
};

namespace MsgTable {

// The functions that send these requests name their fields.
using PartySends = SendTable<
    // The roster.
    S<kPySetHardMode, U8>, S<kPySetReady, U8>, S<kPyInvite, U16>, S<kPyInviteByName, Str<20>>, S<kPyAccept, U16>,
    S<kPyDecline, U16>, S<kPyCancelInvitation, U16>, S<kPyAddHenchman, U16>, S<kPyKickHenchman, U16>,
    S<kPyKickPlayer, U16>, S<kPyLeave>,
    // Missions and battles.
    S<kPyEnterGuideMode>, S<kPyLeaveGuideMode>, S<kPyEnterBattle, U8, Str<64>>, S<kPyMissionChoices>,
    S<kPyEnterMissionOfMap, U8>, S<kPyEnterMission, U16, U32, U8>, S<kPyAcceptRedirect>, S<kPyCancelEntry>,
    // The search.
    S<kPySearchPost, U8, Str<32>, U16>, S<kPySearchWithdraw>, S<kPySearchLink, U16>, S<kPySearchUnlink, U16>,
    S<kPySearchCategory, U8>,
    // Travelling.
    S<kPyTravelByKey, FixedBytes<16>, U8>, S<kPyTravelToMap, U16, U8, U16, U8, U8>, S<kPyTravelDefault, U8>>;

}  // namespace MsgTable

template <PartyRequest Id, class... Values>
void PyMsgSend(const Values&... values) {
    GameMsgSend<MsgTable::PartySends, Id>(values...);
}
