#include "Client/Service.h"

namespace {

void (*s_resets[size_t(ServiceResetTurn::kCount)])();

}  // namespace

void ServiceAddMapReset(ServiceResetTurn turn, void (*reset)()) { s_resets[size_t(turn)] = reset; }

void ServiceResetMapState() {
    for (auto reset : s_resets)
        if (reset) reset();
}
