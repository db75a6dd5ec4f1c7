// How models move. What happens in a model's step, in this order: its sequences go on, the bones take their places, and
// then all that hangs on them and follows the same time.
#pragma once

#include "Engine/Graphics/GrMatrix.h"
#include "Engine/Model/MdlRec.h"

// Sequences.
const ModelFileAnim& MdlFileOf(const ModelFileAnim& anim, const MdlSequence& sequence);  // whose bones it moves
void MdlPlay(CIModel& model, uint32_t id, uint32_t flags);
void MdlPlayBones(CIModel& model, uint32_t id, float weight, uint32_t flags);
struct MdlMotion {
    float blendWeight;  // how much the blended one counts now
    bool isMoving;      // false: every one has come to its end
};
MdlMotion MdlAdvance(CIModel& model, int32_t ticks);
void MdlFireEvent(CIModel& model, const ModelFileAnim& file, const MdlEvent& event);

// What they move.
void MdlComputePose(CIModel& model, float blendWeight);  // on its base; it changes the world stack's top
void MdlApplyTracks(CIModel& model, float blendWeight);  // textures, colours, constants, lights, what can be seen
GrArgb MdlPlainColor(const CIModel& model);              // of parts without a track
GrArgb MdlTrackColor(const CIModel& model, uint32_t colorTrack, bool followsSequence);

// Effects. True: particles live.
bool MdlStepClouds(CIModel& model, int32_t ticks);
void MdlStepCloth(CIModel& model, int32_t ticks, bool keepsDetail);
void MdlStepLightning(CIModel& model, int32_t ticks);
void MdlStepStreaks(CIModel& model, int32_t ticks);

// Sounds. The times count from the sequence's start.
void MdlPlaySoundKeys(CIModel& model, const MdlSequence& sequence, int32_t from, int32_t to);
void MdlStartAmbientSounds(CIModel& model);
void MdlMoveSounds(CIModel& model);

// The camera, as the models see it: bones can turn to it.
struct MdlView {
    Vec3 eye = {};
    GrMatrixRows facing = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}};   // wholly,
    GrMatrixRows upright = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}};  // and about the vertical axis alone
};
const MdlView& MdlGetView();
Vec3 MdlGetWind();
uint32_t MdlClock();  // ticks of all model time

// Where a model stands.
void MdlPlaceAt(CIModel& model, const Vec3& position, const Vec3& forward, const Vec3& up);
GrMatrix MdlPlacementOf(const CIModel& model);
void MdlScale(GrMatrix& matrix, const Vec3& scale);                           // before what it does
void MdlSetTransform(HGrModel model, uint32_t slot, const GrMatrix& matrix);  // through the top of the world stack

// What hangs on it.
void MdlLink(CIModel& parent, uint32_t key, HModel child, uint32_t flags);
void MdlUnlink(ModelLinkState& link, size_t index);  // another one takes its place
void MdlSetAlphaNow(CIModel& model, uint8_t alpha);  // and of what follows it
float MdlStopEmitters(CIModel& model, bool isStopped);
