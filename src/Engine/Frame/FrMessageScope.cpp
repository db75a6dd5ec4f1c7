#include "Engine/Frame/FrMessageScope.h"

#include <memory>
#include <utility>
#include <vector>

#include "Engine/Frame/FrApi.h"

namespace {

uint32_t s_depth;  // how many messages and notices are being handled, one inside the other
std::vector<std::unique_ptr<void, void (*)(void*)>> s_doomed;

}  // namespace

FrMessageScope::FrMessageScope() { ++s_depth; }

FrMessageScope::~FrMessageScope() {
    if (--s_depth > 0 || s_doomed.empty()) return;
    // Empty the list first, because the objects' destructors may send messages.
    const auto doomed = std::exchange(s_doomed, {});
}

void FrameDeleteAfterMessages(void* object, void (*destroy)(void* object)) {
    const FrMessageScope scope;  // deletes the object at the end, unless a message is being handled
    s_doomed.emplace_back(object, destroy);
}
