#include "Client/Item/ItCliContext.h"
#include "bench/Compare.h"
#include "test/Client/GameWorld.h"
#include "test/Client/Item/ItemMessages.h"

namespace {

// Items arrive, move and are removed: first among 10,000 others, then among 100. "speed" compares the two. Among
// 10,000, the work should be at least half as fast, so 0.5 or more is good.
void ItemAmongMany(benchmark::State& state) {
    GameWorld world;
    ItCliContext few;
    const UserWord many = PropGet(kPropItem);
    for (auto [context, count] : {std::pair(UserWord(&few), 100u), {many, 10'000u}}) {
        PropSet(kPropItem, context);
        world.Tell(Bytes().U16(325).U16(5).U8(0).U16(320).U16(5).U8(1).U8(0).U16(2).U8(20).U32(0));
        for (uint32_t id = 1; id <= count; ++id) world.Tell(ItemSpec{id}.Whole());
    }
    Bytes lives;
    for (uint32_t id = 20'000; id < 20'010; ++id) {
        lives.Add(ItemSpec{.id = id, .modifiers = {Line(587, 2), Line(584, 22, 15)}}.Whole());
        lives.U16(319).U16(5).U32(id).U16(2).U8(0).U16(332).U16(5).U32(id).U16(2).U8(1).U16(351).U32(0).U32(id);
    }
    auto among = [&](UserWord context) { return [&, context] { PropSet(kPropItem, context), world.Tell(lives); }; };
    Compare(state, among(many), among(UserWord(&few)));
    PropSet(kPropItem, many);
}
BENCHMARK(ItemAmongMany);

}  // namespace
