// The animation side of a model file: its skeleton, its sequences, and everything that changes with them.
#pragma once

#include <string>
#include <vector>

#include "Engine/Model/Format/MdlMemory.h"
#include "Engine/Model/Format/ModelTypes.h"

// All times are in ticks.
constexpr int32_t kMdlTicksPerSecond = 100000;
constexpr int32_t MdlToTicks(float seconds) { return int32_t(seconds * float(kMdlTicksPerSecond)); }
constexpr float MdlToSeconds(int32_t ticks) { return float(ticks) / float(kMdlTicksPerSecond); }

// Values at ascending times. A track has at least two keys, or none if it changes nothing.
template <class T>
struct MdlTrack {
    std::span<const int32_t> times;
    std::span<const T> values;
    bool IsEmpty() const { return times.empty(); }
};
template <class T>
struct MdlNamedTrack : MdlTrack<T> {
    uint32_t id = 0;  // the geometry refers to the track by this number
};

// In a skeleton, parents come before their children.
enum MdlBoneFlags : uint32_t {
    kMdlBoneHasLight = 0x4000000,             // the next light of the geometry moves with it
    kMdlBoneHasNoTransformSlot = 0x10000000,  // only carries other bones or models, and needs no transform slot
    kMdlBoneFacesView = 0x40000000,
    kMdlBoneTurnsToView = 0x80000000,  // only about the vertical axis; wins over kMdlBoneFacesView
};
struct MdlBone {
    Vec3 pivot;
    uint32_t flags;
    uint32_t parent;      // its index, counted from 1; 0: none
    uint32_t levelsUp;    // the number of levels from the previous bone up to the parent
    uint32_t linkPoints;  // how many link points it has; the table lists them bone by bone
    MdlTrack<Vec3> translation;
    MdlTrack<Vec4> rotation;  // quaternions
    MdlTrack<Vec3> scale;
};

// A place on a bone for attached models and effects.
struct MdlLinkPoint {
    uint32_t key;
    Vec3 position;  // relative to the pivot of its bone
    // For models that are combined from several files:
    uint32_t bone;
    uint32_t visibilityList;  // the list that switches the link point on and off, counted from 1; 0: none
};

struct MdlSequence {
    uint32_t id;
    uint32_t file;  // the file with its keys: 0 is this one, others are mergedFiles[file - 1]
    int32_t start, end;
    int32_t loopOffset;  // where a loop begins again, counted from `start`; always before `end`
    uint32_t tag;        // callers decide what it means
    std::span<const ModelCue> cues;
};
// The bones that a sequence moves when it is played over another one.
struct MdlBoneSet {
    uint32_t sequence;
    uint32_t set;                 // a number; if a sequence has several sets, the lowest one is played
    std::vector<uint32_t> bones;  // counted from 0
};

struct MdlSoundKey {
    uint32_t sequence;  // its index; beyond the last: the sound belongs to the whole model
    int32_t time;       // from the sequence's start
    uint32_t sound;     // index in soundNames
    float radius;
    Vec3 offset;
};
struct MdlKeyedSound {
    uint32_t key;    // as for ModelGetKeyedNames
    uint32_t sound;  // index in soundNames
};
// An event happens at a certain time. Kind 0 attaches the model modelNames[value]. An event at kMdlAlways attaches its
// model as soon as the parent is built.
constexpr int32_t kMdlAlways = 0x7FFFFFFF;
struct MdlEvent {
    int32_t time;
    uint32_t kind;
    uint32_t value;
};

// Each key switches one of the geometry's visibility lists on or off. The list has the same index as the track.
struct MdlVisibilityTrack {
    uint32_t requiredTrack;  // index of a track; while that one is off, this one is off, too
    bool isOnAtFirst;
    std::span<const int32_t> times;
};

enum MdlTextureAnimFlags : uint32_t {
    kMdlTextureAnimLoops = 0x8000000,             // follows the models' clock, not the sequence
    kMdlTextureAnimGeneratedCoords = 0x20000000,  // maps -1 to 1 onto the texture
};
struct MdlTextureAnim {
    uint32_t id;
    Vec3 pivot;
    uint32_t flags;
    MdlTrack<Vec3> translation;
    MdlTrack<Vec3> scale;
};

enum MdlAnimFlags : uint32_t {
    kMdlAnimHasImpostor = 1,  // may be replaced by a picture in the distance
    kMdlAnimIsAnimated = 2,   // the model changes with time, or the file asks to treat it so
    kMdlAnimCombines = 4,     // a skeleton for combined models
};
struct ModelFileAnim {
    std::u16string name;
    uint32_t flags = 0;      // MdlAnimFlags
    uint32_t infoFlags = 0;  // as for ModelGetInfoFlags
    // Signatures of the skeleton. Only files with the same ones can be combined.
    uint32_t signature = 0, visibilitySignature = 0;
    ModelBounds bounds[3];  // by kind, as for ModelGetBounds
    float impostorDistance = 0;
    uint32_t attachKey = 0;  // the link point at which a parent carries the model
    float scale = 0;         // 0: not stated

    std::vector<MdlSequence> sequences;  // sorted by id
    // The files from which this one takes sequences. They have the same number of bones; their other tables may differ.
    std::vector<std::shared_ptr<ModelFileAnim>> mergedFiles;
    std::vector<uint32_t> missingFiles;  // the record is empty, and is read again once these have arrived
    std::vector<MdlBone> bones;
    uint32_t lastBoneDepth = 0;        // how many levels deep the last bone in the file is
    std::vector<MdlBoneSet> boneSets;  // sorted by sequence, then by set
    std::vector<MdlLinkPoint> linkPoints;
    std::vector<MdlVisibilityTrack> visibilityTracks;  // at most 32
    std::vector<MdlEvent> events;                      // sorted by time

    std::vector<MdlSoundKey> soundKeys;      // sorted by sequence, then by time
    std::vector<MdlKeyedSound> keyedSounds;  // sorted by key
    std::vector<std::u16string> soundNames;
    std::vector<std::u16string> modelNames;

    std::vector<MdlTextureAnim> textureAnims;
    std::vector<MdlNamedTrack<GrArgb>> colorTracks;
    std::vector<MdlNamedTrack<float>> sizeTracks;  // of particles
    std::vector<MdlNamedTrack<float>> floatTracks;
    std::vector<MdlNamedTrack<uint8_t>> byteTracks;
    std::vector<MdlNamedTrack<Vec4>> vectorTracks;

    MdlMemory memory;  // owns what the spans point to
};
