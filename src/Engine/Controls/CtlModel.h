// Models in the interface. Ctl3dModel shows some with a camera and a light of their own, such as the preview of a
// character:
//
//     HFrame view = FrameCreate(parent, kFrView, 7, Ctl3dModelProc);
//     Ctl3dModelSetEye(view, {0, -5, -2});
//     Ctl3dModelSetLight(view, light);
//     Ctl3dModelSetModel(view, models);
//
// CtlDragModel shows one flat in its frame, such as the picture that follows the pointer while something is dragged.
#pragma once

#include <span>

#include "Engine/Controls/CtlApi.h"
#include "Engine/Graphics/GrLight.h"

UserWord Ctl3dModelProc(const FrameMsg& msg, void* data, void* result);  // the frame must have kFrView

struct Ctl3dModelLight {
    Vec3 direction;
    GrColorBytes color;
    float intensity;
    GrColorBytes secondColor;  // reaches all sides
    float secondIntensity;
};
constexpr CtlMessage<void(Vec3)> Ctl3dModelSetEye{64};
constexpr CtlMessage<void(Ctl3dModelLight)> Ctl3dModelSetLight{65};  // both intensities 0: the light of the world
constexpr CtlMessage<void(std::span<const HGrModel>)> Ctl3dModelSetModel{67};  // placed by their owner
constexpr CtlMessage<void(Vec3)> Ctl3dModelSetTarget{69};                      // what the eye looks at

UserWord CtlDragModelProc(const FrameMsg& msg, void* data, void* result);  // create parameter: an HGrModel, or nothing

constexpr CtlMessage<void(HGrModel)> CtlDragModelSetModel{64};  // null: none
