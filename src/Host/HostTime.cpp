#include "Host/HostTime.h"

#include <ctime>

int32_t HostLocalOffset(int64_t unixSeconds) {
    tm fields;
    return localtime_r(&unixSeconds, &fields) ? int32_t(fields.tm_gmtoff) : 0;
}
