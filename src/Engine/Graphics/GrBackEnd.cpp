#include "Engine/Graphics/GrBackEnd.h"

namespace {

// The registered function for each GrBackEndKind. Null: all commands to this back-end are refused.
GrDdiExecute s_backEnds[uint32_t(GrBackEndKind::kNoDevice)];

GrDdiResult Refuse(GrDeviceId, std::span<const uint8_t>) { return GrDdiResult::kNoDirect3D; }

}  // namespace

void GrBackEndRegister(GrBackEndKind kind, GrDdiExecute execute) {
    EdCheck(kind < GrBackEndKind::kNoDevice);
    s_backEnds[uint32_t(kind)] = execute;
}

GrDdiExecute GrBackEndGet(GrBackEndKind kind) {
    EdCheck(kind < GrBackEndKind::kNoDevice);
    return s_backEnds[uint32_t(kind)] ? s_backEnds[uint32_t(kind)] : Refuse;
}
