// The handlers of a context, a list for each type of event. Handlers may add and remove handlers while they run.
#pragma once

#include <array>

#include "Base/rtl/List.h"
#include "Engine/Event/Evt.h"

constexpr uint32_t kEvtHandledTypes = 34;

struct EvtHandlerNode {
    Link<EvtHandlerNode> link;
    EvtHandler procedure;  // null: the mark of a dispatch that is under way
    int32_t priority;
};

struct EvtHandlerLists {
    ~EvtHandlerLists();

    std::array<List<EvtHandlerNode, &EvtHandlerNode::link>, kEvtHandledTypes> lists;
};

void EvtHandlerListAdd(EvtHandlerLists& handlers, EvtType type, EvtHandler procedure, int32_t priority);
void EvtHandlerListRemove(EvtHandlerLists& handlers, EvtType type, EvtHandler procedure);

// A dispatch inside a handler of the same type reaches the handlers up to and including that one.
void EvtHandlerListDispatch(EvtHandlerLists& handlers, uint32_t mask, EvtType type, uint32_t size, const void* data,
                            EvtFrameResult* result = nullptr);
