#include "Engine/Event/EvtDispatch.h"

namespace {

auto& ListOf(EvtHandlerLists& handlers, EvtType type) {
    EdCheck(uint32_t(type) < kEvtHandledTypes);
    return handlers.lists[uint32_t(type)];
}

}  // namespace

EvtHandlerLists::~EvtHandlerLists() {
    for (auto& list : lists)
        while (EvtHandlerNode* node = list.First()) delete node;
}

void EvtHandlerListAdd(EvtHandlerLists& handlers, EvtType type, EvtHandler procedure, int32_t priority) {
    EdCheck(procedure != nullptr);
    auto& list = ListOf(handlers, type);
    // Marks have no priority, so the search passes over them.
    EvtHandlerNode* at = list.First();
    while (at && (!at->procedure || at->priority >= priority)) at = list.Next(at);
    list.InsertBefore(new EvtHandlerNode{.link = {}, .procedure = procedure, .priority = priority}, at);
}

void EvtHandlerListRemove(EvtHandlerLists& handlers, EvtType type, EvtHandler procedure) {
    for (EvtHandlerNode* node : ListOf(handlers, type)) {
        if (node->procedure != procedure) continue;
        delete node;
        return;
    }
}

void EvtHandlerListDispatch(EvtHandlerLists& handlers, uint32_t origin, EvtType type, uint32_t size, const void* data,
                            EvtFrameChecksums* checksums) {
    auto& list = ListOf(handlers, type);
    bool stop = false;
    EvtInfo info{.origin = origin, .type = type, .size = size, .stop = &stop, .checksums = checksums};
    // In the list, `mark` always follows the running handler. So the handler may remove itself, or add others.
    EvtHandlerNode mark{};
    list.InsertFirst(&mark);
    while (!stop) {
        EvtHandlerNode* next = list.Next(&mark);
        if (!next) return;
        list.InsertAfter(&mark, next);
        if (!next->procedure) return;  // the mark of an outer dispatch, whose handler is running
        next->procedure(info, data);
    }
}
