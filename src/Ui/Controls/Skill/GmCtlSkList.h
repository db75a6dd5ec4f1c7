// A list of skills, in groups that fold, with the card of the selected one below it. The player chooses the grouping
// and the size of the icons, for all lists together.
//
//     SkListMsgSetAgent(list, agent);
//     SkListMsgAddSkill(list, {skill});
#pragma once

#include "Ui/Controls/Skill/GmCtlSkCard.h"

struct SkListSkill {
    uint32_t skill = 0;
    uint32_t flags = 0;  // SkShowFlags
    bool operator==(const SkListSkill&) const = default;
};

// Each kind of list remembers for each character which groups are open.
enum SkListKind : uint32_t {
    kSkListCapture = 0,
    kSkListDeck = 1,  // at first, the groups of attributes without points are closed
    kSkListTome = 2,
    kSkListKinds = 5,                 // 3 and 4 belong to no list
    kSkListForgetful = kSkListKinds,  // doesn't remember which groups are open
};

FrameProcedure GmCtlSkListProc;
constexpr uint32_t kSkListHasNoCard = 0x400;  // a style: there is no card, and the selection isn't marked
constexpr uint32_t kSkListSelected = 8;       // a notification, besides SkDragNotify. data: SkListSkill, empty for none

constexpr CtlMessage<void()> SkListMsgClear{64};
constexpr CtlMessage<void(SkListSkill)> SkListMsgAddSkill{65};  // the list may have the same skill several times
constexpr CtlMessage<void(uint32_t)> SkListMsgRemoveSkill{66};  // removes one copy, which must exist
constexpr CtlMessage<bool()> SkListMsgIsEmpty{67};
constexpr CtlMessage<SkListSkill()> SkListMsgGetSelection{68};
constexpr CtlMessage<uint32_t(uint32_t)> SkListMsgCountSkill{69};
constexpr CtlMessage<void(uint32_t)> SkListMsgSelectSkill{70};  // if the list has it
constexpr CtlMessage<void(AgentId)> SkListMsgSetAgent{71};
constexpr CtlMessage<void(SkListKind)> SkListMsgSetListKind{73};
constexpr CtlMessage<void(CodedString)> SkListMsgSetCaption{74};

// On maps with sealed decks, the player can choose in a list's menu to see all skills of the deck, or only those for
// the character's professions.
struct SkSealedDeck {
    uint32_t seed = 0, size = 0;  // seed 0: the map has no sealed deck
    bool showsAllProfessions = false;
};
constexpr UiEventCode<SkSealedDeck> kSkListSealedDeckChosen{0x1000018D};
