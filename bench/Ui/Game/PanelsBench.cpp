// Open windows should cost little while they don't change. Among a dozen players, "cost" compares a frame with four
// full windows (inventory, storage, guild and attributes) to a frame without windows. It should be at most 1.3.
#include "Client/Mission/MsCli.h"
#include "bench/Ui/Game/Harbour.h"
#include "test/Client/Item/ItemMessages.h"

namespace {

class Panels : public InHarbour {
public:
    Panels() {
        AgSetGround(nullptr);  // the harbour's own ground, instead of the open plane of InGame
        CpsStartup();
        Arrive(kTown, false, {0, -500});
        for (uint32_t i = 0; i < 12; ++i)
            world.AddDressedPlayer(kFirstOther + i, home + Vec2{200 + 60 * float(i % 4), 80 * float(i / 4) - 80});
        ShowView();
        FillBags();
        JoinGuild();
        Live(1000);
    }
    void SetOpen(bool isOpen) {
        for (GmChild window : {kGmInventory, kGmGuild, kGmAttributes, kGmAccountStorage})
            if (!isOpen) GmViewCloseWindow(window);
        if (isOpen) {
            for (GmChild window : {kGmInventory, kGmGuild, kGmAttributes}) GmViewOpenWindow(window);
            Say(131, {kOwn, 0, 1});
        }
        Live(1000);
    }
    void PassFrame() { Live(kFrameMs); }

private:
    static constexpr AgentId kFirstOther = 10;

    void FillBags() {
        constexpr uint32_t kOwner = 1, kBackpack = 2, kChest = 3, kBackpackItem = 1, kSwordModel = 1062001;
        world.Tell(ItemSpec{.id = kBackpackItem, .type = kItemTypeBag}.Whole());
        Say(320, {kOwner, 2, 0, 1, 9, 0});
        Say(320, {kOwner, 1, 0, kBackpack, 20, kBackpackItem});
        Say(320, {kOwner, 4, 7, kChest, 25, 0});
        uint32_t item = 100;
        for (auto [bag, slots] : {std::pair(kBackpack, 20), std::pair(kChest, 25)})
            for (int slot = 0; slot < slots; ++slot) {
                world.Tell(ItemSpec{.id = ++item, .type = kSword, .file = kSwordModel}.Whole());
                Say(319, {kOwner, item, bag, slot});
            }
    }
    void JoinGuild() {
        constexpr uint32_t kMember = 3, kLeader = 5, kMembers = 100;
        MsCliSetCharacterName(u"Ada");
        Say(290, {1, 1, 0, 0, 0, u"Keepers", u"T", 40});
        Say(281, {1, 1, 0, 0, 0, kLeader});
        Say(296, {u"Ada", u"", u"", u"", 0, 0, 0, 1, kLeader});
        for (uint32_t member = 1; member < kMembers; ++member)
            Say(296, {(u"Member " + std::u16string(1, char16_t(0x100 + member))).c_str(), u"", u"", u"", 0, 0, 0, 1,
                      kMember});
        Say(285);
    }
};

void OpenAndClosed(benchmark::State& state) {
    Panels panels;
    const auto median = [&](bool isOpen) {
        panels.SetOpen(isOpen);
        return MedianCost(500, [&] { panels.PassFrame(); });
    };
    std::vector<double> costs;
    for (auto _ : state) {
        const double closed = median(false);
        costs.push_back(median(true) / closed);
        state.counters["us"] = closed;
    }
    state.counters["cost"] = Median(costs);
}
BENCHMARK(OpenAndClosed)->Iterations(9);

}  // namespace
