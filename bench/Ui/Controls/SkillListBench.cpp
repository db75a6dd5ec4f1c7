// Scrolling through all 1,300 skills of the game should cost about as much as scrolling through 50. "cost" is the
// ratio.
#include <benchmark/benchmark.h>

#include <string>

#include "Client/Game/GameState.h"
#include "Const/Const.h"
#include "Download/DnApi.h"
#include "Engine/Controls/CtlView.h"
#include "Settings/Pref.h"
#include "Ui/Controls/Skill/GmCtlSkList.h"
#include "bench/Engine/Frame/Interface.h"
#include "test/Engine/Frame/Fonts.h"

namespace {

constexpr uint32_t kFew = 50, kAll = 1300;

// Each attribute gets 26 skills, so that both lists show equally many rows and headers at a time.
void LoadSkills() {
    std::string table = "id\ttype\tattribute\tenergy\tactivation\trecharge\n";
    for (uint32_t skill = 1; skill <= kAll; ++skill)
        table += std::to_string(skill) + "\t5\t" + std::to_string(skill / 26) + "\t5\t1\t8\n";
    EdCheck(ConstLoadTable(ConstFile::kSkills, table));
}

double MedianScrollCost(Interface& interface, uint32_t skills) {
    const HFrame list = FrameCreate(kFrRoot, 0, 1, GmCtlSkListProc), view = FrameGetChild(list, 0);
    FrameSetRect(list, {100, 50}, {400, 600});
    for (uint32_t skill = 1; skill <= skills; ++skill) SkListMsgAddSkill(list, {skill});
    interface.Show([] {});
    const int32_t middle = CtlViewGetVertScrollState(view).last / 2;
    std::vector<double> times;
    for (int32_t step = 0; step < 201; ++step)
        times.push_back(interface.Show([=] { CtlViewSetVertPos(view, middle - 64 * (std::abs(step % 16 - 8))); }));
    FrameDestroy(list);
    return Median(std::move(times));
}

void ScrollAllSkillsAndFew(benchmark::State& state) {
    PrefsInit();
    DnSetEnabled(false);
    GameStateRegisterServices();
    Interface interface;
    DefineFonts();
    LoadSkills();
    for (auto _ : state) {
        const double few = MedianScrollCost(interface, kFew);
        state.counters["cost"] = MedianScrollCost(interface, kAll) / few;
        state.counters["us"] = few;
    }
}
BENCHMARK(ScrollAllSkillsAndFew)->Iterations(1);

}  // namespace
