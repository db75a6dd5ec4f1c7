// Models: placed, moving instances of model files. They appear in the world or in a window, and can be attached to one
// another.
//
//     HModel knight = ModelCreate(name, place);
//     ModelPlaySequence(knight, kWalk);
//
//     ModelViewChanged(eye, direction);            // every frame
//     ModelAdvanceTime(seconds);
//     ModelUpdate(knight, &drawn, seconds);        // with the models attached to it
//     GrDeviceRenderModels(device, drawn);
//
// ModelCollision.h says where a model blocks the way. ModelCluster.h loads the pieces of ground cover.
//
// If a file can't be shown, its model appears as a white pillar, and all calls still work on it. Call these functions
// on the game thread.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "Engine/Model/Format/ModelTypes.h"

struct HModelRec : HandleRec {};
using HModel = HModelRec*;

enum ModelCreateFlags : uint32_t {
    kModelIgnoresFileTextures = 0x1,  // empty slots don't show the file's textures
    kModelNoImpostor = 0x2,
    kModelIsSilent = 0x4,
    kModelHasImportantSounds = 0x8,  // for effects of the player: their sounds have priority
    kModelFullDetail = 0x10,         // even far away
    kModelShowsAtOnce = 0x20,        // doesn't wait for its textures
    kModelOnlyPointLights = 0x40,
    kModelIgnoresHaze = 0x80,
    kModelWrapsLight = 0x100,  // light reaches around to the far side
};
HModel ModelCreate(const char16_t* fileName, const Vec3& position, uint32_t flags = 0,
                   std::span<const HGrTexture> ownTextures = {});
// Creates a body that is combined from pieces. `fileName` names its skeleton. The model is a white pillar until
// ModelCombineFiles or ModelCombineFileIds gives it pieces. Both functions replace all earlier pieces, but sequences go
// on, and attached models stay. They return the ModelGetFileFlags of each piece, or 0 for a piece that was left out.
// `ownTextures` replaces the textures in the first slots.
HModel ModelCreateCombined(const char16_t* fileName, const Vec3& position, uint32_t flags = 0,
                           std::span<const HGrTexture> ownTextures = {});
std::vector<uint32_t> ModelCombineFiles(HModel model, std::span<const std::u16string> fileNames);
std::vector<uint32_t> ModelCombineFileIds(HModel model, std::span<const uint32_t> files,
                                          std::span<const HGrTexture> ownTextures = {});
// Reads a file in advance, for a later ModelCreate. Returns false while it is still being read.
bool ModelPreloadFile(const char16_t* fileName);
void ModelSetKeepFiles(bool isKept);  // true: files stay loaded after the last model is destroyed
void ModelShutdown();

// Position and orientation, in a world whose z axis points down. `forward` and `up` are two rows of the model's matrix,
// as maps and agents store them. For an upright model, `forward` is simply the direction in which it looks; for any
// other, ModelMakeOrientation finds both.
constexpr Vec3 kModelForward = {0, 1, 0}, kModelUp = {0, 0, -1};
struct ModelOrientation {
    Vec3 forward, up;
};
// Returns the orientation of a model that looks in `lookDirection`, with the top of its head towards `headDirection`.
// Both are unit vectors, at a right angle.
ModelOrientation ModelMakeOrientation(const Vec3& lookDirection, const Vec3& headDirection);
// ModelSetPosition logs vectors that aren't unit vectors, and uses kModelForward and kModelUp instead.
// ModelSetPositionForward logs them, too, but uses them as they are.
void ModelSetPosition(HModel model, const Vec3& position, const Vec3& forward, const Vec3& up = kModelUp);
void ModelSetPositionForward(HModel model, const Vec3& position, const Vec3& forward);
void ModelSetPositionOnly(HModel model, const Vec3& position);  // also resets the orientation to that of the file
void ModelSetScale(HModel model, float scale);
float ModelGetScale(HModel model);
// Returns the world matrix of a model with this placement, for other objects that should be placed in the same way.
GrMatrix ModelMakePlacementMatrix(const Vec3& position, const Vec3& forward, const Vec3& up, float scale);

// Link points are places in a model file where other models can be attached. The parent keeps a handle of each attached
// model.
enum ModelLinkFlags : uint32_t {
    kModelLinkUntilDone = 0x1,      // detached when its sequence and its particles have ended
    kModelLinkOwnAlpha = 0x2,       // doesn't follow the parent's alpha
    kModelLinkAlwaysUpdated = 0x4,  // updated even while the link point is switched off
    kModelLinkOwnUpdate = 0x8,      // its owner calls ModelUpdate; the parent only moves it
    kModelLinkOwnSequence = 0x10,   // doesn't play the parent's sequences
};
void ModelAttach(HModel parent, uint32_t key, HModel child, uint32_t flags = 0);
void ModelDetach(HModel parent, uint32_t key, HModel child);
uint32_t ModelGetAttachKey(HModel model);  // the link point at which its file wants it attached
std::vector<uint32_t> ModelGetLinkKeys(HModel model);
struct ModelLinkPoint {
    Vec3 position;
    Vec3 direction;
};
std::vector<ModelLinkPoint> ModelGetLinkPoints(HModel model, uint32_t key);  // in world coordinates, as last drawn

// Sequences are the animations of a model. Files sort them by id, and several may have the same id.
enum ModelPlayFlags : uint32_t {
    kModelPlayFromEnd = 0x1,
    kModelPlayAtOnce = 0x2,  // without a transition
    kModelPlayOnce = 0x4,
    kModelPlayFrozen = 0x8,  // its time doesn't advance
    kModelPlayGoOn = 0x10,   // doesn't restart the sequence if it is already playing
};
struct ModelSequenceInfo {
    uint32_t id;
    float seconds;
    uint32_t tag;  // from the file; callers decide what it means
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
// Call this once, for all aliases. Models that lack the sequence `id` play `fallback` instead.
void ModelSetSequenceAliases(std::span<const ModelSequenceAlias> aliases);
void ModelPlaySequence(HModel model, uint32_t id, uint32_t flags = 0);  // plays the first sequence if the id is unknown
void ModelPlaySequenceIndex(HModel model, uint32_t index, uint32_t flags = 0);
struct ModelBlend {  // a second sequence that is mixed into the current one for a while
    float start;     // where in the sequence to begin; all times are in seconds
    float duration;
    float fadeIn, fadeOut;
    float strength = 1;  // from 0 to 1
};
void ModelBlendSequence(HModel model, uint32_t index, const ModelBlend& blend);
// Plays another sequence on some of the bones, such as an arm that waves while the legs walk. The file says which
// bones.
void ModelPlayBoneSequence(HModel model, uint32_t id, float weight, uint32_t flags = 0);
void ModelStopBoneSequence(HModel model, uint32_t id);
void ModelSetBoneSequenceTime(HModel model, uint32_t id, float fraction);

// Loads the effects files, once: `file` for models in the archive, `localFile` for those named by paths. 0 and null
// mean that there is no such file.
void ModelEffectsStartup(uint32_t file, const char16_t* localFile = nullptr);
void ModelSetAlpha(HModel model, uint8_t alpha);
void ModelSetLayer(HModel model, uint32_t layer);                       // only for statistics
void ModelSetTexture(HModel model, uint32_t slot, HGrTexture texture);  // null: the file's texture
struct ModelTextures {
    HGrTexture own, mask;  // new handles, or null; the mask marks what can be dyed
};
ModelTextures ModelGetTexture(HModel model, uint32_t slot);
void ModelResetTexture(HModel model, uint32_t slot);  // removes what was painted on the slot's texture
// Effects are numbered 1 to 255 in the effects file. A model shows the four highest of those added.
void ModelAddEffect(HModel model, uint32_t id);
void ModelRemoveEffect(HModel model, uint32_t id);
enum class ModelParam : uint32_t { kEffectColor, kFrom, kTo, kColor };  // kFrom, kTo: the ends of lightning
void ModelSetEffectParam(HModel model, ModelParam param, const Vec4& value);
// Stops all emitters, and returns the seconds until the last particle is gone. With `hidesMeshes`, the meshes
// disappear, but cloth, lightning and streaks stay.
float ModelStopEmitters(HModel model, bool hidesMeshes = true);

// Sets a value that the scripts of the model's sounds can read.
void ModelSetSoundValue(HModel model, uint32_t key, int32_t value);

// Impostors: in the distance, a model is replaced by a picture of itself, if its file allows that.
void ModelImpostorsInitialize();  // once there is a device
void ModelImpostorsShutdown();
bool ModelImpostorsEnabled();
// Calls are counted. There are no impostors until each call with true is matched by one with false. Returns the number
// of unmatched calls.
uint32_t ModelSuppressImpostors(bool isOn);
void ModelSetImpostorDistance(HModel model, float distance);  // 0: the file's; infinity: never

// The picture that a file holds for the interface, and a mask of what can be dyed in it. Each is loaded only if its
// GrTextureFlags are given, and is null if the file doesn't have it.
struct ModelUiPictures {
    HGrTexture image = nullptr, mask = nullptr;
};
ModelUiPictures ModelUiImpostorLoad(const char16_t* fileName, std::optional<uint32_t> imageFlags,
                                    std::optional<uint32_t> maskFlags = {});

// For developers: colours that show how a model is made, and a debug model that makes invisible things visible.
// kMipLevels gives each mip level its own colour. kPartCount shows the number of parts, from white (none) over green
// and yellow to red (15).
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
    kBounds,
    kBodyBounds,  // only the body of a character
    kLight,
    kSounds,
};
bool ModelSetDebugModel(HModel model, ModelDebugKind kind);  // false: kNone, or an unknown kind

// Queries.
bool ModelIsBuilt(HModel model);  // false: the model appears as a white pillar
bool ModelHasPose(HModel model);  // the model has been drawn
std::u16string ModelCopyFileName(HModel model);
enum ModelFileFlags : uint32_t {  // the other bits tell what the object is made of
    kModelFileCastsNoShadow = 0x20,
    kModelFileNeverFades = 0x40,
    kModelFileIsBeam = 0x200,  // reaches from one agent to another
};
uint32_t ModelGetFileFlags(HModel model);
enum ModelInfoFlags : uint32_t {
    kModelInfoStaysOn = 0x4,            // always attached as with kModelLinkAlwaysUpdated
    kModelInfoPitchesWithGround = 0x8,  // for models with four legs
    kModelInfoFollows = 0x10,           // follows the agent at which it appears
    kModelInfoFacesOther = 0x20,        // looks at the other agent, if the effect has one
    kModelInfoUpright = 0x40,           // attached upright at the parent's position
    kModelInfoAsParent = 0x80,          // attached at the parent's position, and turned like it
    // Any of these bits: the model is hidden along with the parent's clouds. 0x2 has no other effect.
    kModelInfoEffect = 0x2 | kModelInfoFollows | kModelInfoFacesOther | kModelInfoUpright | kModelInfoAsParent,
};
uint32_t ModelGetInfoFlags(HModel model);
float ModelGetFileScale(HModel model);
// `kind` is 0 for the whole model, 1 for the body of a character, and 2 for the model's key point.
ModelBounds ModelGetBounds(HModel model, uint32_t kind = 0);
struct ModelKeyPoint {
    Vec3 position;
    float radius;
};
std::optional<ModelKeyPoint> ModelGetKeyPoint(HModel model);                 // none unless the file has exactly one
std::vector<std::u16string> ModelGetKeyedNames(HModel model, uint32_t key);  // names of the file's sounds for `key`

// Time and view, for all models.
void ModelAdvanceTime(float seconds);
void ModelViewChanged(const Vec3& eye, const Vec3& direction);
void ModelPushView();  // for a picture within the picture; at most eight deep
void ModelPopView();
void ModelSetWind(const Vec3& wind);
// Calls are counted. All models are drawn in full detail until each call with true is matched by one with false.
// Returns the number of unmatched calls.
uint32_t ModelSetLodBias(bool isOn);

enum ModelUpdateFlags : uint32_t {
    kModelNoImpostorFade = 0x1,  // changes between the model and its impostor at once, without blending the two
    kModelKeepLod = 0x2,         // doesn't change the level of detail
    kModelHideClouds = 0x4,
    kModelHide = 0x8,  // updated, but not added to `drawn`
    kModelHideMeshes = 0x10,
};
// Prepares the model for drawing and adds it to `drawn`. If `drawn` is null, only the model's sequences advance.
void ModelUpdate(HModel model, std::vector<HGrModel>* drawn, float seconds, uint32_t flags = 0);
