#include "Ui/Game/Common/GmContext.h"

#include <algorithm>
#include <optional>

#include "Base/rtl/EdAssert.h"
#include "Ui/Controls/Skill/GmCtlSkListContext.h"

namespace {
std::optional<GmContext> s_context;
}

void GmContextCreate() {
    EdCheck(!s_context);
    s_context = GmContext();
}

void GmContextReset() {
    GmContextGet() = GmContext();
    SkListCtxClearAll();
}

void GmContextDestroy() { s_context.reset(); }

GmContext& GmContextGet() {
    EdCheck(s_context.has_value());
    return *s_context;
}

GmHeroSlot* GmContextFindHero(uint32_t hero) {
    std::vector<GmHeroSlot>& heroes = GmContextGet().heroes;
    const auto found = std::ranges::lower_bound(heroes, hero, {}, &GmHeroSlot::hero);
    return found != heroes.end() && found->hero == hero ? &*found : nullptr;
}
