// Impostors: in the distance, a model is drawn as one quad with a picture of itself. The picture shows the nearest of
// eight directions, and is taken when it is first needed. Models of the same file that face about the same way share
// their pictures. These are stored in a few texture sheets; when the sheets are full, the least wanted pictures are
// removed.
#pragma once

#include <memory>

#include "Base/rtl/Owned.h"
#include "Engine/Graphics/GrMatrix.h"
#include "Engine/Model/MdlFile.h"

struct ImpostorImage;
struct ImpostorView;
constexpr int32_t kMdlImpostorFade = 3 * kMdlTicksPerSecond / 2;  // 1.5 seconds, in ticks

// The impostor of one model.
struct ImpostorInstance {
    ~ImpostorInstance();

    std::shared_ptr<ImpostorImage> image;
    Owned<HGrModel> quad;
    ImpostorView* shown = nullptr;  // the picture on the quad
    Vec3 position = {};
    // Rotations that tilt the quad like the model, for a camera that looks along x and one that looks along y.
    Vec4 tilts[2] = {};
    // 0: only the model is visible; kMdlImpostorFade: only the quad. Empty before the first ModelImpostorSelect.
    std::optional<int32_t> fade;
    uint32_t fadeTime = 0;  // when `fade` last changed
};

struct ModelPlacement {
    Vec3 position, forward, up;
};
// `variant` has those ModelCreateFlags that change how the model looks. Returns null if no picture can be taken.
std::unique_ptr<ImpostorInstance> ModelImpostorCreate(const ModelFiles& files, const ModelPlacement& placement,
                                                      uint32_t variant);
void ModelImpostorPlace(ImpostorInstance& instance, const ModelPlacement& placement);

// Advances the fade between model and impostor, and puts the right picture on the quad. Returns true if the quad is
// visible, at least in part. `squaredDistance` is where the quad replaces the model. `flags` are ModelUpdateFlags.
bool ModelImpostorSelect(ImpostorInstance& instance, const Vec3& eye, float squaredDistance, uint32_t flags);
// Places the quad. `toView` turns it towards the camera.
void ModelImpostorSetTransform(ImpostorInstance& instance, const Vec3& eye, const GrMatrixRows& toView, float scale);
// Divides `alpha` between the quad and the model, and returns the model's share, or nothing if only the quad is
// visible.
std::optional<uint8_t> ModelImpostorUpdateFade(ImpostorInstance& instance, uint8_t alpha);

bool MdlImpostorsAreShown();  // enabled, and not suppressed
void ModelImpostorsTick();    // call this before the models' clock advances
