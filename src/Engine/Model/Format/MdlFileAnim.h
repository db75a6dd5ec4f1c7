// The animation side of a model file: its skeleton, its sequences, and all that changes with their time.
#pragma once

#include <string>
#include <vector>

#include "Engine/Model/Format/MdlMemory.h"
#include "Engine/Model/Format/ModelTypes.h"

// All times are ticks.
constexpr int32_t kMdlTicksPerSecond = 100000;
constexpr int32_t MdlToTicks(float seconds) { return int32_t(seconds * float(kMdlTicksPerSecond)); }
constexpr float MdlToSeconds(int32_t ticks) { return float(ticks) / float(kMdlTicksPerSecond); }

// Values at times, which never go back. A track has at least two keys; or none, and then it changes nothing.
template <class T>
struct MdlTrack {
    std::span<const int32_t> times;
    std::span<const T> values;
    bool IsEmpty() const { return times.empty(); }
};
template <class T>
struct MdlNamedTrack : MdlTrack<T> {
    uint32_t id = 0;  // by which the geometry asks for it
};

// Bones stand in the order in which their transforms are applied.
enum MdlBoneFlags : uint32_t {
    kMdlBoneHasLight = 0x4000000,    // the next light of the geometry moves with it
    kMdlBoneHasNoSlot = 0x10000000,  // only others hang on it: it takes no transform slot of the model
    kMdlBoneFacesView = 0x40000000,
    kMdlBoneTurnsToView = 0x80000000,  // about the vertical axis; it comes before the other
};
struct MdlBone {
    Vec3 pivot;
    uint32_t flags;
    uint32_t parent;      // its number, counted from 1; 0: none
    uint32_t restore;     // the same as files tell it: how many levels up from the bone before
    uint32_t linkPoints;  // that hang on it: the next ones of the table
    MdlTrack<Vec3> translation;
    MdlTrack<Vec4> rotation;  // quaternions
    MdlTrack<Vec3> scale;
};

// Where other models can be attached, and where effects sit.
struct MdlLinkPoint {
    uint32_t key;
    Vec3 position;  // from the pivot of its bone
    // For models that are combined from several files:
    uint32_t bone;
    uint32_t elementList;  // that switches it on and off, counted from 1; 0: none
};

struct MdlSequence {
    uint32_t id;
    uint32_t file;  // whose bones it moves: 0 this one's, else those of mergedFiles[file - 1]
    int32_t start, end;
    int32_t loopOffset;  // from the start, and always before the end
    uint32_t tag;        // for callers
    std::span<const ModelCue> cues;
};
// The bones that a sequence moves when it is played over another one.
struct MdlBoneSet {
    uint32_t sequence;
    uint32_t set;
    std::vector<uint32_t> bones;  // counted from 0
};

struct MdlSoundKey {
    uint32_t sequence;  // its place. Beyond the last: the sound belongs to the whole model
    int32_t time;       // from the sequence's start
    uint32_t sound;     // a place in soundNames
    float radius;
    Vec3 offset;
};
struct MdlKeyedSound {
    uint32_t key;
    uint32_t sound;
};
// What happens at a time of the skeleton. Of kind 0: the model modelNames[value] is attached. At kMdlAlways, it is from
// the beginning on.
constexpr int32_t kMdlAlways = 0x7FFFFFFF;
struct MdlEvent {
    int32_t time;
    uint32_t kind;
    uint32_t value;
};

// Each key switches the geometry's element list of the same number.
struct MdlVisibilityTrack {
    uint32_t gate;  // a bit of the model's visibility: without it, the track is off
    bool isOnAtFirst;
    std::span<const int32_t> times;
};

enum MdlTextureAnimFlags : uint32_t {
    kMdlTextureAnimLoops = 0x8000000,  // by the model's clock, whatever the sequence
    kMdlTextureAnimCenters = 0x20000000,
};
struct MdlTextureAnim {
    uint32_t id;
    Vec3 pivot;
    uint32_t flags;
    MdlTrack<Vec3> translation;
    MdlTrack<Vec3> scale;
};

enum MdlAnimFlags : uint32_t {
    kMdlAnimHasImpostor = 1,  // far away, a picture may stand in its place
    kMdlAnimMoves = 2,
    kMdlAnimCombines = 4,  // a skeleton for geometry of several files
};
struct ModelFileAnim {
    std::u16string name;
    uint32_t flags = 0;
    uint32_t infoFlags = 0;
    uint32_t signature = 0, visibilitySignature = 0;  // of the skeleton: only what has the same fits together
    ModelBounds bounds[3];
    float impostorDistance = 0;
    uint32_t attachKey = 0;  // where the model is attached to another one
    float scale = 0;         // 0: not stated

    std::vector<MdlSequence> sequences;                       // by id
    std::vector<std::shared_ptr<ModelFileAnim>> mergedFiles;  // with as many bones; other tables may differ
    std::vector<MdlBone> bones;
    uint32_t openLevels = 0;           // how deep the file's last bone lies
    std::vector<MdlBoneSet> boneSets;  // by sequence, then by set
    std::vector<MdlLinkPoint> linkPoints;
    std::vector<MdlVisibilityTrack> visibilityTracks;  // at most 32
    std::vector<MdlEvent> events;                      // by time

    std::vector<MdlSoundKey> soundKeys;      // by sequence, then by time
    std::vector<MdlKeyedSound> keyedSounds;  // by key
    std::vector<std::u16string> soundNames;
    std::vector<std::u16string> modelNames;

    std::vector<MdlTextureAnim> textureAnims;
    std::vector<MdlNamedTrack<GrArgb>> colorTracks;
    std::vector<MdlNamedTrack<float>> sizeTracks;  // of particles
    std::vector<MdlNamedTrack<float>> floatTracks;
    std::vector<MdlNamedTrack<uint8_t>> byteTracks;
    std::vector<MdlNamedTrack<Vec4>> vectorTracks;

    MdlMemory memory;  // of all the spans
};
