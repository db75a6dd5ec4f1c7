// How models move. What happens in a model's step, in this order: its sequences go on, the bones take their places, and
// then all that hangs on them and follows the same time.
#pragma once

#include "Engine/Graphics/GrMatrix.h"
#include "Engine/Model/MdlRec.h"

// The file whose bones and events a sequence moves.
const ModelFileAnim& MdlFileOf(const ModelFileAnim& anim, const MdlSequence& sequence);
void MdlPlay(CIModel& model, uint32_t id, uint32_t flags);

float MdlAdvance(CIModel& model, int32_t ticks);         // how much the blended sequence counts now
void MdlComputePose(CIModel& model, float blendWeight);  // on top of the current world matrix
void MdlApplyTracks(CIModel& model);                     // colours, constants, lights, and what can be seen
GrArgb MdlPlainColor(const CIModel& model);              // of parts without a track
GrArgb MdlTrackColor(const CIModel& model, uint32_t colorTrack, bool followsSequence);
void MdlFireEvent(CIModel& model, const ModelFileAnim& anim, const MdlEvent& event);

// Effects. True: particles live.
bool MdlStepClouds(CIModel& model, int32_t ticks);
void MdlStepCloth(CIModel& model, int32_t ticks, bool keepsDetail);
void MdlStepLightning(CIModel& model, int32_t ticks);
void MdlStepStreaks(CIModel& model, int32_t ticks);

// The camera, as the models see it: bones can turn to it.
struct MdlView {
    Vec3 eye;
    GrMatrixRows facing;   // wholly,
    GrMatrixRows upright;  // and about the vertical axis alone
};
const MdlView& MdlGetView();
Vec3 MdlGetWind();

// Where a model stands.
void MdlPlaceAt(CIModel& model, const Vec3& position, const Vec3& forward, const Vec3& up);
void MdlLoadPlacement(const CIModel& model);  // onto the world stack

void MdlLink(CIModel& parent, uint32_t key, HModel child, uint32_t flags);
void MdlUnlink(CIModel& parent, ModelLinkState& link, size_t index);
void MdlSetAlphaNow(CIModel& model, uint8_t alpha);  // and of what follows it
float MdlStopEmitters(CIModel& model, bool isStopped);
