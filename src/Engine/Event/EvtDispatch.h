// The handlers of a context, in a list for each type of event. Handlers may add and remove handlers while they run.
#pragma once

#include <array>

#include "Base/rtl/List.h"
#include "Engine/Event/Evt.h"

constexpr auto kEvtHandledTypes = uint32_t(EvtType::kTimer);  // kTimer and the types after it have no handlers

struct EvtHandlerNode {
    Link<EvtHandlerNode> link;
    EvtHandler procedure;  // null: marks how far a running dispatch has come
    int32_t priority;
};

struct EvtHandlerLists {
    ~EvtHandlerLists();

    std::array<List<EvtHandlerNode, &EvtHandlerNode::link>, kEvtHandledTypes> lists;
};

void EvtHandlerListAdd(EvtHandlerLists& handlers, EvtType type, EvtHandler procedure, int32_t priority);
void EvtHandlerListRemove(EvtHandlerLists& handlers, EvtType type, EvtHandler procedure);

// Runs the handlers of `type`. If a handler dispatches the same type again, only the handlers up to and including
// itself run for that second event.
void EvtHandlerListDispatch(EvtHandlerLists& handlers, uint32_t origin, EvtType type, uint32_t size, const void* data,
                            EvtFrameChecksums* checksums = nullptr);
