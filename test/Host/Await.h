#pragma once

#include <gtest/gtest.h>

#include "Host/HostInput.h"

// Reads the input up to the next record of this kind, and skips those before it.
inline HostInput Await(HostInputKind kind) {
    HostInput input{};
    for (int tries = 0; tries < 500; ++tries) {
        while (HostInputNext(input))
            if (input.kind == kind) return input;
        HostInputWait(20);
    }
    ADD_FAILURE() << "no record of kind " << int(kind);
    return {};
}
