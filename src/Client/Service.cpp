#include "Client/Service.h"

namespace {

void (*s_resets[size_t(ServiceTurn::kCount)])();

}  // namespace

void ServiceJoinReset(ServiceTurn turn, void (*reset)()) { s_resets[size_t(turn)] = reset; }

void ServiceResetAll() {
    for (auto reset : s_resets)
        if (reset) reset();
}
