#include "Const/ConstWeek.h"

#include <span>

namespace {

uint32_t Pick(std::span<const uint32_t> rotation, uint32_t minutes) {
    constexpr uint32_t kFirstMinute = 222660, kMinutesOfWeek = 7 * 24 * 60;
    return rotation[(minutes - kFirstMinute) / kMinutesOfWeek % rotation.size()];
}

}  // namespace

uint32_t ConstWeekRotationA(uint32_t minutes) {
    constexpr uint32_t kRotation[] = {12, 130, 25, 24, 131, 129, 23, 132, 128};
    return Pick(kRotation, minutes);
}
uint32_t ConstWeekRotationB(uint32_t minutes) {
    constexpr uint32_t kRotation[] = {28, 9, 14, 92, 6, 30};
    return Pick(kRotation, minutes);
}
