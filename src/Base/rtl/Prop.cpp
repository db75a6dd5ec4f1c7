#include "Base/rtl/Prop.h"

#include "Base/rtl/EdAssert.h"
#include "Base/rtl/PropBase.h"

namespace {

// Interactive, because the main thread has no other context, but uses the window.
constinit PropContext s_default = {.slots = {}, .isInteractive = true};

struct Slot {
    PropFactory factory;
    PropDestroy destroy;
};
constinit Slot s_registry[kPropSlots] = {
    {RandomCreateState, RandomDestroyState},  // kPropRandom
    {TimeCreateState, TimeDestroyState},      // kPropTime
};

PropContext& Current() { return t_propContext ? *t_propContext : s_default; }

// Makes a context current for a block of code.
class CurrentGuard {
public:
    explicit CurrentGuard(PropContext* context) : m_before(t_propContext) { t_propContext = context; }
    ~CurrentGuard() { t_propContext = m_before; }

private:
    PropContext* m_before;
};

}  // namespace

void PropRegisterSlot(PropSlot slot, PropFactory factory) { s_registry[slot].factory = factory; }
void PropRegisterSlotDestroy(PropSlot slot, PropDestroy destroy) { s_registry[slot].destroy = destroy; }

PropContext* PropContextCreate(uint32_t flags) {
    auto* context = new PropContext{.slots = {}, .isInteractive = (flags & kPropInteractive) != 0};
    if (flags & kPropEmpty) return context;
    CurrentGuard current(context);
    for (uint32_t slot = 0; slot < kPropSlots; ++slot)
        if (PropFactory factory = s_registry[slot].factory) context->slots[slot] = factory();
    return context;
}

void PropContextDestroy(PropContext* context) {
    EdCheck(context && context != &s_default);
    if (t_propContext == context) t_propContext = nullptr;  // CurrentGuard restores this value
    {
        CurrentGuard current(context);
        for (uint32_t slot = kPropSlots; slot--;)
            if (s_registry[slot].destroy && context->slots[slot]) s_registry[slot].destroy(context->slots[slot]);
    }
    delete context;
}

UserWord PropGet(PropSlot slot) { return Current().slots[slot]; }
void PropSet(PropSlot slot, UserWord value) { Current().slots[slot] = value; }
bool PropIsInteractive() { return Current().isInteractive; }
