// The model behind the handle. MdlBuild makes its graphics from the file, MdlMaterial their looks; MdlUpdate takes it
// from frame to frame, by what MdlAnim.h lists.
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
    int32_t time = 0;
    const MdlSequence* sequence = nullptr;
};
struct ModelBonePlayer : ModelPlayer {  // over the others, for some bones
    float weight;
    std::span<const uint32_t> bones;
};
// How much a second sequence counts, and how long. Without a duration it doesn't.
struct ModelFade {
    int32_t elapsed = 0, duration = 0;
    int32_t in = 0, out = 0;
    float strength = 0;
    bool isRequested = false;  // else it is the transition between two sequences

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
    GrMatrix matrix = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}}, 0};  // for what hangs there
    bool isActive = true;
    std::vector<HModel> children;  // handles of the parent's own
};
struct ModelCloud {
    HGrCloud cloud;
    bool isActive = true;
};

struct ModelRibbon {  // of all streaks, one after the other
    uint32_t colorTrack = 0;
    Vec3 drift[2] = {};  // of its ends, in the world
};

struct ModelSound {
    Owned<HSound> sound;
    Vec3 offset;
};

// Events attach models, whose events attach more. So that this ends, each knows where it comes from.
struct ModelDescent {
    uint32_t depth = 0;
    std::shared_ptr<void> family;  // held by all that come from one model, which counts them
};

// A model that is first drawn before its textures are there waits unseen, and then fades in.
enum class ModelPresence { kNew, kWaiting, kFadingIn, kThere };

class CIModel : public HandleObject {
public:
    ~CIModel() override;

    std::shared_ptr<ModelFileAnim> anim;
    std::shared_ptr<ModelFileGeometry> geometry;
    std::shared_ptr<const ModelFileAnim> skeleton;  // of a combined model, whose `anim` is a pruned copy

    // Place.
    Vec3 position = {};
    Vec3 forward = kModelForward;
    Vec3 up = kModelUp;
    float scale = 1;
    bool isTurned = true;  // false: by the position alone

    // What is drawn.
    HGrModel model = nullptr;
    bool isBuilt = false;
    std::vector<uint32_t> missingFiles;  // for want of which it isn't
    bool isAnimated = false;             // it has more to do each time than to stand where it is
    std::vector<ModelCloud> clouds;
    std::vector<HGrCloth> cloth;
    std::vector<HGrLightning> lightning;
    std::vector<HGrStreak> streaks;
    std::vector<ModelRibbon> ribbons;
    std::vector<HGrLight> lights;
    int32_t cloudTime = 0;  // since the clouds were stepped
    bool hasParticles = false;
    std::unique_ptr<ImpostorInstance> impostor;
    float impostorDistance = 0;  // squared; infinity: it isn't used
    ModelDebugKind debugKind = ModelDebugKind::kNone;
    Owned<HGrModel> debugModel;

    // Looks.
    uint32_t createFlags = 0;
    std::shared_ptr<const MdlMaterialSet> opaque;
    std::shared_ptr<const MdlMaterialSet> translucent;  // while it isn't quite there
    HGrTexture textures[kModelTextureSlots] = {};
    std::array<uint8_t, 4> effects = {};  // their ids, the largest first
    Vec4 params[4] = {{}, {}, {}, {0.4f, 0.4f, 0.5f, 1}};
    uint8_t requestedAlpha = 255;
    uint8_t alpha = 255;
    bool needsColors = false;
    bool isOpaqueAlways = false;  // an effect blends, and colours it by its own parameter
    uint32_t visibility = ~0u;    // a bit for each visibility track
    uint32_t lod = 0;             // 0 to 2
    uint32_t clothDetail = 0;
    std::vector<bool> isMeshOff;  // for each mesh, by its visibility track
    bool hidesClouds = false;
    bool hidesMeshes = false;
    ModelPresence presence = ModelPresence::kNew;
    uint32_t readyTime = 0;  // when it began to fade in

    // Movement.
    ModelPlayer player;
    ModelPlayer blended;
    ModelFade fade;  // of the blended one
    std::vector<ModelBonePlayer> bonePlayers;
    GrMatrix base = {};   // on which its last pose stands
    bool isDirty = true;  // its pose must be made anew
    bool hasPose = false;
    bool emittersStopped = false;

    // Links.
    std::vector<ModelLinkState> links;  // as the file's link points
    bool isLinked = false;              // to a parent,
    uint32_t linkFlags = 0;             // in this way
    ModelDescent descent;

    // Sounds.
    std::vector<ModelSound> sounds, ambientSounds;
    std::map<uint32_t, int32_t> soundValues;

    // A body of pieces is given its looks before these are combined.
    bool TakesLooks() const { return isBuilt || skeleton; }

    // Its debug model has the same parts, and follows its bones.
    HGrModel DebugTwin() const {
        return debugKind == ModelDebugKind::kNormals || debugKind == ModelDebugKind::kBones ? debugModel.Get()
                                                                                            : nullptr;
    }
};
CIModel& ModelGet(HModel model);
void MdlNoteIfMissing(CIModel& model, const char16_t* fileName);
