// Models: placed, moving instances of model files. They stand in the world or in a window, and hang on one another.
//
//     HModel knight = ModelCreate(name, place);
//     ModelPlaySequence(knight, kWalk);
//
//     ModelViewChanged(eye, direction);            // every frame
//     ModelAdvanceTime(seconds);
//     ModelUpdate(knight, &drawn, seconds);        // it and what hangs on it
//     GrDeviceRenderModels(device, drawn);
//
// What stands in the way in a model is told by ModelCollision.h; ModelCluster.h loads the pieces of ground cover.
//
// A file that can't be shown stands there as a white pillar; all calls still work on it. For the game thread.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "Engine/Model/Format/ModelTypes.h"

struct HModelRec : HandleRec {};
using HModel = HModelRec*;

enum ModelCreateFlags : uint32_t {
    kModelOnlyOwnTextures = 0x1,  // the file's don't stand in for them
    kModelNoImpostor = 0x2,
    kModelIsSilent = 0x4,
    kModelIsOwnSound = 0x8,    // the player's own: its sounds come before others
    kModelFullDetail = 0x10,   // even far away
    kModelShowsAtOnce = 0x20,  // whether its textures are there or not
    kModelOnlyPointLights = 0x40,
    kModelIgnoresHaze = 0x80,
    kModelWrapsLight = 0x100,
};
HModel ModelCreate(const char16_t* fileName, const Vec3& position, uint32_t flags = 0,
                   std::span<const HGrTexture> ownTextures = {});
// A body of pieces: the file is its skeleton, and nothing is seen but the pillar until pieces are combined on it. Each
// call replaces all pieces; what the model does and what hangs on it goes on. It tells the ModelGetFileFlags of each
// piece, or 0 where one was left out.
HModel ModelCreateCombined(const char16_t* fileName, const Vec3& position, uint32_t flags = 0,
                           std::span<const HGrTexture> ownTextures = {});
std::vector<uint32_t> ModelCombineFiles(HModel model, std::span<const std::u16string> fileNames);
std::vector<uint32_t> ModelCombineFileIds(HModel model, std::span<const uint32_t> files,
                                          std::span<const HGrTexture> ownTextures = {});  // in place of its first
bool ModelPreloadFile(const char16_t* fileName);  // of a model that is wanted soon. False: it is still being read
void ModelSetKeepFiles(bool isKept);              // true: files stay loaded when the last model goes
void ModelShutdown();

// Its place, in a world whose z axis points down. Maps and agents tell how a model is turned by two rows of its matrix.
// Where it stands upright, `forward` is simply where it looks; ModelTurnTowards serves all other cases.
constexpr Vec3 kModelForward = {0, 1, 0}, kModelUp = {0, 0, -1};
struct ModelTurn {
    Vec3 forward, up;
};
ModelTurn ModelTurnTowards(const Vec3& direction, const Vec3& head);  // two unit vectors at a right angle
void ModelSetPosition(HModel model, const Vec3& position, const Vec3& forward, const Vec3& up = kModelUp);
void ModelSetPositionForward(HModel model, const Vec3& position, const Vec3& forward);  // taken even if no unit
void ModelSetPositionOnly(HModel model, const Vec3& position);                          // turned as the file has it
void ModelSetScale(HModel model, float scale);
float ModelGetScale(HModel model);
// For others that are to stand as a model would.
GrMatrix ModelMakePlacementMatrix(const Vec3& position, const Vec3& forward, const Vec3& up, float scale);

// Link points are places in a file where other models can hang. They then belong to the parent, too.
enum ModelLinkFlags : uint32_t {
    kModelLinkUntilDone = 0x1,  // it goes when its sequence and its particles have ended
    kModelLinkOwnAlpha = 0x2,
    kModelLinkAlwaysUpdated = 0x4,  // also while the link point is off
    kModelLinkOwnUpdate = 0x8,      // its owner updates it; it only gets its place
    kModelLinkOwnSequence = 0x10,
};
void ModelAttach(HModel parent, uint32_t key, HModel child, uint32_t flags = 0);
void ModelDetach(HModel parent, uint32_t key, HModel child);
uint32_t ModelGetAttachKey(HModel model);  // of the link point that its file asks for
std::vector<uint32_t> ModelGetLinkKeys(HModel model);
struct ModelLinkPoint {
    Vec3 position;
    Vec3 direction;
};
std::vector<ModelLinkPoint> ModelGetLinkPoints(HModel model, uint32_t key);  // in the world, as last drawn

// Sequences: what it can do. Files sort them by their ids, of which there may be several alike.
enum ModelPlayFlags : uint32_t {
    kModelPlayFromEnd = 0x1,
    kModelPlayAtOnce = 0x2,  // without a transition
    kModelPlayOnce = 0x4,
    kModelPlayFrozen = 0x8,
    kModelPlayGoOn = 0x10,  // where it is, if this is what it does already
};
struct ModelSequenceInfo {
    uint32_t id;
    float seconds;
    uint32_t tag;
};
struct ModelSequenceRange {
    uint32_t first;
    uint32_t count;
};
ModelSequenceRange ModelFindSequences(HModel model, uint32_t id);
ModelSequenceInfo ModelGetSequenceInfo(HModel model, uint32_t index);
std::vector<uint32_t> ModelGetSequenceIds(HModel model);
std::span<const ModelCue> ModelGetSequenceCues(HModel model, uint32_t index);
struct ModelSequenceAlias {
    uint32_t id, fallback;
};
void ModelSetSequenceAliases(std::span<const ModelSequenceAlias> aliases);  // once: what to play in place of what
void ModelPlaySequence(HModel model, uint32_t id, uint32_t flags = 0);      // an unknown id plays the first one
void ModelPlaySequenceIndex(HModel model, uint32_t index, uint32_t flags = 0);
struct ModelBlend {  // another sequence for a while, over the one that goes on
    float start;     // all in seconds
    float duration;
    float fadeIn, fadeOut;
    float strength = 1;  // up to 1
};
void ModelBlendSequence(HModel model, uint32_t index, const ModelBlend& blend);
// Another sequence for some bones, as an arm that waves while the legs walk. Its file tells which.
void ModelPlayBoneSequence(HModel model, uint32_t id, float weight, uint32_t flags = 0);
void ModelStopBoneSequence(HModel model, uint32_t id);
void ModelSetBoneSequenceTime(HModel model, uint32_t id, float fraction);

// Looks.
void ModelEffectsStartup(uint32_t file, const char16_t* localFile = nullptr);  // once: the effects files, or none
void ModelSetAlpha(HModel model, uint8_t alpha);
void ModelSetLayer(HModel model, uint32_t layer);
void ModelSetTexture(HModel model, uint32_t slot, HGrTexture texture);  // null: the file's
struct ModelTextures {
    HGrTexture own, mask;  // new handles, or null. The mask tells where dyes take
};
ModelTextures ModelGetTexture(HModel model, uint32_t slot);
void ModelResetTexture(HModel model, uint32_t slot);  // what was painted on it goes
void ModelAddEffect(HModel model, uint32_t id);       // of the effects file, up to 255; four at a time
void ModelRemoveEffect(HModel model, uint32_t id);
enum class ModelParam : uint32_t { kEffectColor, kFrom, kTo, kColor };  // the middle ones: where lightning goes
void ModelSetEffectParam(HModel model, ModelParam param, const Vec4& value);
float ModelStopEmitters(HModel model, bool isStopped);  // the seconds until the last particle is gone

// Sounds come from its sequences. Their scripts are told these values.
void ModelSetSoundValue(HModel model, uint32_t key, int32_t value);

// Impostors: far away, a picture of a model stands in its place, if its file allows that.
void ModelImpostorsInitialize();  // once there is a device
void ModelImpostorsShutdown();
bool ModelImpostorsEnabled();
uint32_t ModelSuppressImpostors(bool isOn);                   // counts; while any is on, there are none
void ModelSetImpostorDistance(HModel model, float distance);  // 0: the file's; infinity: never

// The picture of itself that a file holds for the interface, and the mask that tells where dyes take. Each is loaded if
// it has GrTextureFlags here, and is null if the file has none.
struct ModelUiPictures {
    HGrTexture image = nullptr, mask = nullptr;
};
ModelUiPictures ModelUiImpostorLoad(const char16_t* fileName, std::optional<uint32_t> imageFlags,
                                    std::optional<uint32_t> maskFlags = {});

// For developers: other colours, and a second model that shows what can't be seen.
enum class ModelMaterialMode : uint32_t { kUsual, kMipLevels, kPartCount };
void ModelSetMaterialMode(HModel model, ModelMaterialMode mode);
enum class ModelDebugKind : uint32_t {
    kNone,
    kObstacles,
    kCollision,  // planes and walls
    kCollisionAndObstacles,
    kOutlines,
    kNormals,
    kBones,
    kBounds0,
    kBounds1,
    kLight,
    kSounds,
};
bool ModelSetDebugModel(HModel model, ModelDebugKind kind);  // false: that is no kind to show

// Questions.
bool ModelIsBuilt(HModel model);  // false: the pillar stands there
bool ModelHasPose(HModel model);  // it was drawn
std::u16string ModelCopyFileName(HModel model);
enum ModelFileFlags : uint32_t {  // the others tell what it is made of
    kModelFileCastsNoShadow = 0x20,
    kModelFileNeverFades = 0x40,
    kModelFileIsBeam = 0x200,  // from one agent to another
};
uint32_t ModelGetFileFlags(HModel model);
enum ModelInfoFlags : uint32_t {
    kModelInfoStaysOn = 0x4,            // also while the link point is off
    kModelInfoPitchesWithGround = 0x8,  // it has four legs
    kModelInfoFollows = 0x10,           // the agent at which it appears
    kModelInfoFacesOther = 0x20,
    kModelInfoUpright = 0x40,   // it hangs where the parent stands, upright,
    kModelInfoAsParent = 0x80,  // or turned as it is
    kModelInfoEffect = 0xF2,    // any of these: it is hidden with the parent's clouds
};
uint32_t ModelGetInfoFlags(HModel model);
float ModelGetFileScale(HModel model);
ModelBounds ModelGetBounds(HModel model, uint32_t kind = 0);
struct ModelKeyPoint {
    Vec3 position;
    float radius;
};
std::optional<ModelKeyPoint> ModelGetKeyPoint(HModel model);                 // of files that have just one
std::vector<std::u16string> ModelGetKeyedNames(HModel model, uint32_t key);  // sounds of the file, for its owner

// Time and view, for all models.
void ModelAdvanceTime(float seconds);
void ModelViewChanged(const Vec3& eye, const Vec3& direction);
void ModelPushView();  // for a picture within the picture; up to eight
void ModelPopView();
void ModelSetWind(const Vec3& wind);
uint32_t ModelSetLodBias(bool isOn);  // counts; while any is on, all models are drawn in full

enum ModelUpdateFlags : uint32_t {
    kModelOnlyImpostor = 0x1,  // where it has one to show, the model itself never shines through
    kModelKeepLod = 0x2,
    kModelHideClouds = 0x4,
    kModelHide = 0x8,  // it is made ready, but not added
    kModelHideMeshes = 0x10,
};
// With a list it is made ready to be drawn, and added.
void ModelUpdate(HModel model, std::vector<HGrModel>* drawn, float seconds, uint32_t flags = 0);
