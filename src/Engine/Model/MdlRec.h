// The model behind an HModel. MdlBuild.cpp creates the graphics of a model, and MdlMaterial.cpp its materials.
// MdlUpdate.cpp updates the model in each frame, with the functions in MdlAnim.h.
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

// A sequence that is being played.
struct ModelPlayer {
    uint32_t flags = 0;  // ModelPlayFlags
    int32_t time = 0;
    const MdlSequence* sequence = nullptr;
};
struct ModelBonePlayer : ModelPlayer {  // a sequence that plays over the others, on some of the bones
    float weight;
    std::span<const uint32_t> bones;
};
// How a second sequence is blended into the current one for a while. If `duration` is 0, there is no second sequence.
struct ModelFade {
    int32_t elapsed = 0, duration = 0;
    int32_t in = 0, out = 0;
    float strength = 0;
    bool isRequested = false;  // true: requested with ModelBlendSequence; false: a transition between two sequences

    float Weight() const {
        const bool isEnding = duration - out < elapsed;
        const float part = elapsed < in ? float(elapsed) / float(in)
                           : isEnding   ? float(duration - elapsed) / float(out)
                                        : 1;
        return part * strength;
    }
};

struct ModelLinkState {
    ModelLinkPoint place = {.position = Vec3{std::numeric_limits<float>::infinity(), 0, 0}, .direction = {}};
    // The transform of the models that are attached at this link point.
    GrMatrix matrix = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}}, 0};
    bool isActive = true;
    std::vector<HModel> children;  // the parent owns these handles
};
struct ModelCloud {
    HGrCloud cloud;
    bool isActive = true;
};

struct ModelRibbon {  // CIModel::ribbons has the ribbons of all streaks, one streak after the other
    uint32_t colorTrack = 0;
    Vec3 drift[2] = {};  // the velocities at which the two ends of the trail drift, in world coordinates
};

struct ModelSound {
    Owned<HSound> sound;
    Vec3 offset;
};

// An event can attach a model, whose own events attach further models. To limit this, each model knows its depth in
// this chain, and the size of the whole family.
struct ModelDescent {
    uint32_t depth = 0;
    std::shared_ptr<void> family;  // shared by the whole family, so the use count is the size of the family
};

// If a model is first drawn before its textures are there, it waits unseen, and then fades in.
enum class ModelPresence { kNew, kWaiting, kFadingIn, kThere };

class CIModel : public HandleObject {
public:
    ~CIModel() override;

    std::shared_ptr<ModelFileAnim> anim;
    std::shared_ptr<ModelFileGeometry> geometry;
    // The complete skeleton of a combined model. `anim` is a copy with fewer bones.
    std::shared_ptr<const ModelFileAnim> skeleton;

    // Where the model is.
    Vec3 position = {};
    Vec3 forward = kModelForward;
    Vec3 up = kModelUp;
    float scale = 1;
    bool isTurned = true;  // false: `forward` and `up` are ignored

    // What the model draws.
    HGrModel model = nullptr;
    bool isBuilt = false;
    std::vector<uint32_t> missingFiles;  // the model can be built when all these files have arrived
    bool isAnimated = false;             // the model needs a full update in every frame
    std::vector<ModelCloud> clouds;
    std::vector<HGrCloth> cloth;
    std::vector<HGrLightning> lightning;
    std::vector<HGrStreak> streaks;
    std::vector<ModelRibbon> ribbons;
    std::vector<HGrLight> lights;
    int32_t cloudTime = 0;  // ticks since the last update of the clouds
    bool hasParticles = false;
    std::unique_ptr<ImpostorInstance> impostor;
    float impostorDistance = 0;  // the square of the distance; infinity: no impostor
    ModelDebugKind debugKind = ModelDebugKind::kNone;
    Owned<HGrModel> debugModel;

    // How the model looks.
    uint32_t createFlags = 0;
    std::shared_ptr<const MdlMaterialSet> opaque;
    std::shared_ptr<const MdlMaterialSet> translucent;  // replaces `opaque` while `alpha` is below 255
    HGrTexture textures[kModelTextureSlots] = {};
    std::array<uint8_t, 4> effects = {};                   // the ids of the effects, the largest first; 0: none
    Vec4 params[4] = {{}, {}, {}, {0.4f, 0.4f, 0.5f, 1}};  // a value for each ModelParam
    uint8_t requestedAlpha = 255;
    uint8_t alpha = 255;
    bool needsColors = false;     // the colours of the model's parts have to be set again
    bool isOpaqueAlways = false;  // an effect gives the model ModelParam::kEffectColor, and `alpha` is ignored
    uint32_t visibility = ~0u;    // a bit for each visibility track that is on
    uint32_t lod = 0;             // the level of detail, from 0, the finest, to 2
    uint32_t clothDetail = 0;
    std::vector<bool> isMeshOff;  // for each mesh, whether a visibility track has switched it off
    bool hidesClouds = false;
    bool hidesMeshes = false;
    ModelPresence presence = ModelPresence::kNew;
    uint32_t readyTime = 0;  // when the model began to fade in

    // How the model moves.
    ModelPlayer player;
    ModelPlayer blended;
    ModelFade fade;  // how `blended` fades in and out
    std::vector<ModelBonePlayer> bonePlayers;
    GrMatrix base = {};   // the world matrix of the latest pose
    bool isDirty = true;  // the pose has to be computed again
    bool hasPose = false;
    bool emittersStopped = false;

    // How the model is connected to the models that are attached to it, and to its own parent.
    std::vector<ModelLinkState> links;  // one for each link point of the file, in the same order
    bool isLinked = false;              // the model is attached to a parent
    uint32_t linkFlags = 0;             // ModelLinkFlags
    ModelDescent descent;

    // The sounds that the model plays, and the values that the scripts of these sounds can read.
    std::vector<ModelSound> sounds, ambientSounds;
    std::map<uint32_t, int32_t> soundValues;

    // Returns true if the model accepts alpha and effects. A combined model does so even before it has pieces.
    bool TakesLooks() const { return isBuilt || skeleton; }

    // Returns the debug model if it has the same parts as the model, and follows the model's bones.
    HGrModel DebugTwin() const {
        return debugKind == ModelDebugKind::kNormals || debugKind == ModelDebugKind::kBones ? debugModel.Get()
                                                                                            : nullptr;
    }
};
CIModel& ModelGet(HModel model);
void MdlNoteIfMissing(CIModel& model, const char16_t* fileName);
