// The parts of a skill list: groups with entries, the rules that sort skills into groups, and the menus.
#pragma once

#include <string>
#include <vector>

#include "Ui/Controls/Skill/GmCtlSkListContext.h"

enum SkEntryKind : uint32_t { kSkLargeIcons, kSkSmallIcons, kSkRows };  // the values of kPrefSkillListViewMode

// Groups are sorted by `order`, then by title.
struct SkGroupInfo {
    uint32_t key;
    uint32_t order;
    CodedString title;
};
SkGroupInfo SkListGetGroupInfo(SkListMode mode, uint32_t skill, AgentId agent);

// A skill list contains groups, and each group contains entries. Groups and entries take the style kSkListHasNoCard.
// They send these notifications besides those of CtlListItemNotify.
enum SkListPartNotify : uint32_t {
    kSkPartAsksDragSize = 9,
    kSkPartAsksMayDrag = 10,
    kSkGroupToggled = 11,   // data: whether the group should be open
    kSkPartRenamed = 12,    // its name has arrived, so the list sorts it again
    kSkGroupSelected = 13,  // data: SkListSkill, empty for none
};
constexpr CtlMessage<void(AgentId)> SkPartSetAgent{75};
constexpr CtlMessage<void(SkEntryKind)> SkPartSetEntryKind{76};

FrameProcedure GmCtlSkListGroupProc;           // creation parameter: an SkGroupInfo*
bool SkListCompareGroups(HFrame a, HFrame b);  // whether `a` comes after `b`
constexpr CtlMessage<void(SkListSkill)> SkGroupAdd{66};
constexpr CtlMessage<void(uint32_t)> SkGroupRemove{67};  // removes the skill's latest entry
constexpr CtlMessage<bool()> SkGroupIsEmpty{68};
constexpr CtlMessage<SkListSkill()> SkGroupGetSelection{70};
constexpr CtlMessage<uint32_t(uint32_t)> SkGroupCountSkill{71};
constexpr CtlMessage<std::vector<SkListSkill>()> SkGroupGetSkills{72};
constexpr CtlMessage<void(uint32_t)> SkGroupSelectSkill{74};
constexpr CtlMessage<void(bool)> SkGroupSetOpen{77};

FrameProcedure GmCtlSkListEntryProc;  // creation parameter: an SkListSkill*
constexpr CtlMessage<std::u16string_view()> SkEntryGetName{66};
constexpr CtlMessage<SkListSkill()> SkEntryGetSkill{67};

// A button that shows the selected option, with a menu of all options. Creation parameter: the SkOptionKind.
enum SkOptionKind : uint32_t { kSkOptionMode, kSkOptionEntryKind, kSkOptionSealedDeck };
FrameProcedure GmCtlSkListOptionProc;
constexpr CtlMessage<void(uint32_t)> SkOptionShow{66};
constexpr uint32_t kSkOptionChosen = 8;  // data: the option's value
