// How models move. Each step first advances the sequences, then poses the bones, and then updates everything that is
// attached to the bones or changes with the sequences.
#pragma once

#include "Engine/Graphics/GrMatrix.h"
#include "Engine/Model/MdlRec.h"

// Sequences. MdlFileOf returns the file that has the sequence's keys.
const ModelFileAnim& MdlFileOf(const ModelFileAnim& anim, const MdlSequence& sequence);
void MdlPlay(CIModel& model, uint32_t id, uint32_t flags);
void MdlPlayOnSomeBones(CIModel& model, uint32_t id, float weight, uint32_t flags);
struct MdlAdvanceResult {
    float secondSequenceWeight;  // current weight of the second sequence
    bool isPlaying;              // false: all sequences have ended
};
MdlAdvanceResult MdlAdvanceSequences(CIModel& model, int32_t ticks);
void MdlAttachEventModel(CIModel& model, const ModelFileAnim& file, const MdlEvent& event);  // `file` has the event

// Bones and tracks.
void MdlComputePose(CIModel& model, float secondSequenceWeight);  // changes the top of the world stack
// Updates textures, colours, constants, lights and visibility.
void MdlAnimateAppearance(CIModel& model, float secondSequenceWeight);
GrArgb MdlColorWithoutTrack(const CIModel& model);  // the colour of parts without a colour track
// `colorTrack` is counted from 1.
GrArgb MdlTrackColor(const CIModel& model, uint32_t colorTrack, bool followsSequence);

// Effects. MdlStepClouds returns true while there are particles.
bool MdlStepClouds(CIModel& model, int32_t ticks);
void MdlStepCloth(CIModel& model, int32_t ticks, bool keepsLod);
void MdlStepLightning(CIModel& model, int32_t ticks);
void MdlStepStreaks(CIModel& model, int32_t ticks);

// Sounds. `from` and `to` are ticks since the start of the sequence.
void MdlPlaySoundKeys(CIModel& model, const MdlSequence& sequence, int32_t from, int32_t to);
void MdlStartAmbientSounds(CIModel& model);
void MdlMoveSounds(CIModel& model);

// The camera, for bones that turn towards it.
struct MdlView {
    Vec3 eye = {};
    GrMatrixRows facing = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}};   // turns a bone fully towards the camera
    GrMatrixRows upright = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}};  // turns a bone only about the vertical axis
};
const MdlView& MdlGetView();
Vec3 MdlGetWind();
uint32_t MdlClockTicks();  // the models' clock

// Placement.
void MdlPlaceAt(CIModel& model, const Vec3& position, const Vec3& forward, const Vec3& up);
GrMatrix MdlPlacementOf(const CIModel& model);
void MdlScale(GrMatrix& matrix, const Vec3& scale);                           // scales before `matrix` applies
void MdlSetTransform(HGrModel model, uint32_t slot, const GrMatrix& matrix);  // changes the top of the world stack

// Attached models.
void MdlLink(CIModel& parent, uint32_t key, HModel child, uint32_t flags);
void MdlUnlinkChild(ModelLinkState& link, size_t index);  // the last child moves to `index`
void MdlSetAlphaNow(CIModel& model, uint8_t alpha);       // also for attached models that follow its alpha
// Stops all emitters, and returns the seconds until the last particle is gone. With `hidesMeshes`, the meshes
// disappear, too.
float MdlStopEmitters(CIModel& model, bool hidesMeshes = true);
