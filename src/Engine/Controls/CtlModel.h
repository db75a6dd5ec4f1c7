// Models in the interface. Ctl3dModel shows one with a camera and a light of its own, such as the preview of a
// character:
//
//     HFrame view = FrameCreate(parent, kFrView, 7, Ctl3dModelProc);
//     Ctl3dModelSetEye(view, {0, -150, -60});
//     Ctl3dModelSetLight(view, light);
//     Ctl3dModelSetModel(view, FileIdToName(file));
//
// CtlDragModel shows a flat one, such as the picture that follows the pointer while something is dragged.
#pragma once

#include "Engine/Controls/CtlApi.h"
#include "Engine/Graphics/GrLight.h"
#include "Engine/Model/Model.h"

FrameProcedure Ctl3dModelProc;  // the frame must have kFrView

struct Ctl3dModelLight {
    Vec3 direction;
    GrColorBytes color;
    float intensity;
    GrColorBytes ambientColor;  // lights the model from all sides
    float ambientIntensity;
};
constexpr CtlMessage<void(Vec3)> Ctl3dModelSetEye{64};
constexpr CtlMessage<void(Ctl3dModelLight)> Ctl3dModelSetLight{65};  // both intensities 0: uses the world's light
constexpr CtlMessage<void(const char16_t*)> Ctl3dModelSetModel{67};  // the file's name; null: none
struct Ctl3dModelSequence {
    uint32_t flags;  // ModelPlayFlags
    uint32_t id;
};
constexpr CtlMessage<void(Ctl3dModelSequence)> Ctl3dModelPlaySequence{68};
constexpr CtlMessage<void(Vec3)> Ctl3dModelSetTarget{69};        // the point that the eye looks at
constexpr CtlMessage<void(float)> Ctl3dModelSetFieldOfView{70};  // radians; 30 degrees by default

FrameProcedure CtlDragModelProc;  // creation parameter: an HGrModel, or nothing

constexpr CtlMessage<void(HGrModel)> CtlDragModelSetModel{64};  // null: none
