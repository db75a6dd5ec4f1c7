#include "Ui/Game/Common/GmRecent.h"

#include "Const/ConstMission.h"
#include "Const/ConstSkill.h"
#include "Ui/Game/Common/GmContext.h"

namespace {

constexpr size_t kMostMaps = 5, kMostSkills = 18;

template <class T>
void PutFirst(std::vector<T>& list, const T& entry, size_t most, UiEventCode<> changed) {
    if (!list.empty() && list.front() == entry) return;
    std::erase(list, entry);
    list.insert(list.begin(), entry);
    if (list.size() > most) list.pop_back();
    FrameBroadcast(changed);
}

}  // namespace

const GmRecentMapsAndSkills& GmGetRecentMapsAndSkills() { return GmContextGet().Get<GmRecentMapsAndSkills>(); }

void GmHelpGuideNoteMission(uint32_t map, InstanceType instanceType) {
    if (map < kConstMaps)
        PutFirst(GmContextGet().Get<GmRecentMapsAndSkills>().maps, {map, instanceType}, kMostMaps,
                 kGmRecentMapsChanged);
}

void GmHelpGuideNoteSkill(uint32_t skill) {
    if (skill && skill < kConstSkills)
        PutFirst(GmContextGet().Get<GmRecentMapsAndSkills>().skills, skill, kMostSkills, kGmRecentSkillsChanged);
}
