// Gadgets: the objects of the world that can be used, such as levers, chests and signposts. Each is an agent, of one of
// the types that the server has described. This service also passes on what the server does to the map's props.
#pragma once

#include <string>

#include "Engine/Agent/Agent.h"
#include "Engine/Frame/FrNotice.h"
#include "Engine/Text/Text.h"

void GdCliRegister();

enum GadgetTypeFlags : uint32_t { kGadgetHasNoModel = 0x1 };
struct GadgetType {
    uint32_t modelFile;
    uint32_t flags;
    uint32_t scale;       // in percent
    std::u16string name;  // coded
};
const GadgetType& GdCliGetType(uint32_t type);
CodedString GdCliGetName(AgentId gadget);  // null: it has none, or is none

// A gadget's dialogue comes with the notices of ChCliDialog.h.
struct GdCliText {
    uint32_t value;
    CodedString text;
};
constexpr UiEventCode<GdCliText> kGdCliText{0x100000A1};
