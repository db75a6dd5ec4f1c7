// The model behind an HModel. MdlBuild creates its graphics and MdlMaterial its materials. MdlUpdate updates it in each
// frame, with the functions in MdlAnim.h.
#pragma once

#include <array>
#include <limits>
#include <map>

#include "Engine/Graphics/GrEffects.h"
#include "Engine/Model/MdlFile.h"
#include "Engine/Model/MdlImpostor.h"
#include "Engine/Model/Model.h"
#include "Engine/Sound/Sound.h"

struct MdlMaterialSet;

// A sequence being played.
struct ModelPlayer {
    uint32_t flags = 0;  // ModelPlayFlags
    int32_t time = 0;    // between the start and the end of the sequence
    const MdlSequence* sequence = nullptr;
};
struct ModelBonePlayer : ModelPlayer {  // plays over the other sequences, on some of the bones
    float weight;
    std::span<const uint32_t> bones;
};
// Blends a second sequence into the current one, for a while. Not in use while `duration` is 0.
struct ModelSequenceFade {
    int32_t elapsed = 0, duration = 0;
    int32_t in = 0, out = 0;  // how long it takes to fade in, and to fade out
    float strength = 0;
    bool isRequested = false;  // by ModelBlendSequence; false: a transition between two sequences

    float Weight() const {
        const bool isEnding = duration - out < elapsed;
        const float part = elapsed < in ? float(elapsed) / float(in)
                           : isEnding   ? float(duration - elapsed) / float(out)
                                        : 1;
        return part * strength;
    }
};

struct ModelLinkState {
    // Infinitely far away until the first pose, which tells callers that there is no place yet.
    ModelLinkPoint place = {.position = Vec3{std::numeric_limits<float>::infinity(), 0, 0}, .direction = {}};
    GrMatrix matrix = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}}, 0};  // for the models attached here
    bool isSwitchedOn = true;
    std::vector<HModel> children;  // the parent owns these handles
};
struct ModelCloud {
    HGrCloud cloud;
    bool isSwitchedOn = true;
};

struct ModelRibbon {  // CIModel::ribbons has the ribbons of all streaks, one streak after the other
    uint32_t colorTrack = 0;
    Vec3 drift[2] = {};  // the velocities at which the two ends of the trail drift, in world coordinates
};

struct ModelSound {
    Owned<HSound> sound;
    Vec3 offset;
};

// Events attach models, and their events attach more. To limit this, each model knows its depth and the size of its
// family.
struct ModelDescent {
    uint32_t depth = 0;
    std::shared_ptr<void> family;  // shared by a model and all its descendants; its use count is their number
};

// If a model is first drawn before its textures are there, it waits unseen, and then fades in.
enum class ModelPresence { kNew, kWaiting, kFadingIn, kThere };

class CIModel : public HandleObject {
public:
    ~CIModel() override;

    std::shared_ptr<ModelFileAnim> anim;
    std::shared_ptr<ModelFileGeometry> geometry;
    std::shared_ptr<const ModelFileAnim> skeleton;  // only for combined models; `anim` is a pruned copy of it

    // Placement.
    Vec3 position = {};
    Vec3 forward = kModelForward;
    Vec3 up = kModelUp;
    float scale = 1;
    bool isTurned = true;  // false: `forward` and `up` are ignored

    // What is drawn.
    HGrModel model = nullptr;
    bool isBuilt = false;
    std::vector<uint32_t> missingFiles;  // the model can be built once these have arrived
    bool isAnimated = false;             // needs a full update in every frame
    std::vector<ModelCloud> clouds;
    std::vector<HGrCloth> cloth;
    std::vector<HGrLightning> lightning;
    std::vector<HGrStreak> streaks;
    std::vector<ModelRibbon> ribbons;
    std::vector<HGrLight> lights;
    int32_t cloudTime = 0;  // ticks since the last update of the clouds
    bool hasLiveParticles = false;
    std::unique_ptr<ImpostorInstance> impostor;
    float squaredImpostorDistance = 0;  // infinity: never; negative: at any distance
    ModelDebugKind debugKind = ModelDebugKind::kNone;
    Owned<HGrModel> debugModel;

    // Appearance.
    uint32_t createFlags = 0;
    std::shared_ptr<const MdlMaterialSet> opaque;
    std::shared_ptr<const MdlMaterialSet> translucent;  // used while `alpha` is below 255
    HGrTexture textures[kModelTextureSlots] = {};
    std::array<uint8_t, 4> effects = {};                   // ids, the largest first; 0: none
    Vec4 params[4] = {{}, {}, {}, {0.4f, 0.4f, 0.5f, 1}};  // by ModelParam; only kColor has a default
    uint8_t requestedAlpha = 255;
    uint8_t alpha = 255;            // what the model shows now; lower while it fades in or its impostor blends
    bool isColorDirty = false;      // the colours of its parts have to be set again
    bool showsEffectColor = false;  // ModelParam::kEffectColor colours the model, and its alpha is ignored
    uint32_t visibility = ~0u;      // a bit for each visibility track that is on
    uint32_t lod = 0;               // 0, the finest, to 2
    uint32_t clothDetail = 0;
    std::vector<bool> isMeshOff;  // meshes that a visibility track has switched off
    bool hidesClouds = false;
    bool hidesMeshes = false;
    ModelPresence presence = ModelPresence::kNew;
    uint32_t readyTime = 0;  // when the model began to fade in

    // Movement.
    ModelPlayer player;
    ModelPlayer blended;     // the second sequence, which is mixed into the first one
    ModelSequenceFade fade;  // the weight of `blended`
    std::vector<ModelBonePlayer> bonePlayers;
    GrMatrix base = {};   // world matrix of the last pose
    bool isDirty = true;  // its pose has to be computed again
    bool hasPose = false;
    bool keepsMeshesHidden = false;  // since MdlStopEmitters has hidden its meshes

    // Links.
    std::vector<ModelLinkState> links;  // in the order of the file's link points
    bool isLinked = false;              // attached to a parent
    uint32_t linkFlags = 0;             // ModelLinkFlags
    ModelDescent descent;

    // Sounds.
    std::vector<ModelSound> sounds, ambientSounds;
    std::map<uint32_t, int32_t> soundValues;  // by key; the scripts of all its sounds get them

    // Whether the model accepts alpha and effects. Combined models do so even before they have pieces.
    bool CanChangeLook() const { return isBuilt || skeleton; }

    // Whether the model can be seen already, at least in part.
    bool HasBegunToShow() const { return presence == ModelPresence::kFadingIn || presence == ModelPresence::kThere; }

    // The debug model, if it has the same parts as the model and follows its bones. Otherwise null.
    HGrModel FindSkinnedDebugModel() const {
        return debugKind == ModelDebugKind::kNormals || debugKind == ModelDebugKind::kBones ? debugModel.Get()
                                                                                            : nullptr;
    }
};
CIModel& ModelGet(HModel model);
