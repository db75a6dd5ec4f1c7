#include "Engine/Frame/FrMessageScope.h"

#include <memory>
#include <utility>
#include <vector>

#include "Engine/Frame/FrApi.h"

namespace {

uint32_t s_depth;
std::vector<std::unique_ptr<void, void (*)(void*)>> s_doomed;

}  // namespace

FrMessageScope::FrMessageScope() { ++s_depth; }

FrMessageScope::~FrMessageScope() {
    // Empty the list first, because the destructors may send messages.
    if (--s_depth == 0 && !s_doomed.empty()) std::exchange(s_doomed, {});
}

void FrameDeleteAfterMessages(void* object, void (*destroy)(void* object)) {
    const FrMessageScope scope;
    s_doomed.emplace_back(object, destroy);
}
