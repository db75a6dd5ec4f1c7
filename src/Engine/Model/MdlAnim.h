// How models move. Each step first advances the sequences, then poses the bones, and then updates everything that is
// attached to the bones or changes with the sequences.
#pragma once

#include "Engine/Graphics/GrMatrix.h"
#include "Engine/Model/MdlRec.h"

// These functions play sequences. MdlFileOf returns the file that has the keys of a sequence.
const ModelFileAnim& MdlFileOf(const ModelFileAnim& anim, const MdlSequence& sequence);
void MdlPlay(CIModel& model, uint32_t id, uint32_t flags);
void MdlPlayBones(CIModel& model, uint32_t id, float weight, uint32_t flags);
struct MdlMotion {
    float blendWeight;  // the current weight of the second sequence
    bool isMoving;      // false: all sequences have ended
};
MdlMotion MdlAdvance(CIModel& model, int32_t ticks);
void MdlFireEvent(CIModel& model, const ModelFileAnim& file, const MdlEvent& event);

// These functions pose the bones and apply the tracks.
void MdlComputePose(CIModel& model, float blendWeight);  // changes the matrix on top of the world stack
void MdlApplyTracks(CIModel& model, float blendWeight);  // updates textures, colours, constants, lights and visibility
GrArgb MdlPlainColor(const CIModel& model);              // the colour of parts without a colour track
GrArgb MdlTrackColor(const CIModel& model, uint32_t colorTrack, bool followsSequence);

// These functions update the effects. MdlStepClouds returns true while there are particles.
bool MdlStepClouds(CIModel& model, int32_t ticks);
void MdlStepCloth(CIModel& model, int32_t ticks, bool keepsDetail);
void MdlStepLightning(CIModel& model, int32_t ticks);
void MdlStepStreaks(CIModel& model, int32_t ticks);

// These functions play sounds. `from` and `to` are ticks since the start of the sequence.
void MdlPlaySoundKeys(CIModel& model, const MdlSequence& sequence, int32_t from, int32_t to);
void MdlStartAmbientSounds(CIModel& model);
void MdlMoveSounds(CIModel& model);

// The camera, for bones that turn towards it.
struct MdlView {
    Vec3 eye = {};
    GrMatrixRows facing = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}};  // turns a bone fully towards the camera
    // Turns a bone towards the camera, but only about the vertical axis.
    GrMatrixRows upright = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}};
};
const MdlView& MdlGetView();
Vec3 MdlGetWind();
uint32_t MdlClock();  // the models' clock, in ticks

// These functions place models.
void MdlPlaceAt(CIModel& model, const Vec3& position, const Vec3& forward, const Vec3& up);
GrMatrix MdlPlacementOf(const CIModel& model);
void MdlScale(GrMatrix& matrix, const Vec3& scale);  // scales before `matrix` applies
// Changes the matrix on top of the world stack.
void MdlSetTransform(HGrModel model, uint32_t slot, const GrMatrix& matrix);

// These functions are for models that are attached to one another.
void MdlLink(CIModel& parent, uint32_t key, HModel child, uint32_t flags);
void MdlUnlink(ModelLinkState& link, size_t index);  // removes the child at `index`; the last child takes its place
// Sets the alpha of a model, and of the attached models that have no alpha of their own.
void MdlSetAlphaNow(CIModel& model, uint8_t alpha);
float MdlStopEmitters(CIModel& model, bool isStopped);
