#include "Ui/Game/Common/GmRecent.h"

#include "Const/ConstMission.h"
#include "Const/ConstSkill.h"
#include "Ui/Game/Common/GmContext.h"

namespace {

constexpr size_t kMostMissions = 5, kMostSkills = 18;

template <class T>
void PutFirst(std::vector<T>& list, const T& entry, size_t most, UiEventCode<> changed) {
    if (!list.empty() && list.front() == entry) return;
    std::erase(list, entry);
    list.insert(list.begin(), entry);
    if (list.size() > most) list.pop_back();
    FrameBroadcast(changed);
}

}  // namespace

const GmRecent& GmHelpGuideGetRecent() { return GmContextGet().Get<GmRecent>(); }

void GmHelpGuideNoteMission(uint32_t map, InstanceType instanceType) {
    if (map < kConstMaps)
        PutFirst(GmContextGet().Get<GmRecent>().missions, {map, instanceType}, kMostMissions, kGmRecentMissionsChanged);
}

void GmHelpGuideNoteSkill(uint32_t skill) {
    if (skill && skill < kConstSkills)
        PutFirst(GmContextGet().Get<GmRecent>().skills, skill, kMostSkills, kGmRecentSkillsChanged);
}
