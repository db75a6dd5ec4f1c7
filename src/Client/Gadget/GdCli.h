// Gadgets: the objects of the world that can be used, such as levers, chests and signposts. Each is an agent, and has
// one of the types that the server has described. This service also handles the server's changes to the map's props.
#pragma once

#include <string>

#include "Client/Agent/Agent.h"
#include "Engine/Frame/FrNotice.h"
#include "Engine/Text/Text.h"

void GdCliRegister();

enum GadgetTypeFlags : uint32_t { kGadgetHasNoModel = 0x1 };
struct GadgetType {
    uint32_t modelFile;
    uint32_t flags;
    uint32_t scale;       // in percent
    std::u16string name;  // a coded string
};
const GadgetType& GdCliGetType(uint32_t type);
CodedString GdCliGetName(AgentId gadget);  // null: the gadget has no name, or the agent is no gadget

// A gadget's dialogue is posted with the notices of ChCliDialog.h.
struct GdCliText {  // a text from the server
    uint32_t value;
    CodedString text;
};
constexpr UiEventCode<GdCliText> kGdCliText{0x100000A1};
